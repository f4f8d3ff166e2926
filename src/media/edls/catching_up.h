#pragma once

#include "core/context.h"
#include "domain/records/edls.h"
#include "domain/records/transcripts.h"
#include "domain/records/visual_identity.h"

// Pieces keep what they were made of. When the text of their recording is corrected or cut, they can be
// brought up to it.
namespace vellamor::media
{

struct TextChanges {
    // Sentences that somebody has just given another text: where a subtitle was written by hand he is told.
    std::vector<std::string> sentences;
    // What was cut out of the recording, as far as it still is.
    std::vector<TimeRange> removed;
};
RECORD(TextChanges, DEFAULTED(sentences), DEFAULTED(removed))

// One of them may be empty.
struct ChangedWords {
    std::string before;
    std::string now;
};
RECORD(ChangedWords, before, now)

struct PieceBehind {
    std::string piece_id;
    std::string edl_id;
    std::string title;
    bool is_signed = false;
    // What it says still, and what somebody has corrected it to.
    std::vector<ChangedWords> corrections;
    // What it plays still of that which was cut out, in the time of the recording.
    std::vector<TimeRange> removed;
    // Subtitles in which somebody has written something else, where a sentence has just been corrected. They
    // stay as they are.
    std::vector<std::string> by_hand;
    // A track that would have to change and is locked.
    std::optional<std::string> locked_track;
};
RECORD(PieceBehind, piece_id, edl_id, title, is_signed, corrections, removed, by_hand, locked_track)

struct PiecesBehindArgs {
    std::string session_id;
    TextChanges changes;
};
RECORD(PiecesBehindArgs, session_id, DEFAULTED(changes))

// Those for which there is anything to do or to tell.
std::vector<PieceBehind> pieces_behind(AppContext& context, const PiecesBehindArgs& args);

struct CatchUpArgs {
    std::string edl_id;
    TextChanges changes;
};
RECORD(CatchUpArgs, edl_id, changes)

// Changes nothing where a track that has to change is locked, and says so.
EditDecisionList catch_up(AppContext& context, const CatchUpArgs& args);

// Tells of the piece what stands above, and changes the list accordingly.
PieceBehind bring_up_to(EditDecisionList& edl, const std::optional<TimecodedTranscript>& transcript,
                        const TextChanges& changes, const SubtitleStyle& style);

}
