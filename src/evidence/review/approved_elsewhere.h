/*
 * Registers two services with the context, both sharing the given keys.
 */
#pragma once

#include "evidence/review/signature.h"

namespace vellamor::evidence
{

void offer_signatures(const std::shared_ptr<SigningKeys>& keys);

}
