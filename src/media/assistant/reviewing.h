#pragma once

#include "domain/spanish/figures/amounts.h"
#include "domain/spanish/spoken/overlap.h"
#include "media/assistant/anchors.h"
#include "media/assistant/operations.h"
#include "media/assistant/records.h"

// What the rules of all kinds of operation share.
namespace vellamor::media
{

constexpr std::int64_t MILLISECOND = 1'000'000;
constexpr std::int64_t SECOND = 1'000 * MILLISECOND;

// Thrown by a rule. The reason is for the user.
struct Refusal {
    std::string_view rule;
    std::string reason;
};

// Both times of an operation.
struct Span {
    TimeRange piece;
    TimeRange session;
};

// One text that a card may repeat, and where it stands.
struct Statement {
    std::string_view origin;
    std::string text;
};

struct Statements {
    std::vector<Statement> all;
    std::vector<Amount> amounts;
    spoken::SaidTexts said;
};

// One review: the piece with what it has already and what was accepted so far.
struct Reviewing {
    explicit Reviewing(const KnownPiece& piece);

    const KnownPiece& piece;
    const std::int64_t duration;
    const PieceAnchors anchors;

    std::vector<std::int64_t> chapters;
    std::vector<std::int64_t> transitions;
    std::vector<std::int64_t> cards;
    std::vector<TimeRange> emphases;
    std::vector<TimeRange> zooms;
    std::vector<TimeRange> highlights;

    struct Citation {
        std::string source_id;
        TimeRange range;
    };

    std::vector<Citation> citations;
    bool has_lower_third = false;
    // In the recording.
    std::vector<TimeRange> accepted_cuts;

    // Found when the first card asks for them.
    std::optional<Statements> statements;
    std::optional<std::vector<Amount>> spoken_amounts;
};

// Nothing when it is no number.
std::optional<std::int64_t> to_time(double milliseconds);

enum class Length { NEEDED, MAY_BE_NOTHING };

// The operation's own times, in a piece that lasts so long.
TimeRange range_of(std::int64_t duration, const Operation& operation, Length length);
// The sentence, or edge of the piece, at which it begins.
Anchor sentence_start_of(const Reviewing& review, const Operation& operation);
// The words from and to which it lasts.
Span words_of(const Reviewing& review, const Operation& operation);
// From a known start, as long as the stretch of the piece.
TimeRange in_recording(const Reviewing& review, const TimeRange& range, std::int64_t session_start);

AssistantProposal propose(const Operation& operation, const Span& span, std::string summary,
                          AssistantParams params);

// The figures that are not among those said.
std::vector<std::string> unspoken_figures(Reviewing& review, std::string_view text);

std::vector<std::string> missing(std::vector<std::string> items, const std::vector<std::string>& from);
// The numbers written as words that the other text doesn't have. "tres" where a sentence says "dos" is as
// wrong as "3" where it says "2".
std::vector<std::string> numbers_missing(std::string_view text, std::string_view from);

// With single spaces, and no longer than that.
std::string clean(const std::optional<std::string>& text, std::size_t longest);
// "1:05".
std::string clock(std::int64_t time);
std::string quote(std::string_view text);
// The first of the table that stands in the text, in whatever case.
std::optional<std::string_view> phrase_in(std::string_view text, std::span<const std::string_view> phrases);

// One for each kind. Each refuses, or notes what it accepts.
AssistantProposal check_chapter(Reviewing& review, const Operation& operation);
AssistantProposal check_transition(Reviewing& review, const Operation& operation);
AssistantProposal check_card(Reviewing& review, const Operation& operation);
AssistantProposal check_emphasis(Reviewing& review, const Operation& operation);
AssistantProposal check_citation(Reviewing& review, const Operation& operation);
AssistantProposal check_zoom(Reviewing& review, const Operation& operation);
AssistantProposal check_cut(Reviewing& review, const Operation& operation);
AssistantProposal check_lower_third(Reviewing& review, const Operation& operation);
AssistantProposal check_highlight(Reviewing& review, const Operation& operation);
AssistantProposal check_section_frame(Reviewing& review, const Operation& operation);

}
