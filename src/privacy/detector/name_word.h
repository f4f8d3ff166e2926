#pragma once

#include <string>

namespace vellamor::privacy
{

// One capitalised word of a name, as part of a pattern: "García", "O'Brien", "Fernández-Castillo", "Mª".
inline const std::string NAME_WORD =
    "(?: M\\.?ª | (?: [A-Z]['’] )? [A-ZÁÉÍÓÚÑÜ][a-záéíóúñüç]+ (?: - [A-ZÁÉÍÓÚÑÜ][a-záéíóúñüç]+ )? )";

}
