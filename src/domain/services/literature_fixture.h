#pragma once

#include "core/egress/test_server_fixture.h"
#include "domain/records/focus_areas.h"
#include "domain/records/sources.h"

#include <set>

namespace vellamor
{

// What a made-up work is to the services. One that has no number of a service is unknown to it.
struct MadeUpWork {
    std::string title;
    std::string doi;
    std::string pmid;
    std::string pmcid;
    std::string openalex_id;
    std::string family = "Ruiz";
    std::string abstract_text = "Un resumen.";
    std::int32_t year = 2024;
    // As PubMed and Crossref tell it.
    bool is_retracted = false;
    // Only as Crossref tells it: "correction", "expression_of_concern".
    std::string update;
};
RECORD(MadeUpWork, title, DEFAULTED(doi), DEFAULTED(pmid), DEFAULTED(pmcid), DEFAULTED(openalex_id),
       DEFAULTED(family), DEFAULTED(abstract_text), DEFAULTED(year), DEFAULTED(is_retracted),
       DEFAULTED(update))

// A heading of the thesaurus that belongs to PubMed. Its number is "D" with digits.
struct MadeUpHeading {
    std::string ui;
    std::string name;
    std::string scope_note = "Una nota.";
    std::vector<std::string> entry_terms;
};
RECORD(MadeUpHeading, ui, name, DEFAULTED(scope_note), DEFAULTED(entry_terms))

// How a service answers from now on.
struct ServiceMood {
    // 200, or what it refuses with; 0 when it says nothing at all.
    int status = 200;
    std::int64_t delay_ms = 0;
};
RECORD(ServiceMood, DEFAULTED(status), DEFAULTED(delay_ms))

// For tests: PubMed, Crossref, OpenAlex and ORCID on this machine, in the forms of their public
// documentation. The setting "evidence.endpoints" leads there:
//
//     const Literature literature;
//     literature.add({.title = "Sal y tensión", .doi = "10.1000/sal", .pmid = "7"});
//     settings::set(context, "evidence.endpoints", literature.addresses());
//
// build/literature is the same as a program, for the browser.
class Literature
{
public:
    Literature();

    std::map<std::string, std::string> addresses() const;

    // One with the same title takes the place of the old one.
    void add(const MadeUpWork& work);
    void add(const MadeUpHeading& heading);
    void forget_all();
    void set(SourceProvider service, const ServiceMood& mood);

    std::vector<TestServer::Request> requests(SourceProvider service) const;

private:
    using Reply = TestServer::Reply;
    using Request = TestServer::Request;
    using Parameters = std::map<std::string, std::string>;

    Reply serve(SourceProvider service, const Request& request);
    Reply pubmed(std::string_view path, const Parameters& parameters) const;
    Reply thesaurus(std::string_view path, const Parameters& parameters) const;
    Reply crossref(std::string_view path, const Parameters& parameters) const;
    Reply openalex(std::string_view path, const Parameters& parameters) const;
    Reply orcid(std::string_view path) const;
    std::vector<MadeUpWork> found_by(std::string_view query) const;

    mutable std::mutex mutex;
    std::vector<MadeUpWork> works;
    std::vector<MadeUpHeading> headings;
    std::map<SourceProvider, ServiceMood> moods;
    // One for each, so that a slow service keeps no other waiting.
    std::map<SourceProvider, TestServer> servers;
};

}
