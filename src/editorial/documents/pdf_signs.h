#pragma once

#include "editorial/documents/patience.h"
#include "editorial/documents/pdf_lines.h"

#include <string>
#include <string_view>
#include <vector>

// What the text of a PDF loses: "125 µg" may come as "125 mg", since a font showed the "m" as a "µ", and
// "10⁹/L" as "109/L", since the "9" was only drawn smaller and higher.
namespace vellamor::editorial
{

// A part of a line that means something else than its letters say.
struct PdfSign {
    // What stands around it, by which it is found again.
    std::string before;
    std::string letters;
    std::string after;
    std::string meant;
};

// From the layout that pdftohtml tells as XML, and the lines on each of its pages.
std::vector<PdfSign> signs_in_layout(const std::string& xml,
                                     const std::vector<std::vector<PdfLine>>& lines = {});

// The text with what was meant. Line breaks and blanks may stand elsewhere than in the layout.
std::string with_signs(const std::string& text, const std::vector<PdfSign>& signs,
                       const Patience& patience = Patience());

}
