/*
 * Builds a transcript with even, foreseeable times out of plain sentences. One clock runs through
 * all of them and moves on by half a second after a word and again after a sentence, so "hola
 * doctor" and "gracias" last from 0 to 1 s and from 1.5 to 2 s.
 */
#pragma once

#include "core/text.h"
#include "domain/records/transcripts.h"

#include <fmt/format.h>

namespace vellamor
{

// For tests: sentences said one after the other, half a second for each word and for each pause between them.
inline TimecodedTranscript transcript_of(const std::vector<std::string>& sentences)
{
    constexpr std::int64_t HALF_SECOND = 500'000'000;
    TimecodedTranscript transcript = {.id = "t",
                                      .session_id = "s",
                                      .language = "es",
                                      .engine = "test",
                                      .model = {},
                                      .segments = {},
                                      .created_at = {},
                                      .updated_at = {}};
    std::int64_t time = 0;
    for (const std::string& sentence : sentences) {
        // The size is read before the segment is added, so ids count from "f1".
        TranscriptSegment segment = {.id = fmt::format("f{}", transcript.segments.size() + 1),
                                     .start_ns = time,
                                     .text = sentence,
                                     .words = {},
                                     .speaker = {}};
        for (const auto word : text::split_white_space(sentence)) {
            segment.words.push_back({std::string(word), time, time + HALF_SECOND, {}});
            time += HALF_SECOND;
        }
        // Taken before the pause is added, which therefore belongs to no segment. All pauses being
        // equal, each ties for longest in topic_starts.
        segment.end_ns = time;
        time += HALF_SECOND;
        transcript.segments.push_back(std::move(segment));
    }
    return transcript;
}

}
