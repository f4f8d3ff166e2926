#pragma once

#include "core/records/edls.h"

// The texts of a piece beside its picture.
namespace vellamor::media
{

struct BurnedText {
    TimeRange range;
    std::string text;
};
RECORD(BurnedText, range, text)

// What is to be read in the picture.
std::vector<BurnedText> burned_texts(const EditDecisionList& edl, bool burn_subtitles);

std::string srt_text(const EditDecisionList& edl);
std::string vtt_text(const EditDecisionList& edl);

}
