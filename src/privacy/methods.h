#pragma once

#include "core/router.h"
#include "privacy/pictures/picture_reader.h"
#include "privacy/resolution_memory.h"
#include "privacy/text_search.h"

namespace vellamor::privacy
{

void register_methods(AppContext& context, Router& router, const std::shared_ptr<TextSearch>& search,
                      const std::shared_ptr<ResolutionMemory>& memory,
                      const std::shared_ptr<PictureReader>& reader,
                      const std::shared_ptr<const Scanner>& scanner);

}
