#pragma once

#include "evidence/review/reviewing.h"

// May a piece leave, and what goes with it?
namespace vellamor::evidence
{

// To all that let pieces leave. They ask by review_clearance().
void offer_clearance(const std::shared_ptr<const SigningKeys>& keys);

CompanionReferences companions_of(const Reviewed& reviewed);

}
