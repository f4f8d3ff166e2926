/*
 * Makes a publication for another audience or in another format out of an existing one, lists it
 * together with its relatives, and deletes publications. create_variant links the new piece to the
 * original that find_original gives, even when it was made from another variant, so variants of
 * one original stand side by side. variants_of follows that link back for list_family and
 * delete_publication. Each of the three operations runs in one write transaction, the listing too,
 * because open_publication may have to complete the records of a piece.
 */
#include "editorial/publications/variants.h"

#include "core/id.h"
#include "core/text.h"
#include "domain/projects.h"
#include "domain/wording.h"
#include "editorial/language/audiences.h"
#include "editorial/publications/against_original.h"
#include "editorial/publications/companions.h"
#include "editorial/publications/creation.h"
#include "editorial/publications/parts.h"
#include "editorial/publications/platforms.h"
#include "editorial/publications/resting_sources.h"
#include "editorial/publications/units.h"
#include "editorial/scripts/scripts.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::editorial
{

namespace
{

// Subject and preheader stay behind, and so do empty units. A unit with only a heading is kept,
// with an empty text. The sources travel with their passage.
std::vector<Passage> passages_of(const Units& units)
{
    std::vector<Passage> passages;
    for (const PublicationUnit& unit : units)
        if (!is_mail_line(unit) && !is_blank(unit))
            passages.push_back({.text = std::string(text::trim(unit.text)),
                                .source_ids = unit.source_ids,
                                .heading = std::string(text::trim(unit.heading.value_or("")))});
    return passages;
}

// A summary is written anew, with what there was among its notes.
void put_in_other_form(Transaction& transaction, NewPublication& variant, const Units& units,
                       const PublicationRules& rules, std::string_view title)
{
    CompanionSearch search(transaction, projects::current_identity(transaction));
    // Which companions there are depends on the units written, so part_text gets a function that
    // it can ask, not a finished list. search is captured by reference and must outlive the call.
    PartedText parted = part_text(
        rules, title, passages_of(units),
        backed_sentences(transaction, variant.text_origin.script_id.value_or("")),
        [&](const Units& written) { return search.find(rules, variant.title, written, {}).companions; });
    variant.units = std::move(parted.units);
    // The brief already holds that of the source publication; the notes go behind it.
    std::string& brief = variant.meta.brief;
    // Empty notes leave no trace, and the blank line comes only between texts: an empty brief with
    // the notes "A" and "B" becomes "A\n\nB".
    const auto note = [&](std::string_view text) {
        if (!text.empty())
            brief.append(brief.empty() ? "" : "\n\n").append(text);
    };
    // What part_text hands back as the rest goes into the brief, so that it doesn't get lost.
    note(parted.rest);
    if (rules.kind != PieceKind::RESEARCH_SUMMARY)
        return;
    // The units of a summary no longer match the old ones one by one, so each gets all the sources
    // that were cited anywhere before.
    cite(variant.units, cited_ids(units));
    for (const Passage& passage : passages_of(units)) {
        note(passage.heading);
        note(passage.text);
    }
}

std::vector<StoredPublication> variants_of(Queries& database, const ContentPiece& original)
{
    std::vector<StoredPublication> variants;
    for (ContentPiece& piece : store::list_by<ContentPiece>(database, "derived_from_piece_id", original.id)) {
        const auto meta = find_meta(database, piece.id);
        // Being derived from the original isn't enough: without a variant_axis a piece is no
        // variant, and without script or meta it can't be shown as a publication.
        if (!is_publication(piece.kind) || !piece.script_id || !meta || !meta->variant_axis)
            continue;
        if (auto script = store::find<Script>(database, *piece.script_id))
            variants.push_back({std::move(piece), *std::move(script), *meta});
    }
    // Oldest first; the id decides between equal times, so the order stays the same from call to
    // call.
    std::ranges::sort(variants, {}, [](const StoredPublication& variant) {
        return std::pair(variant.piece.created_at, variant.piece.id);
    });
    return variants;
}

// Describes the piece as an original, without axis, check or reason. list_family overwrites these
// for variants.
PublicationFamilyMember member(const ContentPiece& piece)
{
    return {.piece_id = piece.id,
            .title = piece.title,
            .kind = piece.kind,
            .kind_label = std::string(kind_label(piece.kind)),
            .audience = piece.audience,
            .status = piece.status,
            .is_original = true,
            .axis = {},
            .check = {},
            .reason = {}};
}

}

// A publication without a variant_axis is its own original, even if it was derived from some
// piece. So is a variant whose original can't be found, which means that callers get a piece in
// any case.
ContentPiece find_original(Queries& database, const StoredPublication& publication)
{
    const ContentPiece& piece = publication.piece;
    if (!publication.meta.variant_axis || !piece.derived_from_piece_id)
        return piece;
    return store::find<ContentPiece>(database, *piece.derived_from_piece_id).value_or(piece);
}

Publication create_variant(AppContext& context, const PublicationVariantArgs& args)
{
    return context.database.write([&](Transaction& transaction) {
        const auto source = open_publication(context, transaction, args.piece_id);
        const PieceKind kind = args.kind.value_or(source.piece.kind);
        if (!is_publication(kind))
            throw not_created_here();
        // The audience of the piece holds; that of the script steps in only where the piece has
        // none.
        const Audience last = source.piece.audience.value_or(source.script.audience);
        const Audience audience = args.audience.value_or(last);
        const bool is_other_kind = kind != source.piece.kind;
        // The audience is compared with that of the source, not of the original: from a variant
        // one may go back to the original's audience.
        if (!is_other_kind && audience == last)
            throw AppError::invalid_input("Elige otra audiencia u otro formato para crear la variante.");

        const ContentPiece original = find_original(transaction, source);
        // The platform of the source belongs to its own kind. For another kind "" is passed, and
        // the variant takes the platform that the rules come back with.
        const auto rules =
            publication_rules(kind, is_other_kind ? "" : source.meta.platform, platform_specs(transaction));
        // Title, origin and link come from the original; project, line, settings and text come
        // from the source. If both format and audience change, the format decides: the axis is
        // PLATFORM, and the title ends in the name of the format.
        NewPublication variant{
            .title = clipped(fmt::format("{} — {}", original.title,
                                         is_other_kind ? rules.kind_label : audience_name(audience)),
                             200),
            .kind = kind,
            .audience = audience,
            .project_id = source.piece.project_id,
            .line_id = source.script.line_id,
            .derived_from_piece_id = original.id,
            .units = {},
            .meta = {.platform = rules.platform,
                     .length_goal = source.meta.length_goal,
                     .origin_kind = PublicationOriginKind::VARIANT,
                     .origin_id = original.id,
                     .origin_label = clipped(original.title, 110),
                     .brief = source.meta.brief,
                     .variant_axis = is_other_kind ? VariantAxis::PLATFORM : VariantAxis::AUDIENCE,
                     .include_references = source.meta.include_references,
                     .include_coi = source.meta.include_coi,
                     .number_units = source.meta.number_units},
            .text_origin = {.script_id = source.script.id}};
        const Units units = with_references_only(transaction, source.script.id, units_of(source));
        // Units that the caller supplies come before all else; then nothing is parted and no notes
        // are added to the brief. Without them, a change of audience alone takes over the units of
        // the source as the text to start from.
        if (args.units)
            variant.units = *args.units;
        else if (is_other_kind)
            put_in_other_form(transaction, variant, units, rules, original.title);
        else
            variant.units = units;
        // Claims and comments know a unit by its id.
        for (PublicationUnit& unit : variant.units)
            unit.id = new_id();
        return add_publication(context, transaction, std::move(variant), "Creación (variante)");
    });
}

std::vector<PublicationFamilyMember> list_family(AppContext& context, const PublicationIdArg& args)
{
    return context.database.write([&](Transaction& transaction) {
        // The id of any member will do: a variant leads to its original first, so the list is the
        // same for all of them.
        const auto publication = open_publication(context, transaction, args.piece_id);
        const ContentPiece original = find_original(transaction, publication);
        std::vector<PublicationFamilyMember> members = {member(original)};
        for (const StoredPublication& variant : variants_of(transaction, original)) {
            members.push_back(member(variant.piece));
            members.back().is_original = false;
            members.back().axis = variant.meta.variant_axis;
            // Without a result from the comparison, check and reason stay empty and the variant is
            // listed all the same.
            if (auto compared = compare_with_original(transaction, variant)) {
                members.back().check = std::move(compared->check);
                members.back().reason = std::move(compared->reason);
            }
        }
        return members;
    });
}

bool delete_publication(AppContext& context, const PublicationIdArg& args)
{
    return context.database.write([&](Transaction& transaction) {
        const auto publication = open_publication(context, transaction, args.piece_id);
        const auto& [piece, script, meta] = publication;
        // Deleting takes two steps, and only the first can be undone, so a publication in any
        // other status is refused.
        if (piece.status != WorkflowStatus::ARCHIVED)
            throw AppError::conflict("Archiva la publicación antes de eliminarla.")
                .with_recovery("Archivar es reversible; eliminar no.");
        // Only an original is held back by its variants, since their certainty is checked against
        // it. A variant itself can go while its siblings remain.
        if (const auto variants = variants_of(transaction, piece); !meta.variant_axis && !variants.empty())
            throw AppError::conflict(
                fmt::format("Esta publicación tiene {}.",
                            wording::count(variants.size(), "variante enlazada", "variantes enlazadas")))
                .with_recovery(
                    "Elimina antes las variantes: sin la original no se puede comprobar su certeza.");
        return pieces::remove(context, transaction, piece.id);
    });
}

}
