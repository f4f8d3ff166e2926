#pragma once

#include "core/context.h"
#include "domain/services/publication_texts.h"
#include "editorial/publications/records.h"

namespace vellamor::editorial
{

// What the page's editor does with a publication. Each answers with it as it is then.
struct PublicationSaveArgs {
    std::string piece_id;
    std::string title;
    Audience audience{};
    std::optional<std::string> line_id;
    std::optional<std::string> platform;
    LengthGoal length_goal{};
    std::string brief;
    bool include_references = false;
    bool include_coi = false;
    bool number_units = false;
    std::optional<std::string> scheduled_for;
    Units units;
    // The same as it was before the author's changes. So another window's changes stay.
    std::optional<Json> before;
};
RECORD(PublicationSaveArgs, piece_id, title, audience, line_id, platform, length_goal, DEFAULTED(brief),
       include_references, include_coi, number_units, scheduled_for, units, before)

struct PublicationKindArgs {
    std::string piece_id;
    PieceKind kind{};
};
RECORD(PublicationKindArgs, piece_id, kind)

struct PublicationDeckArgs {
    std::string piece_id;
    std::optional<std::string> deck_id;
};
RECORD(PublicationDeckArgs, piece_id, deck_id)

struct PublicationSnapshotArgs {
    std::string piece_id;
    std::string summary;
};
RECORD(PublicationSnapshotArgs, piece_id, DEFAULTED(summary))

struct PublicationRestoreArgs {
    std::string piece_id;
    std::uint32_t version = 0;
};
RECORD(PublicationRestoreArgs, piece_id, version)

Publication save_publication(AppContext& context, const PublicationSaveArgs& args);
// From one network to another: only a post is the same text there.
Publication set_publication_kind(AppContext& context, const PublicationKindArgs& args);
// One that no part rests on goes with the beginning of the text.
void add_references(AppContext& context, Transaction& transaction, const std::string& piece_id,
                    const std::vector<NewReference>& references);
Publication set_publication_deck(AppContext& context, const PublicationDeckArgs& args);
Publication keep_publication_version(AppContext& context, const PublicationSnapshotArgs& args);
Publication restore_publication(AppContext& context, const PublicationRestoreArgs& args);

}
