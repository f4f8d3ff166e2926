#pragma once

#include "core/describe.h"

namespace vellamor
{

CHOICE(AssetClass, ORIGINAL, PROXY, DERIVED, EXPORT, IMPORTED)
CHOICE(AssetKind, VIDEO, AUDIO, IMAGE, SUBTITLE, DOCUMENT, WAVEFORM, MANIFEST, TRANSCRIPT, SLIDES, FONT,
       OTHER)

// A file that the system keeps for a project.
struct Asset {
    std::string id;
    std::optional<std::string> project_id;
    AssetClass class_{};
    AssetKind kind{};
    std::string path;
    std::int64_t size_bytes = 0;
    std::optional<std::string> sha256;
    std::optional<std::string> mime;
    std::optional<double> duration_ms;
    std::optional<std::int64_t> width;
    std::optional<std::int64_t> height;
    std::optional<std::string> derived_from;
    std::optional<std::string> license;
    bool present = true;
    std::string created_at;
};
RECORD(Asset, id, project_id, class_, kind, path, size_bytes, sha256, mime, duration_ms, width, height,
       derived_from, license, present, created_at)
DOCUMENT(Asset)

}
