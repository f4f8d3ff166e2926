#pragma once

#include "core/store/store.h"
#include "domain/records/scripts.h"
#include "editorial/documents/import_text.h"

namespace vellamor::editorial
{

// What a Word file says of itself when it was a script here (ui/src/views/escritorio/word.ts).
inline constexpr std::string_view WORD_MARK = "Guion exportado desde Vellamor";
// With a last line that tells a script of ours from any other Markdown, and whether it is as it left.
std::string with_export_mark(std::string markdown);

// A script that left as Markdown (script_export.h) comes back as it was: with its kinds, notes, pauses and
// sources. Sources that aren't in the library any more stand among the notes. Nothing for any other document.
std::optional<Script> read_exported_script(Queries& database, std::string_view markdown);
// The same for the paragraphs of a Word file with the mark above. What somebody has added to it is text.
Script read_exported_word(Queries& database, const std::vector<ImportParagraph>& paragraphs);

}
