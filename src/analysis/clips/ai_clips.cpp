/*
 * Has an AI service choose clips from a transcript by sentence number and stores them with the
 * session's others. prepare_ai_clips leaves out accepted cuts, numbers the sentences and hands the
 * numbered transcript over with the pending request. AiClips::run gets that transcript back with
 * the answer, read_ai_clips turns the numbers into places in it, and store makes, judges and adds
 * the clips. If storing fails, the answer waits in kept under its token, guarded by the mutex, and
 * store_kept tries again without asking the service.
 */
#include "analysis/clips/ai_clips.h"

#include "analysis/clips/clip_proposals.h"
#include "analysis/clips/prompts.h"
#include "analysis/clips/session_clips.h"
#include "core/error.h"
#include "core/store/store.h"
#include "core/text.h"
#include "domain/clip_titles.h"
#include "domain/records/arguments.h"
#include "domain/records/sessions.h"
#include "domain/services/ai_gateway.h"
#include "domain/sessions/timeline.h"
#include "domain/sessions/transcripts.h"
#include "domain/spanish/spoken/sentences.h"
#include "domain/spanish/variant_check.h"

#include <boost/json.hpp>
#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>

namespace vellamor::analysis
{

namespace
{

constexpr std::size_t MOST_CLIPS = 8;
constexpr std::size_t LONGEST_TITLE = 90;
constexpr std::size_t LONGEST_REASON = 240;
// Of what is said, where no title will do.
constexpr std::size_t FIRST_WORDS = 70;

// What was sent, for reading the answer.
struct SentClips {
    // The sentences as they were numbered. The places in the answer fit this list only, not a
    // transcript that the session gets in the meantime.
    TimecodedTranscript transcript;
    std::string provider;
};

// Numbers start at 1 for the service and at 0 in the code. The prompt, the schema and the check of
// the answer all use this function, so that they agree on how a number is written.
std::string number_of(std::size_t sentence)
{
    return std::to_string(sentence + 1);
}

// Sets no lengths: not every provider keeps to them, and one long title would cost all clips. They are cut.
Json answer_schema(std::size_t sentences)
{
    boost::json::array numbers;
    for (std::size_t sentence = 0; sentence < sentences; ++sentence)
        numbers.emplace_back(number_of(sentence));
    const Json number = {{"type", "string"}, {"enum", std::move(numbers)}};
    const Json clip = {{"type", "object"},
                       {"additionalProperties", false},
                       {"required", boost::json::array{"start_id", "end_id", "title", "reason"}},
                       {"properties",
                        {{"start_id", number},
                         {"end_id", number},
                         {"title", {{"type", "string"}}},
                         {"reason", {{"type", "string"}}}}}};
    return {{"type", "object"},
            {"additionalProperties", false},
            {"required", boost::json::array{"clips"}},
            {"properties", {{"clips", {{"type", "array"}, {"items", clip}}}}}};
}

AppError wrong_answer()
{
    return AppError(ErrorCode::PROVIDER_ERROR,
                    "La respuesta del proveedor no tiene el formato pedido y se ha descartado.")
        .with_recovery("Vuelve a intentarlo o usa las propuestas por reglas locales.");
}

// Runs of white space, line breaks among them, become one space before the cut. A missing member
// or one that isn't text gives an empty string, so a poor title or reason doesn't cost the whole
// answer.
std::string text_member(const boost::json::object& object, std::string_view name, std::size_t longest)
{
    const Json* member = object.if_contains(name);
    if (!member || !member->is_string())
        return {};
    const std::string cleaned = text::join(text::split_white_space(member->get_string()), " ");
    return std::string(text::first_characters(cleaned, longest));
}

std::size_t sentence_member(const boost::json::object& object, std::string_view name, std::size_t sentences)
{
    const Json* member = object.if_contains(name);
    if (!member || !member->is_string())
        throw wrong_answer();
    const auto number = text::to_number<std::size_t>(std::string_view(member->get_string()));
    // Zero is ruled out before 1 is subtracted, as the unsigned number would wrap around.
    // Comparing with number_of also refuses other spellings: of ten sentences, "3" gives place 2,
    // while "03" and "11" are refused.
    if (!number || *number < 1 || *number > sentences || number_of(*number - 1) != member->get_string())
        throw wrong_answer().with_detail("identificador de frase desconocido");
    return *number - 1;
}

}

std::vector<AiClip> read_ai_clips(const Json& answer, const TimecodedTranscript& transcript)
{
    const Json* clips = answer.is_object() ? answer.get_object().if_contains("clips") : nullptr;
    if (!clips || !clips->is_array())
        throw wrong_answer();
    std::vector<AiClip> read;
    for (const Json& clip : clips->get_array()) {
        // Clips beyond the eighth are left out unread, so a mistake in them doesn't spoil the
        // answer.
        if (read.size() == MOST_CLIPS)
            break;
        if (!clip.is_object())
            throw wrong_answer();
        const auto& members = clip.get_object();
        // The ends may come in either order: "5" and "3" give places 2 and 4. The braces make
        // std::minmax return copies; with two plain arguments it would return references to
        // temporaries that are gone after this statement.
        const auto [first, last] =
            std::minmax({sentence_member(members, "start_id", transcript.segments.size()),
                         sentence_member(members, "end_id", transcript.segments.size())});
        std::string title = text_member(members, "title", LONGEST_TITLE);
        if (title.empty())
            title = text::first_characters(transcript.segments[first].text, FIRST_WORDS);
        read.push_back({first, last, std::move(title), text_member(members, "reason", LONGEST_REASON)});
    }
    return read;
}

ClipsAiPrepareResult prepare_ai_clips(AppContext& context, const SessionArg& args)
{
    // Without a gateway, or a provider for the task, the result has available unset and a reason.
    // A missing or empty transcript throws instead.
    const auto gateway = context.services.find<AiGateway>();
    if (!gateway)
        return {.reason =
                    "Vellamor Cloud no está conectado. Las propuestas por reglas siguen disponibles sin "
                    "conexión.",
                .pending = {}};
    const auto provider = gateway->route(AiTask::CLIP_PROPOSAL);
    if (!provider)
        return {
            .reason =
                "Ningún proveedor está asignado a la tarea «propuestas de clip» (Ajustes › Vellamor Cloud).",
            .pending = {}};
    const auto session = store::get<RecordingSession>(context, args.session_id);
    auto transcript = sessions::latest_transcript(context, session.id);
    if (!transcript)
        throw AppError(ErrorCode::NOT_FOUND, "Aún no hay transcripción de esta sesión.")
            .with_recovery("Transcribe la sesión antes de pedir propuestas.");
    // Done before the numbering, so that the service isn't shown what an accepted cut removes.
    transcript =
        sessions::without_cuts(*std::move(transcript), accepted_ranges(stored_cuts(context, session.id)));
    if (transcript->segments.empty())
        throw AppError::invalid_input("La transcripción está vacía.");
    // From here on each segment gets one number, so the list must stay as it is until it goes into
    // SentClips.
    transcript->segments = spoken::heard_sentences(transcript->segments);

    std::string numbered;
    for (std::size_t sentence = 0; sentence < transcript->segments.size(); ++sentence) {
        const TranscriptSegment& said = transcript->segments[sentence];
        numbered += fmt::format("{} [{}–{}]: {}\n", number_of(sentence), sessions::clock_text(said.start_ns),
                                sessions::clock_text(said.end_ns), said.text);
    }
    AiRequest request = {.project_id = session.project_id,
                         .system = std::string(prompts::CLIPS),
                         .user = std::move(numbered),
                         .output_schema = answer_schema(transcript->segments.size()),
                         .side_fields = {{"title", ""}, {"reason", ""}},
                         .max_output_tokens = 2000,
                         .task = AiTask::CLIP_PROPOSAL};
    return {.available = true,
            .reason = {},
            .pending =
                gateway->prepare(std::move(request), SentClips{std::move(*transcript), provider->label})};
}

std::vector<ClipCandidate> AiClips::run(AppContext& context, const TokenArg& args)
{
    auto [sent, response] = ask_ai<SentClips>(context, args.token);
    // An answer that is missing or can't be read throws before store_or_keep and so isn't kept:
    // reading it again would fail the same way.
    if (!response.output)
        throw wrong_answer();
    auto clips = read_ai_clips(*response.output, sent.transcript);
    return store_or_keep(context, args.token,
                         {std::move(sent.transcript), std::move(sent.provider), std::move(clips)});
}

std::vector<ClipCandidate> AiClips::store_kept(AppContext& context, const IdArg& token)
{
    Answer answer;
    {
        // Taking the entry out under the lock lets only one of two simultaneous calls with the
        // same token store the answer; the other finds nothing. The block ends before
        // store_or_keep, which locks the same mutex on failure and would otherwise deadlock.
        const std::lock_guard lock(mutex);
        auto found = kept.extract(token.id);
        if (found.empty())
            throw AppError::not_found("propuesta de clips");
        answer = std::move(found.mapped());
    }
    return store_or_keep(context, token.id, std::move(answer));
}

std::vector<ClipCandidate> AiClips::store_or_keep(AppContext& context, const std::string& token,
                                                  Answer answer)
{
    // store only reads the answer, so it is still whole when a failure has it kept. The remedy
    // carries the token, by which store_kept finds it again.
    try {
        return store(context, answer);
    } catch (...) {
        AppError failure = current_app_error();
        const std::lock_guard lock(mutex);
        kept.insert_or_assign(token, std::move(answer));
        throw std::move(failure).with_remedy({"Guardar los clips", "analysis.clips_ai_store", token});
    }
}

std::vector<ClipCandidate> AiClips::store(AppContext& context, const Answer& answer)
{
    std::vector<ClipCandidate> clips;
    change_session_clips(context, answer.transcript.session_id, [&](SessionClips& session) {
        if (!session.transcript)
            throw AppError::not_found("transcripción");
        // Starts from an empty list, so that running the callback again wouldn't return clips
        // twice.
        clips.clear();
        for (const AiClip& chosen : answer.clips) {
            ClipCandidate clip = clip_of(answer.transcript, chosen.first, chosen.last);
            clip.given_titles.reset();
            clips::give_title(clip, chosen.title);
            clip.rationale = fmt::format("Propuesto por {}. Motivo indicado por el modelo: {} · Seguridad y "
                                         "puntuaciones calculadas en local con reglas.",
                                         answer.provider, chosen.reason);
            clip.proposed_by = "ai";
            session.judge(clip);
            // A title is read by more people than the clip is seen by.
            if (const auto added = told_only_by_title(chosen.title, clip.source_text); !added.empty()) {
                // The clip itself stays. It is named after the first words of its first sentence,
                // and the rationale says which words were missing.
                clips::give_title(clip, std::string(text::first_characters(
                                            answer.transcript.segments[chosen.first].text, FIRST_WORDS)));
                clip.rationale +=
                    fmt::format(" El título propuesto («{}») no se ha usado: en el clip no se dice «{}».",
                                chosen.title, fmt::join(added, "», «"));
            }
            // Whoever asks again gets some of them a second time.
            const auto known = std::ranges::find_if(session.clips, [&](const ClipCandidate& other) {
                // Both ends must be equal, whatever the status, so a rejected clip doesn't come
                // back. As session.clips grows in this loop, a range that the answer holds twice
                // is also stored once. The result lists only the clips added and may be empty.
                return other.range.start_ns == clip.range.start_ns && other.range.end_ns == clip.range.end_ns;
            });
            if (known == session.clips.end()) {
                session.clips.push_back(clip);
                clips.push_back(std::move(clip));
            }
        }
    });
    return clips;
}

}
