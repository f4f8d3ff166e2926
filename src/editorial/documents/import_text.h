#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace vellamor::editorial
{

struct ImportParagraph {
    std::string text;
    // From 1 to 6 for a heading.
    std::uint8_t level = 0;
    // Of the foot or the end of a page, for the paragraph before.
    bool is_note = false;

    bool operator==(const ImportParagraph&) const = default;
};

// What a reader makes of a document, and what the author should know of it.
struct ImportedText {
    std::vector<ImportParagraph> paragraphs;
    std::vector<std::string> warnings;
    // Those that ask for something to be done.
    std::vector<std::string> serious;
    // Sentences with a figure or a sign that may have been read wrongly.
    std::vector<std::string> doubtful;
    // It left this program as a script (exported_script.h).
    bool is_own_script = false;
};

// A reader puts it before what it isn't sure of.
inline constexpr char32_t DOUBT = 0xFDD0;
// Takes those marks away, and notes the sentences that they stood in.
void settle_doubts(ImportedText& document);

// Without what can't be seen, and with single blanks.
std::string clean_text(std::string_view text);

std::vector<ImportParagraph> plain_text_paragraphs(std::string_view text);
ImportedText markdown_text(std::string_view text);

// The phrases with which texts try to give orders to an AI assistant.
std::vector<std::string> detect_ai_instructions(std::string_view text);

// Where one text ends and the next begins, whatever system wrote it: only line feeds remain.
std::string with_line_feeds(std::string_view text);

}
