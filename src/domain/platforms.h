#pragma once

#include "core/store/database.h"
#include "domain/records/networks.h"

namespace vellamor
{

inline constexpr const char* PLATFORM_SPECS_SETTING = "editorial.platform_specs";

std::vector<PlatformTextSpec> default_platform_specs();
// Those of the user, or the ones that come with the program.
std::vector<PlatformTextSpec> platform_specs(Queries& database);

}
