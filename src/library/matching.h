#pragma once

#include <string>
#include <string_view>

namespace vellamor::library
{

// The form in which names, keywords and titles are compared: words in small letters, parted by one blank,
// without the accents that vowels have. "¡Hola, MUNDO! Ñandú" becomes "hola mundo ñandu".
std::string lower_words(std::string_view text);

// What somebody has typed, in one line and without blanks that say nothing.
std::string single_blanks(std::string_view text);

}
