#include "analysis/cloud/speech_sender.h"

#include "analysis/cloud/cache.h"
#include "analysis/speech/scratch_file.h"
#include "core/error.h"
#include "core/process/ffmpeg.h"
#include "domain/time_ranges.h"

#include <spdlog/spdlog.h>

#include <fcntl.h>

#include <algorithm>

namespace vellamor::analysis::cloud
{

namespace
{

std::string encode(const AppContext& context, std::span<const std::int16_t> sound, std::uint32_t rate,
                   const std::stop_token& stop)
{
    const ScratchFile plain(context, "pcm");
    const ScratchFile encoded(context, "ogg");
    FileHandle(plain.path, O_WRONLY | O_CREAT | O_EXCL)
        .write({reinterpret_cast<const char*>(sound.data()), sound.size_bytes()});
    std::vector<std::string> arguments = {"-f", "s16le", "-ar", std::to_string(rate), "-ac", "1"};
    std::ranges::move(file_input_args(plain.path), std::back_inserter(arguments));
    for (const std::string_view argument :
         {"-vn", "-map_metadata", "-1", "-ac", "1", "-ar", "16000", "-c:a", "libopus", "-b:a", "24k",
          "-application", "voip", "-f", "ogg", "-y"})
        arguments.emplace_back(argument);
    arguments.push_back(encoded.path);
    run_ffmpeg({.arguments = std::move(arguments), .job = JobHandle(stop)});
    return read_file(encoded.path);
}

}

std::int64_t billed_seconds(const Ranges& spans)
{
    constexpr std::int64_t SECOND = 1'000'000'000;
    return std::max<std::int64_t>((ranges::total_length(spans) + SECOND - 1) / SECOND, 1);
}

SpeechSender::SpeechSender(AppContext& context, const Samples& samples, const Ranges& speech, Options options)
    : context(context), samples(samples), speech(speech), options(std::move(options))
{
}

std::vector<HeardChunk> SpeechSender::hear(const Chunk& chunk, int most_halvings,
                                           const std::stop_token& stop) const
{
    const Ranges spans = spans_to_send(chunk, speech, options.shortest_silence_ns);
    const auto sound = samples_in(spans);
    const std::string key = cache_key(options.question, samples.rate, sound);
    if (auto answer = find_answer(context, key))
        return {{chunk, spans, *std::move(answer), true}};

    const auto halves = most_halvings > 0 ? halves_of(chunk, speech) : std::vector<Chunk>();
    // An earlier run has found out that the whole takes too long, when it has the first half.
    if (halves.empty() || !has_answer(context, key_of(halves.front())))
        try {
            const std::int64_t seconds = billed_seconds(spans);
            RelayTranscription answer = ask(sound, seconds, stop);
            try {
                keep_answer(context, key, answer, seconds);
            } catch (const std::exception& failure) {
                spdlog::warn("no se pudo guardar un tramo en la caché de transcripción: {}",
                             to_app_error(failure).text());
            }
            return {{chunk, spans, std::move(answer)}};
        } catch (const AppError& failure) {
            if (failure.code != ErrorCode::TIMEOUT || halves.empty())
                throw;
            spdlog::info("tramo partido en dos tras agotar el tiempo del servicio: {} ms",
                         ranges::length(chunk.range) / 1'000'000);
        }
    std::vector<HeardChunk> heard;
    for (const Chunk& half : halves)
        std::ranges::move(hear(half, most_halvings - 1, stop), std::back_inserter(heard));
    return heard;
}

std::vector<std::int16_t> SpeechSender::samples_in(const Ranges& spans) const
{
    const auto index_at = [&](std::int64_t time_ns) {
        const std::int64_t index = time_ns / 1'000'000 * samples.rate / 1000;
        return std::clamp<std::int64_t>(index, 0, static_cast<std::int64_t>(samples.values.size()));
    };
    std::vector<std::int16_t> inside;
    for (const TimeRange& span : spans)
        inside.insert(inside.end(), samples.values.begin() + index_at(span.start_ns),
                      samples.values.begin() + std::max(index_at(span.start_ns), index_at(span.end_ns)));
    return inside;
}

std::string SpeechSender::key_of(const Chunk& chunk) const
{
    return cache_key(options.question, samples.rate,
                     samples_in(spans_to_send(chunk, speech, options.shortest_silence_ns)));
}

RelayTranscription SpeechSender::ask(std::span<const std::int16_t> sound, std::int64_t seconds,
                                     const std::stop_token& stop) const
{
    const AudioBody audio(encode(context, sound, samples.rate, stop));
    return ask_relay(context, options.question, audio, seconds, options.patience, stop);
}

}
