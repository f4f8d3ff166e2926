#pragma once

#include "core/context.h"
#include "domain/records/frame.h"
#include "domain/records/pieces.h"

// The whole text that leaves with a piece, for whoever answers for it.
namespace vellamor::media
{

CHOICE(PieceTextPart, SPEECH, SUBTITLE, TITLE, CITATION)

struct PieceLine {
    PieceTextPart part{};
    // When it is heard or seen in the piece.
    std::int64_t at_ns = 0;
    std::string text;
    // Where the recording has what is heard.
    std::optional<TimeRange> recorded;
};
RECORD(PieceLine, part, at_ns, text, recorded)

struct PieceText {
    std::string title;
    // In the order of time.
    std::vector<PieceLine> lines;
    // What goes along in a file of its own, to be used as a description.
    std::string companion;
};
RECORD(PieceText, title, lines, companion)

// Nothing for a piece without an edit.
std::optional<PieceText> leaving_text(AppContext& context, const std::string& piece_id);

}
