#pragma once

#include "analysis/cloud/relay_service.h"

// Answers of Vellamor Cloud, so that nothing is sent twice.
namespace vellamor::analysis::cloud
{

// Tells apart what would be answered differently.
std::string cache_key(const RelayQuestion& question, std::uint32_t sample_rate,
                      std::span<const std::int16_t> samples);

// Nothing when there is none that can be read.
std::optional<RelayTranscription> find_answer(AppContext& context, const std::string& key);
bool has_answer(AppContext& context, const std::string& key);
void keep_answer(AppContext& context, const std::string& key, const RelayTranscription& answer,
                 std::int64_t seconds);

// Lets go of what nobody has asked for in two months, and of the oldest where there are too many.
void prune_answers(AppContext& context);

}
