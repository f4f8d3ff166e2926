#pragma once

#include "domain/records/ai.h"
#include "domain/records/edls.h"

// What the editing assistant proposes and the user decides on.
namespace vellamor::media
{

CHOICE(AssistantOpKind, CHAPTER, TRANSITION, CONTEXT_CARD, SUBTITLE_EMPHASIS, CITATION_LABEL, ZOOM_EMPHASIS,
       CUT, LOWER_THIRD, REGION_HIGHLIGHT, SECTION_FRAME)
CHOICE(ContextCardVariant, FULL, SIDE)

struct ChapterParams {
    std::string title;
    // Whether the title is shown, too.
    bool show_label = false;
};
RECORD(ChapterParams, title, show_label)

struct TransitionParams {
    TransitionStyle style{};
    std::uint32_t duration_ms = 0;
};
RECORD(TransitionParams, style, duration_ms)

// A card says nothing that isn't said in the sentence it comes from, be it spoken or of a source.
struct ContextCardParams {
    std::string title;
    std::string body;
    ContextCardVariant variant{};
    std::int64_t duration_ns = 0;
    std::string grounded_in;
    std::string origin;
};
RECORD(ContextCardParams, title, body, variant, duration_ns, grounded_in, origin)

struct SubtitleEmphasisParams {
    std::vector<std::string> words;
};
RECORD(SubtitleEmphasisParams, words)

struct CitationLabelParams {
    std::string source_id;
    std::optional<std::string> claim_id;
    std::string label;
};
RECORD(CitationLabelParams, source_id, claim_id, label)

struct ZoomEmphasisParams {
    double scale = 1;
};
RECORD(ZoomEmphasisParams, scale)

struct CutParams {
    // What is said in the stretch; empty for a pause.
    std::string text;
};
RECORD(CutParams, text)

struct LowerThirdParams {
    std::string text;
    std::optional<std::string> subtitle;
};
RECORD(LowerThirdParams, text, subtitle)

// Regions are those of the recorded screen, not of the piece's frame. The element is what was read or clicked
// there.
struct RegionHighlightParams {
    NormRect region;
    bool focus = false;
    std::string text;
    std::string element;
};
RECORD(RegionHighlightParams, region, focus, text, element)

struct SectionFrameParams {
    NormRect region;
    double scale = 1;
    std::string text;
    std::string element;
};
RECORD(SectionFrameParams, region, scale, text, element)

VARIANT(AssistantParams, "type", (CHAPTER, ChapterParams), (TRANSITION, TransitionParams),
        (CONTEXT_CARD, ContextCardParams), (SUBTITLE_EMPHASIS, SubtitleEmphasisParams),
        (CITATION_LABEL, CitationLabelParams), (ZOOM_EMPHASIS, ZoomEmphasisParams), (CUT, CutParams),
        (LOWER_THIRD, LowerThirdParams), (REGION_HIGHLIGHT, RegionHighlightParams),
        (SECTION_FRAME, SectionFrameParams))

struct AssistantProposal {
    std::string id;
    AssistantOpKind kind{};
    // On the list for which it was made, and in the recording, where it stays whatever is edited.
    TimeRange range;
    TimeRange session_range;
    std::string summary;
    std::string rationale;
    AssistantParams params;
    // Placed on the picture by somebody who didn't see it.
    bool needs_manual_review = false;
};
RECORD(AssistantProposal, id, kind, range, session_range, summary, rationale, params, needs_manual_review)

// What was not proposed, or not applied, and why.
struct AssistantRejection {
    std::string kind;
    std::string rule;
    std::string reason;
    std::string summary;
    std::optional<TimeRange> range;
};
RECORD(AssistantRejection, kind, rule, reason, summary, range)

struct AssistantPrepareResult {
    bool available = false;
    std::optional<std::string> reason;
    std::optional<PendingAiRequest> pending;
    // How much of each is in the text.
    std::uint32_t sentences = 0;
    std::uint32_t sources = 0;
    std::uint32_t screen_elements = 0;
    std::uint32_t clicks = 0;
};
RECORD(AssistantPrepareResult, available, reason, pending, sentences, sources, screen_elements, clicks)

CHOICE(AssistantMode, OFFLINE, AI)

struct AssistantRunResult {
    AssistantMode mode{};
    std::optional<std::string> model;
    std::string edl_id;
    std::uint32_t edl_revision = 0;
    std::vector<AssistantProposal> proposals;
    std::vector<AssistantRejection> rejected;
    std::vector<std::string> notes;
};
RECORD(AssistantRunResult, mode, model, edl_id, edl_revision, proposals, rejected, notes)

struct AssistantCancelResult {
    // Whether the question was being sent.
    bool in_flight = false;
};
RECORD(AssistantCancelResult, in_flight)

struct AssistantApplyArgs {
    EditDecisionList edl;
    std::vector<AssistantProposal> proposals;
};
RECORD(AssistantApplyArgs, edl, proposals)

struct AssistantApplyResult {
    EditDecisionList edl;
    std::vector<std::string> applied;
    std::vector<AssistantRejection> skipped;
};
RECORD(AssistantApplyResult, edl, applied, skipped)

}
