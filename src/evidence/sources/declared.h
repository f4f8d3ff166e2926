#pragma once

#include "domain/identifiers.h"
#include "domain/records/sources.h"
#include "evidence/services/requests.h"

// References that somebody has typed, and what is kept beside each source.
namespace vellamor::evidence
{

struct ManualSourceArgs {
    std::string title;
    std::vector<std::string> authors;
    std::optional<std::string> journal;
    std::optional<std::int32_t> year;
    std::optional<std::string> url;
    std::optional<std::string> identifier;
    std::optional<EvidenceType> evidence_type;
};
RECORD(ManualSourceArgs, title, DEFAULTED(authors), journal, year, url, identifier, evidence_type)

struct DeclaredSourceOutcome {
    SourceRecord source;
    SourceValidationStatus outcome{};
    std::string message;
};
RECORD(DeclaredSourceOutcome, source, outcome, message)

DeclaredSourceOutcome add_declared(Requests& requests, ManualSourceArgs args);

// The one that was declared for a reference which no service has confirmed yet.
std::optional<identifiers::SourceIdentifier> declared_identifier(Queries& database, const std::string& id);

struct DeclaredAgain {
    SourceRecord source;
    // Those that may know of a retraction and couldn't be asked.
    std::vector<SourceProvider> silent;
};

// Nothing when none could be asked.
std::optional<DeclaredAgain> check_declared_again(Requests& requests, const SourceRecord& declared,
                                                  const identifiers::SourceIdentifier& identifier,
                                                  const JobHandle& job);

struct SourceMeta {
    std::optional<std::string> declared_title;
    std::optional<std::string> resolved_title;
    std::optional<std::string> validation_note;
    bool has_fulltext = false;
    std::optional<std::string> fulltext_origin;
    std::optional<std::string> fulltext_license;
    std::optional<std::string> fulltext_added_at;
};
RECORD(SourceMeta, declared_title, resolved_title, validation_note, has_fulltext, fulltext_origin,
       fulltext_license, fulltext_added_at)

SourceMeta source_meta(Queries& database, const std::string& id);

struct FulltextSetArgs {
    std::string source_id;
    std::string text;
    std::string origin;
    std::optional<std::string> license;
};
RECORD(FulltextSetArgs, source_id, text, origin, license)

SourceRecord set_fulltext(AppContext& context, const FulltextSetArgs& args);
SourceRecord clear_fulltext(AppContext& context, const std::string& id);

}
