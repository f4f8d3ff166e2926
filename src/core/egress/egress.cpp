#include "core/egress/egress.h"

#include "core/id.h"
#include "core/settings.h"
#include "core/store/listing.h"
#include "core/text.h"

#include <spdlog/spdlog.h>

namespace vellamor
{

namespace
{

constexpr std::string_view RELAY = "https://cloud.vellamor.app";
constexpr std::string_view MODEL_HUB = "https://huggingface.co";

using HostList = std::vector<std::pair<std::string, EgressCategory>>;

// Nothing when the text can't be the name of a host.
std::optional<std::string> host_name(std::string_view text)
{
    const std::string host = text::lower(text::trim(text));
    if (host.empty() || host.starts_with('.') || host.find_first_of("/ ") != host.npos)
        return std::nullopt;
    return host;
}

}

EgressGate::EgressGate(Database& database, const Options& options)
    : database(database), policy(options.allow_loopback)
{
}

void EgressGate::load_settings()
{
    // Until all of them are read: one that can't be must not let out what it was there to hold back.
    policy.set_offline(true);
    const bool is_offline = settings::get_or_default(database, "egress.offline_mode", false);

    relay = settings::get_or_default(database, "egress.relay_address", std::string(RELAY));
    // What nothing can be sent to is refused when somebody tries, and is no reason not to start.
    if (const auto address = url::parse(relay))
        policy.allow(address->host, EgressCategory::AUDIO_TRANSCRIPTION);
    hub = settings::get_or_default(database, "egress.model_hub", std::string(MODEL_HUB));
    if (const auto address = url::parse(hub))
        policy.allow(address->host, EgressCategory::MODEL_DOWNLOAD);
    for (const auto& [host, category] : settings::get_or_default(database, "egress.extra_hosts", HostList()))
        if (host_name(host))
            policy.allow(host, category);
    for (const auto& host :
         settings::get_or_default(database, "egress.audio_hosts", std::vector<std::string>()))
        policy.allow(host, EgressCategory::AUDIO_TRANSCRIPTION);
    policy.set_offline(is_offline);
}

void EgressGate::save_hosts()
{
    // The list is copied inside the transaction: of two changes at once, the last to be written knows both.
    database.write([&](Transaction& transaction) {
        HostList extra;
        std::vector<std::string> audio;
        for (const auto& [host, category] : policy.allowed_hosts()) {
            if (category == EgressCategory::AUDIO_TRANSCRIPTION)
                audio.push_back(host);
            else if (!is_default_destination(host, category))
                extra.emplace_back(host, category);
        }
        if (const auto address = url::parse(relay))
            std::erase(audio, address->host);
        if (const auto address = url::parse(hub))
            std::erase(extra, std::pair(address->host, EgressCategory::MODEL_DOWNLOAD));
        settings::set(transaction, "egress.extra_hosts", extra);
        settings::set(transaction, "egress.audio_hosts", audio);
    });
}

void EgressGate::set_offline(bool offline)
{
    // At once, even if it can't be stored.
    policy.set_offline(offline);
    if (offline) {
        const std::lock_guard lock(mutex);
        std::exchange(online, {}).request_stop();
    }
    // As with the hosts, what is stored in the end is what holds.
    database.write([&](Transaction& transaction) {
        settings::set(transaction, "egress.offline_mode", policy.is_offline());
    });
}

// Taken before it is asked whether the program is offline, so that none slips through in between.
std::stop_token EgressGate::until_offline()
{
    const std::lock_guard lock(mutex);
    return online.get_token();
}

void EgressGate::allow_host(std::string_view host, EgressCategory category)
{
    const auto name = host_name(host);
    if (!name)
        throw AppError::invalid_input("El nombre de host no es válido.");
    if (policy.allow(*name, category))
        save_hosts();
}

void EgressGate::remove_host(const std::string& host, EgressCategory category)
{
    if (is_default_destination(host, category))
        throw AppError::conflict(
            "Los destinos bibliográficos integrados no se eliminan; usa el modo sin conexión.");
    policy.forget(host, category);
    save_hosts();
}

AppError EgressGate::refuse(const EgressRequest& request, EgressVerdict verdict)
{
    log(request, verdict);
    const auto address = url::parse(request.url);
    return blocked_error(verdict, address ? address->host : "");
}

std::optional<AppError> EgressGate::objection_to(const EgressRequest& request) const
{
    const EgressDecision decision = policy.evaluate(request);
    if (decision.verdict == EgressVerdict::ALLOWED)
        return std::nullopt;
    return blocked_error(decision.verdict, decision.address ? decision.address->host : "");
}

void EgressGate::log(const EgressRequest& request, EgressVerdict verdict, int status)
{
    const auto address = url::parse(request.url);
    const bool has_host = address && !address->host.empty();
    try {
        database.insert("egress_log",
                        EgressLogEntry{
                            .id = new_id(),
                            .at = now_rfc3339(),
                            .category = request.category,
                            .host = has_host ? address->host : "(url no válida)",
                            .method = method_of(request),
                            .path = address ? address->path : "",
                            .verdict = verdict,
                            .request_bytes = size_of(request.body),
                            .content_type = content_type_of(request.body),
                            .status = status == 0 ? std::nullopt : std::optional<std::uint16_t>(status),
                            .consent_id = request.consent_id,
                            .origin = request.origin,
                        });
    } catch (const std::exception& error) {
        // What was asked for has been done or refused, and that stands.
        spdlog::error("no se pudo escribir el registro de salida: {}", error.what());
    }
}

std::vector<EgressLogEntry> EgressGate::recent_log(std::int64_t limit) const
{
    return list_rows<EgressLogEntry>(database, {.table = "egress_log", .time = "at"}, {},
                                     std::clamp<std::int64_t>(limit, 1, 1000));
}

}
