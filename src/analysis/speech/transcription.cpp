#include "analysis/speech/transcription.h"

#include "analysis/clips/session_clips.h"
#include "analysis/speech/corrections.h"
#include "analysis/speech/engine.h"
#include "analysis/speech/silence.h"
#include "analysis/speech/status.h"
#include "core/id.h"
#include "core/store/history.h"
#include "core/store/store.h"
#include "core/text.h"
#include "domain/records/scripts.h"
#include "domain/services/session_sound.h"
#include "domain/sessions/timeline.h"
#include "domain/sessions/transcripts.h"
#include "domain/spanish/spoken/spoken_text.h"
#include "domain/time_ranges.h"
#include "domain/vocabulary.h"

#include <spdlog/spdlog.h>

#include <set>

namespace vellamor::analysis
{

namespace
{

constexpr std::int64_t SHORTEST_SILENCE_MS = 300;

// Collects each word once, however it is written.
class ScriptTerms
{
public:
    void add(const Script& script)
    {
        for (const Scene& scene : script.scenes)
            for (const ScriptBlock& block : scene.blocks) {
                for (const PronunciationHint& hint : block.pronunciation)
                    add(hint.term, spoken::plain_letters(hint.term));
                for (const std::string_view word : text::split_white_space(block.text))
                    add_if_rare(word);
            }
    }

    std::vector<std::string> terms;

private:
    void add_if_rare(std::string_view word)
    {
        constexpr std::size_t SHORTEST = 10;
        const auto parts = text::words(word);
        const std::string folded = spoken::plain_letters(word);
        if (text::length(folded) < SHORTEST || spoken::is_stop_word(folded))
            return;
        const char* const end = parts.back().data() + parts.back().size();
        add({parts.front().data(), static_cast<std::size_t>(end - parts.front().data())}, folded);
    }

    void add(std::string_view term, const std::string& folded)
    {
        constexpr std::size_t MOST = 40;
        if (terms.size() < MOST && !folded.empty() && known.insert(folded).second)
            terms.emplace_back(term);
    }

