#pragma once

#include "domain/records/scripts.h"
#include "domain/records/sources.h"

#include <filesystem>

namespace vellamor
{

class AppContext;

}

namespace vellamor::editorial
{

// As files and requests to an AI say it.
std::string_view block_name(ScriptBlockKind kind);

CHOICE(ScriptExportFormat, MARKDOWN, TEXT, TELEPROMPTER)

// What stands behind the text of a block and below it: " [1, 3]" and "(pausa de 1,5 s)".
struct ScriptExportBlock {
    std::string block_id;
    std::string marks;
    std::string pause;
};
RECORD(ScriptExportBlock, block_id, marks, pause)

struct ScriptExportText {
    std::string file_name;
    std::string content;
    // Without their numbers.
    std::vector<std::string> references;
    // For the page's Word files; of Markdown only.
    std::vector<ScriptExportBlock> blocks;
};
RECORD(ScriptExportText, file_name, content, references, blocks)

// The sources are those that the script cites.
ScriptExportText export_text(const Script& script, const std::vector<SourceRecord>& sources,
                             ScriptExportFormat format);

// The text as it is to be said: with the words that stand for terms, abbreviations and units.
std::string spoken_text(const ScriptBlock& block);

// Beside the other documents of the script's project, under a name that was free. A name that is too long
// loses its end, but never the mark behind it.
std::filesystem::path save_export_file(AppContext& context, const std::string& script_id,
                                       std::string_view file_name, std::string_view bytes,
                                       std::string_view mark = "");

}
