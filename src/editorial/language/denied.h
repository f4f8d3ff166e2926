#pragma once

#include "domain/spanish/prose.h"

namespace vellamor::editorial
{

// Whether an author only tells what others believe: "Mito: los antibióticos curan la gripe." "Esta bebida
// limpia tu hígado. Eso dice un vídeo, y no es cierto."
bool is_taken_back(const std::vector<prose::Sentence>& sentences, std::size_t index);

}
