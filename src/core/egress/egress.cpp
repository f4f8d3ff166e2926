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

const std::string OFFLINE = "egress.offline_mode";
const std::string RELAY_SETTING = "egress.relay_address";
const std::string HUB_SETTING = "egress.model_hub";
const std::string EXTRA_HOSTS = "egress.extra_hosts";
const std::string AUDIO_HOSTS = "egress.audio_hosts";

// They would have the program offline again at the next start.
void forget_unreadable(Transaction& transaction)
{
    const auto check = [&]<class T>(const std::string& key, const T&) {
        try {
            settings::get<T>(transaction, key);
        } catch (const JsonError&) {
            settings::remove(transaction, key);
        }
    };
    for (const std::string& key : {RELAY_SETTING, HUB_SETTING})
        check(key, std::string());
    check(EXTRA_HOSTS, HostList());
    check(AUDIO_HOSTS, std::vector<std::string>());
}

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
    // One that can't be read must not let out what it was there to hold back: the program stays offline until
    // the user says otherwise.
    policy.set_offline(true);
    std::exception_ptr failure;
    const auto read = [&]<class T>(const std::string& key, T usual) {
        try {
            return settings::get_or_default(database, key, usual);
        } catch (const JsonError&) {
            failure = std::current_exception();
            return usual;
        }
    };
    relay = read(RELAY_SETTING, std::string(RELAY));
    // What nothing can be sent to is refused when somebody tries, and is no reason not to start.
    if (const auto address = url::parse(relay))
        policy.allow(address->host, EgressCategory::AUDIO_TRANSCRIPTION);
    hub = read(HUB_SETTING, std::string(MODEL_HUB));
    if (const auto address = url::parse(hub))
        policy.allow(address->host, EgressCategory::MODEL_DOWNLOAD);
    for (const auto& [host, category] : read(EXTRA_HOSTS, HostList()))
        if (host_name(host))
            policy.allow(host, category);
    for (const auto& host : read(AUDIO_HOSTS, std::vector<std::string>()))
        policy.allow(host, EgressCategory::AUDIO_TRANSCRIPTION);
    const bool is_offline = read(OFFLINE, false);
    if (failure)
        std::rethrow_exception(failure);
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
        settings::set(transaction, EXTRA_HOSTS, extra);
        settings::set(transaction, AUDIO_HOSTS, audio);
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
        settings::set(transaction, OFFLINE, policy.is_offline());
        if (!offline)
            forget_unreadable(transaction);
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
