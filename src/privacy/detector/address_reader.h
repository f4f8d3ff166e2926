#pragma once

#include "privacy/detector/address_words.h"

namespace vellamor::privacy
{

struct Address {
    Span span;
    // A street's kind or a floor says so. Else only what stands around it can tell: "Estafeta 60".
    bool is_sure = false;
};

// People tell an address in parts, in whatever order: "portal 14 de la calle Estafeta", "Barrio Elexalde 9,
// bajo B". What stands next to each other belongs together.
std::vector<Address> read_addresses(std::string_view text, const std::vector<AddressToken>& tokens);

// Where neither a street's name nor a number tells a home, the way there does: "vive encima de la panadería
// de la plaza", "es la última casa del camino del molino, la del balcón azul".
std::vector<Span> read_ways(std::string_view text, const std::vector<AddressToken>& tokens);

// "Pasaje Storni 3350, fondo, al lado del galpón": where an address ends that goes on with the way there.
std::size_t end_with_way(std::string_view text, const std::vector<AddressToken>& tokens, std::size_t end);
// "vive en el albergue de la calle Zorroaga 3": where an address begins that starts with the way there, here
// at "el albergue".
std::size_t start_with_way(std::string_view text, const std::vector<AddressToken>& tokens, std::size_t start);

}
