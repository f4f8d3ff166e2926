#pragma once

#include "core/pattern.h"

namespace vellamor::privacy
{

struct Address {
    Span span;
    // A street's kind or a floor says so. Else only what stands around it can tell: "Estafeta 60".
    bool is_sure = false;
};

// People tell an address in parts, in whatever order: "portal 14 de la calle Estafeta", "Barrio Elexalde 9,
// bajo B". What stands next to each other belongs together.
std::vector<Address> read_addresses(std::string_view text);

}
