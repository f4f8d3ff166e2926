#include "core/egress/retry_after.h"

#include "core/text.h"

namespace vellamor
{

std::optional<std::chrono::seconds> pause_asked_for(const EgressResponse& response)
{
    constexpr std::uint64_t A_DAY = 24 * 60 * 60;
    std::string text = response.header("retry-after").value_or("");
    if (text.starts_with('+'))
        text.erase(0, 1);
    // May also be a date, which nobody waits for.
    const auto seconds = text::to_number<std::uint64_t>(text);
    return seconds ? std::optional(std::chrono::seconds(std::min(*seconds, A_DAY))) : std::nullopt;
}

}
