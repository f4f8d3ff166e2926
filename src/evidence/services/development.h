#pragma once

#include "core/context.h"

// For trying the component with services that somebody plays on this machine.
namespace vellamor::evidence
{

struct DevEndpointsArgs {
    std::optional<std::string> pubmed;
    std::optional<std::string> crossref;
    std::optional<std::string> openalex;
    std::optional<std::string> orcid;
};
RECORD(DevEndpointsArgs, pubmed, crossref, openalex, orcid)

// An empty address brings back the usual one.
bool set_dev_endpoints(AppContext& context, const DevEndpointsArgs& args);

}
