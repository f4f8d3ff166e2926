#pragma once

#include <string>

namespace vellamor::privacy
{

// One capitalised word of a name, as part of a pattern: "García", "O'Brien", "Fernández-Castillo".
inline const std::string NAME_WORD =
    "(?: [A-Z]['’] )? [A-ZÁÉÍÓÚÑÜ][a-záéíóúñüç]+ (?: - [A-ZÁÉÍÓÚÑÜ][a-záéíóúñüç]+ )?";

}
