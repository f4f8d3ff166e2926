#include "core/bench.h"
#include "core/id.h"
#include "core/settings.h"
#include "core/store/store.h"
#include "core/temporary_folder.h"
#include "domain/services/literature_fixture.h"
#include "domain/summaries.h"
#include "evidence/services/pubmed.h"
#include "evidence/sources/checking.h"
#include "evidence/sources/rules.h"
#include "evidence/sources/search.h"

namespace vellamor::evidence
{

namespace
{

struct EvidenceBench {
    const TemporaryFolder folder;
    AppContext context{
        {.data_dir = folder.path(), .secrets = std::make_shared<MemoryStore>(), .allow_loopback = true}};
    Requests requests{context};
};

const Bench asking("sources: services that need 100 ms for each answer", [] {
    EvidenceBench bench;
    Literature literature;
    settings::set(bench.context, "evidence.endpoints", literature.addresses());
    literature.add({.title = "Sal y presión", .doi = "10.1000/sal", .pmid = "7", .openalex_id = "W5"});
    for (const SourceProvider service :
         {SourceProvider::PUBMED, SourceProvider::CROSSREF, SourceProvider::OPENALEX})
        literature.set(service, {.delay_ms = 100});
    // It is asked for the numbers first, and then for the articles.
    const auto ask_pubmed = [&](std::string_view query) {
        const auto found = pubmed::search(bench.requests, query, "relevance", 10, {});
        pubmed::fetch(bench.requests, found.ids, {});
    };
    compare(
        "a search, beside PubMed alone", [&] { search_sources(bench.requests, {.query = "sal"}); },
        [&] { ask_pubmed("sal"); }, 1.1);
    compare(
        "a DOI, beside PubMed alone", [&] { resolve_source(bench.requests, "10.1000/sal"); },
        [&] { ask_pubmed("\"10.1000/sal\"[AID]"); }, 1.1);
});

const Bench listing("sources: a library of 10,000, listed for the page", [] {
    EvidenceBench bench;
    SourceRecord source = new_source(SourceProvider::PUBMED);
    source.title = "Efecto de la restricción de sal sobre la presión arterial en personas mayores";
    for (int count = 0; count < 6; ++count)
        source.authors.push_back({.family = "García López", .given = "Ana María"});
    for (int count = 0; count < 300; ++count)
        source.abstract_text = source.abstract_text.value_or("") + "presión ";
    bench.context.database.write([&](Transaction& transaction) {
        for (int count = 0; count < 10'000; ++count) {
            source.id = new_id();
            source.doi = fmt::format("10.1000/{}", count);
            store::save(bench.context, transaction, source);
        }
    });
    report("as JSON", best_ms([&] { to_json(store::source_summaries(bench.context, {})); }), "ms");
    report("beside the whole sources",
           best_ms([&] { to_json(store::list_all<SourceRecord>(bench.context)); }), "ms");
});

}

}
