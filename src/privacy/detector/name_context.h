#pragma once

#include "core/pattern.h"

// What the words around a name say about who bears it.
namespace vellamor::privacy
{

// "Pérez et al.", "Pérez y col.", "Pérez & García", "Pérez (2019)", "Pérez MA,": authors, not patients.
bool is_cited(std::string_view text, const Span& name);
// "Enfermedad de Carlos López", "Hospital Gregorio Marañón": things that bear a name.
bool names_a_thing(std::string_view text, const Span& name);

// "El niño Unai Lasa", "Nicanor Baeza, de 82 años"
bool is_told_as_patient(std::string_view text, const Span& name);

// "su marido, Curro", "mi vecina Casta": whatever is written with a capital there, and nobody public.
bool follows_relative(std::string_view text, std::size_t name);

enum class Bearer { PUBLIC, ANYBODY, PATIENT };

Bearer bearer_of(std::string_view text, const Span& name);
// Whether that is PUBLIC.
bool is_named_for_role(std::string_view text, const Span& name);

}