    std::set<std::string> known;
};

// Those of the scripts that were read during the recording.
std::vector<std::string> script_terms(AppContext& context, const RecordingSession& session)
{
    std::set<std::string> ids;
    for (const SessionMarker& marker : session.markers)
        if (marker.script_id)
            ids.insert(*marker.script_id);
    ScriptTerms terms;
    for (const std::string& id : ids)
        try {
            if (const auto script = store::find<Script>(context, id))
                terms.add(*script);
        } catch (const AppError& failure) {
            spdlog::warn("la transcripción va sin los términos de un guion: {}", failure.text());
        }
    return std::move(terms.terms);
}

TranscriptionMode mode_of(AppContext& context, const TranscribeArgs& args)
{
    if (args.mode)
        return *args.mode;
    return args.model_id ? TranscriptionMode::LOCAL : transcription_mode(context);
}

// A failure of the cloud, with what can be done on this computer instead.
AppError with_local_advice(AppContext& context, AppError failure)
{
    constexpr ErrorCode AVOIDABLE[] = {
        ErrorCode::PERMISSION_DENIED, ErrorCode::TIMEOUT,        ErrorCode::NETWORK,       ErrorCode::OFFLINE,
        ErrorCode::RATE_LIMITED,      ErrorCode::PROVIDER_ERROR, ErrorCode::EGRESS_BLOCKED};
    if (std::ranges::find(AVOIDABLE, failure.code) == std::end(AVOIDABLE))
        return failure;
    const bool is_ready = is_local_ready(context);
    const std::string_view advice =
        is_ready
            ? "También puedes transcribir en este equipo ahora mismo: elige «En este equipo (sin conexión)» "
              "en Ajustes › Transcripción y vuelve a lanzar la transcripción."
            : "Para transcribir sin conexión, instala un modelo en Ajustes › Transcripción y elige «En este "
              "equipo (sin conexión)».";
    failure.detail = fmt::format("{}; local_ready={}", failure.detail.value_or("cloud"), is_ready);
    failure.recovery =
        failure.recovery ? fmt::format("{} {}", *failure.recovery, advice) : std::string(advice);
    return failure;
}

void place_words(std::vector<Word>& words, const std::filesystem::path& wav, const Track& track)
try {
    const Sound sound = read_wav(wav);
    fit_to_silences(words, silences_between(find_loud_parts(sound, sessions::recorded_ranges(track)),
                                            duration_ms(sound), SHORTEST_SILENCE_MS));

} catch (const std::exception& failure) {
    // What was heard in an hour is worth more than its exact places.
    spdlog::warn("los tiempos de las palabras quedan sin ajustar: {}", failure.what());
}

// Speech models also hear sentences in a long silence, such as a pause of the recording.
void remove_unrecorded(std::vector<TranscriptSegment>& segments, const Track& track)
{
    const auto recorded = sessions::recorded_ranges(track);
    std::erase_if(segments, [&](const TranscriptSegment& segment) {
        return ranges::clip(recorded, {segment.start_ns, segment.end_ns}).empty();
    });
}

bool says_anything(const TimecodedTranscript& transcript)
{
    return std::ranges::any_of(transcript.segments, [](const TranscriptSegment& segment) {
        return !text::trim(segment.text).empty();
    });
}

// Keeps the transcript that was there as a version, and what was corrected in it. Judges the clips by the new
// one.
TimecodedTranscript store_transcript(AppContext& context, const TimecodedTranscript& heard)
{
    TimecodedTranscript stored;
    change_session_clips(context, heard.session_id, [&](SessionClips& session) {
        const auto before = std::move(session.transcript);
        stored = heard;
        if (before) {
            if (says_anything(*before) && !says_anything(heard))
                throw AppError(ErrorCode::NOT_FOUND, "Esta vez no se ha oído ninguna palabra.")
                    .with_recovery("Comprueba que la grabación tiene sonido, o prueba con otro modelo.");
            stored.id = before->id;
            stored.created_at = before->created_at;
            keep_corrections(*before, stored);
        }
        session.transcript = stored;
        session.judge_all_again();
        session.write_too = [&context, &stored, before](Transaction& transaction) {
            if (!store::find(transaction, store::kind_of<RecordingSession>(), stored.session_id))
                throw AppError::not_found("sesión");
            if (before) {
                const auto& kind = store::kind_of<TimecodedTranscript>();
                store::remember_replaced(transaction, kind, before->id);
                store::keep_replaced(transaction, kind, before->id, "Antes de volver a transcribir");
            }
            store::save(context, transaction, stored);
        };
    });
    return stored;
}

std::vector<std::int64_t> good_takes(const RecordingSession& session)
{
    std::vector<std::int64_t> moments;
    for (const SessionMarker& marker : session.markers)
        if (marker.kind == MarkerKind::GOOD_TAKE)
            moments.push_back(marker.at_ns);
    return moments;
}

// `job` ends with either of the two.
template <typename Work>
auto while_permitted(const JobHandle& job, const std::stop_token& permission, const Work& work)
{
    std::stop_source end;
    const auto stop = [&] { end.request_stop(); };
    const std::stop_callback on_cancel(job.token, stop);
    const std::stop_callback on_withdrawal(permission, stop);
    return work(
        JobHandle(end.get_token(), job.id, [&](std::optional<double> fraction, const std::string& step) {
            job.progress(fraction, step);
        }));
}

TranscriptionReport transcribe(AppContext& context, const JobHandle& job, const TranscribeArgs& args,
                               const TranscriptionEngine& engine, const std::stop_token& permission)
{
    const auto session = store::get<RecordingSession>(context, args.session_id);
    engine.require_ready(context, args.model_id, job);
    const Track& track = spoken_track(session);
    const std::filesystem::path wav =
        sound_of(context, session, track, job.stretch(0.01, 0.1, "Preparando el audio"));

    Vocabulary vocabulary = load_vocabulary(context);
    std::ranges::move(script_terms(context, session), std::back_inserter(vocabulary.terms));
    const std::string_view language = text::trim(args.language ? std::string_view(*args.language) : "");
    const TranscriptionRequest request = {.wav = wav,
                                          .recorded = sessions::recorded_ranges(track),
                                          .language = std::string(language.empty() ? "es" : language),
                                          .terms = std::move(vocabulary.terms),
                                          .replacements = std::move(vocabulary.replacements),
                                          .model_id = args.model_id,
                                          .good_takes = args.only_good_takes.value_or(false)
                                                            ? good_takes(session)
                                                            : std::vector<std::int64_t>()};
    Transcription heard = while_permitted(job.stretch(0.1, 0.98), permission, [&](const JobHandle& hearing) {
        return engine.transcribe(context, request, hearing);
    });
    job.progress(0.99, "Ajustando los tiempos de las palabras");
    place_words(heard.words, wav, track);
    job.check_cancelled();

    const std::string now = now_rfc3339();
    TimecodedTranscript transcript = {.id = new_id(),
                                      .session_id = session.id,
                                      .language = std::move(heard.language),
                                      .engine = engine.name(),
                                      .model = std::move(heard.model),
                                      .segments = to_segments(std::move(heard.words)),
                                      .created_at = now,
                                      .updated_at = now};
    remove_unrecorded(transcript.segments, track);
    transcript = store_transcript(context, transcript);

    TranscriptionReport report = {.transcript_id = transcript.id,
                                  .engine = transcript.engine,
                                  .segments = static_cast<std::uint32_t>(transcript.segments.size()),
                                  .cloud = heard.cloud};
    if (heard.are_times_estimated) {
        report.word_timing = WordTiming::ESTIMATED;
        report.note = "Tiempos por palabra estimados: el servicio devuelve tiempos por frase y la aplicación "
                      "los reparte entre las palabras.";
    }
    return report;
}

}

const Track& spoken_track(const RecordingSession& session)
{
    const Track* const track = sessions::audio_track(session);
    if (!track)
        throw AppError(ErrorCode::NOT_FOUND, "La sesión no tiene ninguna pista de audio con datos.")
            .with_recovery("Graba con micrófono o importa un archivo con audio.");
    return *track;
}

std::filesystem::path sound_of(AppContext& context, const RecordingSession& session, const Track& track,
                               const JobHandle& job)
{
    const auto sound = context.services.find<SessionSound>();
    if (!sound)
        throw AppError(ErrorCode::UNSUPPORTED, "Esta versión de Vellamor no puede preparar el audio.");
    return sound->wav(session.id, track.id, job);
}

std::stop_token CloudPermission::current()
{
    const std::lock_guard lock(mutex);
    return source.get_token();
}

void CloudPermission::withdraw()
{
    std::stop_source withdrawn;
    {
        const std::lock_guard lock(mutex);
        std::swap(withdrawn, source);
    }
    withdrawn.request_stop();
}

TranscriptionReport transcribe_session(AppContext& context, const JobHandle& job, const TranscribeArgs& args,
                                       CloudPermission& permission)
{
    // Before the choice is read, so that none is missed in between.
    const std::stop_token permitted = permission.current();
    const TranscriptionMode mode = mode_of(context, args);
    const bool is_chosen_here = args.mode || mode == TranscriptionMode::LOCAL;
    try {
        return transcribe(context, job, args, engine_for(mode),
                          is_chosen_here ? std::stop_token() : permitted);
    } catch (const AppError& failure) {
        if (mode == TranscriptionMode::LOCAL)
            throw;
        if (!is_chosen_here && permitted.stop_requested() && !job.is_cancelled())
            return transcribe_session(context, job, args, permission);
        throw with_local_advice(context, failure);
    }
}

}
