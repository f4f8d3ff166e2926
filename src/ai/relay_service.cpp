/*
 * Turns questions into requests to the Vellamor relay and its replies into answers or errors that
 * name the service. Single requests go through RelayService, which keeps no state; batches take
 * batch_message to send, batch_poll to ask and batch_reply to read, until the last one returns a
 * reply or throws. Both ways share the chat body, the headers and the table of errors, so a change
 * to one of these reaches both.
 */
#include "ai/answer.h"
#include "ai/catalogue.h"
#include "ai/service.h"
#include "core/hash.h"
#include "core/text.h"
#include "domain/relay.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::ai
{

namespace
{

// Batches are sent to this path and polled below it, with the id as a further segment.
constexpr std::string_view BATCH_PATH = "/v1/batch/chat";
// One request to a batch.
constexpr std::string_view BATCH_ENTRY = "p1";

// Kept out of the table because a 400 gets this text for certain error types only; refusal picks
// it.
constexpr HttpError BAD_REQUEST = {
    400,
    400,
    ErrorCode::PROVIDER_ERROR,
    false,
    "El servicio de Vellamor no ha aceptado la petición.",
    "Actualiza Vellamor a la última versión. Si se repite, sigue sin conexión y "
    "avisa a soporte."};

// Rows run from narrow to wide, and the order matters when searching from the top: 502 fits its
// own row, the one for 500 to 599 and the last. A status such as 404 fits the last row alone.
constexpr HttpError RELAY_ERRORS[] = {
    {401, 401, ErrorCode::PERMISSION_DENIED, false, relay::KEY_REJECTED, relay::CHECK_KEY},
    {403, 403, ErrorCode::PERMISSION_DENIED, false, relay::KEY_REJECTED, relay::CHECK_KEY},
    {413, 413, ErrorCode::INVALID_INPUT, false, "El texto es demasiado largo para enviarlo de una vez.",
     "Reduce el texto o divide la operación."},
    {429, 429, ErrorCode::RATE_LIMITED, true,
     "El servicio de Vellamor está recibiendo demasiadas peticiones.",
     "Espera un momento y vuelve a intentarlo."},
    {502, 502, ErrorCode::PROVIDER_ERROR, true,
     "El proveedor de modelos no ha respondido al servicio de Vellamor.",
     "Vuelve a intentarlo en unos minutos o sigue sin conexión."},
    {503, 503, ErrorCode::OFFLINE, true, "El servicio de Vellamor no está disponible en este momento.",
     "Comprueba la conexión a internet y vuelve a intentarlo. Mientras tanto puedes seguir sin conexión."},
    {504, 504, ErrorCode::TIMEOUT, true, "El proveedor de modelos ha tardado demasiado en responder.",
     "Vuelve a intentarlo. Si se repite, reduce el texto o sigue sin conexión."},
    {500, 599, ErrorCode::PROVIDER_ERROR, true, "El servicio de Vellamor ha fallado al atender la petición.",
     "Vuelve a intentarlo en unos minutos o sigue sin conexión."},
    {0, 999, ErrorCode::PROVIDER_ERROR, false, "El servicio de Vellamor ha rechazado la petición.",
     "Actualiza Vellamor. Si el problema continúa, sigue sin conexión."},
};

// The relay is sent one of three names. " best " becomes "best", while an empty text, "Best" or
// the name of some model all become "balanced".
std::string tier_from(std::string_view model)
{
    const std::string tier(text::trim(model));
    return tier == "fast" || tier == "best" ? tier : "balanced";
}

// The same for requests of one user that begin alike, which the relay then needn't read anew. Nobody can tell
// from it what they say.
std::string cache_key(const Question& question, std::string_view credential)
{
    // The credential is part of the hash, so equal texts of two users get different keys. Of the
    // user prompt only the part up to material_end counts: two questions about the same material
    // share a key even if they end differently.
    Sha256 hash;
    for (const std::string_view part :
         {std::string_view("vellamor.cache.v1"), credential, to_text(question.request.task),
          std::string_view(question.prompt.system),
          std::string_view(question.prompt.user).substr(0, question.prompt.material_end)}) {
        hash.add(part);
        // The zero byte marks where a part ends; without it "ab" and "c" would hash like "a" and
        // "bc". The length is given because a view made from the bare literal would be empty.
        hash.add(std::string_view("\0", 1));
    }
    return "vl1-" + hash.digest().substr(0, 40);
}

// A limit of 20000 becomes 8000 and one of 3000 stays. The body and most_tokens both ask here, so
// what is reported is what is sent.
std::uint32_t room_of(const Question& question)
{
    constexpr std::uint32_t MOST_TOKENS = 8000;
    return std::min(output_limit(question), MOST_TOKENS);
}

// The key serves just to derive the cache key here; it doesn't go into the body itself.
boost::json::object chat_body(const Question& question, const std::string& key)
{
    boost::json::object body = {
        {"model", tier_from(question.model)},
        {"max_tokens", room_of(question)},
        {"messages",
         boost::json::array{boost::json::object{{"role", "system"}, {"content", question.prompt.system}},
                            boost::json::object{{"role", "user"}, {"content", question.prompt.user}}}},
        {"prompt_cache_key", cache_key(question, key)}};
    // Without a schema the member is left out altogether, and the model may answer in free text.
    if (question.request.output_schema)
        body["response_format"] = boost::json::object{
            {"type", "json_schema"},
            {"json_schema", boost::json::object{{"name", "salida"},
                                                {"strict", true},
                                                {"schema", strict_schema(*question.request.output_schema)}}}};
    return body;
}

// Leaves the body empty: message and batch_message fill it in, and a poll goes out without one.
// The path has to start with a slash, as it is put straight after the base address.
EgressRequest relay_message(const Question& question, const std::string& key, std::string_view path)
{
    Headers headers = relay::headers(key);
    headers.emplace_back("x-vellamor-task", to_text(question.request.task));
    return {.category = EgressCategory::AI_TEXT,
            .origin = "ai.relay",
            .url = fmt::format("{}{}", question.provider.base_url, path),
            .headers = std::move(headers)};
}

class RelayService final : public Service
{
public:
    std::uint32_t most_tokens(const Question& question) const override { return room_of(question); }

    EgressRequest message(const Question& question, const std::string& key) const override
    {
        EgressRequest message = relay_message(question, key, "/v1/chat/completions");
        message.body = json_body(Json(chat_body(question, key)));
        return message;
    }

    AiResponse answer(const Question& question, const Json& reply) const override
    {
        // Passes on the tier that was sent, not the text from the settings, which may be something
        // else.
        return chat_answer(reply, AiProviderKind::OPENAI_COMPATIBLE, tier_from(question.model));
    }

    AppError refusal(const EgressResponse& response) const override
    {
        constexpr std::size_t LONGEST_TYPE = 40;
        constexpr std::string_view OUTDATED[] = {"invalid_request", "only_text_allowed",
                                                 "streaming_not_supported"};
        // The type comes from the reply and ends up in the error detail, so it is reduced to plain
        // letters, digits and underscores and cut to 40 characters. A reply that isn't JSON or has
        // no type gives "desconocido".
        std::string type = text_at(json_or_null(response), "/error/type").value_or("desconocido");
        std::erase_if(type, [](char character) {
            return !text::is_plain_letter_or_digit(character) && character != '_';
        });
        type.resize(std::min(type.size(), LONGEST_TYPE));
        const std::string detail = fmt::format("relay: HTTP {} ({})", response.status, type);
        // The known types consist of letters and underscores and are short, so the cleaning above
        // leaves them intact. A 400 of another type falls through to the last row of the table.
        if (response.status == 400 && std::ranges::find(OUTDATED, type) != std::end(OUTDATED))
            return error_from({&BAD_REQUEST, 1}, response.status, detail);
        return error_from(RELAY_ERRORS, response.status, detail);
    }

    // The gate's words are about some other machine; here the user knows the service by its name.
    AppError failure(AppError error) const override
    {
        // All three mean that the relay wasn't reached, so a timeout on this side takes the words
        // of 503 and not those of 504, which speak of the model provider.
        const bool is_away = error.code == ErrorCode::TIMEOUT || error.code == ErrorCode::NETWORK ||
                             error.code == ErrorCode::OFFLINE;
        // Other errors aren't about reaching the service and keep their own words.
        if (!is_away && error.code != ErrorCode::RATE_LIMITED)
            return error;
        AppError named = error_from(RELAY_ERRORS, is_away ? 503 : 429, error.detail.value_or(""));
        // Puts back what the new error would lose: how long to wait, and whether there was a
        // detail at all, since a missing one was passed on as an empty text.
        named.detail = error.detail;
        named.retry_after = error.retry_after;
        return named;
    }
};

}

const Service& relay_service()
{
    // Built on the first call and shared from then on, which works because the class has no
    // fields.
    static const RelayService service;
    return service;
}

EgressRequest batch_message(const Question& question, const std::string& key)
{
    boost::json::object body = chat_body(question, key);
    // Copied before it is erased: a batch names its model once, beside the requests, and each
    // entry holds the rest of the chat body.
    const Json model = body["model"];
    body.erase("model");
    EgressRequest message = relay_message(question, key, BATCH_PATH);
    message.body = json_body(Json(boost::json::object{
        {"model", model},
        {"requests", boost::json::array{boost::json::object{{"custom_id", BATCH_ENTRY}, {"body", body}}}}}));
    return message;
}

EgressRequest batch_poll(const Question& question, const std::string& key, const std::string& batch_id)
{
    // The id is escaped as a single segment, so that characters in it can't change the path. The
    // question is still needed for the address and the task header.
    return relay_message(question, key, fmt::format("{}/{}", BATCH_PATH, url::escape_segment(batch_id)));
}

// Nothing means that the batch is still under way and should be polled again; a value is the chat
// reply of its one entry. Everything else throws, a missing or unknown status included.
std::optional<Json> batch_reply(const EgressResponse& response)
{
    const Json reply = json_or_null(response);
    const auto status = text_at(reply, "/status");
    if (status == "queued" || status == "running")
        return std::nullopt;
    const Json* results = member_at(reply, "/results");
    if (status == "succeeded" && results && results->is_array())
        for (const Json& result : results->get_array()) {
            // Results are matched by the id that batch_message gave, not by their place in the
            // list.
            if (text_at(result, "/custom_id") != BATCH_ENTRY)
                continue;
            const Json* body = member_at(result, "/body");
            // The batch can succeed while its entry has failed, so the entry's own status has to
            // be 200 too.
            if (count_at(result, "/status_code") == 200 && body && body->is_object())
                return *body;
            // The entry has been found and is no use; later results aren't looked at.
            break;
        }
    // There is no HTTP error to report here, so 500 stands in to choose the general words for a
    // failure of the service.
    throw error_from(RELAY_ERRORS, 500, "relay: batch failed");
}

}
