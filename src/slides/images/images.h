#pragma once

#include "core/uploads.h"

namespace vellamor::slides
{

// The pictures that a project's decks may show, each with its licence.
void register_images(AppContext& context, Router& router, const std::shared_ptr<Uploads>& uploads);

}
