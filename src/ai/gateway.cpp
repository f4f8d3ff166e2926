/*
 * Takes a request for a model from its preparation to the finished answer. Preparing picks a
 * provider and model, judges the text for the preview and keeps the request pending under a token.
 * Sending starts from that token, judges the text again, checks the consent, reads the key and
 * lets an Exchange pass its messages through context.egress. send_covered() does both at once for
 * texts under a standing consent. Prompts whose answers were cut off are remembered in
 * needed_room, under the mutex, and get more room when they are prepared again.
 */
#include "ai/gateway.h"

#include "ai/answer.h"
#include "ai/service.h"
#include "core/audit.h"
#include "core/error.h"
#include "core/finally.h"
#include "core/store/store.h"
#include "core/text.h"
#include "domain/records/events.h"
#include "domain/records/kinds.h"
#include "domain/records/privacy.h"
#include "domain/wording.h"

#include <boost/algorithm/string/replace.hpp>
#include <fmt/format.h>
#include <spdlog/spdlog.h>

namespace vellamor::ai
{

namespace
{

using namespace std::chrono_literals;

AppError consent_required()
{
    return AppError(ErrorCode::CONSENT_REQUIRED,
                    "Falta tu autorización para enviar este texto a los servicios en la nube.")
        .with_recovery("Revisa la vista previa del texto y autoriza el envío.");
}

// What the page found in the text while the user read it.
void forget_findings(AppContext& context, const std::string& token)
{
    // The findings and their meta rows go in one transaction, so that neither is left without the
    // other. A token without findings changes nothing, which lets cancel() run twice for the same
    // one.
    context.database.write([&](Transaction& transaction) {
        for (const auto& id : transaction.query<std::string>(
                 "SELECT id FROM privacy_findings WHERE subject_type = 'ai_request' AND subject_id = ?",
                 token))
            store::remove<PrivacyFinding>(context, transaction, id);
        transaction.execute(
            "DELETE FROM privacy_finding_meta WHERE subject_type = 'ai_request' AND subject_id = ?", token);
    });
}

// Sends the messages of one exchange with a service, all under the same permission.
class Exchange
{
public:
    Exchange(AppContext& context, const Question& question, std::string key, std::string consent_id,
             std::string host, std::stop_token stop)
        : context(context), question(question), service(service_of(question.provider)), key(std::move(key)),
          consent_id(std::move(consent_id)), host(std::move(host)), stop(std::move(stop))
    {
    }

    Json chat() { return send(service.message(question, key), answer_time()).json(); }

    // Hands the question in, then asks for the result until it is there. The pauses are 0.5, 1, 2,
    // 4, 8 and 16 seconds, then 30 each time. The hour is checked before a pause, so the last poll
    // can end somewhat after it.
    Json batch()
    {
        constexpr auto LONGEST_PAUSE = 30s;
        constexpr auto LONGEST_BATCH = 1h;
        const auto id = text_at(send(batch_message(question, key), answer_time()).json(), "/id");
        // Without an id there is nothing to ask for later, so waiting would be in vain.
        if (!id)
            throw provider_error("El proveedor ha devuelto una respuesta vacía.", "relay: batch without id");
        const Deadline end = std::chrono::steady_clock::now() + LONGEST_BATCH;
        std::chrono::milliseconds pause = 500ms;
        while (std::chrono::steady_clock::now() < end) {
            sleep_until(std::chrono::steady_clock::now() + pause, stop);
            if (auto reply = batch_reply(send(batch_poll(question, key, *id), 30s)))
                return std::move(*reply);
            pause = std::min<std::chrono::milliseconds>(pause * 2, LONGEST_PAUSE);
        }
        throw service.failure(AppError(ErrorCode::TIMEOUT, "").with_detail("relay: batch never done"));
    }

private:
    // A setting below ten seconds is raised to ten: 3 becomes 10, while 60 stays 60.
    std::chrono::seconds answer_time() const
    {
        return std::max(10s, std::chrono::seconds(question.provider.timeout_secs));
    }

    // Each message of the exchange passes here, polls included, and so carries the consent, its
    // host, the limits and the stop token. Errors thrown on the way go through failure(), replies
    // without success through refusal().
    EgressResponse send(EgressRequest message, std::chrono::seconds time_limit)
    {
        constexpr std::uint64_t LONGEST_REPLY = 8 << 20;
        message.consent_id = consent_id;
        message.consent_host = host;
        message.time_limit = time_limit;
        message.longest_reply = LONGEST_REPLY;
        message.stop = stop;
        EgressResponse response;
        try {
            response = context.egress.send(message);
        } catch (const AppError& error) {
            throw service.failure(error);
        }
        // A service that repeats what it was sent must not bring the key into an error or an answer.
        boost::replace_all(response.body, key, "[clave]");
        // Has to follow the replacement above, since refusal() is given the same response, body
        // included.
        if (!response.succeeded())
            throw service.refusal(response);
        return response;
    }

