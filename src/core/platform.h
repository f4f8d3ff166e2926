#pragma once

#include "core/records/platform.h"

#include <functional>

namespace vellamor
{

class AppContext;

namespace platform
{

// What a component can do on this computer, asked anew for every report.
using CapabilitySource = std::function<std::vector<Capability>()>;

void register_capabilities(AppContext& context, CapabilitySource source);
// For what is read or put right at the start. What fails there is logged and stands in the report, and the
// program goes on without it.
void try_at_start(AppContext& context, const std::function<void()>& work);

// In the order of their ids.
std::vector<Capability> capabilities(const AppContext& context);

std::pair<HardwareProfile, std::string> classify_profile(std::uint32_t cpu_cores, std::int64_t ram_bytes,
                                                         bool has_hardware_encoder);

// Of this computer. At least one, since the system may not tell.
std::uint32_t processors();
std::int64_t memory_bytes();

// That of the processor, such as "x86_64".
std::string architecture();

// Never fails and takes some seconds at most: what can't be found out is reported so.
PlatformReport report(const AppContext& context);

}

}
