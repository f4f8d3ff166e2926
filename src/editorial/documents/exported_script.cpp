/*
 * Turns exported scripts back into Script records, from Markdown or from the paragraphs of a Word
 * file, and puts the mark on Markdown that later tells whether somebody edited it. Both readers
 * take the list of references off first, hand the paragraphs to a ScriptBuilder and let its finish
 * match the references with the stored sources. The labels here have to agree with what the export
 * writes, or its files are no longer recognised.
 */
#include "editorial/documents/exported_script.h"

#include "core/hash.h"
#include "core/id.h"
#include "core/text.h"
#include "editorial/documents/references.h"
#include "editorial/documents/script_export.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <cmath>
#include <map>

namespace vellamor::editorial
{

namespace
{

using enum ScriptBlockKind;

// An HTML comment, which does not show in rendered Markdown. With other words here, files exported
// before would count as UNMARKED.
constexpr std::string_view MARK_START = "<!-- Guion de Vellamor ";
constexpr std::string_view MARK_END = " -->";
constexpr std::string_view REFERENCES = "Referencias";
constexpr std::string_view SCENE_NOTES = "Notas de escena: ";
// Word paragraphs begin with this as it stands; in Markdown an underscore comes before it.
constexpr std::string_view PAUSE = "(pausa de ";

// Takes the beginning away, if the text has it.
bool take(std::string_view& text, std::string_view beginning)
{
    // A failed try leaves the text as it was, so callers can try one beginning after another on
    // the same view.
    if (!text.starts_with(beginning))
        return false;
    text.remove_prefix(beginning.size());
    return true;
}

// Puts a script together from what its file shows of it.
class ScriptBuilder
{
public:
    void begin_scene(std::string_view title)
    {
        script.scenes.push_back({.id = new_id(), .title = std::string(title)});
        // Growing the list of scenes may move the strings that last points into. It also keeps a
        // paragraph behind a title from being added to the scene before.
        last = nullptr;
    }

    void add_block(ScriptBlockKind kind, std::string_view text)
    {
        // Text may come before any heading; it then gets a scene without a title.
        if (script.scenes.empty())
            begin_scene("");
        script.scenes.back().blocks.push_back({.id = new_id(), .kind = kind, .text = std::string(text)});
        // Set only after the push, which may have moved the earlier blocks.
        last = &script.scenes.back().blocks.back().text;
    }

    // "1,5 s)"
    void add_pause(std::string_view length)
    {
        // Works on "1,5 s)" up to the blank: "1,5" becomes "1.5" and then 1500 ms. What is no
        // number gives 0. The caller must have checked has_block, since the pause goes to the last
        // block.
        std::string seconds(length.substr(0, length.find(' ')));
        std::ranges::replace(seconds, ',', '.');
        script.scenes.back().blocks.back().pause_ms =
            static_cast<std::uint32_t>(std::lround(text::to_number<double>(seconds).value_or(0) * 1000));
    }

    void add_notes(std::string_view text)
    {
        // Needs a scene, and replaces notes that it already has. A paragraph without a mark then
        // goes on with the notes and no longer with the block.
        script.scenes.back().notes = text;
        last = &script.scenes.back().notes;
    }

    // A text may have empty lines of its own.
    bool go_on(std::string_view text)
    {
        if (last)
            *last += fmt::format("\n\n{}", text);
        // False when there is no text to go on with, as right after a title; the paragraph is then
        // still the caller's to place.
        return last;
    }

    bool has_scene() const { return !script.scenes.empty(); }

    bool has_block() const { return has_scene() && !script.scenes.back().blocks.empty(); }

    // To be called once, at the end: it moves the script out. The library is read only if there
    // are references.
    Script finish(Queries& database)
    {
        if (!references.empty())
            link_sources(database);
        return std::move(script);
    }

    Script script;
    std::vector<std::string> references;

private:
    // The numbers behind a text, " [1, 3]", say which of the references it cites.
    void link_sources(Queries& database)
    {
        // From the formatted reference to the id of its source. The text must be the same to the
        // letter, and of two sources that format alike the first is kept.
        std::map<std::string, std::string> known;
        for (const SourceRecord& source : store::list_all<SourceRecord>(database))
            known.emplace(format_reference(source), source.id);
        for (Scene& scene : script.scenes)
            for (ScriptBlock& block : scene.blocks)
                link(block, known);
        // Only after all blocks are linked: their numbers are places in this list, and taking
        // entries out would shift them.
        std::erase_if(references, [&](const std::string& reference) { return known.contains(reference); });
        if (references.empty())
            return;
        if (!has_scene())
            begin_scene("");
        // What the library lacks is kept in the notes of the last scene, so that no reference is
        // lost.
        std::string& notes = script.scenes.back().notes;
        notes += fmt::format("{}Referencias que no están en la biblioteca:\n{}", notes.empty() ? "" : "\n\n",
                             fmt::join(references, "\n"));
    }

