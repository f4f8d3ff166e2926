#pragma once

#include "domain/records/edls.h"

namespace vellamor::timeline
{

// What an edit writes into its picture, in the order of time.
std::string texts_in_picture(const EditDecisionList& edl);

}
