#pragma once

#include "analysis/cloud/chunks.h"
#include "analysis/cloud/relay_service.h"
#include "domain/records/transcripts.h"

// From the answers of Vellamor Cloud to the words of a recording.
namespace vellamor::analysis::cloud
{

struct HeardChunk {
    Chunk chunk;
    // What was sent of it.
    Ranges spans;
    RelayTranscription answer;
    bool was_known = false;
};

struct HeardWords {
    std::vector<Word> words;
    // The service has told the times of sentences only.
    bool are_times_estimated = false;
};

HeardWords words_of(const HeardChunk& heard, const Ranges& speech);

// The words of all chunks, in their order. What two of them have heard stands once.
std::vector<Word> join_words(const std::vector<HeardChunk>& chunks, std::vector<std::vector<Word>> words);

}
