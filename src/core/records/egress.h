#pragma once

#include "core/describe.h"

namespace vellamor
{

// The purpose of a request; a destination is allowed for its purpose only.
CHOICE(EgressCategory, BIBLIOGRAPHY, AI_TEXT, MODEL_DOWNLOAD, AUDIO_TRANSCRIPTION)
CHOICE(EgressVerdict, ALLOWED, BLOCKED_HOST, BLOCKED_CONTENT_TYPE, BLOCKED_PRIVACY, BLOCKED_NO_CONSENT,
       BLOCKED_OFFLINE_MODE, BLOCKED_SCHEME)

// What left the machine, or was kept from leaving it. Never holds a body, a query, a header or a key.
struct EgressLogEntry {
    std::string id;
    std::string at;
    EgressCategory category{};
    std::string host;
    std::string method;
    std::string path;
    EgressVerdict verdict{};
    std::int64_t request_bytes = 0;
    std::optional<std::string> content_type;
    std::optional<std::uint16_t> status;
    std::optional<std::string> consent_id;
    std::string origin;
};
RECORD(EgressLogEntry, id, at, category, host, method, path, verdict, request_bytes, content_type, status,
       consent_id, origin)

// A host that begins with a dot stands for every host under that domain.
struct AllowedHost {
    std::string host;
    EgressCategory category{};
};
RECORD(AllowedHost, host, category)

}
