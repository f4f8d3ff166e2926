#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace vellamor::privacy
{

// A text as people read it: without what nobody sees, such as the soft hyphens of a PDF file, with blanks in
// "#AnaPérezGil", and with plain characters for "Mar&iacute;a", "ana&#64;correo.es" and "６００".
struct ReadText {
    explicit ReadText(std::string_view source);

    std::string text;
    // Where each byte comes from, and where the text ends.
    std::vector<std::size_t> origins;
};

}
