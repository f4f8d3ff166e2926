#pragma once

#include <string>

namespace vellamor::privacy
{

// A number as it is said, or a word of one.
inline const std::string NUMBER_WORD =
    R"( (?: cero | uno | dos | tres | cuatro | cinco | seis | siete | ocho | nueve | diez | once
    | doce | trece | catorce | quince | dieci\p{L}{3,6} | veint[ei]\p{L}{0,7} | treinta | cuarenta | cincuenta | sesenta
    | setenta | ochenta | noventa | (?: dos | tres | cuatro | seis | sete | ocho | nove ) cientos | quinientos | cien(?:to)? | mil | mill[oó]n(?:es)? ) )";

}
