#include "analysis/cloud/listening_relay_fixture.h"

#include "analysis/cloud/relay_service.h"
#include "core/files.h"
#include "core/process/ffmpeg.h"
#include "core/temporary_folder.h"

#include <cmath>
#include <numbers>

namespace vellamor::analysis::cloud
{

namespace
{

constexpr int TONES = 16;
constexpr std::size_t WORD_MS = 280;
constexpr std::size_t GAP_MS = 80;

double angle_step(int tone)
{
    return 2 * std::numbers::pi * (400 + 150 * tone) / TONE_RATE;
}

void speak(std::vector<std::int16_t>& samples, std::size_t length_ms, double step, double loudness)
{
    for (std::size_t index = 0; index < length_ms * TONE_RATE / 1000; ++index)
        samples.push_back(static_cast<std::int16_t>(loudness * std::sin(static_cast<double>(index) * step)));
}

// How much of the tone there is in the samples (Goertzel).
double strength(std::span<const std::int16_t> samples, int tone)
{
    const double turn = 2 * std::cos(angle_step(tone));
    double last = 0;
    double before = 0;
    for (const std::int16_t sample : samples)
        before = std::exchange(last, sample / 32768.0 + turn * last - before);
    return last * last + before * before - turn * last * before;
}

std::vector<std::int16_t> decode(std::string_view form)
{
    const TemporaryFolder folder;
    const std::size_t start = form.find("OggS");
    write_file_atomic(folder.path() / "a.ogg", form.substr(start, form.rfind("\r\n--") - start));
    auto arguments = file_input_args(folder.path() / "a.ogg");
    for (const std::string argument : {"-f", "s16le", "-ar", "16000"})
        arguments.push_back(argument);
    arguments.push_back(folder.path() / "a.pcm");
    run_ffmpeg({.arguments = std::move(arguments)});
    const std::string bytes = read_file(folder.path() / "a.pcm");
    std::vector<std::int16_t> samples(bytes.size() / 2);
    std::memcpy(samples.data(), bytes.data(), samples.size() * 2);
    return samples;
}

std::vector<RelayWord> listen(std::string_view form)
{
    constexpr std::size_t FRAME = TONE_RATE / 50;
    const auto samples = decode(form);
    std::vector<RelayWord> words;
    int last_tone = -1;
    for (std::size_t at = 0; at + FRAME <= samples.size(); at += FRAME) {
        int loudest = -1;
        double most = 100;
        for (int tone = 0; tone < TONES; ++tone)
            if (const double found = strength(std::span(samples).subspan(at, FRAME), tone); found > most) {
                most = found;
                loudest = tone;
            }
        if (loudest >= 0) {
            if (loudest != last_tone)
                words.push_back({fmt::format("p{}", loudest), static_cast<double>(at) / TONE_RATE, 0});
            words.back().end = static_cast<double>(at + FRAME) / TONE_RATE;
        }
        last_tone = loudest;
    }
    // Half a word is none.
    std::erase_if(words, [](const RelayWord& word) { return word.end - word.start < 0.15; });
    return words;
}

}

ToneSpeech speak_tones(std::size_t words, std::int64_t pause_ms)
{
    ToneSpeech speech;
    for (std::size_t word = 0; word < words; ++word) {
        speech.word_starts_ms.push_back(static_cast<std::int64_t>(speech.samples.size()) * 1000 / TONE_RATE);
        speak(speech.samples, WORD_MS, angle_step(static_cast<int>(word % TONES)), 9000);
        speak(speech.samples, word % 8 == 7 ? GAP_MS + pause_ms : GAP_MS, 0, 0);
    }
    return speech;
}

TestServer::Reply understand_tones(const TestServer::Request& request)
{
    RelayTranscription reply = {
        .text = {}, .language = "es", .segments = std::vector<RelaySegment>(), .words = {}};
    if (request.body.find("\r\n\r\nword\r\n") != std::string::npos)
        reply.words.emplace();
    for (const RelayWord& word : listen(request.body)) {
        auto& sentences = *reply.segments;
        if (sentences.empty() || sentences.back().text.ends_with('.'))
            sentences.push_back({word.start, 0, ""});
        sentences.back().end = word.end;
        sentences.back().text += " " + word.word + (word.word == "p7" || word.word == "p15" ? "." : "");
        if (reply.words)
            reply.words->push_back(word);
    }
    return {.body = to_json(reply)};
}

}
