#include "asr/transcription.h"

#include "asr/audio.h"
#include "asr/emit.h"
#include "asr/model_file.h"
#include "asr/words.h"
#include "core/text.h"

#include <fmt/format.h>
#include <whisper.h>

#include <chrono>

namespace vellamor::asr
{

namespace
{

struct FreeState {
    void operator()(whisper_state* state) const { whisper_free_state(state); }
};

using State = std::unique_ptr<whisper_state, FreeState>;

// How much of its window of half a minute the encoder works through, 50 positions a second.
int positions_for(std::size_t samples)
{
    constexpr int MARGIN = 128;
    constexpr int WHOLE_WINDOW = 1500;
    const auto needed =
        static_cast<int>(std::min<std::size_t>(samples * 50 / WHISPER_SAMPLE_RATE, WHOLE_WINDOW));
    return std::clamp(needed, MARGIN, WHOLE_WINDOW - MARGIN) + MARGIN;
}

void emit_progress(whisper_context*, whisper_state*, int percent, void* id)
{
    emit(AsrProgress{.id = *static_cast<const std::string*>(id), .percent = percent});
}

// The library takes the name of any language for a token, also one that it doesn't know. Null lets it find
// out for itself.
const char* known_language(whisper_context* model, std::string_view asked)
{
    const std::string language(text::trim(asked));
    if (language.empty() || language == "auto")
        return nullptr;
    const int id = whisper_lang_id(language.c_str());
    const char* known = whisper_lang_str(id);
    // The smaller models know one less.
    if (!known || whisper_token_lang(model, id) >= whisper_token_translate(model))
        throw std::runtime_error("idioma desconocido: " + language);
    return known;
}

std::string as_text(const char* text)
{
    return std::string(text::trim(text::valid_utf8(text ? text : "")));
}

std::vector<AsrWord> words_of(whisper_context* model, whisper_state* state, int segment)
{
    std::vector<Token> tokens;
    for (int index = 0; index < whisper_full_n_tokens_from_state(state, segment); ++index) {
        const whisper_token_data data = whisper_full_get_token_data_from_state(state, segment, index);
        // Everything from here on is a sign of the library's.
        if (data.id < whisper_token_eot(model))
            tokens.push_back({.text = whisper_token_to_str(model, data.id),
                              .probability = data.p,
                              .start = data.t0,
                              .end = data.t1});
    }
    return to_words(tokens);
}

std::vector<AsrSegment> segments_of(whisper_context* model, whisper_state* state)
{
    std::vector<AsrSegment> segments;
    for (int index = 0; index < whisper_full_n_segments_from_state(state); ++index) {
        AsrSegment segment{
            .t0_ms = whisper_full_get_segment_t0_from_state(state, index) * 10,
            .t1_ms = whisper_full_get_segment_t1_from_state(state, index) * 10,
            .text = as_text(whisper_full_get_segment_text_from_state(state, index)),
            .no_speech_prob =
                valid_probability(whisper_full_get_segment_no_speech_prob_from_state(state, index)),
            .words = words_of(model, state, index),
        };
        if (!segment.text.empty() || !segment.words.empty())
            segments.push_back(std::move(segment));
    }
    return segments;
}

}

void FreeModel::operator()(whisper_context* model) const
{
    whisper_free(model);
}

Model load_model(const std::filesystem::path& path)
{
    whisper_context_params parameters = whisper_context_default_params();
    parameters.use_gpu = false;
    parameters.flash_attn = false;
    Model model(model_kind(path) == ModelKind::SPEECH
                    ? whisper_init_from_file_with_params_no_state(path.c_str(), parameters)
                    : nullptr);
    if (!model)
        throw std::runtime_error("no se puede cargar el modelo: Failed to create a new whisper context.");
    return model;
}

AsrResult transcribe(whisper_context* model, const AsrRequest& request, int threads)
{
    // The library takes texts that end at the first NUL.
    if ((request.language + request.prompt).find('\0') != std::string::npos)
        throw std::runtime_error("el idioma y el vocabulario no pueden contener el carácter NUL");

    const char* const language = known_language(model, request.language);
    const std::vector<float> samples = load_audio(request.wav);
    const auto start = std::chrono::steady_clock::now();
    const State state(whisper_init_state(model));
    if (!state)
        throw std::runtime_error(
            "no se puede crear el estado del modelo: Failed to create a new whisper context.");
    if (samples.empty())
        throw std::runtime_error("fallo de inferencia: Input sample buffer was empty.");
    if (is_too_short(samples))
        return {
            .id = request.id, .language = language ? language : "auto", .duration_ms = duration_ms(samples)};

    const std::string prompt(text::trim(request.prompt));
    std::string id = request.id;

    whisper_full_params parameters = whisper_full_default_params(WHISPER_SAMPLING_GREEDY);
    parameters.greedy.best_of = 1;
    parameters.n_threads = threads;
    parameters.print_progress = false;
    parameters.print_timestamps = false;
    parameters.token_timestamps = true;
    parameters.language = language;
    parameters.initial_prompt = prompt.empty() ? nullptr : prompt.c_str();
    parameters.audio_ctx = request.short_window ? positions_for(samples.size()) : 0;
    parameters.progress_callback = emit_progress;
    parameters.progress_callback_user_data = &id;

    const int failure = whisper_full_with_state(model, state.get(), parameters, samples.data(),
                                                static_cast<int>(samples.size()));
    if (failure != 0)
        throw std::runtime_error(
            fmt::format("fallo de inferencia: Generic whisper error. Varies depending on "
                        "the function. Error code: {}",
                        failure));

    AsrResult result{.id = request.id,
                     .language = language ? language : "auto",
                     .duration_ms = duration_ms(samples),
                     .segments = segments_of(model, state.get())};
    if (const char* found = whisper_lang_str(whisper_full_lang_id_from_state(state.get()));
        found && !language)
        result.language = found;
    result.elapsed_ms =
        std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now() - start)
            .count();
    return result;
}

}
