#pragma once

#include "core/context.h"
#include "core/store/history.h"
#include "core/store/store.h"
#include "domain/records/decks.h"

namespace vellamor::slides
{

// Writes the deck as it is given.
void store_deck(AppContext& context, Transaction& transaction, const Deck& deck);

// What somebody has made of the deck that he loaded: refused when another one saved in between. Returns what
// is stored.
Deck save_deck(AppContext& context, Transaction& transaction, Deck deck);

// Nothing for a deck that belongs to none, or isn't there.
std::optional<std::string> piece_of_deck(Queries& database, const std::string& id);

struct DeckCreateArgs {
    std::optional<std::string> project_id;
    std::string title;
    std::string format_id;
    std::optional<std::string> theme_id;
    std::optional<std::string> template_id;
    std::optional<SlideFormat> custom_format;
    std::optional<std::string> piece_id;
};
RECORD(DeckCreateArgs, project_id, title, format_id, theme_id, template_id, custom_format, piece_id)

struct DeckListArgs {
    std::optional<std::string> project_id;
    bool include_archived = false;
};
RECORD(DeckListArgs, project_id, DEFAULTED(include_archived))

struct DeckSummary {
    std::string id;
    std::string project_id;
    std::string title;
    DeckKind kind{};
    std::string format_label;
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::uint32_t slide_count = 0;
    std::uint32_t revision = 0;
    bool archived = false;
    std::string created_at;
    std::string updated_at;
    // It can't be read, and so not be opened.
    bool damaged = false;
};
RECORD(DeckSummary, id, project_id, title, kind, format_label, width, height, slide_count, revision, archived,
       created_at, updated_at, DEFAULTED(damaged))

struct DeckSaveArgs {
    Deck deck;
    bool snapshot = false;
    std::optional<std::string> summary;
};
RECORD(DeckSaveArgs, deck, DEFAULTED(snapshot), summary)

struct DeckArchiveArgs {
    std::string id;
    bool archived = false;
};
RECORD(DeckArchiveArgs, id, archived)

struct DeckRestoreArgs {
    std::string id;
    std::uint32_t version = 0;
};
RECORD(DeckRestoreArgs, id, version)

struct DeckLinkArgs {
    std::string id;
    std::optional<std::string> piece_id;
};
RECORD(DeckLinkArgs, id, piece_id)

Deck create_deck(AppContext& context, const DeckCreateArgs& args);
std::vector<DeckSummary> list_decks(AppContext& context, const DeckListArgs& args);
Deck save_edited_deck(AppContext& context, const DeckSaveArgs& args);
bool archive_deck(AppContext& context, const DeckArchiveArgs& args);
bool delete_deck(AppContext& context, const IdArg& args);
Deck duplicate_deck(AppContext& context, const IdArg& args);
Deck restore_deck(AppContext& context, const DeckRestoreArgs& args);
// The deck is no newer for it, and whoever edits it can go on.
Deck link_deck(AppContext& context, const DeckLinkArgs& args);
std::vector<store::HistoryEntry> deck_history(AppContext& context, const IdArg& args);

}
