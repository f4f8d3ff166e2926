#pragma once

#include "domain/records/edls.h"
#include "domain/records/export_scans.h"

// The texts of a piece beside its picture.
namespace vellamor::media
{

// What is to be read in the picture.
std::vector<BurnedText> burned_texts(const EditDecisionList& edl, bool burn_subtitles);

// What is said, in one line.
std::string spoken_text(const EditDecisionList& edl);

struct Chapter {
    std::int64_t start_ns = 0;
    std::string title;
};

// In the order of their starts.
std::vector<Chapter> chapters(const EditDecisionList& edl);

std::string srt_text(const EditDecisionList& edl);
std::string vtt_text(const EditDecisionList& edl);

}