    void link(ScriptBlock& block, const std::map<std::string, std::string>& known) const
    {
        // "Texto [1, 3]" gives the numbers 1 and 3, that is references[0] and references[2]. The
        // text is then cut to "Texto".
        const std::size_t mark = block.text.rfind(" [");
        if (mark == block.text.npos || !block.text.ends_with(']') || block.kind == NOTE)
            return;
        std::vector<std::string> ids;
        const std::string_view numbers = std::string_view(block.text).substr(mark + 2);
        for (const std::string_view number : text::split(numbers.substr(0, numbers.size() - 1), ',')) {
            const auto place = text::to_number<std::size_t>(text::trim(number));
            // One number out of range, or something that is none, leaves the whole block as it
            // was. So "[sic]" or, with three references, "[2020]" stays part of the text.
            if (!place || *place == 0 || *place > references.size())
                return;
            // A reference that the library lacks gives no id, but its number still goes from the
            // text.
            if (const auto source = known.find(references[*place - 1]); source != known.end())
                ids.push_back(source->second);
        }
        block.source_ids = std::move(ids);
        block.text.resize(mark);
    }

    // What a paragraph without a mark goes on with.
    std::string* last = nullptr;
};

// "3. Ruiz et al. Gripe en mayores" without its number, if it has this one.
std::optional<std::string_view> numbered(std::string_view line, std::size_t number)
{
    // The line is a copy of the view, so the caller's stays whole.
    return take(line, fmt::format("{}. ", number)) ? std::optional(text::trim(line)) : std::nullopt;
}

// Takes the list of references away with which an export ends. An author may call a scene the same.
std::vector<std::string> take_references(std::string_view& document)
{
    // Looked for from the end, because a scene of that name may come earlier.
    const std::string heading = fmt::format("\n\n## {}\n\n", REFERENCES);
    const std::size_t start = document.rfind(heading);
    std::vector<std::string> references;
    if (start == document.npos)
        return references;
    for (const std::string_view line : text::split(document.substr(start + heading.size()), '\n')) {
        // Numbers must run 1, 2, 3 without a gap. At the first line that breaks this the document
        // is left whole, and the heading is read as a scene.
        const auto reference = numbered(line, references.size() + 1);
        if (!reference)
            return {};
        references.emplace_back(*reference);
    }
    document = document.substr(0, start);
    return references;
}

std::optional<ScriptBlockKind> take_kind(std::string_view& text)
{
    // Only a kind that matches takes its label off the text; the rest of it is the block's own.
    for (const ScriptBlockKind kind :
         {HOOK, CONTEXT, THESIS, EXPLANATION, EVIDENCE_LIMITS, CLOSING, CALL_TO_ACTION, FREE})
        if (take(text, fmt::format("**{}.** ", block_name(kind))))
            return kind;
    return take(text, "> Nota: ") ? std::optional(NOTE) : std::nullopt;
}

// As the page's Word files call them.
std::optional<ScriptBlockKind> take_kind_in_word(std::string_view& text)
{
    constexpr std::pair<std::string_view, ScriptBlockKind> NAMES[] = {
        {"Gancho. ", HOOK},
        {"Contexto. ", CONTEXT},
        {"Tesis. ", THESIS},
        {"Explicación. ", EXPLANATION},
        {"Límites. ", EVIDENCE_LIMITS},
        {"Cierre. ", CLOSING},
        {"Llamada a la acción. ", CALL_TO_ACTION},
        {"Nota. ", NOTE},
        {"Texto. ", FREE}};
    // The predicate itself takes the label away. That works because find_if stops at the first
    // match.
    const auto name = std::ranges::find_if(NAMES, [&](const auto& known) { return take(text, known.first); });
    return name == std::end(NAMES) ? std::nullopt : std::optional(name->second);
}

// Decides in read_exported_script what becomes of a paragraph without a mark: it goes on with the
// text before, becomes a block of its own, or makes the whole document be refused.
enum class Origin {
    // As it left.
    UNTOUCHED,
    // Somebody has written in it since.
    CHANGED,
    // From before exports had a mark: it counts only if each of its paragraphs is one of ours.
    UNMARKED,
};

// Takes the mark off the end and compares its sum with that of the text before it. Without a mark
// the document is not touched.
Origin take_mark(std::string_view& document)
{
    const std::size_t start = document.rfind(MARK_START);
    if (start == document.npos || !document.ends_with(MARK_END))
        return Origin::UNMARKED;
    std::string_view sum = document.substr(start + MARK_START.size());
    sum.remove_suffix(MARK_END.size());
    document = text::trim(document.substr(0, start));
    // Compared as a beginning, because the mark holds only the first characters of the sum.
    return sha256(document).starts_with(sum) ? Origin::UNTOUCHED : Origin::CHANGED;
}

// Says whether it is one of ours.
bool read_paragraph(ScriptBuilder& builder, std::string_view text)
{
    // Editors take away the blank behind the title of a scene that has none.
    if (text == "##" || take(text, "## ")) {
        builder.begin_scene(text == "##" ? "" : text);
    } else if (const auto kind = take_kind(text)) {
        builder.add_block(*kind, text);
    } else if (builder.has_block() && take(text, fmt::format("_{}", PAUSE))) {
        // has_block is asked first, since take would already have shortened the text for the
        // branches that follow.
        builder.add_pause(text);
    } else if (builder.has_scene() && take(text, fmt::format("> {}", SCENE_NOTES))) {
        builder.add_notes(text);
    } else {
        return false;
    }
    return true;
}

}

std::string with_export_mark(std::string markdown)
{
    constexpr std::size_t ENOUGH = 16;
    const std::string_view text = text::trim(markdown);
    // The sum is over trimmed text with plain line feeds, just as take_mark sees it. An editor
    // that only changes line ends therefore does not make the file CHANGED.
    const std::string sum = sha256(with_line_feeds(text)).substr(0, ENOUGH);
    return fmt::format("{}\n\n{}{}{}\n", text, MARK_START, sum, MARK_END);
}

// Gives nothing if the text does not begin with "# ". An unmarked one is also refused for a single
// foreign paragraph, or if it has no block at all.
std::optional<Script> read_exported_script(Queries& database, std::string_view markdown)
{
    // Holds the text that all the views below point into; the builder makes copies of what it
    // keeps.
    const std::string lines = with_line_feeds(markdown);
    std::string_view document = text::trim(lines);
    const Origin origin = take_mark(document);
    if (!take(document, "# "))
        return std::nullopt;
    ScriptBuilder builder;
    // Has to come after take_mark: the mark stands behind the list, and its line would fail the
    // numbering.
    builder.references = take_references(document);
    const std::size_t end = std::min(document.find("\n\n"), document.size());
    builder.script.title = document.substr(0, end);
    document.remove_prefix(end);
    // Each round starts at a blank line and stops before the next one, so the loop ends with the
    // text. find gives npos for the last paragraph, and min turns that into the size.
    while (take(document, "\n\n")) {
        const std::size_t next = std::min(document.find("\n\n"), document.size());
        const std::string_view paragraph = document.substr(0, next);
        document.remove_prefix(next);
        if (read_paragraph(builder, paragraph))
            continue;
        if (origin == Origin::UNMARKED)
            return std::nullopt;
        // In an untouched file such a paragraph can only belong to the text before it. In a
        // changed one somebody may have added it, so it becomes a block of its own.
        if (origin == Origin::CHANGED || !builder.go_on(paragraph))
            builder.add_block(FREE, paragraph);
    }
    // Mere headings are an outline of anybody's.
    if (origin == Origin::UNMARKED &&
        std::ranges::all_of(builder.script.scenes, [](const Scene& scene) { return scene.blocks.empty(); }))
        return std::nullopt;
    return builder.finish(database);
}

// Refuses nothing, unlike the Markdown reader: a paragraph without a label becomes a note or a
// free block.
Script read_exported_word(Queries& database, const std::vector<ImportParagraph>& paragraphs)
{
    ScriptBuilder builder;
    std::size_t count = paragraphs.size();
    const auto last_heading = std::ranges::find_if(paragraphs.rbegin(), paragraphs.rend(),
                                                   [](const ImportParagraph& one) { return one.level > 0; });
    if (last_heading != paragraphs.rend() && last_heading->text == REFERENCES) {
        // base() of the reverse iterator is already the paragraph behind the heading.
        for (auto line = last_heading.base(); line != paragraphs.end(); ++line)
            if (const auto reference = numbered(line->text, builder.references.size() + 1))
                builder.references.emplace_back(*reference);
        const auto place = static_cast<std::size_t>(last_heading.base() - paragraphs.begin());
        // The list counts only if every paragraph behind the heading was numbered. Of 10
        // paragraphs with the heading at index 7, place is 8; two references equal 10 - 8, and
        // count becomes 7, which leaves the heading out too.
        if (builder.references.size() == count - place)
            count = place - 1;
        else
            builder.references.clear();
    }
    for (const ImportParagraph& paragraph : std::span(paragraphs).first(count)) {
        std::string_view text = paragraph.text;
        // Only a first-level heading before any scene can be the title; later headings open
        // scenes, whatever their level.
        if (paragraph.level == 1 && builder.script.title.empty() && !builder.has_scene())
            builder.script.title = text;
        else if (paragraph.level > 0)
            // Word shows those without a title under this name.
            builder.begin_scene(text == "Escena" ? "" : text);
        else if (const auto kind = take_kind_in_word(text))
            builder.add_block(*kind, text);
        else if (builder.has_block() && take(text, PAUSE))
            builder.add_pause(text);
        else if (builder.has_scene() && take(text, SCENE_NOTES))
            builder.add_notes(text);
        else
            builder.add_block(paragraph.is_note ? NOTE : FREE, text);
    }
    return builder.finish(database);
}

}
