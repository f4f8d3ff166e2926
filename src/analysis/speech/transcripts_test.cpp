/*
 * Runs the transcript changes against the store of the fixture, which starts with one transcript
 * "t" in session "s" with three sentences of a second each. Most checks read the texts back from
 * the store, joined by "|", and others look at the number and content of the versions. `first`
 * stays in memory as the copy that a user has open, so saving something made from it after another
 * change plays the part of a second, outdated editor.
 */
#include "analysis/speech/transcripts.h"

#include "core/context_fixture.h"
#include "core/store/history.h"
#include "core/store/store.h"

namespace vellamor::analysis
{

namespace
{

constexpr std::int64_t SECOND = 1'000'000'000;

// Has a single word with the whole text and a confidence of 0.5, so a word that was made anew
// shows by its missing confidence.
TranscriptSegment segment(std::string id, std::int64_t second, std::string text)
{
    return {.id = std::move(id),
            .start_ns = second * SECOND,
            .end_ns = (second + 1) * SECOND,
            .text = text,
            .words = {{.text = text,
                       .start_ns = second * SECOND,
                       .end_ns = (second + 1) * SECOND,
                       .confidence = 0.5F}}};
}

class TranscriptTest : public ContextFixture
{
protected:
    TranscriptTest()
    {
        first.segments = {segment("a", 0, "uno"), segment("b", 1, "dos"), segment("c", 2, "tres")};
        store::save(context, first);
    }

    // Read from the store each time, so it shows what was written and not what a call returned.
    std::string stored()
    {
        std::string texts;
        for (const TranscriptSegment& segment : store::get<TimecodedTranscript>(context, "t").segments)
            texts += segment.text + "|";
        return texts;
    }

