#pragma once

#include "editorial/documents/import_text.h"

namespace vellamor
{

class AppContext;

}

namespace vellamor::editorial
{

// The text that a PDF brings with it, read by a program of its own. Scanned pages have none.
ImportedText pdf_text(AppContext& context, std::string_view bytes);

// What is left of a reading that was cut off. Only to be called while nobody reads.
void remove_abandoned_pdfs(const AppContext& context);

}
