#pragma once

#include "evidence/review/signature.h"

namespace vellamor::evidence
{

// Reviews a piece again when something has changed that it rests on, and tells when its approval has ended by
// that.
void watch_reviews(const std::shared_ptr<const SigningKeys>& keys);

}
