#pragma once

#include <string>

namespace vellamor::privacy
{

// What announces a telephone, "tel", "móvil", by words/phone_words.txt: alternatives for a pattern.
const std::string& phone_words();

}
