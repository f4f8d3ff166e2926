#include "evidence/sources/methods.h"

#include "core/platform.h"
#include "core/settings.h"
#include "evidence/services/development.h"
#include "evidence/sources/checking.h"
#include "evidence/sources/declared.h"
#include "evidence/sources/deletion.h"
#include "evidence/sources/orcid_import.h"
#include "evidence/sources/search.h"

namespace vellamor::evidence
{

namespace
{

struct ProviderKeyArgs {
    std::string provider;
    std::string key;
};
RECORD(ProviderKeyArgs, provider, key)

}

void register_sources(AppContext& context, Router& router, const std::shared_ptr<Requests>& requests)
{
    context.jobs.add(REVALIDATE_ALL, [requests](AppContext&, const JobHandle& job) {
        return revalidate_all(*requests, job);
    });
    router.add("evidence.revalidate_all", [](AppContext& context) {
        return context.jobs.enqueue(REVALIDATE_ALL,
                                    {.title = "Revalidar todas las fuentes", .subject = "sources"});
    });
    router.add("evidence.source_resolve", [requests](AppContext&, const IdentifierArg& args) {
        return resolve_source(*requests, args.identifier);
    });
    router.add("evidence.source_revalidate",
               [requests](AppContext&, const IdArg& args) { return revalidate_source(*requests, args.id); });
    router.add("evidence.source_search", [requests](AppContext&, const SourceSearchArgs& args) {
        return search_sources(*requests, args);
    });
    router.add("evidence.source_add_declared", [requests](AppContext&, const ManualSourceArgs& args) {
        return add_declared(*requests, args);
    });
    router.add("evidence.source_meta",
               [](AppContext& context, const IdArg& args) { return source_meta(context, args.id); });
    router.add("evidence.source_fulltext_set", set_fulltext);
    router.add("evidence.source_fulltext_clear",
               [](AppContext& context, const IdArg& args) { return clear_fulltext(context, args.id); });
    router.add("evidence.source_delete",
               [](AppContext& context, const IdArg& args) { return delete_source(context, args.id); });
    router.add("evidence.orcid_fetch", [requests](AppContext&, const OrcidArg& args) {
        return import_orcid(*requests, args.orcid_id);
    });
    router.add("evidence.provider_key_set", [requests](AppContext&, const ProviderKeyArgs& args) {
        return requests->set_key(args.provider, args.key);
    });
    router.add("evidence.dev_endpoints", set_dev_endpoints);
}

}
