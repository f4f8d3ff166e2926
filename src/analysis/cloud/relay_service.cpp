#include "analysis/cloud/relay_service.h"

#include "core/egress/retry_after.h"
#include "core/error.h"
#include "core/text.h"
#include "domain/relay.h"

#include <spdlog/spdlog.h>

namespace vellamor::analysis::cloud
{

namespace
{

constexpr std::uint64_t LONGEST_REPLY = 8 << 20;

struct Refusal {
    int status = 0;
    // What the service calls the reason, whatever its status.
    std::string_view type;
    ErrorCode code{};
    bool retryable = false;
    std::string_view message;
    std::string_view recovery;
};

constexpr std::string_view TRY_LATER = "Vuelve a intentarlo dentro de unos minutos.";

constexpr Refusal REFUSALS[] = {
    {401, {}, ErrorCode::PERMISSION_DENIED, false, relay::KEY_REJECTED, relay::CHECK_KEY},
    {403, {}, ErrorCode::PERMISSION_DENIED, false, relay::KEY_REJECTED, relay::CHECK_KEY},
    {429, "rate_limited", ErrorCode::RATE_LIMITED, true,
     "El servicio de transcripción está limitando las peticiones en este momento.",
     "Espera unos minutos y vuelve a intentarlo."},
    {413, "request_too_large", ErrorCode::INVALID_INPUT, false,
     "El servicio de transcripción ha rechazado un tramo de audio por ser demasiado grande.",
     "Vuelve a intentarlo; si se repite, comunícalo como un fallo de Vellamor."},
    {400,
     {},
     ErrorCode::PROVIDER_ERROR,
     false,
     "El servicio de transcripción no ha aceptado la petición.",
     "Actualiza Vellamor; si se repite, comunícalo como un fallo."},
    {503,
     {},
     ErrorCode::PROVIDER_ERROR,
     true,
     "El servicio de transcripción en la nube no está disponible ahora mismo.",
     TRY_LATER},
    {504,
     {},
     ErrorCode::TIMEOUT,
     true,
     "El servicio de transcripción en la nube no ha respondido a tiempo.",
     TRY_LATER},
};
constexpr Refusal ANY_OTHER = {
    0, {}, ErrorCode::PROVIDER_ERROR, true, "El servicio de transcripción en la nube ha fallado.", TRY_LATER};

// Only what a word is made of: it comes from outside and ends up in an error.
std::string type_of(const EgressResponse& response)
{
    constexpr std::size_t LONGEST = 48;
    std::string type;
    try {
        const Json reply = response.json();
        for (const char character : reply.at("error").at("type").as_string())
            if (type.size() < LONGEST && (text::is_plain_letter_or_digit(character) || character == '_'))
                type += character;
    } catch (const std::exception&) {
        // Many services answer with a page, which has no type.
    }
    return type;
}

AppError refusal_of(const EgressResponse& response)
{
    const std::string type = type_of(response);
    const auto known = std::ranges::find_if(REFUSALS, [&](const Refusal& refusal) {
        return refusal.status == response.status || (!type.empty() && refusal.type == type);
    });
    const Refusal& refusal = known == std::end(REFUSALS) ? ANY_OTHER : *known;
    AppError error = AppError(refusal.code, std::string(refusal.message))
                         .with_recovery(std::string(refusal.recovery))
                         .with_detail(fmt::format("relay:{} (HTTP {})", type.empty() ? "sin_tipo" : type,
                                                  response.status));
    error.retryable = refusal.retryable;
    return error;
}

RelayTranscription read_reply(const EgressResponse& response)
{
    const auto failure = [](std::string_view what) {
        return AppError(ErrorCode::PROVIDER_ERROR,
                        "El servicio de transcripción ha devuelto una respuesta que no se entiende.")
            .with_recovery(std::string(TRY_LATER))
            .with_detail(fmt::format("relay:respuesta_no_valida ({})", what))
            .as_retryable();
    };
    Json reply;
    try {
        reply = response.json();
    } catch (const std::exception&) {
        throw failure("sintaxis");
    }
    try {
        return from_value<RelayTranscription>(reply);
    } catch (const JsonError&) {
        throw failure("datos");
    }
}

// Asks again where that may help, each time a little later.
class Attempts
{
public:
    explicit Attempts(const RelayPatience& patience) : patience(patience) {}

