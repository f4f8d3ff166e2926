#pragma once

#include <string>
#include <string_view>

namespace vellamor
{

// What somebody has called it, without what the program puts beside it ("Hilo: …", "… (copia)"). Nothing for
// a name that only the program or a camera gave it, which says nothing of its subject.
std::string own_title(std::string_view title);

// How a text begins, as a title. Shows where it breaks off.
std::string opening_title(std::string_view text, std::size_t longest);

}
