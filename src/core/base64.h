#pragma once

#include <string>
#include <string_view>

namespace vellamor
{

// The bytes of a file that the page hands over as Base64. Anything but the one exact way to write them is
// refused.
std::string decode_content(std::string_view content_b64,
                           std::string_view refusal = "El contenido del archivo no se ha podido leer.");

}
