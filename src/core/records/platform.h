#pragma once

#include "core/describe.h"

namespace vellamor
{

CHOICE(Availability, AVAILABLE, DEGRADED, UNTESTED, MISSING_REQUIREMENT, UNSUPPORTED, EXPERIMENTAL)

// Something that the program can do, or can't on this computer; the note says why and what would help.
struct Capability {
    std::string id;
    std::string label;
    Availability availability{};
    std::string note;
    std::optional<std::string> implementation;
};
RECORD(Capability, id, label, availability, note, implementation)

CHOICE(HostKind, DESKTOP, BROWSER_DEV)
CHOICE(HardwareProfile, BASICO, ACELERADO, PROFESIONAL)

struct PlatformReport {
    HostKind host{};
    std::string os;
    std::string os_version;
    std::string arch;
    std::string display_server;
    std::uint32_t cpu_cores = 1;
    std::int64_t ram_bytes = 0;
    HardwareProfile profile{};
    std::string profile_note;
    std::optional<std::string> ffmpeg_version;
    std::vector<Capability> capabilities;
    std::string app_version;
};
RECORD(PlatformReport, host, os, os_version, arch, display_server, cpu_cores, ram_bytes, profile,
       profile_note, ffmpeg_version, capabilities, app_version)

}
