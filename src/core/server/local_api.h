#pragma once

#include "core/id.h"

#include <fmt/format.h>

#include <atomic>
#include <cstdlib>
#include <cstring>
#include <optional>

namespace vellamor
{

// What the page needs to know of the local server.
struct LocalApi {
    explicit LocalApi(bool dev_mode) : token(chosen_token(dev_mode)) {}

    // Opens the server's addresses. Only the development server lets it be chosen.
    const std::string token;
    // None until the server listens.
    std::atomic<std::uint16_t> port = 0;

    std::optional<std::string> address() const
    {
        return port == 0 ? std::nullopt : std::optional(fmt::format("http://127.0.0.1:{}", port.load()));
    }

private:
    static std::string chosen_token(bool dev_mode)
    {
        const char* chosen = dev_mode ? std::getenv("VELLAMOR_DEV_TOKEN") : nullptr;
        return chosen && std::strlen(chosen) > 2 ? chosen : random_hex(16);
    }
};

}
