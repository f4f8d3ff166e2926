#pragma once

#include "core/context.h"

namespace vellamor::evidence
{

// Reviews a piece again when something has changed that it rests on, and tells when its approval has ended by
// that.
void watch_reviews(AppContext& context);

}
