#include "analysis/cuts/cut_detection.h"

#include "analysis/cuts/cuts.h"
#include "analysis/cuts/spoken_cuts.h"
#include "analysis/speech/models.h"
#include "analysis/speech/silence.h"
#include "analysis/speech/speech_program.h"
#include "analysis/speech/transcription.h"
#include "core/store/store.h"
#include "domain/records/arguments.h"
#include "domain/sessions/timeline.h"
#include "domain/sessions/transcripts.h"
#include "domain/time_ranges.h"

#include <spdlog/spdlog.h>

namespace vellamor::analysis
{

namespace
{

struct Hearing {
    std::vector<VadRegion> speech;
    std::int64_t duration_ms = 0;
    std::string detector;
};

// By the voice model, where it is installed and answers.
std::optional<Hearing> hear_voice(AppContext& context, const JobHandle& job, const std::filesystem::path& wav)
{
    const auto model = find_installed(context, voice_model());
    if (!model || !SpeechProgram::is_installed())
        return std::nullopt;
    try {
        AsrVad heard = find_speech(model->path, wav, job.token);
        // A damaged model hears nothing.
        if (!heard.regions.empty())
            return Hearing{std::move(heard.regions), heard.duration_ms, "silero"};
    } catch (const AppError& failure) {
        job.check_cancelled();
        spdlog::warn("el detector por energía sustituye al modelo de voz: {}", failure.text());
    }
    return std::nullopt;
}

Hearing hear(AppContext& context, const JobHandle& job, const std::filesystem::path& wav, const Track& track)
{
    if (auto heard = hear_voice(context, job, wav))
        return std::move(*heard);
    const Sound sound = read_wav(wav, job.token);
    return {find_loud_parts(sound, sessions::recorded_ranges(track)), duration_ms(sound), "vad-energy"};
}

// Where nothing was recorded nobody was silent: a pause of the recording needs no cut.
std::vector<TimeRange> recorded_parts(const std::vector<TimeRange>& silences, const Track& track)
{
    std::vector<TimeRange> parts;
    for (const TimeRange& recorded : sessions::recorded_ranges(track))
        std::ranges::move(ranges::clip(silences, recorded), std::back_inserter(parts));
    return parts;
}

bool holds_a_word(const CutSuggestion& cut, const TimecodedTranscript& transcript)
{
    for (const TranscriptSegment& segment : transcript.segments)
        for (const Word& word : segment.words) {
            const std::int64_t middle = word.start_ns + (word.end_ns - word.start_ns) / 2;
            if (cut.range.start_ns <= middle && middle < cut.range.end_ns)
                return true;
        }
    return false;
}

std::vector<CutSuggestion> find_silences(AppContext& context, const JobHandle& job,
                                         const RecordingSession& session,
                                         const std::optional<TimecodedTranscript>& transcript)
{
    const Track* const track = sessions::audio_track(session);
    if (!track && !transcript)
        return {};
    try {
        const Track& spoken = spoken_track(session);
        const auto wav = sound_of(context, session, spoken, job.stretch(0.05, 0.4, "Buscando silencios"));
        const Hearing heard = hear(context, job, wav, spoken);
        const auto silences = silences_between(heard.speech, heard.duration_ms, SHORTEST_CUT_SILENCE_MS);
        const auto recorded = sessions::recorded_ranges(spoken);
        auto cuts = silence_cuts(recorded_parts(silences, spoken), heard.detector,
                                 TimeRange{recorded.front().start_ns, recorded.back().end_ns});
        if (transcript)
            std::erase_if(cuts, [&](const CutSuggestion& cut) { return holds_a_word(cut, *transcript); });
        return cuts;
    } catch (const std::exception& failure) {
        job.check_cancelled();
        if (!transcript)
            throw;
        spdlog::warn("los silencios salen de la transcripción: {}", to_app_error(failure).text());
        const auto gaps = gaps_between_words(*transcript);
        return silence_cuts(track ? recorded_parts(gaps, *track) : gaps, "transcript-gaps");
    }
}

}

CutReport detect_cuts(AppContext& context, const JobHandle& job, const SessionArg& args)
{
    const auto session = store::get<RecordingSession>(context, args.session_id);
    const auto transcript = sessions::latest_transcript(context, session.id);
    auto cuts = find_silences(context, job, session, transcript);
    job.check_cancelled();
    job.progress(0.7, "Buscando muletillas y repeticiones");
    if (transcript)
        std::ranges::move(find_spoken_cuts(*transcript), std::back_inserter(cuts));
    return {store_detected_cuts(context, session.id, std::move(cuts))};
}

}
