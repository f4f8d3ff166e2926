#pragma once

#include "core/store/store.h"
#include "domain/records/profiles.h"
#include "domain/records/projects.h"

namespace vellamor::editorial
{

struct ConflictMatch {
    ConflictDisclosure conflict;
    // As the author has written them.
    std::vector<std::string> matched_terms;
    bool in_period = false;
};
RECORD(ConflictMatch, conflict, matched_terms, in_period)

// Which of the author's declared conflicts of interest a text touches, and what it must state therefore.
struct ConflictsMatchResult {
    std::vector<ConflictMatch> matches;
    std::vector<std::string> statements;
    bool sponsored = false;
    std::optional<std::string> sponsorship_notice;
};
RECORD(ConflictsMatchResult, matches, statements, sponsored, sponsorship_notice)

// The day is written 2024-03-01.
ConflictsMatchResult match_terms(const std::vector<ConflictDisclosure>& disclosures, std::string_view text,
                                 std::string_view day);

// What the author has declared.
std::vector<ConflictDisclosure> disclosures_of(Queries& database, const Identity& author);

// Those of the author. Without a day, or with what is none, today counts.
ConflictsMatchResult match_conflicts(Transaction& transaction, std::string_view text,
                                     const std::optional<std::string>& day);

struct ConflictsMatchArgs {
    std::optional<std::string> text;
    std::optional<std::string> script_id;
    std::optional<std::string> date;
};
RECORD(ConflictsMatchArgs, text, script_id, date)

// Of a text, or of a script as it is stored.
ConflictsMatchResult find_conflicts(AppContext& context, const ConflictsMatchArgs& args);

}
