#include "slides/decks/decks.h"

#include "core/audit.h"
#include "core/id.h"
#include "core/records/arguments.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/projects.h"
#include "domain/records/kinds.h"
#include "domain/records/pieces.h"
#include "slides/decks/catalogue.h"
#include "slides/decks/contents.h"
#include "slides/decks/patient_data.h"
#include "slides/decks/rules.h"

#include <fmt/format.h>

#include <set>

namespace vellamor::slides
{

namespace
{

constexpr std::string_view TYPE = "deck";
const std::string OWN_FORMAT = "CUSTOM";

bool is_blank(const std::optional<std::string>& text)
{
    return text::trim(text.value_or("")).empty();
}

std::set<std::string> imported_pictures(Queries& database, const std::string& project_id)
{
    const auto paths =
        database.query<std::string>("SELECT path FROM deck_images WHERE project_id = ?", project_id);
    return {paths.begin(), paths.end()};
}

void give_new_ids(std::vector<Slide>& slides)
{
    for (Slide& slide : slides) {
        slide.id = new_id();
        for (SlideElement& element : slide.elements)
            element.id = new_id();
    }
}

// What is no picture of the project is dropped. The user imports it again, with its licence.
void keep_pictures(Deck& deck, const std::set<std::string>& imported)
{
    if (deck.theme.logo_path && !imported.contains(*deck.theme.logo_path)) {
        deck.theme.logo_path.reset();
        deck.theme.show_logo = false;
    }
    for (Slide& slide : deck.slides)
        for (SlideElement& element : slide.elements)
            if (auto* figure = std::get_if<FigureElement>(&element.content);
                figure && !(figure->image_path && imported.contains(*figure->image_path))) {
                figure->image_path.reset();
                figure->image_id.reset();
            }
}

void add_deck(AppContext& context, Transaction& transaction, Deck& deck)
{
    deck.id = new_id();
    deck.revision = 1;
    deck.created_at = deck.updated_at = now_rfc3339();
    give_new_ids(deck.slides);
    store_deck(context, transaction, deck);
    // The row and the text tell the same time.
    transaction.execute("UPDATE decks SET created_at = ?1, updated_at = ?1 WHERE id = ?2", deck.created_at,
                        deck.id);
}

void tell_piece(AppContext& context, Transaction& transaction, const std::optional<std::string>& piece_id)
{
    if (piece_id)
        transaction.after_commit(
            [&context, id = *piece_id] { entity_changed(context.events, EntityKind::DECK_LINK, id); });
}

// Nothing for a blank one.
std::optional<std::string> existing_piece(Transaction& transaction, const std::optional<std::string>& id)
{
    if (is_blank(id))
        return std::nullopt;
    if (!store::find<ContentPiece>(transaction, *id))
        throw AppError::not_found("pieza a la que vincular el mazo")
            .with_recovery("Elige una pieza que exista o deja el mazo sin vincular.");
    return id;
}

template <class Entry>
const Entry& chosen(const std::vector<Entry>& entries, const std::string& id, std::string unknown)
{
    const auto found = std::ranges::find(entries, id, &Entry::id);
    if (found == entries.end())
        throw AppError::invalid_input(std::move(unknown));
    return *found;
}

SlideFormat chosen_format(const DeckCreateArgs& args)
{
    if (args.format_id != OWN_FORMAT)
        return chosen(formats(), args.format_id, "Formato de lámina desconocido.");
    if (!args.custom_format)
        throw AppError::invalid_input("Indica las medidas del formato personalizado.");
    SlideFormat format = *args.custom_format;
    format.id = OWN_FORMAT;
    return format;
}

// What a save leaves as it was.
struct DeckOrigin {
    std::uint32_t revision = 0;
    std::string project_id;
    std::optional<std::string> piece_id;
    std::string created_at;
};
RECORD(DeckOrigin, revision, project_id, piece_id, created_at)

struct DeckLinkChange {
    std::string action = "deck_piece_link";
    std::optional<std::string> from_piece;
    std::optional<std::string> to_piece;
};
RECORD(DeckLinkChange, action, from_piece, to_piece)

}

Deck create_deck(AppContext& context, const DeckCreateArgs& args)
{
    Deck deck = {.title = std::string(text::trim(args.title))};
    if (deck.title.empty())
        throw AppError::invalid_input("El mazo necesita un título.");
    deck.project_id =
        args.project_id ? projects::get(context, *args.project_id).id : projects::default_project(context).id;
    return context.database.write([&](Transaction& transaction) {
        deck.theme = themes().front();
        if (args.template_id) {
            auto original = store::get<DeckTemplate>(transaction, *args.template_id).data;
            deck.theme = std::move(original.theme);
            deck.slides = std::move(original.slides);
        }
        deck.format = chosen_format(args);
        deck.kind = deck.format.kind;
        if (args.theme_id)
            deck.theme = chosen(themes(), *args.theme_id, "Tema desconocido.");
        deck.piece_id = existing_piece(transaction, args.piece_id);
        keep_pictures(deck, imported_pictures(transaction, deck.project_id));
        check_deck(deck);
        add_deck(context, transaction, deck);
        tell_piece(context, transaction, deck.piece_id);
        return deck;
    });
}

std::vector<DeckSummary> list_decks(AppContext& context, const DeckListArgs& args)
{
    const auto kinds = description<DeckKind>.choices();
    return context.database.query<DeckSummary>(
        fmt::format("SELECT id, project_id, title, iif(damaged, '{}', kind) AS kind, iif(damaged, '', data "
                    "->> '$.format.label') AS format_label, iif(damaged, 0, data ->> '$.format.width') AS "
                    "width, iif(damaged, 0, data ->> '$.format.height') AS height, slide_count, revision, "
                    "archived, created_at, updated_at, damaged FROM (SELECT *, NOT json_valid(data) OR kind "
                    "NOT IN ('{}') OR iif(json_valid(data), json_type(data, '$.format.label') IS NOT 'text' "
                    "OR json_type(data, '$.format.width') IS NOT 'integer' OR json_type(data, "
                    "'$.format.height') IS NOT 'integer', true) AS damaged FROM decks WHERE {}) WHERE (?1 IS "
                    "NULL OR project_id = ?1) AND (?2 OR archived = 0) ORDER BY updated_at DESC, id DESC",
                    kinds.front(), fmt::join(kinds, "', '"), store::shown<Deck>()),
        args.project_id, args.include_archived);
}

Deck save_edited_deck(AppContext& context, const DeckSaveArgs& args)
{
    return context.database.write([&](Transaction& transaction) {
        Deck saved = save_deck(context, transaction, args.deck);
        if (args.snapshot)
            store::keep_version<Deck>(transaction, saved.id,
                                      args.summary ? std::string(text::trim(*args.summary))
                                                   : fmt::format("Revisión {}", saved.revision));
        return saved;
    });
}

bool archive_deck(AppContext& context, const DeckArchiveArgs& args)
{
    return context.database.write([&](Transaction& transaction) {
        if (transaction.execute(
                fmt::format("UPDATE decks SET archived = ? WHERE id = ? AND {}", store::shown<Deck>()),
                args.archived, args.id) == 0)
            throw store::missing(transaction, store::kind_of<Deck>(), args.id);
        transaction.after_commit(
            [&context, id = args.id] { entity_changed(context.events, EntityKind::DECK, id); });
        return args.archived;
    });
}

bool delete_deck(AppContext& context, const IdArg& args)
{
    return context.database.write([&](Transaction& transaction) {
        tell_piece(context, transaction, piece_of_deck(transaction, args.id));
        return store::remove<Deck>(context, transaction, args.id);
    });
}

Deck duplicate_deck(AppContext& context, const IdArg& args)
{
    return context.database.write([&](Transaction& transaction) {
        Deck copy = store::get<Deck>(transaction, args.id);
        copy.title += " (copia)";
        copy.piece_id.reset();
        add_deck(context, transaction, copy);
        return copy;
    });
}

Deck restore_deck(AppContext& context, const DeckRestoreArgs& args)
{
    return context.database.write([&](Transaction& transaction) {
        const Deck current = store::get<Deck>(transaction, args.id);
        Deck restored = store::history_version<Deck>(transaction, TYPE, args.id, args.version);
        store::keep_version<Deck>(transaction, args.id,
                                  fmt::format("Antes de restaurar la versión {}", args.version));
        restored.id = current.id;
        restored.revision = current.revision;
        return save_deck(context, transaction, std::move(restored));
    });
}

Deck link_deck(AppContext& context, const DeckLinkArgs& args)
{
    return context.database.write([&](Transaction& transaction) {
        Deck deck = store::get<Deck>(transaction, args.id);
        const auto before = deck.piece_id;
        deck.piece_id = existing_piece(transaction, args.piece_id);
        if (deck.piece_id == before)
            return deck;
        store_deck(context, transaction, deck);
        // The store takes every write for the newest. This is none: the deck keeps its place in the list.
        transaction.execute("UPDATE decks SET updated_at = ? WHERE id = ?", deck.updated_at, deck.id);
        audit::record(
            transaction,
            {.kind = AuditKind::USER_APPROVED,
             .project_id = deck.project_id,
             .subject = fmt::format("deck:{}", deck.id),
             .detail = parse_json(to_json(DeckLinkChange{.from_piece = before, .to_piece = deck.piece_id}))});
        tell_piece(context, transaction, before);
        tell_piece(context, transaction, deck.piece_id);
        return deck;
    });
}

std::vector<store::HistoryEntry> deck_history(AppContext& context, const IdArg& args)
{
    return store::history(context, TYPE, args.id);
}

void store_deck(AppContext& context, Transaction& transaction, const Deck& deck)
{
    store::save(context, transaction, deck);
    const auto slides = static_cast<std::int64_t>(deck.slides.size());
    transaction.execute("UPDATE decks SET slide_count = ?1 WHERE id = ?2 AND slide_count <> ?1", slides,
                        deck.id);
}

Deck save_deck(AppContext& context, Transaction& transaction, Deck deck)
{
    check_deck(deck);
    // From the columns: the text may be long, and whoever writes saves often.
    const auto stored = transaction.query_first<DeckOrigin>(
        fmt::format("SELECT revision, project_id, piece_id, created_at FROM decks WHERE id = ? AND {}",
                    store::shown<Deck>()),
        deck.id);
    if (!stored)
        throw store::missing(transaction, store::kind_of<Deck>(), deck.id);
    if (stored->revision != deck.revision)
        throw AppError::conflict("El mazo ha cambiado desde que lo abriste; no se ha sobrescrito.")
            .with_detail(fmt::format("revisión guardada {}, recibida {}", stored->revision, deck.revision))
            .with_recovery("Vuelve a abrir el mazo para cargar la última versión.");
    deck.project_id = stored->project_id;
    deck.piece_id = stored->piece_id;
    deck.created_at = stored->created_at;
    deck.kind = deck.format.kind;
    if (const auto paths = picture_paths(deck); !paths.empty()) {
        const auto imported = imported_pictures(transaction, deck.project_id);
        if (!std::ranges::all_of(paths, [&](const auto& path) { return imported.contains(path); }))
            throw AppError::invalid_input("El mazo usa una imagen que no se ha importado en este proyecto.")
                .with_recovery("Importa la imagen, con su licencia, desde el panel de la figura.");
    }
    ++deck.revision;
    deck.updated_at = now_rfc3339();
    store_deck(context, transaction, deck);
    return deck;
}

std::optional<std::string> piece_of_deck(Queries& database, const std::string& id)
{
    return database.query_first<std::optional<std::string>>("SELECT piece_id FROM decks WHERE id = ?", id)
        .value_or(std::nullopt);
}

}
