#pragma once

#include "domain/records/pieces.h"
#include "domain/records/scripts.h"
#include "domain/records/sessions.h"
#include "domain/records/sources.h"

namespace vellamor
{

// What lists show of a script. One that holds only notes has no duration and no word count to show.
struct ScriptSummary {
    std::string id;
    std::string title;
    ScriptStatus status{};
    PieceKind kind{};
    double estimated_seconds = 0;
    std::uint32_t word_count = 0;
    std::optional<std::string> project_id;
    std::string updated_at;
    bool notes_only = false;
};
RECORD(ScriptSummary, id, title, status, kind, estimated_seconds, word_count, project_id, updated_at,
       notes_only)

// What lists show of a recording, with what has been made of it.
struct SessionSummary {
    std::string id;
    std::string title;
    SessionState state{};
    std::optional<std::string> project_id;
    std::string started_at;
    std::int64_t duration_ns = 0;
    std::uint32_t tracks = 0;
    bool recovered = false;
    bool synthetic = false;
    bool has_transcript = false;
    std::uint32_t clip_candidates = 0;
    std::uint32_t pieces = 0;
};
RECORD(SessionSummary, id, title, state, project_id, started_at, duration_ns, tracks, recovered, synthetic,
       has_transcript, clip_candidates, pieces)

struct AuthorName {
    std::string family;
};
RECORD(AuthorName, family)

// What lists show of a source, and by what they find it.
struct SourceSummary {
    std::string id;
    SourceProvider provider{};
    std::vector<SourceProvider> confirmed_by;
    std::string title;
    std::vector<AuthorName> authors;
    std::optional<std::string> journal;
    std::optional<std::int32_t> year;
    std::optional<std::string> doi;
    std::optional<std::string> pmid;
    TextAvailability text_availability{};
    std::vector<SourceNotice> notices;
    SourceValidationStatus validation_status{};
};
RECORD(SourceSummary, id, provider, confirmed_by, title, authors, journal, year, doi, pmid, text_availability,
       notices, validation_status)

}
