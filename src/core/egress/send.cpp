#include "core/egress/egress.h"
#include "core/egress/retry_after.h"
#include "core/id.h"
#include "core/text.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor
{

namespace
{

using namespace std::chrono_literals;

constexpr auto FIRST_PAUSE = 500ms;
constexpr std::chrono::milliseconds LONGEST_PAUSE_ASKED_FOR = 30s;
constexpr int MOST_REDIRECTS = 5;
constexpr std::uint64_t USUAL_LONGEST_REPLY = 64 << 20;

bool is_token(std::string_view text)
{
    return text::is_plain_name(text, "!#$%&'*+-.^_`|~");
}

bool is_header_value(std::string_view text)
{
    return std::ranges::none_of(text, [](char character) {
        return (static_cast<unsigned char>(character) < ' ' && character != '\t') || character == '\x7F';
    });
}

// A line end in any of these would begin a header, or a whole request, of someone else's making.
void require_form(const EgressRequest& request)
{
    if (!is_token(method_of(request)))
        throw AppError::invalid_input("Método HTTP no válido.");
    const auto* body = std::get_if<TextBody>(&request.body);
    if (!std::ranges::all_of(
            request.headers,
            [](const auto& header) { return is_token(header.first) && is_header_value(header.second); }) ||
        (body && !is_header_value(body->content_type)))
        throw AppError::invalid_input("Cabecera HTTP no válida.");
}

std::string form_text(const AudioForm& form, const std::string& boundary)
{
    std::string text;
    text.reserve(form.audio.bytes().size() + 1024);
    for (const auto& [name, value] : form.fields)
        text += fmt::format("--{}\r\nContent-Disposition: form-data; name=\"{}\"\r\n\r\n{}\r\n", boundary,
                            name, value);
    text += fmt::format("--{}\r\nContent-Disposition: form-data; name=\"file\"; filename=\"audio.{}\"\r\n"
                        "Content-Type: {}\r\n\r\n",
                        boundary, extension_of(form.audio.kind()), content_type_of(form.audio.kind()));
    text += form.audio.bytes();
    text += fmt::format("\r\n--{}--\r\n", boundary);
    return text;
}

bool has_header(const Headers& headers, std::string_view name)
{
    return std::ranges::any_of(headers,
                               [&](const auto& header) { return text::lower(header.first) == name; });
}

// Of an attempt that begins now, with all its redirects.
Deadline end_of_attempt(const EgressRequest& request)
{
    if (request.sink && !request.time_limit)
        return request.until;
    const std::chrono::milliseconds usual = std::holds_alternative<AudioForm>(request.body)  ? 3min
                                            : std::holds_alternative<TextBody>(request.body) ? 2min
                                                                                             : 30s;
    return std::min(request.until, std::chrono::steady_clock::now() + request.time_limit.value_or(usual));
}

HttpRequest http_request_for(const EgressRequest& request)
{
    HttpRequest result{
        .method = method_of(request), .headers = request.headers, .until = end_of_attempt(request)};
    if (request.longest_reply || !request.sink)
        result.most_bytes = request.longest_reply.value_or(USUAL_LONGEST_REPLY);
    if (const auto* body = std::get_if<TextBody>(&request.body)) {
        result.body = body->text;
        if (!has_header(request.headers, "content-type"))
            result.headers.emplace_back("content-type", body->content_type);
    }
    if (const auto* form = std::get_if<AudioForm>(&request.body)) {
        std::string id = new_id();
        std::erase(id, '-');
        const std::string boundary = "vellamor-" + id;
        result.body = form_text(*form, boundary);
        result.headers.emplace_back("content-type", "multipart/form-data; boundary=" + boundary);
    }
    return result;
}

// Nothing in it but what is asked for: no text, no key.
bool is_bare(const EgressRequest& request)
{
    constexpr std::string_view HARMLESS[] = {"accept", "accept-language", "if-none-match",
                                             "if-modified-since", "range"};
    return std::holds_alternative<std::monostate>(request.body) &&
           std::ranges::all_of(request.headers, [&](const auto& header) {
               return std::ranges::find(HARMLESS, text::lower(header.first)) != std::end(HARMLESS);
           });
}

AppError network_error(const HttpFailure& failure)
{
    const auto error = [&]() -> AppError {
        switch (failure.kind) {
        case HttpFailure::TIMEOUT:
            return {ErrorCode::TIMEOUT, "El servicio externo no ha respondido a tiempo."};
        case HttpFailure::TOO_LARGE:
            return {ErrorCode::PROVIDER_ERROR, "La respuesta del servicio externo es demasiado grande."};
        case HttpFailure::CONNECTION:
            return AppError(ErrorCode::OFFLINE, "No hay conexión con el servicio externo.")
                .with_recovery("Comprueba la conexión. Lo ya guardado sigue disponible sin conexión.");
        default:
            return {ErrorCode::NETWORK, "Error de red al contactar con el servicio externo."};
        }
    };
    AppError result = error().with_detail(failure.detail);
    result.retryable = failure.kind != HttpFailure::TOO_LARGE;
    return result;
}

AppError redirect_error(std::string detail)
{
    return AppError(ErrorCode::EGRESS_BLOCKED, "El servicio ha redirigido a un destino no permitido.")
        .with_detail(std::move(detail));
}

}

// An allowed request, from its first attempt to its line in the log.
class EgressGate::Sending
{
public:
    Sending(EgressGate& gate, const EgressRequest& request, const EgressDecision& decision)
        : gate(gate), request(request), address(*decision.address), min_gap(decision.destination.min_gap)
    {
    }

    // What has left the machine is logged, whatever became of it.
    ~Sending() { log(); }

    EgressResponse run()
    {
        try {
            return run_attempts();
        } catch (const AppError& error) {
            if (error.code != ErrorCode::CANCELLED || request.stop.stop_requested())
                throw;
            throw offline_error();
        }
    }

private:
    EgressResponse run_attempts()
    {
        const std::string method = method_of(request);
        const unsigned most_retries = method == "GET" || method == "HEAD" ? request.max_retries : 0;
        for (unsigned retries = 0;; ++retries) {
            may_retry = retries < most_retries;
            wait_for_turn();
            auto pause = FIRST_PAUSE * (1 << retries);
            try {
                EgressResponse response = follow();
                if (!is_asked_again(response))
                    return response;
                pause = std::clamp<std::chrono::milliseconds>(pause_asked_for(response).value_or(0s), pause,
                                                              std::max(pause, LONGEST_PAUSE_ASKED_FOR));
                if (!has_time_for(pause)) {
                    status = response.status;
                    return response;
                }
            } catch (const HttpFailure& failure) {
                pause *= 2;
                if (!may_retry || status != 0 || failure.kind == HttpFailure::OTHER ||
                    failure.kind == HttpFailure::TOO_LARGE || !has_time_for(pause))
                    throw network_error(failure);
            }
            sleep_until(std::chrono::steady_clock::now() + pause, stop.get_token());
        }
    }

    bool has_time_for(std::chrono::milliseconds pause) const
    {
        return request.until - std::chrono::steady_clock::now() > pause;
    }

    void wait_for_turn()
    {
        const Deadline turn = gate.pacing.take_turn(address.host, min_gap);
        if (turn >= request.until)
            throw network_error({HttpFailure::TIMEOUT, "demasiadas peticiones en espera"});
        sleep_until(turn, stop.get_token());
        // Someone who has gone offline meanwhile relies on it.
        if (gate.policy.is_cut_off(address.host))
            throw offline_error();
        has_begun = is_unlogged = true;
    }

    // What never began is a refusal for the log.
    AppError offline_error()
    {
        return has_begun ? blocked_error(EgressVerdict::BLOCKED_OFFLINE_MODE, address.host)
                         : gate.refuse(request, EgressVerdict::BLOCKED_OFFLINE_MODE);
    }

    EgressResponse follow()
    {
        HttpRequest hop = http_request_for(request);
        hop.stop = stop.get_token();
        hop.on_head = [this](const EgressResponse& head) { return receive(head); };
        url::Address target = address;
        for (int redirects = 0;; ++redirects) {
            hop.url = target.text();
            hop.use_proxy = !url::is_this_machine(target.host);
            EgressResponse response = gate.client.exchange(hop);
            if (!leads_on(response))
                return response;
            if (redirects == MOST_REDIRECTS)
                throw redirect_error("demasiadas redirecciones");
            target = next_target(target, response);
            // Only 307 and 308 ask for the same once more.
            if (response.status <= 303 && hop.method != "HEAD") {
                hop.method = "GET";
                hop.body.reset();
            }
        }
    }

    bool leads_on(const EgressResponse& response) const
    {
        constexpr int REDIRECTS[] = {301, 302, 303, 307, 308};
        return std::ranges::find(REDIRECTS, response.status) != std::end(REDIRECTS) &&
               response.headers.contains("location") && !std::holds_alternative<AudioForm>(request.body);
    }

    url::Address next_target(const url::Address& page, const EgressResponse& response) const
    {
        const auto target = url::resolve(page, *response.header("location"));
        // A text or a key was meant for one origin and goes to no other.
        if (target && gate.policy.allows_redirect(*target) &&
            (target->has_origin_of(address) || is_bare(request)))
            return *target;
        throw redirect_error("redirección a destino no permitido: " + (target ? target->host : ""));
    }

    bool is_asked_again(const EgressResponse& response) const
    {
        return may_retry && (response.status == 429 || (response.status >= 500 && response.status < 600));
    }

    // A status is noted once the reply is the one that ends the request.
    HttpRequest::Sink receive(const EgressResponse& head)
    {
        if (leads_on(head) || is_asked_again(head))
            return nullptr;
        status = head.status;
        if (!request.sink || !head.succeeded())
            return nullptr;
        // It may take an hour, and shows in the log from its beginning.
        log();
        return [this, &head](std::string_view piece) { request.sink(head, piece); };
    }

    void log()
    {
        if (std::exchange(is_unlogged, false))
            gate.log(request, EgressVerdict::ALLOWED, status);
    }

    EgressGate& gate;
    const EgressRequest& request;
    const url::Address address;
    // Asked for by the caller, or by who goes offline. This machine can be reached without a network.
    std::stop_source stop;
    const std::function<void()> end = [this] { stop.request_stop(); };
    const std::stop_callback<std::function<void()>> on_stop{request.stop, end};
    const std::stop_callback<std::function<void()>> on_offline{
        gate.policy.is_loopback(address.host) ? std::stop_token() : gate.until_offline(), end};
    const std::chrono::milliseconds min_gap;
    bool may_retry = false;
    bool has_begun = false;
    bool is_unlogged = false;
    int status = 0;
};

EgressResponse EgressGate::send(const EgressRequest& request)
{
    require_form(request);
    const EgressDecision decision = policy.evaluate(request);
    if (decision.verdict != EgressVerdict::ALLOWED)
        throw refuse(request, decision.verdict);
    EgressResponse response = Sending(*this, request, decision).run();
    if (response.status == 429 && request.category != EgressCategory::AUDIO_TRANSCRIPTION) {
        auto error =
            AppError(ErrorCode::RATE_LIMITED,
                     fmt::format("«{}» ha limitado temporalmente las peticiones.", decision.address->host))
                .with_recovery("Espera unos minutos y vuelve a intentarlo.")
                .as_retryable();
        error.retry_after = pause_asked_for(response);
        throw error;
    }
    return response;
}

}
