/*
 * Moves the text of a publication between its units and the scenes of a script, and cuts text to a
 * length. checked_units first brings the incoming units into the shape of their kind; write_units
 * then turns each into a scene whose text block bears the unit's id, and by that id a later write
 * finds the old scene and block again. For cutting, split_sentences takes a text paragraph by
 * paragraph through sentence_pieces and, where long sentences may be parted, through
 * shorter_pieces, which packs groups of words that must stay together. split_lines does the same
 * with whole lines. The functions share no state: what they know comes in as arguments, and fresh
 * ids come from new_id.
 */
#include "editorial/publications/units.h"

#include "core/error.h"
#include "core/id.h"
#include "core/text.h"
#include "domain/spanish/figures/amounts.h"
#include "domain/spanish/prose.h"
#include "domain/spanish/spoken/phrases.h"
#include "domain/spanish/spoken/spoken_text.h"
#include "domain/titles.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>
#include <set>

namespace vellamor::editorial
{

namespace
{

// default_units makes one section for each entry, so a heading added here adds a section to new
// summaries.
constexpr std::string_view SUMMARY_HEADINGS[] = {"Qué se preguntó", "Qué se encontró",
                                                 "Qué no se puede concluir", "Qué significa en la práctica"};

PublicationUnit new_unit(UnitRole role, std::string text = "", std::vector<std::string> source_ids = {})
{
    PublicationUnit unit = empty_unit(new_id(), role);
    unit.text = std::move(text);
    unit.source_ids = std::move(source_ids);
    return unit;
}

// Looks up each id after the one before it was added, so repeats within others vanish too: {a, b}
// with {b, c, c} gives {a, b, c}. The order of first appearance stays.
void add_missing(std::vector<std::string>& ids, const std::vector<std::string>& others)
{
    for (const std::string& id : others)
        if (std::ranges::find(ids, id) == ids.end())
            ids.push_back(id);
}

// Keeps the id of the first unit, by which write_units finds the block that the text had before.
// Without units the result is still one empty body, with an id of its own.
Units joined_unit(const Units& units)
{
    PublicationUnit body = new_unit(UnitRole::BODY);
    if (!units.empty())
        body.id = units.front().id;
    for (const PublicationUnit& unit : units) {
        // Asks for the place of the unit, not whether body.text is empty: the texts "" and "b"
        // become "\n\nb".
        if (&unit != &units.front())
            body.text += "\n\n";
        body.text += unit.text;
        add_missing(body.source_ids, unit.source_ids);
    }
    return {std::move(body)};
}

// A subject gets the same kind as the heading blocks that write_units makes, so the kind alone
// doesn't tell them apart; known_heading has to compare blocks as well.
ScriptBlockKind block_kind(UnitRole role)
{
    switch (role) {
    case UnitRole::SUBJECT:
        return ScriptBlockKind::HOOK;
    case UnitRole::PREHEADER:
        return ScriptBlockKind::CONTEXT;
    default:
        return ScriptBlockKind::FREE;
    }
}

// What the script had of a unit before.
struct KnownBlock {
    // Both point into the script that known_blocks was given and hold only until its scenes are
    // replaced. For a unit that the script doesn't know, both are null.
    const Scene* scene = nullptr;
    const ScriptBlock* block = nullptr;
};

// Heading blocks are listed as well as text blocks. When an id occurs twice, emplace keeps the
// first one.
std::map<std::string, KnownBlock> known_blocks(const Script& script)
{
    std::map<std::string, KnownBlock> known;
    for (const Scene& scene : script.scenes)
        for (const ScriptBlock& block : scene.blocks)
            known.emplace(block.id, KnownBlock{&scene, &block});
    return known;
}

// The heading that write_units put before the unit's text in the same scene, or null when there
// was none.
const ScriptBlock* known_heading(const KnownBlock& known)
{
    // A scene gets into the map only through one of its blocks, so front() has something to
    // return.
    if (!known.scene || known.scene->blocks.front().kind != ScriptBlockKind::HOOK)
        return nullptr;
    const ScriptBlock* first = &known.scene->blocks.front();
    // The block of a subject is a HOOK and stands first itself; without this comparison it would
    // pass for its own heading.
    return first == known.block ? nullptr : first;
}

bool has_any(std::string_view word, bool (*is_one)(char32_t))
{
    return std::ranges::any_of(text::to_characters(word), is_one);
}

// "20 mg", "p < 0,05", "4,5 × 10⁹", "Dr. García" and "1. Lávate" would say something else, or nothing, when a
// part ended within them.
bool belong_together(std::string_view first, std::string_view second)
{
    constexpr std::u32string_view SIGNS = U"<>≤≥=≈~±+−×·*/^%‰÷";
    constexpr std::size_t LONGEST_ABBREVIATION = 5;
    const auto begins_with_sign = [&](std::string_view word) {
        return SIGNS.find(text::first_character(word)) != SIGNS.npos;
    };
    // "20" and "0,05" are figures, and what follows them is what they count. "20mg" has letters,
    // carries its unit already, and may stand at the end of a part.
    const bool is_figure = has_any(first, text::is_word_character) && !has_any(first, text::is_letter);
    const bool is_sign = !has_any(first, text::is_word_character) && begins_with_sign(first);
    // A full stop at the end counts at any length, one inside the word only in short words:
    // "EE.UU" has five characters and just qualifies.
    const bool is_abbreviation = first.ends_with('.') || (first.find('.') != first.npos &&
                                                          text::length(first) <= LONGEST_ABBREVIATION);
    // In "p < 0,05" the "<" joins "p" because it begins with a sign, and "0,05" joins because the
    // word before it is a sign. "Hg" is named for "120 mm Hg": "mm" has letters and wouldn't hold
    // it.
    return is_figure || is_sign || is_abbreviation || begins_with_sign(second) || second.starts_with("Hg");
}

// Groups of words between which a text may be parted. White space within a group becomes one
// blank, line breaks included.
std::vector<std::string> inseparable_words(std::string_view text)
{
    const auto amounts = read_amounts(text);
    std::vector<std::string> groups;
    std::string_view last;
    for (const std::string_view word : text::split_white_space(text)) {
        // The words are views into text, so the distance between the pointers is the byte offset,
        // which is compared with the bounds of the amounts.
        const auto place = static_cast<std::size_t>(word.data() - text.data());
        // The first word of an amount isn't inside it, since start must be smaller than place.
        // With "Toma 20 mg" and an amount from 5 to 10, "20" at 5 may open a group, and "mg" at 8
        // is joined to it.
        const bool is_in_amount = std::ranges::any_of(
            amounts, [&](const Amount& amount) { return amount.start < place && place < amount.end; });
        if (!groups.empty() && (is_in_amount || belong_together(last, word)))
            groups.back() += fmt::format(" {}", word);
        else
            groups.emplace_back(word);
        last = word;
    }
    return groups;
}

// Fills each part before it begins the next. With a limit of 10, "Toma", "20 mg", "al" and "día"
// give "Toma 20 mg" (4 + 1 + 5) and "al día". A group that is longer than the limit gets a part of
// its own and exceeds it.
std::vector<std::string> packed(const std::vector<std::string>& groups, std::size_t limit)
{
    std::vector<std::string> parts;
    for (const std::string& words : groups) {
        if (!parts.empty() && text::length(parts.back()) + 1 + text::length(words) <= limit)
            parts.back() += " " + words;
        else
            parts.push_back(words);
    }
    return parts;
}

// A line that no sentence ends.
bool is_title(std::string_view line)
{
    // back() needs a line that isn't empty; sentence_pieces leaves empty pieces out. "…" takes
    // several bytes in UTF-8, so it can't be among the single characters and is asked for apart.
    return std::string_view(".!?").find(line.back()) == std::string_view::npos && !line.ends_with("…");
}

// The piece itself, or parts of it that keep to the limit where its words allow it. None is much shorter than
// the others: two words alone would say nothing.
std::vector<SentencePiece> shorter_pieces(const SentencePiece& piece, std::size_t limit)
{
    if (text::length(piece.text) <= limit)
        return {piece};
    const auto groups = inseparable_words(piece.text);
    auto parts = packed(groups, limit);
    // Filling to the limit may leave a short rest, so narrower widths are tried, from the average
    // length upwards, until one needs no more parts than before. 110 characters in two parts with
    // a limit of 100 start at 55, then 60, and so on. When none fits, the first packing stays. A
    // single group that can't be parted starts above the limit, and the loop doesn't run.
    for (std::size_t even = text::length(piece.text) / parts.size(); even < limit; even += 5)
        if (auto evenly = packed(groups, even); evenly.size() == parts.size()) {
            parts = std::move(evenly);
            break;
        }
    // Only the first part can begin a line; the others go on with the same sentence.
    std::vector<SentencePiece> pieces;
    for (std::string& part : parts)
        pieces.push_back({std::move(part), piece.begins_line && pieces.empty()});
    return pieces;
}

}

std::vector<SentencePiece> sentence_pieces(std::string_view paragraph)
{
    // The places of sentences count characters, not bytes, so the paragraph is cut in its decoded
    // form.
    const std::u32string characters = text::to_characters(paragraph);
    // The first piece starts at 0 even when the first sentence is found later, so nothing before
    // it gets lost. The check for a start above 0 keeps that place from being listed twice.
    std::vector<std::size_t> starts = {0};
    // What has no letter belongs to the sentence before it.
    for (const prose::Sentence& sentence : prose::sentences(paragraph))
        if (sentence.place.start > 0)
            starts.push_back(sentence.place.start);
    std::vector<SentencePiece> pieces;
    bool begins_line = false;
    for (std::size_t index = 0; index < starts.size(); ++index) {
        const std::size_t end = index + 1 < starts.size() ? starts[index + 1] : characters.size();
        const std::string piece =
            text::from_characters(std::u32string_view(characters).substr(starts[index], end - starts[index]));
        const std::string_view words = text::trim(piece);
        if (!words.empty())
            pieces.push_back({std::string(words), begins_line});
        // Each piece reaches to the start of the next, so the line break between two sentences
        // lies at the end of the first. It is therefore the next piece that learns from it that it
        // begins a line.
        const std::string_view behind = std::string_view(piece).substr(
            static_cast<std::size_t>(words.data() - piece.data()) + words.size());
        begins_line = behind.find('\n') != behind.npos;
    }
    return pieces;
}

std::string unit_label(PieceKind kind, UnitRole role, std::size_t position)
{
    switch (role) {
    case UnitRole::BODY:
        return "Texto";
    case UnitRole::ITEM:
        return fmt::format("Elemento {}", position + 1);
    case UnitRole::SLIDE:
        return position == 0 ? "Lámina 1 · Portada" : fmt::format("Lámina {}", position + 1);
    case UnitRole::SUBJECT:
        return "Asunto";
    case UnitRole::PREHEADER:
        return "Preencabezado";
    case UnitRole::SECTION:
        // Goes on below the switch, where the kind of the piece decides between the two names for
        // a section.
        break;
    }
    return fmt::format("{} {}", kind == PieceKind::RESEARCH_SUMMARY ? "Apartado" : "Sección", position + 1);
}

// Text, empty, text, empty as items of a thread are called "Elemento 1", "Elemento sin número",
// "Elemento 2" and "Elemento 3": the last empty one has no text of its role behind it and keeps a
// number.
std::vector<std::string> unit_labels(PieceKind kind, const Units& units)
{
    const auto unnumbered = [&](UnitRole role) {
        return role == UnitRole::ITEM                ? "Elemento sin número"
               : role == UnitRole::SLIDE             ? "Lámina sin número"
               : role != UnitRole::SECTION           ? ""
               : kind == PieceKind::RESEARCH_SUMMARY ? "Apartado sin número"
                                                     : "Sección sin número";
    };
    // The last unit with text of each role. It must be known for the whole list before the first
    // label is given.
    std::map<UnitRole, std::size_t> last;
    for (std::size_t index = 0; index < units.size(); ++index)
        if (!is_blank(units[index]))
            last[units[index].role] = index;
    std::map<UnitRole, std::size_t> positions;
    std::vector<std::string> labels;
    for (std::size_t index = 0; index < units.size(); ++index) {
        const UnitRole role = units[index].role;
        const std::string_view name = is_blank(units[index]) && index < last[role] ? unnumbered(role) : "";
        // The position advances only in this branch, so an unnumbered unit leaves no gap. Roles
        // for which unnumbered gives "" come here even when they are empty.
        labels.push_back(name.empty() ? unit_label(kind, role, positions[role]++) : std::string(name));
    }
    return labels;
}

bool is_blank(std::string_view text)
{
    text = text::trim(text);
    // Measured in bytes after trimming. What is as long as this or longer counts as text without a
    // look at which of its marks are visible.
    constexpr std::size_t MOST_MARKS = 64;
    return text.empty() || (text.size() < MOST_MARKS && text::trim(text::visible(text)).empty());
}

// A heading alone is enough for a unit to count as written.
bool is_blank(const PublicationUnit& unit)
{
    return is_blank(unit.text) && is_blank(unit.heading.value_or(""));
}

bool is_mail_line(const PublicationUnit& unit)
{
    return unit.role == UnitRole::SUBJECT || unit.role == UnitRole::PREHEADER;
}

Units default_units(PieceKind kind)
{
    const auto several = [](std::size_t count, UnitRole role) {
        Units units;
        std::generate_n(std::back_inserter(units), count, [&] { return new_unit(role); });
        return units;
    };
    switch (kind) {
    case PieceKind::THREAD:
        return several(5, UnitRole::ITEM);
    case PieceKind::CAROUSEL:
        return several(6, UnitRole::SLIDE);
    case PieceKind::NEWSLETTER: {
        // Five in all: the first two are replaced by subject and preheader, which leaves three
        // sections, in the order that checked_units also keeps.
        Units units = several(5, UnitRole::SECTION);
        units[0] = new_unit(UnitRole::SUBJECT);
        units[1] = new_unit(UnitRole::PREHEADER);
        return units;
    }
    case PieceKind::RESEARCH_SUMMARY: {
        Units units = several(std::size(SUMMARY_HEADINGS), UnitRole::SECTION);
        for (std::size_t index = 0; index < units.size(); ++index)
            units[index].heading = SUMMARY_HEADINGS[index];
        return units;
    }
    default:
        return {new_unit(UnitRole::BODY)};
    }
}

// The role is settled first, since the treatment of line breaks and headings depends on it.
// Joining and sorting come last, when texts, ids and sources are in order.
Units checked_units(PieceKind kind, Units units)
{
    constexpr std::size_t MOST_UNITS = 60;
    constexpr std::size_t LONGEST_TEXT = 60'000;
    constexpr std::size_t LONGEST_ID = 64;

    if (units.size() > MOST_UNITS)
        throw AppError::invalid_input(
            fmt::format("Una publicación no puede tener más de {} unidades.", MOST_UNITS))
            .with_recovery("Divide el contenido en varias publicaciones.");
    const UnitRole usual = main_role(kind);
    std::set<std::string> ids;
    std::set<UnitRole> mail_lines;
    for (PublicationUnit& unit : units) {
        if (text::length(unit.text) > LONGEST_TEXT)
            throw AppError::invalid_input("Una unidad de texto es demasiado larga para guardarla.")
                .with_recovery("Divide el texto en varias unidades o publicaciones.");
        // insert is reached only for a mail line of a newsletter and fails for the second of its
        // role. So a second subject, or a subject in another kind of piece, becomes a unit of the
        // usual role and its text is kept.
        if (kind != PieceKind::NEWSLETTER || !is_mail_line(unit) || !mail_lines.insert(unit.role).second)
            unit.role = usual;
        // Goes before the replacement of line breaks, so that "\r\n" in a subject becomes one
        // blank, not two.
        std::erase(unit.text, '\r');
        if (is_mail_line(unit))
            std::ranges::replace(unit.text, '\n', ' ');
        if (has_heading(unit.role)) {
            std::string heading = unit.heading.value_or("");
            std::ranges::replace(heading, '\n', ' ');
            std::ranges::replace(heading, '\r', ' ');
            // A role with a heading has one from here on, even if it is "", so units_differ sees
            // no change between missing and empty in checked units.
            unit.heading = text::trim(heading);
        } else {
            unit.heading.reset();
        }
        // Of units with the same id the first keeps it. Two with one id would claim the same old
        // block in write_units.
        if (is_blank(unit.id) || unit.id.size() > LONGEST_ID || ids.contains(unit.id))
            unit.id = new_id();
        ids.insert(unit.id);
        // exchange empties the list and hands over the old one, from which each id comes back
        // once: {a, b, a} becomes {a, b}.
        add_missing(unit.source_ids, std::exchange(unit.source_ids, {}));
    }
    if (usual == UnitRole::BODY)
        return joined_unit(units);
    if (units.empty())
        units.push_back(new_unit(usual));
    const auto order = [](const PublicationUnit& unit) {
        return unit.role == UnitRole::SUBJECT ? 0 : unit.role == UnitRole::PREHEADER ? 1 : 2;
    };
    // Must be stable, since units of equal rank keep the author's order: section A, preheader,
    // section B, subject becomes subject, preheader, A, B.
    std::ranges::stable_sort(units, {}, order);
    return units;
}

void write_units(PieceKind kind, Script& script, const Units& units)
{
    const auto known = known_blocks(script);
    // Counts empty units too, unlike unit_labels, so the titles of scenes run on without a gap.
    std::map<UnitRole, std::size_t> positions;
    // Holds the ids of all units before the first scene is made; otherwise a scene or heading
    // could keep an id that a later unit bears.
    std::set<std::string> taken;
    for (const PublicationUnit& unit : units)
        taken.insert(unit.id);
    // Built apart, because known still points into script.scenes. Of an old scene only the id
    // passes on; when two units come from the same scene, the first takes it and the second gets a
    // new one.
    std::vector<Scene> scenes;
    for (const PublicationUnit& unit : units) {
        const auto match = known.find(unit.id);
        const KnownBlock old = match == known.end() ? KnownBlock() : match->second;
        // No scene and no heading ever has the id of a unit, or of another.
        Scene scene{.id = old.scene && taken.insert(old.scene->id).second ? old.scene->id : new_id(),
                    .title = unit_label(kind, unit.role, positions[unit.role]++)};
        if (!is_blank(unit.heading.value_or(""))) {
            const ScriptBlock* last = known_heading(old);
            ScriptBlock heading = last && taken.insert(last->id).second ? *last : ScriptBlock{.id = new_id()};
            heading.kind = ScriptBlockKind::HOOK;
            heading.text = *unit.heading;
            // The sources of a unit stand in its text block alone.
            heading.source_ids.clear();
            scene.blocks.push_back(std::move(heading));
        }
        // Starts from a copy of the old block, so that fields which units don't have survive. Only
        // the four below are overwritten.
        ScriptBlock block = old.block ? *old.block : ScriptBlock();
        block.id = unit.id;
        block.kind = block_kind(unit.role);
        block.text = unit.text;
        block.source_ids = unit.source_ids;
        scene.blocks.push_back(std::move(block));
        scenes.push_back(std::move(scene));
    }
    // Must come last: from here the pointers in known lead nowhere.
    script.scenes = std::move(scenes);
}

// Order counts, both of the units and of their sources, and a missing heading differs from an
// empty one.
bool units_differ(const Units& a, const Units& b)
{
    return !std::ranges::equal(a, b, [](const PublicationUnit& one, const PublicationUnit& other) {
        return one.text == other.text && one.heading == other.heading && one.source_ids == other.source_ids;
    });
}

// Blank headings and texts are passed over, so they leave no extra empty lines. The views point
// into units, which stays unchanged until they are joined.
std::string joined_text(const Units& units)
{
    std::vector<std::string_view> texts;
    for (const PublicationUnit& unit : units) {
        if (unit.heading && !is_blank(*unit.heading))
            texts.push_back(*unit.heading);
        if (!is_blank(unit.text))
            texts.push_back(unit.text);
    }
    return text::join(texts, "\n\n");
}

std::vector<std::string> cited_ids(const Units& units)
{
    std::vector<std::string> ids;
    for (const PublicationUnit& unit : units)
        add_missing(ids, unit.source_ids);
    return ids;
}

void cite(PublicationUnit& unit, const std::string& source_id)
{
    add_missing(unit.source_ids, {source_id});
}

void cite(Units& units, const std::vector<std::string>& source_ids)
{
    for (PublicationUnit& unit : units)
        if (!is_mail_line(unit))
            add_missing(unit.source_ids, source_ids);
}

bool speaks_of_video(std::string_view text)
{
    constexpr std::string_view PHRASES[] = {"este vídeo",      "el vídeo de hoy", "en pantalla",
                                            "en la pantalla",  "como veis aquí",  "como ves aquí",
                                            "dale a me gusta", "suscríbete"};
    // Prepared once from the text and then asked for one phrase after another until one is found.
    const prose::PhraseSearch search(text);
    return std::ranges::any_of(PHRASES, [&](auto phrase) { return !search.find(phrase).empty(); });
}

std::vector<std::string> split_sentences(std::string_view text, std::size_t limit, bool parts_long_ones)
{
    constexpr std::size_t LOWEST_LIMIT = 20;
    // 0 means no limit: the whole text is one item, and a blank text gives none.
    if (limit == 0)
        return is_blank(text) ? std::vector<std::string>() : std::vector{std::string(text::trim(text))};
    // A smaller limit is raised to 20, so items may then be longer than the caller asked for.
    limit = std::max(limit, LOWEST_LIMIT);
    std::vector<std::string> items;
    while (!text.empty()) {
        const std::size_t end = std::min(text.find("\n\n"), text.size());
        std::vector<SentencePiece> pieces;
        for (const SentencePiece& piece : sentence_pieces(text.substr(0, end))) {
            // The beginning of a long sentence fits below its title.
            const bool is_below_title =
                pieces.size() == 1 && piece.begins_line && is_title(pieces.front().text);
            // The title and the line break after it. With a limit of 280 and a title of 30, the
            // sentence is parted at 280 − 31 = 249, and 30 + 1 + 249 fills the item exactly. At
            // most half the limit is deducted, so a long title doesn't reduce the parts to scraps.
            const std::size_t taken = is_below_title ? text::length(pieces.front().text) + 1 : 0;
            std::ranges::move(parts_long_ones ? shorter_pieces(piece, limit - std::min(taken, limit / 2))
                                              : std::vector{piece},
                              std::back_inserter(pieces));
        }
        // Starts at 0 for each paragraph, so its first piece opens a new item and no item spans
        // two paragraphs. It also keeps items.back() from being used while items is empty.
        std::size_t length = 0;
        for (const SentencePiece& piece : pieces) {
            const std::size_t more = text::length(piece.text);
            if (length > 0 && length + 1 + more <= limit) {
                items.back() += (piece.begins_line ? "\n" : " ") + piece.text;
                length += 1 + more;
            } else {
                items.push_back(piece.text);
                length = more;
            }
        }
        // Skips the empty line too. Behind the last paragraph there is none, and min keeps the
        // removal within the text.
        text.remove_prefix(std::min(end + 2, text.size()));
    }
    return items;
}

// index counts from 0: 0 of 12 gives "\n1/12", which is five characters with the line break.
std::string thread_number(std::size_t index, std::size_t count)
{
    return fmt::format("\n{}/{}", index + 1, count);
}

std::vector<std::string> split_lines(std::string_view text, std::size_t limit)
{
    // '\r' isn't counted, since those at the ends of lines are dropped when the text is split.
    const auto length_of = [](std::string_view part) {
        return text::length(part) - static_cast<std::size_t>(std::ranges::count(part, '\r'));
    };
    if (limit == 0 || length_of(text) <= limit)
        return {std::string(text)};
    std::vector<std::string> pieces;
    std::size_t length = 0;
    for (std::string_view line : text::split(text, '\n')) {
        if (line.ends_with('\r'))
            line.remove_suffix(1);
        const std::size_t more = length_of(line);
        // An empty line fits like any other and costs one character, which keeps paragraphs apart
        // within a piece. With a limit of 5, "ab\ncd\nef" gives "ab\ncd" (2 + 1 + 2) and "ef". A
        // line above the limit becomes a piece of its own, uncut.
        if (length > 0 && length + 1 + more <= limit) {
            pieces.back() += fmt::format("\n{}", line);
            length += 1 + more;
        } else if (!line.empty()) {
            // An empty line never opens a piece, so none begins with a line break.
            pieces.emplace_back(line);
            length = more;
        }
    }
    return pieces;
}

}