    // How long to wait before the next attempt; nothing when there is none.
    std::optional<std::chrono::milliseconds> after(const EgressResponse& response)
    {
        if (response.status == 504)
            return pause(late, 1);
        if (response.status != 429 && response.status != 503)
            return std::nullopt;
        const auto wanted = pause_asked_for(response);
        if (wanted && *wanted > patience.longest_pause)
            return std::nullopt;
        const auto usual = pause(busy, 4);
        return usual && wanted ? std::max<std::chrono::milliseconds>(*usual, *wanted) : usual;
    }

    std::optional<std::chrono::milliseconds> after(const AppError& failure)
    {
        constexpr ErrorCode PASSING[] = {ErrorCode::TIMEOUT, ErrorCode::NETWORK, ErrorCode::OFFLINE};
        return std::ranges::find(PASSING, failure.code) == std::end(PASSING) ? std::nullopt : pause(lost, 2);
    }

private:
    std::optional<std::chrono::milliseconds> pause(unsigned& count, unsigned most) const
    {
        if (count == most)
            return std::nullopt;
        return std::min(patience.first_pause * (1 << count++), patience.longest_pause);
    }

    const RelayPatience& patience;
    unsigned busy = 0;
    unsigned late = 0;
    unsigned lost = 0;
};

FormFields fields_of(const RelayQuestion& question)
{
    constexpr std::string_view TIMES = "timestamp_granularities[]";
    FormFields fields = {{"model", std::string(RELAY_MODEL)}};
    if (!question.language.empty())
        fields.emplace_back("language", question.language);
    if (!question.prompt.empty())
        fields.emplace_back("prompt", question.prompt);
    fields.emplace_back("response_format", "verbose_json");
    if (question.word_times)
        fields.emplace_back(TIMES, "word");
    fields.emplace_back(TIMES, "segment");
    return fields;
}

EgressResponse send(AppContext& context, const RelayQuestion& question, const AudioBody& audio,
                    std::int64_t seconds, const RelayPatience& patience, const std::stop_token& stop)
{
    const std::string credential = relay::credential(context, {.stop = stop});
    Headers headers = relay::headers(credential);
    headers.emplace_back("x-vellamor-audio-seconds", std::to_string(seconds));
    headers.emplace_back("x-vellamor-task", "TRANSCRIPTION");
    headers.emplace_back("accept", "application/json");
    EgressResponse response =
        context.egress.send({.category = EgressCategory::AUDIO_TRANSCRIPTION,
                             .origin = "analysis.cloud",
                             .url = relay::address(context) + "/v1/audio/transcriptions",
                             .headers = std::move(headers),
                             .body = AudioForm{fields_of(question), audio},
                             .time_limit = patience.time_limit,
                             .longest_reply = LONGEST_REPLY,
                             .stop = stop});
    // Parts of a reply are kept and shown. One that repeats the key says nothing that is worth it.
    if (response.body.find(credential) != std::string::npos)
        response.body.clear();
    return response;
}

}

std::string relay_prompt(const std::vector<std::string>& terms)
{
    constexpr std::size_t MOST_TERMS = 100;
    constexpr std::size_t LONGEST_TERM = 80;
    constexpr std::size_t LONGEST_PROMPT = 2000;
    std::string prompt;
    std::size_t count = 0;
    for (const std::string& wanted : terms) {
        const std::string_view term =
            text::trim(std::string_view(wanted).substr(0, wanted.find_first_of("\n\r,;")));
        const std::size_t length = text::length(term);
        if (length == 0 || length > LONGEST_TERM)
            continue;
        if (count == MOST_TERMS || text::length(prompt) + length + 2 > LONGEST_PROMPT)
            break;
        prompt += count++ == 0 ? "" : ", ";
        prompt += term;
    }
    return prompt;
}

RelayTranscription ask_relay(AppContext& context, const RelayQuestion& question, const AudioBody& audio,
                             std::int64_t seconds, const RelayPatience& patience, const std::stop_token& stop)
{
    Attempts attempts(patience);
    const auto wait = [&](std::optional<std::chrono::milliseconds> pause, const AppError& failure) {
        if (!pause)
            throw failure;
        spdlog::info("reintento de transcripción en la nube en {} ms: {}", pause->count(), failure.text());
        sleep_until(std::chrono::steady_clock::now() + *pause, stop);
    };
    while (true) {
        std::optional<EgressResponse> response;
        try {
            response = send(context, question, audio, seconds, patience, stop);
        } catch (const AppError& failure) {
            wait(attempts.after(failure), failure);
            continue;
        }
        if (response->succeeded())
            return read_reply(*response);
        wait(attempts.after(*response), refusal_of(*response));
    }
}

}
