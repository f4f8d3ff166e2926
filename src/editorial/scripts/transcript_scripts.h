#pragma once

#include "domain/records/transcripts.h"

namespace vellamor
{

class Router;

}

namespace vellamor::editorial
{

struct Paragraph {
    std::string text;
    std::int64_t start_ns = 0;
    std::int64_t end_ns = 0;
};

// What was said, parted where the speaker paused or had said enough.
std::vector<Paragraph> paragraphs(const std::vector<TranscriptSegment>& segments);

// Scripts made of what was said in a recording, which remember where each block comes from.
void register_transcript_scripts(Router& router);

}
