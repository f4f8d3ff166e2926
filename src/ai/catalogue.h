#pragma once

#include "domain/records/ai.h"

// What is known of the services beforehand.
namespace vellamor::ai
{

ProviderDefaults provider_defaults(AiProviderKind kind);

ProviderCapabilities capabilities_of(AiProviderKind kind, std::optional<double> input_price,
                                     std::optional<double> output_price);

// The relay chooses the model by what the task needs: "fast", "balanced" or "best".
std::string_view tier_of(AiTask task);
std::map<std::string, std::string> tiers();

const std::vector<AiTask>& all_tasks();

}
