#pragma once

#include "domain/records/edls.h"

namespace vellamor::subtitle_script
{

// A phrase, as folded words.
using Phrase = std::vector<std::string>;

// Those without letters and digits are left out.
std::vector<Phrase> folded_phrases(const std::vector<std::string>& phrases);

// What the list emphasises while a subtitle is shown.
std::vector<Phrase> emphasised_phrases(const EditDecisionList& edl, const TimeRange& subtitle);

// The subtitle for a script, with the phrases in the colour.
std::string emphasise(std::string_view text, const std::vector<Phrase>& phrases, std::string_view color);

}
