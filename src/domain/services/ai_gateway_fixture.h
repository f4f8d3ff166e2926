#pragma once

#include "core/json.h"
#include "domain/services/ai_gateway.h"

namespace vellamor
{

// For tests: answers what they want.
class FixedGateway : public AiGateway
{
public:
    std::optional<ProviderSummary> route(AiTask) override { return ProviderSummary{.label = "Prueba"}; }

    AiResponse execute(const std::string&, const JobHandle&) override
    {
        while_waiting();
        return {.model = "modelo", .output = parse_json(answer)};
    }

    AiResponse send_covered(AiRequest, const JobHandle&) override { return {}; }

    bool cancel(const std::string&) override { return false; }

    std::string answer;
    AiRequest request;
    // What the user does before the answer comes.
    std::function<void()> while_waiting = [] {};

private:
    PendingAiRequest keep(AiRequest wanted, std::any kept) override
    {
        request = std::move(wanted);
        context = std::move(kept);
        return {.token = "token"};
    }

    std::any take(const std::string&, const std::type_info&) override { return std::exchange(context, {}); }

    std::any context;
};

}
