#include "core/store/documents.h"

#include "core/records/claims.h"
#include "core/records/clips.h"
#include "core/records/exports.h"
#include "core/records/ideas.h"
#include "core/records/lines.h"
#include "core/records/privacy.h"
#include "core/records/profiles.h"
#include "core/records/scripts.h"
#include "core/records/sessions.h"
#include "core/records/transcripts.h"
#include "core/router.h"
#include "core/store/store.h"
#include "core/text.h"

#include <fmt/format.h>

namespace vellamor::store
{

namespace
{

using projects::IndexEntry;

template <class T>
std::optional<IndexEntry> index_entry(const T&)
{
    return std::nullopt;
}

std::optional<IndexEntry> index_entry(const RecordingSession& session)
{
    return IndexEntry{.title = session.title, .body = "", .project_id = session.project_id};
}

std::optional<IndexEntry> index_entry(const Script& script)
{
    return IndexEntry{.title = script.title, .body = plain_text(script), .project_id = script.project_id};
}

std::optional<IndexEntry> index_entry(const TimecodedTranscript& transcript)
{
    std::vector<std::string_view> texts;
    for (const TranscriptSegment& segment : transcript.segments)
        texts.push_back(segment.text);
    return IndexEntry{.title = "Transcripción", .body = text::join(texts, " "), .project_id = {}};
}

std::optional<IndexEntry> index_entry(const SourceRecord& source)
{
    std::vector<std::string_view> names;
    for (const Author& author : source.authors)
        names.push_back(author.family);
    return IndexEntry{.title = source.title,
                      .body = fmt::format("{} {} {} {} {}", fmt::join(names, " "),
                                          source.journal.value_or(""), source.doi.value_or(""),
                                          source.pmid.value_or(""), source.abstract_text.value_or("")),
                      .project_id = {}};
}

std::optional<IndexEntry> index_entry(const Claim& claim)
{
    return IndexEntry{
        .title = std::string(text::first_characters(claim.text, 120)), .body = claim.text, .project_id = {}};
}

std::optional<IndexEntry> index_entry(const Idea& idea)
{
    return IndexEntry{.title = idea.title, .body = idea.summary + " " + idea.rationale, .project_id = {}};
}

template <Record T>
void register_methods(const DocumentKind& kind, Router& router)
{
    router.add(fmt::format("store.{}", kind.noun),
               [](AppContext& context, const IdArg& args) { return get<T>(context, args.id); });
    router.add(fmt::format("store.{}", kind.plural),
               [](AppContext& context, const StoreListArgs& args) { return list<T>(context, args); });
}

template <Record T>
DocumentKind kind(std::string_view table, std::string_view noun, std::string_view plural,
                  std::vector<std::string_view> keys)
{
    return {
        .record = description<T>,
        .table = table,
        .noun = noun,
        .plural = plural,
        .keys = std::move(keys),
        .index_entry = [](const void* record) { return index_entry(*static_cast<const T*>(record)); },
        .register_methods = register_methods<T>,
    };
}

// There is one for each identity, under its id, and nobody lists them.
DocumentKind brand_profile()
{
    DocumentKind profile = kind<BrandProfile>("brand_profiles", "brand_profile", "", {});
    profile.id = "identity_id";
    profile.register_methods = [](const DocumentKind&, Router&) {};
    return profile;
}

}

std::span<const DocumentKind> document_kinds()
{
    static const DocumentKind kinds[] = {
        kind<RecordingSession>("recording_sessions", "session", "sessions", {"project_id", "state"}),
        kind<Script>("scripts", "script", "scripts", {"project_id", "line_id", "status"}),
        kind<TimecodedTranscript>("transcripts", "transcript", "transcripts", {"session_id"}),
        kind<SourceRecord>("sources", "source", "sources", {"doi", "pmid"}),
        kind<EvidenceSpan>("evidence_spans", "evidence_span", "evidence_spans", {"source_id"}),
        kind<Claim>("claims", "claim", "claims", {"piece_id", "script_id", "session_id", "status"}),
        kind<EditDecisionList>("edls", "edl", "edls", {"piece_id", "session_id"}),
        kind<ClipCandidate>("clip_candidates", "clip_candidate", "clip_candidates", {"session_id", "status"}),
        kind<PrivacyFinding>("privacy_findings", "privacy_finding", "privacy_findings",
                             {"subject_type", "subject_id", "resolution"}),
        kind<ReviewEvent>("review_events", "review_event", "review_events", {"piece_id"}),
        kind<ConflictDisclosure>("conflicts", "conflict", "conflicts", {"identity_id"}),
        kind<Idea>("ideas", "idea", "ideas", {"line_id", "status"}),
        kind<EditorialLine>("editorial_lines", "line", "lines", {"identity_id"}),
        kind<ExportJob>("export_jobs", "export", "exports", {"piece_id", "batch_id"}),
        kind<SearchStrategy>("search_strategies", "search_strategy", "search_strategies",
                             {"focus_area_id", "provider"}),
        brand_profile(),
    };
    return kinds;
}

const DocumentKind& kind_of(const RecordType& record)
{
    for (const DocumentKind& kind : document_kinds())
        if (&kind.record == &record)
            return kind;
    throw std::logic_error(fmt::format("{} is no stored document", record.name()));
}

}
