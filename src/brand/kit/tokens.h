#pragma once

#include "brand/kit/contrast.h"

namespace vellamor::brand
{

// The brand for other design programs, in the form on which their makers have agreed (Design Tokens).
Json design_tokens(const BrandKit& kit, const VisualIdentity& look, const std::vector<ContrastCheck>& checks);

}
