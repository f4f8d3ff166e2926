#pragma once

#include "domain/services/screen_text_reader.h"
#include "media/assistant/screen_map.h"

namespace vellamor::media
{

struct ReadFrame {
    std::int64_t at_ns = 0;
    std::vector<ScreenPhrase> phrases;
};

// The texts of those frames that are shown, each once, in the order in which they appeared. The others tell
// which of them are sensitive, too.
std::vector<ScreenElement> merge_elements(const std::vector<ReadFrame>& frames,
                                          const std::vector<TimeRange>& shown);

}
