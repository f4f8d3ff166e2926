#include "editorial/documents/exported_script.h"

#include "core/id.h"
#include "core/text.h"
#include "editorial/documents/import_text.h"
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

// Takes the beginning away, if the text has it.
bool take(std::string_view& text, std::string_view beginning)
{
    if (!text.starts_with(beginning))
        return false;
    text.remove_prefix(beginning.size());
    return true;
}

std::optional<ScriptBlockKind> take_kind(std::string_view& text)
{
    using enum ScriptBlockKind;
    for (const ScriptBlockKind kind :
         {HOOK, CONTEXT, THESIS, EXPLANATION, EVIDENCE_LIMITS, CLOSING, CALL_TO_ACTION, FREE})
        if (take(text, fmt::format("**{}.** ", block_name(kind))))
            return kind;
    return take(text, "> Nota: ") ? std::optional(NOTE) : std::nullopt;
}

class ExportReader
{
public:
    std::optional<Script> read(Queries& database, std::string_view document)
    {
        if (!take(document, "# "))
            return std::nullopt;
        const std::size_t end = std::min(document.find("\n\n"), document.size());
        script.title = document.substr(0, end);
        document.remove_prefix(end);
        while (take(document, "\n\n")) {
            const std::size_t next = std::min(document.find("\n\n"), document.size());
            if (!read_paragraph(document.substr(0, next)))
                return std::nullopt;
            document.remove_prefix(next);
        }
        if (!has_blocks)
            return std::nullopt;
        link_sources(database);
        return std::move(script);
    }

private:
    bool read_paragraph(std::string_view text)
    {
        constexpr std::string_view PAUSE = "_(pausa de ";
        if (take(text, "## Referencias\n") || text == "## Referencias") {
            in_references = true;
            return true;
        }
        if (in_references) {
            for (const std::string_view line : text::split(text, '\n'))
                if (const std::size_t number = line.find(". "); number != line.npos)
                    references.emplace_back(text::trim(line.substr(number + 2)));
            return true;
        }
        if (take(text, "## ")) {
            begin_scene(text);
            return true;
        }
        if (const auto kind = take_kind(text)) {
            if (script.scenes.empty())
                begin_scene("");
            script.scenes.back().blocks.push_back({.id = new_id(), .kind = *kind, .text = std::string(text)});
            last = &script.scenes.back().blocks.back().text;
            has_blocks = true;
            return true;
        }
        if (has_blocks && take(text, PAUSE)) {
            std::string seconds(text.substr(0, text.find(' ')));
            std::ranges::replace(seconds, ',', '.');
            script.scenes.back().blocks.back().pause_ms =
                static_cast<std::uint32_t>(std::lround(text::to_number<double>(seconds).value_or(0) * 1000));
            return true;
        }
        if (!script.scenes.empty() && take(text, "> Notas de escena: ")) {
            script.scenes.back().notes = text;
            last = &script.scenes.back().notes;
            return true;
        }
        // A text may have empty lines of its own.
        if (last)
            *last += fmt::format("\n\n{}", text);
        return last;
    }

    void begin_scene(std::string_view title)
    {
        script.scenes.push_back({.id = new_id(), .title = std::string(title)});
        last = nullptr;
    }

    // The numbers behind a text, " [1, 3]", say which of the references it cites.
    void link_sources(Queries& database)
    {
        if (references.empty())
            return;
        std::map<std::string, std::string> known;
        for (const SourceRecord& source : store::list_all<SourceRecord>(database))
            known.emplace(format_reference(source), source.id);
        for (Scene& scene : script.scenes)
            for (ScriptBlock& block : scene.blocks)
                link(block, known);
        std::erase_if(references, [&](const std::string& reference) { return known.contains(reference); });
        if (!references.empty()) {
            std::string& notes = script.scenes.back().notes;
            notes += fmt::format("{}Referencias que no están en la biblioteca:\n{}",
                                 notes.empty() ? "" : "\n\n", fmt::join(references, "\n"));
        }
    }

    void link(ScriptBlock& block, const std::map<std::string, std::string>& known) const
    {
        const std::size_t mark = block.text.rfind(" [");
        if (mark == block.text.npos || !block.text.ends_with(']') || block.kind == ScriptBlockKind::NOTE)
            return;
        std::vector<std::string> ids;
        const std::string_view numbers = std::string_view(block.text).substr(mark + 2);
        for (const std::string_view number : text::split(numbers.substr(0, numbers.size() - 1), ',')) {
            const auto place = text::to_number<std::size_t>(text::trim(number));
            if (!place || *place == 0 || *place > references.size())
                return;
            if (const auto source = known.find(references[*place - 1]); source != known.end())
                ids.push_back(source->second);
        }
        block.source_ids = std::move(ids);
        block.text.resize(mark);
    }

    Script script;
    std::vector<std::string> references;
    // What a paragraph without a mark goes on with.
    std::string* last = nullptr;
    bool has_blocks = false;
    bool in_references = false;
};

}

std::optional<Script> read_exported_script(Queries& database, std::string_view markdown)
{
    const std::string document = with_line_feeds(markdown);
    return ExportReader().read(database, text::trim(document));
}

}
