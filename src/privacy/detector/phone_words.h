#pragma once

#include <string>

namespace vellamor::privacy
{

// What announces a telephone, "tel", "móvil", by words/phone_words.txt: alternatives for a pattern.
const std::string& phone_words();

// "su móvil es el", "llámame al"
bool is_called_phone(std::string_view text, std::size_t number);

}
