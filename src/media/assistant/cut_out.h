#pragma once

#include "domain/records/transcripts.h"
#include "domain/spanish/spoken/overlap.h"
#include "media/assistant/moments.h"

#include <set>

namespace vellamor::media
{

// What was said in the recording and isn't part of the piece. Whoever cut out a name or a wrong figure
// doesn't want it sent, wherever else it is written.
class CutOut
{
public:
    // The transcript must outlive it.
    CutOut(const Stretches& stretches, const std::optional<TimecodedTranscript>& transcript);

    // Whether a text names something that is said there only, or repeats what is said there.
    bool is_told_by(std::string_view text) const;
    // The sentences that don't.
    std::string without(std::string_view text) const;

private:
    struct Words {
        // Said nowhere in the piece.
        std::set<std::string> only_there;
        // Those of them that are names or figures.
        std::set<std::string> telling;
        // The sentences of which something was cut out.
        std::vector<std::string_view> sentences;
    };

    static Words cut_words(const Stretches& stretches, const std::optional<TimecodedTranscript>& transcript);

    const Words words;
    const spoken::SaidTexts said;
};

}
