#pragma once

#include "editorial/documents/import_text.h"
#include "editorial/documents/patience.h"

namespace vellamor::editorial
{

// The text, the headings and the notes of a Word document. Nothing that it refers to is loaded, nothing in it
// is run.
ImportedText docx_text(std::string_view bytes, const Patience& patience = Patience());

// From the name of a paragraph's style; 0 for what is no heading.
std::uint8_t heading_level(std::string_view style);

}
