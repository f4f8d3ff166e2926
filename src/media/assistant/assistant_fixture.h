#pragma once

#include "core/json.h"
#include "core/text.h"
#include "domain/time_ranges.h"
#include "domain/timeline/edits.h"
#include "media/assistant/known_piece.h"
#include "media/assistant/methods.h"
#include "media/assistant/review.h"
#include "media/edls/edl_fixture.h"
#include "media/edls/storage.h"

namespace vellamor::media
{

// A recording in which sentences are said one after the other, and a piece of it.
class AssistantFixture : public EdlFixture
{
protected:
    AssistantFixture() { register_assistant_methods(context, router); }

    // Each word lasts half a second, and so does the pause after each sentence. The cuts count these halves.
    EditDecisionList record(const std::vector<std::string>& sentences,
                            const std::vector<TimeRange>& cuts = {})
    {
        auto transcript = transcript_of(sentences);
        const std::int64_t end = transcript.segments.back().end_ns + 10 * SECOND;
        RecordingSession session = recording();
        for (Track& track : session.tracks)
            track.segments = {{.start_ns = 0, .end_ns = end}};
        store::save(context, session);
        store::save(context, transcript);
        EdlCreateArgs args = {.session_id = "s", .range = {0, end}, .title = "Charla"};
        for (const TimeRange& cut : cuts)
            args.cuts.push_back({cut.start_ns * SECOND / 2, cut.end_ns * SECOND / 2});
        return create_list(context, args).edl;
    }

    // Takes out a sentence of the piece, from its first to its last word.
    void cut_sentence(const EditDecisionList& edl, std::string_view words)
    {
        const KnownPiece piece = know_piece(context, store::get<EditDecisionList>(context, edl.id));
        change_list(context, edl.id, "Corte", [&](Transaction&, EditDecisionList& list) {
            timeline::cut(list, find(piece, words).piece);
        });
    }

    static const PieceSentence& find(const KnownPiece& piece, std::string_view words)
    {
        for (const PieceSentence& sentence : piece.sentences)
            if (sentence.text.find(words) != std::string::npos)
                return sentence;
        throw std::runtime_error("nobody says " + std::string(words));
    }

    // An operation that lasts as long as the words, which stand in one sentence.
    static Operation on(const KnownPiece& piece, std::string_view words, std::string_view type,
                        const std::string& more = "{}")
    {
        const PieceSentence& sentence = find(piece, words);
        std::string before;
        std::optional<TimeRange> range;
        const std::size_t start = sentence.text.find(words);
        for (const SpokenWord& word : sentence.words) {
            if (before.size() >= start && before.size() < start + words.size())
                range = {range ? range->start_ns : word.piece.start_ns, word.piece.end_ns};
            before += word.text + " ";
        }
        Operation operation = from_json<Operation>(more);
        operation.type = type;
        operation.start_ms = static_cast<double>(range->start_ns) / 1e6;
        operation.end_ms = static_cast<double>(range->end_ns) / 1e6;
        return operation;
    }

    static std::string told(const AssistantProposal& proposal) { return proposal.summary; }

    static std::string told(const AssistantRejection& rejection)
    {
        return rejection.rule + " " + rejection.reason;
    }

    // What became of one operation: the summary of the proposal, or the rule and the reason.
    static std::string judge(const KnownPiece& piece, const Operation& operation)
    {
        const Reviewed reviewed = review_operations(piece, {operation});
        return reviewed.proposals.empty() ? told(reviewed.rejected.at(0)) : told(reviewed.proposals.at(0));
    }
};

}
