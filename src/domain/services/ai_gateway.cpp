#include "domain/services/ai_gateway.h"

namespace vellamor
{

std::string model_name(const ProviderSummary& provider)
{
    if (provider.id != CLOUD_PROVIDER_ID)
        return provider.model;
    if (provider.model == "fast")
        return "rápido";
    if (provider.model == "balanced")
        return "equilibrado";
    return provider.model == "best" ? "máxima calidad" : provider.model;
}

}
