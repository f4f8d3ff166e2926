#pragma once

#include "core/json.h"

#include <map>
#include <optional>
#include <string>

namespace vellamor
{

struct EgressResponse {
    int status = 0;
    // Names in lower case; of a header that comes twice, the last. Values that aren't plain ASCII are left
    // out.
    std::map<std::string, std::string, std::less<>> headers;
    std::string body;

    bool succeeded() const { return status >= 200 && status < 300; }

    std::optional<std::string> header(std::string_view name) const;
    Json json() const;
    // Bad bytes come out as U+FFFD.
    std::string text() const;
};

}
