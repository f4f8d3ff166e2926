#include "analysis/cloud/cloud_engine.h"

#include "analysis/cloud/cache.h"
#include "analysis/cloud/speech_sender.h"
#include "analysis/speech/silence.h"
#include "core/settings.h"
#include "core/text.h"
#include "domain/relay.h"
#include "domain/time_ranges.h"

#include <spdlog/spdlog.h>

#include <atomic>
#include <cmath>
#include <future>

namespace vellamor::analysis::cloud
{

namespace
{

constexpr std::int64_t MILLISECOND = 1'000'000;

// Anything but a whole number counts as none.
std::int64_t whole_number(Queries& database, const std::string& key, std::int64_t usual)
{
    const auto stored = settings::get_raw(database, key);
    return stored && stored->is_int64() ? stored->get_int64() : usual;
}

std::int64_t shortest_silence_ns(Queries& database)
{
    const std::int64_t wanted = whole_number(database, "cloud.skip_silence_ms", 1200);
    return wanted <= 0 ? 0 : std::clamp<std::int64_t>(wanted, 600, 30'000) * MILLISECOND;
}

std::int64_t longest_chunk_ns(Queries& database)
{
    const std::int64_t wanted = whole_number(database, "cloud.max_chunk_seconds", 60);
    return std::clamp<std::int64_t>(wanted, 10, 90) * 1000 * MILLISECOND;
}

RelayQuestion question_for(Queries& database, const TranscriptionRequest& request)
{
    std::string language = text::lower(text::trim(request.language));
    return {.language = language == "auto" ? "" : std::move(language),
            .prompt = relay_prompt(request.terms),
            .word_times = settings::get_or_default(database, "cloud.word_timestamps", false)};
}

struct PreparedSound {
    Samples samples;
    Ranges speech;
    std::int64_t end_ns = 0;
};

PreparedSound prepare(const TranscriptionRequest& request, const JobHandle& job)
{
    const Sound sound = read_wav(request.wav, job.token);
    PreparedSound prepared = {.samples = {.values = {}, .rate = sound.sample_rate},
                              .speech = {},
                              .end_ns = duration_ms(sound) * MILLISECOND};
    for (const VadRegion& region : find_loud_parts(sound, request.recorded))
        prepared.speech.push_back({region.t0_ms * MILLISECOND, region.t1_ms * MILLISECOND});
    job.check_cancelled();
    prepared.samples.values.resize(sound.samples.size());
    std::ranges::transform(sound.samples, prepared.samples.values.begin(), [](float sample) {
        return static_cast<std::int16_t>(std::lround(std::clamp(sample, -1.0F, 1.0F) * 32767));
    });
    return prepared;
}

// In the order of the chunks. Two are on their way at once.
std::vector<HeardChunk> hear_all(const SpeechSender& sender, const std::vector<Chunk>& chunks,
                                 const JobHandle& job)
{
    std::vector<std::vector<HeardChunk>> heard(chunks.size());
    std::atomic<std::size_t> next = 0;
    std::stop_source stop;
    const std::stop_callback on_cancel(job.token, [&] { stop.request_stop(); });

    std::mutex mutex;
    std::size_t done = 0;
    std::exception_ptr failure;
    const auto tell = [&] {
        job.progress(0.04 + 0.91 * static_cast<double>(done) /
                                static_cast<double>(std::max<std::size_t>(chunks.size(), 1)),
                     fmt::format("Transcribiendo en la nube ({} de {} tramos)", done, chunks.size()));
    };
    const auto work = [&] {
        try {
            for (std::size_t index = next++; index < chunks.size(); index = next++) {
                JobHandle(stop.get_token()).check_cancelled();
                heard[index] = sender.hear(chunks[index], stop.get_token());
                const std::lock_guard lock(mutex);
                ++done;
                tell();
            }
        } catch (...) {
            // The first failure ends the other's work, which then fails too.
            const std::lock_guard lock(mutex);
            if (!failure)
                failure = std::current_exception();
            stop.request_stop();
        }
    };
    tell();
    const auto beside = std::async(std::launch::async, work);
    work();
    beside.wait();
    if (failure)
        std::rethrow_exception(failure);

    std::vector<HeardChunk> all;
    for (auto& pieces : heard)
        std::ranges::move(pieces, std::back_inserter(all));
    return all;
}

CloudRunStats statistics_of(const std::vector<HeardChunk>& heard)
{
    CloudRunStats stats;
    for (const HeardChunk& piece : heard) {
        stats.planned_ms += ranges::total_length({piece.chunk.range}) / MILLISECOND;
        stats.sent_ms += ranges::total_length(piece.spans) / MILLISECOND;
        ++(piece.was_known ? stats.cache_hits : stats.requests);
        (piece.was_known ? stats.cached_seconds : stats.uploaded_seconds) += billed_seconds(piece.spans);
    }
    return stats;
}

void store_statistics(AppContext& context, const CloudRunStats& stats)
{
    spdlog::info(
        "transcripción en la nube: audio enviado: {} s de {} s, {} peticiones, {} tramos ya conocidos",
        stats.sent_ms / 1000, stats.planned_ms / 1000, stats.requests, stats.cache_hits);
    try {
        settings::set(context.database, "cloud.last_run", stats);
    } catch (const std::exception& failure) {
        // The transcript is worth more.
        spdlog::warn("no se pudo guardar el resumen de la transcripción en la nube: {}",
                     to_app_error(failure).text());
    }
}

std::optional<std::string> language_of(const std::vector<HeardChunk>& heard)
{
    for (const HeardChunk& piece : heard)
        if (piece.answer.language && !text::trim(*piece.answer.language).empty())
            return piece.answer.language;
    return std::nullopt;
}

}

Capability CloudEngine::capability(AppContext& context) const
{
    Capability cloud = {.id = "asr.cloud",
                        .label = "Transcripción en la nube",
                        .availability = Availability::UNTESTED,
                        .note = "El audio de la grabación (solo audio, nunca vídeo) se envía al servicio de "
                                "Vellamor para transcribirlo. En esta versión no se ha probado con el "
                                "servicio real. La transcripción puede contener errores: revísala.",
                        .implementation = "Vellamor Cloud (relé) · Ogg/Opus 16 kHz"};
    if (context.egress.is_offline()) {
        cloud.availability = Availability::MISSING_REQUIREMENT;
        cloud.note = "El modo sin conexión está activado: no se envía audio. Desactívalo o transcribe en "
                     "este equipo.";
    }
    return cloud;
}

void CloudEngine::require_ready(AppContext& context, const std::optional<std::string>&,
                                const JobHandle& job) const
{
    relay::address(context);
    try {
        relay::credential(context, {.stop = job.token});
    } catch (const AppError& failure) {
        if (failure.code != ErrorCode::UNSUPPORTED)
            throw;
        // Who never stored a key there has nothing to mend in his keychain.
        throw AppError(ErrorCode::PERMISSION_DENIED,
                       "No se puede transcribir en la nube: no se ha podido leer la clave de Vellamor Cloud.")
            .with_detail(failure.text())
            .with_recovery("Si la guardaste, desbloquea el llavero del sistema y vuelve a intentarlo.");
    }
}

Transcription CloudEngine::transcribe(AppContext& context, const TranscriptionRequest& request,
                                      const JobHandle& job) const
{
    const RelayQuestion question = question_for(context.database, request);
    job.progress(0.02, "Preparando los tramos de audio");
    const PreparedSound sound = prepare(request, job);
    const GoodSpeech good = good_takes(sound.speech, request.good_takes);
    const auto chunks = plan_chunks(good.speech, sound.end_ns, longest_chunk_ns(context.database));
    try {
        prune_answers(context);
    } catch (const std::exception& failure) {
        spdlog::warn("no se pudo depurar la caché de transcripción: {}", to_app_error(failure).text());
    }

    const SpeechSender sender(
        context, sound.samples, good.speech,
        {.question = question, .shortest_silence_ns = shortest_silence_ns(context.database)});
    const auto heard = hear_all(sender, chunks, job);
    CloudRunStats stats = statistics_of(heard);
    stats.total_ms = sound.end_ns / MILLISECOND;
    stats.speech_ms = ranges::total_length(sound.speech) / MILLISECOND;
    stats.chunks = static_cast<std::uint32_t>(chunks.size());
    stats.good_takes_only = good.takes > 0;
    stats.good_takes = good.takes;
    stats.skipped_takes_ms = stats.speech_ms - ranges::total_length(good.speech) / MILLISECOND;
    store_statistics(context, stats);

    job.progress(0.96, "Componiendo la transcripción");
    bool is_estimated = false;
    std::vector<std::vector<Word>> words;
    for (const HeardChunk& piece : heard) {
        HeardWords said = words_of(piece, good.speech);
        is_estimated = is_estimated || said.are_times_estimated;
        words.push_back(std::move(said.words));
    }
    Transcription transcription = {
        .language =
            question.language.empty() ? language_of(heard).value_or(request.language) : question.language,
        .model = fmt::format("{}{}", RELAY_MODEL, is_estimated ? " · tiempos por palabra estimados" : ""),
        .words = join_words(heard, std::move(words)),
        .are_times_estimated = is_estimated,
        .cloud = stats};
    replace_words(transcription.words, request.replacements);
    return transcription;
}

}
