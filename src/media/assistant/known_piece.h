#pragma once

#include "core/context.h"
#include "domain/records/edls.h"
#include "domain/records/sources.h"
#include "domain/spoken_words.h"
#include "media/assistant/moments.h"
#include "media/assistant/screen_map.h"

// What the editing assistant knows of a piece without seeing it. Whatever was cut out of the piece, it
// doesn't know.
namespace vellamor::media
{

struct PieceSentence {
    // "s1": so the AI names it.
    std::string id;
    std::string text;
    std::vector<SpokenWord> words;
    // Its place in the transcript.
    std::size_t segment = 0;
    TimeRange piece;
    TimeRange session;
};

struct LinkedClaim {
    std::string id;
    std::string text;
    // Where it is said; nothing when that isn't part of the piece.
    std::optional<TimeRange> piece;
    // It tells what was cut out of the piece.
    bool was_cut = false;
};

struct LinkedSource {
    // "f1".
    std::string id;
    SourceRecord source;
    std::string label;
    std::vector<std::string> quotes;
    std::vector<LinkedClaim> claims;
};

struct PieceMarker {
    std::int64_t at_ns = 0;
    std::string label;
};

struct KnownPiece {
    EditDecisionList edl;
    Stretches stretches;
    std::optional<TimecodedTranscript> transcript;
    // In the order in which the piece shows them.
    std::vector<PieceSentence> sentences;
    // Those with which a new topic begins.
    std::vector<std::size_t> topics;
    std::vector<LinkedSource> sources;
    std::vector<PieceMarker> markers;
    // Where two stretches of the recording meet.
    std::vector<std::int64_t> cuts;
    // What lies between the stretches, in the recording.
    std::vector<TimeRange> removed;
    std::string author;
    std::optional<std::string> author_subtitle;
    std::vector<std::string> terms;
    std::optional<std::string> script;
    bool has_screen = false;
    ScreenMap screen;
    // For the user.
    std::vector<std::string> notes;
};

KnownPiece know_piece(AppContext& context, EditDecisionList edl);
// What is on its screen takes some seconds to read, unless it is known already.
void add_screen(AppContext& context, KnownPiece& piece, std::optional<ScreenMap> known = {});

}
