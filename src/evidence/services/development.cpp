#include "evidence/services/development.h"

#include "core/development.h"
#include "core/settings.h"
#include "evidence/services/requests.h"

namespace vellamor::evidence
{

bool set_dev_endpoints(AppContext& context, const DevEndpointsArgs& args)
{
    require_development(context);
    context.database.write([&](Transaction& transaction) {
        Endpoints now = endpoints(transaction);
        const auto change = [&](auto wanted, auto member) {
            if (args.*wanted)
                now.*member = (args.*wanted)->empty() ? default_endpoints().*member : *(args.*wanted);
        };
        change(&DevEndpointsArgs::pubmed, &Endpoints::pubmed);
        change(&DevEndpointsArgs::crossref, &Endpoints::crossref);
        change(&DevEndpointsArgs::openalex, &Endpoints::openalex);
        change(&DevEndpointsArgs::orcid, &Endpoints::orcid);
        settings::set(transaction, "evidence.endpoints", now);
    });
    return true;
}

}
