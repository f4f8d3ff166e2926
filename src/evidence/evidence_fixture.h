#pragma once

#include "core/context_fixture.h"
#include "core/settings.h"
#include "domain/services/literature_fixture.h"
#include "evidence/component.h"

namespace vellamor::evidence
{

// The component with services that a test makes up.
class EvidenceFixture : public ContextFixture
{
protected:
    EvidenceFixture()
    {
        settings::set(context, "evidence.endpoints", literature.addresses());
        register_component(context, router);
    }

    SourceRecord resolve(const std::string& identifier)
    {
        return call<SourceRecord>("evidence.source_resolve",
                                  fmt::format(R"({{"identifier":{}}})", to_json(identifier)));
    }

    template <class Result = Json>
    Result call_with(std::string_view method, const std::string& id)
    {
        return call<Result>(method, fmt::format(R"({{"id":"{}"}})", id));
    }

    void fail(const std::vector<SourceProvider>& services)
    {
        for (const SourceProvider service : services)
            literature.set(service, {.status = 400});
    }

    Literature literature;
};

}
