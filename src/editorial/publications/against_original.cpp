#include "editorial/publications/against_original.h"

#include "core/error.h"
#include "core/hash.h"
#include "core/store/store.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/records/events.h"
#include "domain/records/kinds.h"
#include "domain/spanish/variant_check.h"
#include "domain/wording.h"
#include "editorial/publications/units.h"
#include "editorial/publications/variants.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::editorial
{

namespace
{

constexpr std::string_view SOURCE_ADDED = "SOURCE_ADDED";
constexpr std::size_t LONGEST_REASON = 1000;

struct VariantReason {
    std::string piece_id;
    std::string reason;
    std::string texts_sha256;
    std::string created_at;
};
RECORD(VariantReason, piece_id, reason, texts_sha256, created_at)

// Another source belongs into the original too, whatever the texts mean.
bool can_be_explained(const VariantWarning& warning)
{
    return warning.blocking && warning.rule != SOURCE_ADDED;
}

struct Pair {
    VariantCheck check;
    std::string texts_sha256;
};

std::optional<Pair> check_pair(Queries& database, const StoredPublication& publication)
{
    if (!publication.meta.variant_axis)
        return std::nullopt;
    const ContentPiece original = find_original(database, publication);
    if (original.id == publication.piece.id || !original.script_id)
        return std::nullopt;
    const auto script = store::find<Script>(database, *original.script_id);
    if (!script)
        return std::nullopt;
    const Units known = read_units(original.kind, *script);
    const Units units = units_of(publication);
    return Pair{check_units(known, units, original.title),
                sha256(to_json(std::vector{original.title, joined_text(known), joined_text(units)}))};
}

}

VariantCheck check_units(const Units& original, const Units& variant, std::string_view title)
{
    VariantCheck check = check_variant(joined_text(original), joined_text(variant), title);
    const auto known = cited_ids(original);
    const auto added = std::ranges::count_if(cited_ids(variant), [&](const std::string& id) {
        return std::ranges::find(known, id) == known.end();
    });
    if (added > 0) {
        check.warnings.push_back(
            {.rule = std::string(SOURCE_ADDED),
             .message = "La variante cita fuentes que el original no cita: una adaptación no introduce "
                        "evidencia nueva. Añádelas también al original si proceden.",
             .items = {wording::count(added, "fuente", "fuentes")},
             .blocking = true});
        check.preserved = false;
    }
    return check;
}

std::optional<AgainstOriginal> compare_with_original(Queries& database, const StoredPublication& publication)
{
    auto pair = check_pair(database, publication);
    if (!pair)
        return std::nullopt;
    AgainstOriginal compared{.check = std::move(pair->check), .reason = {}};
    if (std::ranges::none_of(compared.check.warnings, can_be_explained))
        return compared;
    compared.reason = database.query_first<std::string>(
        "SELECT reason FROM publication_variant_reasons WHERE piece_id = ? AND texts_sha256 = ?",
        publication.piece.id, pair->texts_sha256);
    if (compared.reason) {
        for (VariantWarning& warning : compared.check.warnings)
            warning.blocking = warning.blocking && !can_be_explained(warning);
        compared.check.preserved = std::ranges::none_of(compared.check.warnings, &VariantWarning::blocking);
    }
    return compared;
}

Publication explain_variant(AppContext& context, const VariantReasonArgs& args)
{
    return context.database.write([&](Transaction& transaction) {
        const StoredPublication publication = open_publication(context, transaction, args.piece_id);
        require_editable(publication.piece);
        const std::string reason(text::first_characters(text::trim(args.reason), LONGEST_REASON));
        const auto pair = check_pair(transaction, publication);
        if (reason.empty())
            transaction.execute("DELETE FROM publication_variant_reasons WHERE piece_id = ?", args.piece_id);
        else if (!pair || std::ranges::none_of(pair->check.warnings, can_be_explained))
            throw AppError::invalid_input("Esta publicación no tiene cambios que explicar.");
        else
            transaction.insert_or_update("publication_variant_reasons",
                                         VariantReason{.piece_id = args.piece_id,
                                                       .reason = reason,
                                                       .texts_sha256 = pair->texts_sha256,
                                                       .created_at = now_rfc3339()},
                                         "piece_id");
        transaction.after_commit([&events = context.events, id = args.piece_id] {
            entity_changed(events, EntityKind::PIECE, id);
        });
        return view(transaction, publication);
    });
}

}
