#pragma once

#include "editorial/documents/import_text.h"

namespace vellamor::editorial
{

// The text and the headings of a Word document. Nothing that it refers to is loaded, nothing in it is run.
ImportedText docx_text(std::string_view bytes);

// From the name of a paragraph's style; 0 for what is no heading.
std::uint8_t heading_level(std::string_view style);

}
