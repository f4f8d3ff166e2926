/*
 * Turns a script into text as Markdown, plain text or lines for a teleprompter, and saves finished
 * exports as files. export_text picks the writer. Each writer walks the script in reading order
 * and adds paragraphs to a Document, while the two that print references have Citations hand out
 * numbers as they go. The list of references can therefore be written only after the last block.
 * Saving is a separate step that takes bytes in any of the accepted formats and first keeps the
 * script's text as it was exported.
 */
#include "editorial/documents/script_export.h"

#include "core/capitals.h"
#include "core/context.h"
#include "core/files.h"
#include "core/store/store.h"
#include "core/text.h"
#include "domain/projects.h"
#include "domain/script_text.h"
#include "domain/scripts.h"
#include "domain/sessions/timeline.h"
#include "editorial/documents/exported_script.h"
#include "editorial/documents/references.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::editorial
{

namespace
{

// Picked by the value of ScriptExportFormat, so both have to keep the same order.
constexpr std::string_view ENDINGS[] = {".md", ".txt", ".teleprompter.txt"};

// Numbers the sources in the order in which the text cites them.
class Citations
{
public:
    // Holds a reference to the sources and, later, pointers into them: the list must outlive this
    // object and not change meanwhile.
    explicit Citations(const std::vector<SourceRecord>& sources) : sources(sources) {}

    // What stands behind the text of a block: " [1, 3]".
    std::string marks(const ScriptBlock& block)
    {
        std::vector<std::string> numbers;
        for (const std::string& id : block.source_ids) {
            const auto source = std::ranges::find(sources, id, &SourceRecord::id);
            if (source == sources.end())
                continue;
            auto place = std::ranges::find(numbered, &*source);
            if (place == numbered.end())
                place = numbered.insert(place, &*source);
            numbers.push_back(std::to_string(place - numbered.begin() + 1));
        }
        return numbers.empty() ? "" : fmt::format(" [{}]", fmt::join(numbers, ", "));
    }

    // Line n belongs to the number n in the text, so this is complete only once the marks of all
    // blocks have been asked for.
    std::vector<std::string> references() const
    {
        std::vector<std::string> lines;
        for (const SourceRecord* source : numbered)
            lines.push_back(format_reference(*source));
        return lines;
    }

private:
    const std::vector<SourceRecord>& sources;
    std::vector<const SourceRecord*> numbered;
};

// A text of paragraphs with an empty line between them.
class Document
{
public:
    void paragraph(std::string_view text) { content += fmt::format("{}\n\n", text); }

    void reference_list(std::string_view heading, const std::vector<std::string>& references)
    {
        if (references.empty())
            return;
        paragraph(heading);
        for (std::size_t index = 0; index < references.size(); ++index)
            content += fmt::format("{}. {}\n", index + 1, references[index]);
    }

    std::string finish() const
    {
        // A first paragraph without text keeps its place.
        const std::string_view rest = text::trim(content);
        // Only the end is trimmed. The view points into the content, so the distance from its
        // start to the end of the view is the length to keep, with any empty lines in front.
        const std::size_t end =
            rest.empty() ? 0 : static_cast<std::size_t>(rest.data() + rest.size() - content.data());
        return content.substr(0, end) + "\n";
    }

private:
    std::string content;
};

bool is_printed(const ScriptBlock& block)
{
    return !text::trim(block.text).empty();
}

std::string markdown(const Script& script, Citations& citations, std::vector<ScriptExportBlock>& blocks)
{
    Document document;
    document.paragraph("# " + script.title);
    for (const Scene& scene : script.scenes) {
        if (script.scenes.size() > 1 || !scene.title.empty())
            document.paragraph("## " + scene.title);
        for (const ScriptBlock& block : scene.blocks) {
            if (!is_printed(block))
                continue;
            const std::string_view words = text::trim(block.text);
            // The reference holds until the next emplace_back, which may move the blocks, so
            // everything about this one is filled in before the loop goes on.
            ScriptExportBlock& printed =
                blocks.emplace_back(ScriptExportBlock{.block_id = block.id, .marks = citations.marks(block)});
            if (block.kind == ScriptBlockKind::NOTE) {
                printed.marks.clear();
                document.paragraph(fmt::format("> Nota: {}", words));
            } else {
                document.paragraph(fmt::format("**{}.** {}{}", block_name(block.kind), words, printed.marks));
            }
            if (block.pause_ms.value_or(0) > 0) {
                // Dividing by 1000.0 keeps the fraction: 1500 ms is 1.5 seconds, not 1.
                printed.pause = fmt::format("(pausa de {})", sessions::length_text(*block.pause_ms / 1000.0));
                document.paragraph(fmt::format("_{}_", printed.pause));
            }
        }
        if (const auto notes = text::trim(scene.notes); !notes.empty())
            document.paragraph(fmt::format("> Notas de escena: {}", notes));
    }
    document.reference_list("## Referencias", citations.references());
    return with_export_mark(document.finish());
}

// Leaves out what isn't meant for reading aloud or printing: names of blocks, notes and pauses.
// Skipped blocks aren't asked for marks, so the numbers have no gaps.
std::string plain(const Script& script, Citations& citations)
{
    Document document;
    document.paragraph(script.title);
    for (const Scene& scene : script.scenes) {
        if (script.scenes.size() > 1 || scripts::is_own_title(scene.title))
            document.paragraph(text::in_capitals(scene.title));
        for (const ScriptBlock& block : scene.blocks)
            if (is_printed(block) && block.kind != ScriptBlockKind::NOTE)
                document.paragraph(fmt::format("{}{}", text::trim(block.text), citations.marks(block)));
    }
    document.reference_list("REFERENCIAS", citations.references());
    return document.finish();
}

std::string for_teleprompter(const Script& script)
{
    Document document;
    for (const auto& [text, scene, block] : scripts::passages(script)) {
        // The spoken text is a temporary, and trim gives a view into it. It lasts until this call
        // returns, so the view can't be kept in a variable. A passage without a block brings its
        // own text.
        document.paragraph(block ? text::trim(spoken_text(*block)) : text);
        if (block && block->pause_ms.value_or(0) > 0)
            document.paragraph("[PAUSA]");
    }
    return document.finish();
}

// Two letters or two digits belong to one word: "mg" is a term of its own in "5mg", "g" is none.
bool is_one_word(char32_t left, char32_t right)
{
    // A combining accent counts as a letter, so a term can't end between a letter and its accent.
    const auto is_letter = [](char32_t character) {
        return text::is_letter(character) || text::is_mark(character);
    };
    const auto is_digit = [&](char32_t character) {
        return text::is_word_character(character) && !is_letter(character);
    };
    return (is_letter(left) && is_letter(right)) || (is_digit(left) && is_digit(right));
}

}

// Replaces each term by the way it is said, in a single pass over the written text. What was put
// in isn't searched again, so one hint can't change the words of another.
std::string spoken_text(const ScriptBlock& block)
{
    struct Term {
        std::u32string written;
        std::u32string said;
    };

    std::vector<Term> terms;
    for (const PronunciationHint& hint : block.pronunciation) {
        // A hint that is blank on either side is dropped. An empty term would match everywhere
        // without moving on, and an empty pronunciation would delete the word.
        Term term{text::to_characters(text::trim(hint.term)), text::to_characters(text::trim(hint.say_as))};
        if (!term.written.empty() && !term.said.empty())
            terms.push_back(std::move(term));
    }
    // Longer terms come first, so that "mg/dl" is tried before "mg" would take its beginning.
    // Among those of equal length the first hint wins.
    std::ranges::stable_sort(terms, std::ranges::greater(),
                             [](const Term& term) { return term.written.size(); });

    const std::u32string characters = text::to_characters(block.text);
    std::u32string spoken;
    for (std::size_t place = 0; place < characters.size();) {
        const std::u32string_view rest = std::u32string_view(characters).substr(place);
        // A term has to match exactly, capitals included, and both its edges are checked against
        // the written text: in "5mg" the "mg" stands after a digit and counts, in "mgs" it is
        // followed by a letter and doesn't.
        const auto term = std::ranges::find_if(terms, [&](const Term& candidate) {
            const std::u32string& written = candidate.written;
            return rest.starts_with(written) &&
                   (place == 0 || !is_one_word(characters[place - 1], written.front())) &&
                   (rest.size() == written.size() || !is_one_word(written.back(), rest[written.size()]));
        });
        // Without a match one character is copied, so the place moves on in either case.
        spoken += term == terms.end() ? rest.substr(0, 1) : std::u32string_view(term->said);
        place += term == terms.end() ? 1 : term->written.size();
    }
    return text::from_characters(spoken);
}

std::string_view block_name(ScriptBlockKind kind)
{
    // Picked by the value of ScriptBlockKind, whose order these names have to follow.
    constexpr std::string_view NAMES[] = {"Gancho",
                                          "Contexto",
                                          "Tesis",
                                          "Explicación",
                                          "Límites de la evidencia",
                                          "Mensaje final",
                                          "Llamada a la acción",
                                          "Nota",
                                          "Texto"};
    return entry_of(NAMES, kind);
}

ScriptExportText export_text(const Script& script, const std::vector<SourceRecord>& sources,
                             ScriptExportFormat format)
{
    Citations citations(sources);
    ScriptExportText result{.file_name = projects::file_name(script.title, entry_of(ENDINGS, format))};
    switch (format) {
    case ScriptExportFormat::MARKDOWN:
        result.content = markdown(script, citations, result.blocks);
        break;
    case ScriptExportFormat::TEXT:
        result.content = plain(script, citations);
        break;
    case ScriptExportFormat::TELEPROMPTER:
        result.content = for_teleprompter(script);
        break;
    }
    // Asked for after the content, which hands out the numbers. The teleprompter cites nothing, so
    // its list is empty. Only Markdown fills in the blocks.
    result.references = citations.references();
    return result;
}

std::filesystem::path save_export_file(AppContext& context, const std::string& script_id,
                                       std::string_view file_name, std::string_view bytes,
                                       std::string_view mark)
{
    // 20 times 2 to the power of 20, which is 20,971,520 bytes.
    constexpr std::size_t LARGEST = 20 << 20;
    if (bytes.empty() || bytes.size() > LARGEST)
        throw AppError::invalid_input("El archivo está vacío o supera los 20 MB.");
    const Script script = store::get<Script>(context.database, script_id);
    // The last dot counts: "guion.v2.MD" has the ending ".MD". It is compared in lower case but
    // written as it came. A name without a dot has an empty ending and is refused below, so the
    // later cut at the dot has one to cut at.
    const std::size_t dot = file_name.rfind('.');
    const std::string_view ending = dot == file_name.npos ? "" : file_name.substr(dot);
    const std::string known = text::lower(ending);
    if (known != ".md" && known != ".txt" && known != ".docx")
        throw AppError::invalid_input("Solo se exportan guiones como .md, .txt o .docx.");

    const std::filesystem::path folder =
        script.project_id
            ? projects::folder_of(projects::get(context.database, *script.project_id)) / "documentos"
            : context.paths.exports_dir / "guiones";
    // Comes after the checks, so a refused export leaves no trace, and before the file is written:
    // if that fails, the kept text remains.
    context.database.write(
        [&](Transaction& transaction) { scripts::keep_text(transaction, script_id, "Texto exportado"); });
    // The mark goes between the name and the ending, so the file keeps its type.
    return write_new_file(context.folders.authorize_path(folder),
                          projects::file_name(file_name.substr(0, dot), ""),
                          fmt::format("{}{}", mark, ending), bytes);
}

}