    AppContext& context;
    const Question question;
    const Service& service;
    const std::string key;
    const std::string consent_id;
    const std::string host;
    const std::stop_token stop;
};

// What was paid for and can't be used is told at least.
void tell_left_out(AppContext& context, std::size_t count)
{
    if (count > 0)
        publish(context.events,
                Notice{"info", fmt::format("{} Lo demás está aquí.",
                                           wording::count(count,
                                                          "entrada de la respuesta de la IA llegó sin lo "
                                                          "principal y no se puede usar.",
                                                          "entradas de la respuesta de la IA llegaron sin "
                                                          "lo principal y no se pueden usar."))});
}

// Prices are per million tokens, and without both there is no estimate. 2000 tokens in at 3 and
// 500 out at 15 give (6000 + 7500) / 1e6 = 0.0135.
std::optional<double> cost_of(const AiResponse& answer, const Provider& provider)
{
    if (!provider.input_price_per_mtok || !provider.output_price_per_mtok)
        return std::nullopt;
    return (answer.input_tokens * *provider.input_price_per_mtok +
            answer.output_tokens * *provider.output_price_per_mtok) /
           1e6;
}

}

// Asks provider_for() just as keep() does and puts in the task's model, so the summary names what
// a request for this task would use at this moment. Here a missing provider is an empty result, in
// keep() an error.
std::optional<ProviderSummary> Gateway::route(AiTask task)
{
    const auto provider = provider_for(context, *keys, task);
    if (!provider)
        return std::nullopt;
    ProviderSummary summary = summary_of(*provider, true);
    summary.model = provider->model_for(task);
    return summary;
}

PendingAiRequest Gateway::keep(AiRequest request, std::any request_context)
{
    const auto provider = provider_for(context, *keys, request.task);
    if (!provider)
        throw AppError(ErrorCode::UNSUPPORTED, "Vellamor no está conectado para esta tarea.")
            .with_recovery("Conecta Vellamor Cloud en Ajustes › Vellamor Cloud o sigue sin conexión con las "
                           "plantillas y reglas.");
    return prepare_for(*provider, std::move(request), std::move(request_context));
}

// The same text is asked for with more room the next time.
AppError Gateway::cut_off(const PreparedRequest& prepared, const Prompt& prompt)
{
    constexpr std::size_t MOST_KNOWN = 100;
    // What the service would grant for a request, which can be less than the request asks for.
    const auto room_for = [&](const AiRequest& request) {
        return service_of(prepared.provider)
            .most_tokens({request, prepared.provider, prepared.model, prompt});
    };
    AiRequest larger = prepared.request;
    larger.max_output_tokens *= 2;
    {
        const std::lock_guard lock(mutex);
        // The whole memory is emptied when it is full. That costs no more than another cut-off
        // answer for a prompt that was in it.
        if (needed_room.size() >= MOST_KNOWN)
            needed_room.clear();
        needed_room[prompt.digest] = larger.max_output_tokens;
    }
    // Doubling, say from 256 to 512, helps only if the service then grants more. If its limit is
    // reached already, asking again would end the same way, so the advice is a shorter text or a
    // higher setting.
    const bool has_more = room_for(larger) > room_for(prepared.request);
    return AppError(ErrorCode::PROVIDER_ERROR,
                    "La respuesta del proveedor llegó incompleta y se ha descartado.")
        .with_detail("stop_reason=max_tokens")
        .with_recovery(has_more ? "Vuelve a pedirla: esta vez tendrá el doble de espacio."
                       : prepared.provider.is_relay()
                           ? "Vuelve a intentarlo con un texto más corto."
                           : "Sube la «Longitud máxima de una respuesta» en Ajustes › Otros proveedores y "
                             "vuelve a pedirla.")
        .as_retryable();
}

PendingAiRequest Gateway::prepare_for(const Provider& provider, AiRequest request, std::any request_context)
{
    forget_old_requests();
    if (text::trim(request.user).empty() && request.untrusted.empty())
        throw AppError::invalid_input("No hay texto que enviar.");
    // Read before the request is moved away in the next line.
    std::string model = provider.model_for(request.task);
    PreparedRequest prepared{.request = std::move(request), .provider = provider, .model = std::move(model)};
    const std::string token = new_id();
    {
        // Composing the prompt happens before the lock is taken, so other threads don't wait for
        // it. The digest has to be the one cut_off() stored, or the larger room isn't found.
        const std::string digest = compose_prompt(prepared.request, prepared.model).digest;
        const std::lock_guard lock(mutex);
        // The remembered room only ever raises the limit; a request that asks for more keeps its
        // own.
        if (const auto room = needed_room.find(digest); room != needed_room.end())
            prepared.request.max_output_tokens = std::max(prepared.request.max_output_tokens, room->second);
    }
    // Judged after the limit is final, so the preview is of the request as it is kept, and before
    // the request is moved into the pending ones. If judging throws, nothing is left pending.
    PendingAiRequest result{token, judge(context, *keys, token, prepared).preview};
    pending->add(token, std::move(prepared), std::move(request_context));
    return result;
}

std::any Gateway::take(const std::string& token, const std::type_info& type)
{
    return pending->take_context(token, type);
}

// The findings go whatever remove() reports. send() ends here too once it has its answer.
bool Gateway::cancel(const std::string& token)
{
    const bool was_being_sent = pending->remove(token);
    forget_findings(context, token);
    return was_being_sent;
}

void Gateway::forget_old_requests()
{
    for (const std::string& token : pending->remove_old())
        forget_findings(context, token);
}

// Runs until it is stopped, with a pass about once a minute. prepare_for() clears old requests as
// well, but only when somebody prepares a new one.
void Gateway::forget_requests_in_time(const std::stop_token& stop)
{
    while (!stop.stop_requested()) {
        std::mutex mutex;
        std::unique_lock lock(mutex);
        std::condition_variable_any never;
        // Nobody notifies this condition and its predicate is never true, so it is a sleep of one
        // minute that a stop ends early. The mutex is a local one, so the gateway's own stays free
        // meanwhile. After a stop one last pass follows.
        never.wait_for(lock, stop, 1min, [] { return false; });
        // A pass that fails is logged and the loop goes on with the next one.
        try {
            forget_old_requests();
        } catch (const std::exception& failure) {
            spdlog::warn("no se han podido olvidar los hallazgos de una petición: {}", failure.what());
        }
    }
}

AiResponse Gateway::execute(const std::string& token, const JobHandle& job)
{
    return send(token, job, Road::CHAT);
}

AiResponse Gateway::send_covered(AiRequest request, const JobHandle& job)
{
    const auto [token, preview] = prepare(std::move(request));
    // Set up before the consent is checked, so the request is forgotten on each way out, also when
    // the check or the sending throws. After a successful send() this is the second cancel() for
    // the token.
    const Finally forget([&, token = token] {
        try {
            cancel(token);
        } catch (const std::exception&) {
            // The next start forgets the findings.
        }
    });
    // The token doesn't leave this function, so no one can authorise this very text; only a
    // standing consent will do. require_consent() checks later that it is still in force.
    if (!preview.covered_by_consent_id)
        throw consent_required();
    return send(token, job, Road::BATCH);
}

AiResponse Gateway::send(const std::string& token, const JobHandle& job, Road road)
{
    job.check_cancelled();
    PendingRequests::Sending sending(*pending, token);
    const PreparedRequest& prepared = sending.request;
    const auto stop = [&] { sending.stop.request_stop(); };
    // The job's cancellation and the closing of the application both end in the one stop source of
    // this sending. A callback whose token has already been stopped runs at once, so an earlier
    // stop isn't lost.
    const std::stop_callback on_cancel(job.token, stop);
    const std::stop_callback on_closing(context.closing, stop);
    get_provider(context.database, prepared.provider.id);
    // The judgement from the preparation isn't kept. Findings, consents and the offline mode can
    // have changed since the preview, so this one decides.
    const Judgement judgement = judge(context, *keys, token, prepared);
    // Comes before the consent, so a text held back for its patient data is reported as such even
    // when the consent is missing too.
    require_sendable(prepared, judgement);
    require_consent(prepared, judgement.preview);
    job.progress({}, "Esperando al proveedor de IA");
    AiResponse answer = ask(prepared, judgement, road, sending.stop.get_token());
    std::size_t left_out = 0;
    // Only an answer with a schema is verified. Free text that was cut off is returned as it is,
    // with its stop_reason. Errors from here on leave the function before cancel() is reached.
    if (prepared.request.output_schema) {
        // Some services say so of an answer that ends just there.
        if (answer.stop_reason == "max_tokens" && !is_whole(answer.text))
            throw cut_off(prepared, judgement.prompt);
        auto verified = verified_answer(answer.text, prepared.request);
        answer.output = std::move(verified.output);
        left_out = verified.left_out;
    }
    // A stop that comes while the answer is being verified still counts: the answer is dropped,
    // though the provider has already given it.
    if (sending.stop.stop_requested())
        throw AppError::cancelled();
    try {
        // While it still counts as being sent, so that nobody can send it once more.
        cancel(token);
    } catch (const std::exception&) {
        // The answer is there; the next start forgets the findings.
    }
    tell_left_out(context, left_out);
    return answer;
}

AiResponse Gateway::ask(const PreparedRequest& prepared, const Judgement& judgement, Road road,
                        const std::stop_token& stop)
{
    const Provider& provider = prepared.provider;
    const std::string key = keys->read(provider.id, {.stop = stop});
    // The keychain may have waited for the user for minutes, in which he can change his mind.
    const std::string consent_id = require_consent(prepared, judgement.preview);
    // The last moment at which a stop keeps the text from being sent at all.
    if (stop.stop_requested())
        throw AppError::cancelled();
    const Question question{prepared.request, provider, prepared.model, judgement.prompt};
    Exchange exchange(context, question, key, consent_id, judgement.preview.destination_host, stop);
    // Started after the key was read, so the latency leaves out any wait for the keychain. For a
    // batch it includes the pauses between polls.
    const auto begin = std::chrono::steady_clock::now();
    const Json reply = [&] {
        try {
            // Only a relay takes batches; for other providers send_covered() ends in an ordinary
            // chat as well.
            return road == Road::BATCH && provider.is_relay() ? exchange.batch() : exchange.chat();
        } catch (const AppError& failure) {
            // Only a denied permission is noted against the key. Timeouts and other failures say
            // nothing about it and leave the last note as it was; a reply resets it below.
            if (failure.code == ErrorCode::PERMISSION_DENIED)
                keys->note_answer(provider.id, true);
            throw;
        }
    }();
    keys->note_answer(provider.id, false);
    AiResponse answer = service_of(provider).answer(question, reply);
    answer.latency_ms = (std::chrono::steady_clock::now() - begin) / 1ms;
    answer.estimated_cost = cost_of(answer, provider);
    return answer;
}

void Gateway::require_sendable(const PreparedRequest& prepared, const Judgement& judgement)
{
    const AiRequestPreview& preview = judgement.preview;
    if (preview.sendable)
        return;
    // This is never sent. It only describes to refuse() what would have gone out.
    const EgressRequest attempt{.category = EgressCategory::AI_TEXT,
                                .origin = "ai.gateway",
                                .method = "POST",
                                .url = prepared.provider.base_url};
    // Patient data outranks the offline mode: with both, the error is about privacy. The audit
    // entry holds the task, the number of open findings and the host, but not the text.
    if (judgement.has_patient_data) {
        context.egress.refuse(attempt, EgressVerdict::BLOCKED_PRIVACY);
        audit::record(context.database, {.kind = AuditKind::PRIVACY_BLOCKED,
                                         .project_id = prepared.request.project_id,
                                         .subject = "ai_request",
                                         .detail = {{"task", to_text(prepared.request.task)},
                                                    {"critical_pending", preview.critical_findings_pending},
                                                    {"host", preview.destination_host}}});
        throw AppError(
            ErrorCode::PRIVACY_BLOCKED,
            "No se ha enviado nada: el texto parece contener datos identificativos de una persona.")
            .with_recovery(
                "Corrige el texto, indica que no son datos personales o decide enviarlo igualmente "
                "desde el aviso.");
    }
    const bool is_offline = context.egress.is_offline();
    if (is_offline)
        context.egress.refuse(attempt, EgressVerdict::BLOCKED_OFFLINE_MODE);
    // Any other obstacle counts as invalid input, and only the offline mode is reported to the
    // egress. The reasons from the preview become the advice, joined into one line.
    throw AppError(is_offline ? ErrorCode::EGRESS_BLOCKED : ErrorCode::INVALID_INPUT,
                   "No se ha enviado nada.")
        .with_recovery(fmt::format("{}", fmt::join(preview.block_reasons, " ")));
}

// The user's decision for exactly this text, or his standing one for such texts.
std::string Gateway::require_consent(const PreparedRequest& prepared, const AiRequestPreview& preview)
{
    // Read from the database at each call, so a consent revoked between the two checks of one
    // sending stops it.
    const auto is_in_force = [&](const std::string& id) {
        return context.database
            .query_first<std::string>(
                "SELECT id FROM consent_decisions WHERE id = ? AND granted = 1 AND revoked_at IS NULL", id)
            .has_value();
    };
    const auto& own = prepared.authorisation;
    // The user's own decision holds for one payload only. If the text has changed since, the
    // hashes differ and only a standing consent can still allow it.
    if (own && own->payload_sha256 == preview.payload_sha256 && is_in_force(own->consent_id))
        return own->consent_id;
    if (preview.covered_by_consent_id && is_in_force(*preview.covered_by_consent_id))
        return *preview.covered_by_consent_id;
    context.egress.refuse({.category = EgressCategory::AI_TEXT,
                           .origin = "ai.gateway",
                           .method = "POST",
                           .url = prepared.provider.base_url},
                          EgressVerdict::BLOCKED_NO_CONSENT);
    throw consent_required();
}

}
