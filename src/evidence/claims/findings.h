#pragma once

#include "domain/records/reviews.h"

namespace vellamor::evidence
{

// Of whoever claims a cause. Earlier versions said the first of a study of which nobody knows the kind too.
inline constexpr std::string_view NO_EXPERIMENT =
    "La frase afirma causa y efecto, pero la fuente enlazada es observacional o no experimental.";
inline constexpr std::string_view UNKNOWN_DESIGN =
    "La frase afirma causa y efecto, y no se sabe de qué tipo es el estudio enlazado.";

// Whether what was decided of one holds for the other too.
bool is_same_finding(const ReviewFinding& earlier, const ReviewFinding& finding);

// Whether it stands between a claim and its confirmation.
bool is_obstacle(const ReviewFinding& finding);

}