    TimecodedTranscript first = {.id = "t", .session_id = "s", .updated_at = "2026-01-01T00:00:00Z"};
};

}

TEST_F(TranscriptTest, ACorrectionKeepsTheTimesAndTheVersionBefore)
{
    TimecodedTranscript edited = first;
    // Order and times are wrong on purpose. "a" and "b" keep their stored times of 0 and 1 s,
    // while the new sentence has only its own, 9 s, and so comes last. "c" is left out and thereby
    // removed.
    edited.segments = {segment("", 9, " y   más "), segment("b", 7, "otra cosa"), segment("a", 5, "Uno")};
    // Must have no effect, since only sentences are taken over.
    edited.language = "en";
    const TimecodedTranscript saved = save_transcript(context, edited);
    EXPECT_EQ(stored(), "Uno|otra cosa|y más|");
    EXPECT_EQ(saved.language, first.language);
    // The end of "a" as stored, not the 6 s that were sent.
    EXPECT_EQ(saved.segments[0].words[0].end_ns, SECOND);
    EXPECT_FALSE(saved.segments[0].words[0].confidence);
    // Four letters each.
    EXPECT_EQ(saved.segments[1].words[1].start_ns, SECOND + SECOND / 2);
    EXPECT_FALSE(saved.segments[2].id.empty());
    // The version holds the whole transcript as it was, "c" included.
    EXPECT_EQ(to_json(store::history_version<TimecodedTranscript>(context, "transcript", "t", 1)),
              to_json(first));

    // Saving what was just returned changes nothing, so there is still one version.
    save_transcript(context, saved);
    EXPECT_EQ(store::history(context, "transcript", "t").size(), 1);
    // Each correction would store the whole text once more.
    edited = saved;
    // This does change the text, but the next version is not due so soon after the last.
    edited.segments[0].text = "Dos";
    save_transcript(context, edited);
    EXPECT_EQ(store::history(context, "transcript", "t").size(), 1);
}

// Both start from `first`. The second still has "uno" and knows nothing of "nuevo", yet neither is
// undone: "uno" is what it saw, and "nuevo" was not there to be seen. Its own removal of "tres"
// counts.
TEST_F(TranscriptTest, OfTwoCorrectionsAtOnceNoneIsLost)
{
    TimecodedTranscript one = first;
    TimecodedTranscript other = first;
    one.segments[0].text = "UNO";
    one.segments.push_back(segment("", 8, "nuevo"));
    other.segments[1].text = "DOS";
    other.segments.pop_back();
    save_transcript(context, one);
    save_transcript(context, other);
    EXPECT_EQ(stored(), "UNO|DOS|nuevo|");
}

TEST_F(TranscriptTest, ACorrectionOfWhatWasTranscribedAnewMeanwhileFindsItsPlaceThere)
{
    context.database.write([&](Transaction& transaction) {
        // Without this the state that the user saw could not be found by its time when he saves.
        store::remember_replaced(transaction, store::kind_of<TimecodedTranscript>(), "t");
        TimecodedTranscript anew = first;
        anew.updated_at = "2026-01-02T00:00:00Z";
        // The same times under new ids, and the second sentence is heard differently, as "tos"
        // instead of "dos".
        anew.segments = {segment("x", 0, "uno"), segment("y", 1, "tos")};
        store::save(context, transaction, anew);
    });
    // Nothing was corrected here, so the old sentences are dropped without a trace and the new
    // ones stay.
    save_transcript(context, first);
    EXPECT_EQ(stored(), "uno|tos|");
    TimecodedTranscript edited = first;
    // Sentence "a" is no longer stored, but its correction goes to "x", which has the same text at
    // the same time.
    edited.segments[0].text = "UNO";
    save_transcript(context, edited);
    EXPECT_EQ(stored(), "UNO|tos|");
    // So does one that the page hands over by itself.
    const auto lost =
        correct_sentences(context, {"s", {{first.segments[1], "DOS"}, {first.segments[0], "Uno"}}}).lost;
    EXPECT_EQ(stored(), "Uno|tos|");
    ASSERT_TRUE(lost);
    ASSERT_EQ(lost->size(), 1);
    // For "dos" there is only "tos" now, so "DOS" is not put there but kept as lost.
    EXPECT_EQ(lost->front().corrected, "DOS");
    // With its last entry gone the whole list is absent again.
    EXPECT_FALSE(forget_corrections(context, {"s", {lost->front().id}}).lost);
}

TEST_F(TranscriptTest, WordsThatWereSpreadEarlierFindTheirTimesInAnOlderVersion)
{
    TimecodedTranscript spread = first;
    spread.updated_at = "2026-01-02T00:00:00Z";
    spread.segments[0].text = "y uno";
    spread.segments[0].edited = true;
    // Times as they were shared out over the corrected text: "uno" begins at a quarter of the
    // second, though it was heard from 0.
    spread.segments[0].words = {{"y", 0, SECOND / 4, {}}, {"uno", SECOND / 4, SECOND, {}}};
    context.database.write([&](Transaction& transaction) {
        // Keeps `first` as a version before it is overwritten. There "uno" still has the times
        // that were heard.
        store::keep_version<TimecodedTranscript>(transaction, "t", "Edición manual");
        store::save(context, transaction, spread);
    });
    recall_what_was_heard(context);
    const auto words = store::get<TimecodedTranscript>(context, "t").segments[0].words;
    // The second word is "uno", back at its full second from 0 to 1.
    EXPECT_EQ(words[1].start_ns, 0);
    EXPECT_EQ(words[1].end_ns, SECOND);
    EXPECT_EQ(stored(), "y uno|dos|tres|");
    // The user has changed nothing.
    EXPECT_EQ(store::get<TimecodedTranscript>(context, "t").updated_at, spread.updated_at);
}

TEST_F(TranscriptTest, AnotherTranscriptionCanBeTakenBackWithWhatWasCorrectedSince)
{
    TimecodedTranscript poor = first;
    // No id in common with `first`, which is what makes it another transcription.
    poor.segments = {segment("x", 0, "uno"), segment("y", 1, "señora")};
    context.database.write([&](Transaction& transaction) {
        store::keep_version<TimecodedTranscript>(transaction, "t", "Antes de volver a transcribir");
        store::save(context, transaction, poor);
    });
    correct_sentences(context, {.session_id = "s", .corrections = {{poor.segments[0], "UNO"}}});
    // Version 1 is `first`. "UNO" was written for "x" and moves to "a", which has the same text
    // and time.
    restore_transcript(context, {.session_id = "s", .version = 1});
    EXPECT_EQ(stored(), "UNO|dos|tres|");
    // And that as well.
    const auto versions = store::history(context, "transcript", "t");
    // The newest version comes first: it is the state that the restoration above has just
    // replaced.
    restore_transcript(context, {.session_id = "s", .version = versions.front().version});
    EXPECT_EQ(stored(), "UNO|señora|");
}

TEST_F(TranscriptTest, RefusesWhatCannotBe)
{
    TimecodedTranscript foreign = first;
    foreign.session_id = "other";
    // The session is compared with that of the stored "t", so the transcript is refused before
    // anything is changed.
    EXPECT_EQ(failure_of([&] { save_transcript(context, foreign); }).message,
              "La transcripción no pertenece a esa sesión.");
    TimecodedTranscript backwards = first;
    backwards.segments.push_back(segment("", 5, "x"));
    // Begins at 5 s and ends at 0. The sentence is new, so its own times count and are checked.
    backwards.segments.back().end_ns = 0;
    EXPECT_EQ(failure_of([&] { save_transcript(context, backwards); }).message,
              "Una frase tiene tiempos no válidos.");
    // The failure comes before anything is written, so the stored text is whole.
    EXPECT_EQ(stored(), "uno|dos|tres|");
}

}
