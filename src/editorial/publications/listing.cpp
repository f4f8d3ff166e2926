/*
 * Builds the list of publications, finds those that contain a given text, and describes the kinds
 * that can be created. For the list, settings, texts and pieces are each read with one query and
 * joined in memory by their ids, instead of asking the database again for each text. Scripts are
 * read into small records with just the fields needed here, then turned back into units to be
 * measured. A single text is measured a second time, together with the references and statements
 * that are printed with it. The search goes through the same small records.
 */
#include "editorial/publications/listing.h"

#include "core/context.h"
#include "core/text.h"
#include "domain/projects.h"
#include "domain/records/scripts.h"
#include "domain/spanish/claims/phrases.h"
#include "domain/summaries.h"
#include "editorial/publications/companions.h"
#include "editorial/publications/measuring.h"
#include "editorial/publications/platforms.h"
#include "editorial/publications/resting_sources.h"
#include "editorial/publications/units.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>
#include <unordered_map>

namespace vellamor::editorial
{

namespace
{

// All that a list needs of a text. There are thousands.
struct BlockParts {
    ScriptBlockKind kind{};
    std::string text;
    std::vector<std::string> source_ids;
};
RECORD(BlockParts, kind, text, source_ids)

struct SceneParts {
    std::vector<BlockParts> blocks;
};
RECORD(SceneParts, blocks)

struct TextParts {
    // Stored scripts are read straight into these records, so their fields bear the names of the
    // script's own.
    std::string id;
    std::optional<std::string> line_id;
    std::vector<SceneParts> scenes;
};
RECORD(TextParts, id, line_id, scenes)

Units units_of(PieceKind kind, TextParts& parts)
{
    // read_units takes a Script, so a bare one is built with nothing but the blocks. Texts and
    // sources are moved out of the parts, not copied, so the blocks are spent afterwards; the id
    // and the line stay readable, and the list still uses them.
    Script script;
    for (SceneParts& scene : parts.scenes) {
        auto& blocks = script.scenes.emplace_back().blocks;
        for (BlockParts& block : scene.blocks)
            blocks.push_back({.kind = block.kind,
                              .text = std::move(block.text),
                              .source_ids = std::move(block.source_ids)});
    }
    return read_units(kind, script);
}

struct MetaParts {
    std::string piece_id;
    std::string platform;
    PublicationOriginKind origin_kind{};
    std::optional<VariantAxis> variant_axis;
    // A piece without a row of settings is listed with the defaults of this record, so references
    // and conflicts of interest count towards its length.
    bool include_references = true;
    bool include_coi = true;
};
RECORD(MetaParts, piece_id, platform, origin_kind, variant_axis, include_references, include_coi)

template <class Value>
std::unordered_map<std::string, Value> by(std::vector<Value> values, std::string Value::*key)
{
    // The key is copied into the entry before the rest of the value is moved. Of two values with
    // the same key, the first stays.
    std::unordered_map<std::string, Value> found;
    for (Value& value : values)
        found.emplace(value.*key, std::move(value));
    return found;
}

std::string excerpt_of(const Units& units)
{
    // Up to 160 characters are shown whole. A longer excerpt is cut to its first 157, followed by
    // the ellipsis.
    constexpr std::size_t LONGEST = 160;
    std::string excerpt;
    // No more is read than is shown.
    const auto is_full = [&] { return text::length(excerpt) > LONGEST; };
    // Runs of white space and line breaks become single blanks. Each part is first cut to 320
    // characters, so that a long text isn't split to its end for a short excerpt.
    const auto add = [&](std::string_view part) {
        for (const std::string_view word :
             text::split_white_space(text::first_characters(text::trim(part), 2 * LONGEST)))
            excerpt.append(excerpt.empty() ? "" : " ").append(word);
    };
    for (const PublicationUnit& unit : units) {
        if (unit.heading)
            add(*unit.heading);
        add(unit.text);
        if (is_full())
            break;
    }
    return is_full() ? fmt::format("{}…", text::first_characters(excerpt, LONGEST - 3)) : excerpt;
}

std::vector<TextParts> read_texts(AppContext& context)
{
    // The same condition picks the pieces in the list and in the search, so the texts read here
    // are the ones that those pieces point to.
    return store::list_where<Script, TextParts>(
        context, fmt::format("id IN (SELECT script_id FROM content_pieces WHERE {})", IS_PUBLICATION));
}

void measure(PublicationListItem& item, const PublicationRules& rules, const Units& units)
{
    // Units still blank are not counted, so a thread with two written parts and an empty one shows
    // 2.
    item.units = static_cast<std::uint32_t>(
        std::ranges::count_if(units, [](const PublicationUnit& unit) { return !is_blank(unit); }));
    // For kinds of several units the limit shown is the general one per unit, while the check
    // below uses the one for the unit's role.
    item.limit = rules.multi_unit ? rules.unit_max_chars : rules.max_chars;
    for (const PublicationUnit& unit : units) {
        const std::uint32_t text = count_characters(text::trim(unit.text));
        const std::uint32_t limit = rules.multi_unit ? unit_limit(rules, unit.role) : rules.max_chars;
        // A heading adds to the total but not to the check. With a limit of 280, a text of 270
        // under a heading of 20 adds 290 and is still within it. A limit of 0 means that there is
        // none.
        item.chars += text + count_characters(text::trim(unit.heading.value_or("")));
        item.over_limit = item.over_limit || (limit > 0 && text > limit);
    }
}

// A post is one text with all that is printed along with it.
void measure_post(PublicationListItem& item, const PublicationRules& rules, const Units& units,
                  Companions companions, const MetaParts& meta)
{
    // The companions are this function's own copy, so the piece's settings can be put into them.
    companions.include_references = meta.include_references;
    companions.include_coi = meta.include_coi;
    const auto blocks = measure_publication(rules, units, companions);
    // Replaces what measure() found for the bare text. The length is that of the first block, so
    // there must be at least one, while a block too long anywhere in the result marks the item.
    item.chars = blocks.front().chars;
    item.over_limit = std::ranges::any_of(blocks, &MeasuredBlock::over);
}

}

std::vector<PublicationListItem> list_publications(AppContext& context)
{
    const auto specs = platform_specs(context.database);
    // A stored origin or axis outside these lists is read as BLANK or as none, so an unknown word
    // never reaches the records. A new choice has to be added here as well, or it will be listed
    // as BLANK.
    const auto metas =
        by(context.database.query<MetaParts>(
               "SELECT piece_id, platform, iif(origin_kind IN ('SOURCE', 'IDEA', 'SCRIPT', 'TRANSCRIPT', "
               "'VARIANT'), origin_kind, 'BLANK') AS origin_kind, iif(variant_axis IN ('AUDIENCE', "
               "'PLATFORM'), variant_axis, NULL) AS variant_axis, include_references, include_coi FROM "
               "publication_meta"),
           &MetaParts::piece_id);
    auto texts = by(read_texts(context), &TextParts::id);
    // The latest change comes first, and the id settles the order of pieces changed at the same
    // moment.
    const auto pieces = store::list_where<ContentPiece>(
        context, fmt::format("{} ORDER BY updated_at DESC, id DESC", IS_PUBLICATION));

    // Counted before the items are built, since a variant can come before or after its original in
    // the list. A piece derived from another counts only if its settings name an axis.
    std::unordered_map<std::string, std::uint32_t> variants;
    for (const ContentPiece& piece : pieces)
        if (const auto meta = metas.find(piece.id);
            piece.derived_from_piece_id && meta != metas.end() && meta->second.variant_axis)
            ++variants[*piece.derived_from_piece_id];

    // One search serves the whole list, so the current identity is looked up once.
    CompanionSearch search(context, projects::current_identity(context.database));
    const auto with_rests =
        context.database.query<std::string>("SELECT DISTINCT script_id FROM publication_resting_sources");
    // Only scripts with resting sources need their units rebuilt with with_references_only; the
    // others are used as they are.
    const auto cited_in = [&](const std::string& script_id, const Units& units) {
        return std::ranges::find(with_rests, script_id) == with_rests.end()
                   ? units
                   : with_references_only(context, script_id, units);
    };
    std::vector<PublicationListItem> items;
    for (const ContentPiece& piece : pieces) {
        // The script's id is read without a check, here and in the search, so the condition for
        // publications must match only pieces that have one. A piece whose text isn't found is
        // left out of the list.
        const auto text = texts.find(*piece.script_id);
        if (text == texts.end())
            continue;
        const auto known = metas.find(piece.id);
        const MetaParts meta = known == metas.end() ? MetaParts() : known->second;
        const auto rules = publication_rules(piece.kind, meta.platform, specs);
        const Units units = units_of(piece.kind, text->second);
        PublicationListItem item{.piece = piece,
                                 .script_id = text->first,
                                 .line_id = text->second.line_id,
                                 .kind_label = rules.kind_label,
                                 .platform = rules.platform,
                                 .platform_label = rules.platform_label,
                                 .excerpt = excerpt_of(units),
                                 .variant_axis = meta.variant_axis,
                                 .variants = variants[piece.id],
                                 .origin_kind = meta.origin_kind};
        // Runs for each kind, as it also sets the number of units and the limit, which
        // measure_post leaves alone.
        measure(item, rules, units);
        if (!rules.multi_unit)
            measure_post(
                item, rules, units,
                search.find(rules, piece.title, cited_in(text->first, units), piece.scheduled_for).companions,
                meta);
        items.push_back(std::move(item));
    }
    return items;
}

std::vector<std::string> find_in_publications(AppContext& context, const PublicationSearchArgs& args)
{
    // The search text and the blocks go through the same lowering, so they meet whatever their
    // case. An empty search text is found in any block, and so gives the publications that have at
    // least one.
    const std::string wanted = claims::lower_without_marks(text::trim(args.text));
    const auto has_it = [&](const BlockParts& block) {
        return claims::lower_without_marks(block.text).find(wanted) != std::string::npos;
    };
    std::set<std::string> found;
    for (const TextParts& text : read_texts(context))
        if (std::ranges::any_of(text.scenes, [&](const SceneParts& scene) {
                // Blocks are searched one by one, so words that run from one block into the next
                // are not found. Titles are not searched.
                return std::ranges::any_of(scene.blocks, has_it);
            }))
            found.insert(text.id);
    std::vector<std::string> pieces;
    // The matches are ids of scripts, while the page asks for pieces, so they are translated here.
    // The query sets no order.
    for (const ContentPiece& piece : store::list_where<ContentPiece>(context, IS_PUBLICATION))
        if (found.contains(*piece.script_id))
            pieces.push_back(piece.id);
    return pieces;
}

std::vector<PublicationKindInfo> list_publication_kinds(AppContext& context)
{
    const auto specs = platform_specs(context.database);
    std::vector<PublicationKindInfo> infos;
    // No platform is chosen yet at this point, so the rules are asked for with an empty one.
    for (const PieceKind kind : publication_kinds())
        infos.push_back({kind, std::string(kind_label(kind)), std::string(kind_description(kind)),
                         publication_rules(kind, "", specs)});
    return infos;
}

}
