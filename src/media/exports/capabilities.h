#pragma once

#include "core/records/platform.h"

namespace vellamor::media
{

// What can be exported on this computer, and what no export does.
std::vector<Capability> export_capabilities();

}
