#pragma once

#include "ai/gateway.h"

namespace vellamor::ai
{

// A harmless text for the provider, whatever it serves. The user sees and allows it like any other.
PendingAiRequest prepare_connection_test(AppContext& context, Gateway& gateway,
                                         const std::string& provider_id);
ProviderTestResult test_connection(Gateway& gateway, const std::string& token);

}
