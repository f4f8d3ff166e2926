#include "ai/keys.h"

#include "core/error.h"
#include "core/records/events.h"
#include "domain/records/ai.h"
#include "domain/records/kinds.h"
#include "domain/relay.h"

#include <algorithm>

namespace vellamor::ai
{

namespace
{

using namespace std::chrono_literals;

constexpr auto LONGEST_WAIT = 1s;
constexpr auto PAUSE_AFTER_SILENCE = 1min;

Deadline now()
{
    return std::chrono::steady_clock::now();
}

}

bool Keys::has(const std::string& provider_id)
{
    std::unique_lock lock(mutex);
    entries[provider_id];
    changed.notify_all();
    const bool is_settled = changed.wait_for(lock, LONGEST_WAIT, [&] {
        const Entry& entry = entries[provider_id];
        return entry.answer || entry.ask_at > now() || silent_until > now();
    });
    if (!is_settled)
        silent_until = now() + PAUSE_AFTER_SILENCE;
    Entry& entry = entries[provider_id];
    if (!entry.answer)
        entry.was_guessed = true;
    return entry.answer.value_or(false);
}

void Keys::note_answer(const std::string& provider_id, bool is_refused)
{
    {
        const std::lock_guard lock(mutex);
        if (std::exchange(entries[provider_id].is_refused, is_refused) == is_refused)
            return;
    }
    publish(context.events, EntityChanged{EntityKind::AI_PROVIDER, provider_id});
}

bool Keys::is_refused(const std::string& provider_id)
{
    const std::lock_guard lock(mutex);
    return entries[provider_id].is_refused;
}

std::string Keys::read(const std::string& provider_id, const Patience& patience)
{
    if (provider_id == CLOUD_PROVIDER_ID)
        return relay::credential(context, patience);
    const auto key = context.secrets->get(provider_key_name(provider_id), patience);
    if (!key || key->empty())
        throw AppError(ErrorCode::PERMISSION_DENIED, "Falta la clave de este proveedor de IA.")
            .with_recovery("Añádela en Ajustes › Otros proveedores. Se guarda en el llavero del sistema.");
    return *key;
}

void Keys::set(const std::string& provider_id, const std::string& key)
{
    context.secrets->set(provider_key_name(provider_id), key);
    forget(provider_id);
}

void Keys::remove(const std::string& provider_id)
{
    context.secrets->remove(provider_key_name(provider_id));
    forget(provider_id);
}

void Keys::forget(const std::string& provider_id)
{
    const std::lock_guard lock(mutex);
    // An answer that is on its way may be that of before.
    entries[provider_id] = {.version = ++last_version};
}

std::optional<bool> Keys::ask(const std::string& provider_id, const std::stop_token& stop)
{
    try {
        return context.secrets->has(provider_key_name(provider_id),
                                    {.stop = stop, .until = now() + PAUSE_AFTER_SILENCE});
    } catch (const std::exception&) {
        // The settings say what is wrong with the keychain.
        return std::nullopt;
    }
}

void Keys::follow_keychain(const std::stop_token& stop)
{
    const auto next = [this] {
        return std::ranges::min_element(
            entries, {}, [](const auto& item) { return item.second.answer ? NEVER : item.second.ask_at; });
    };
    std::unique_lock lock(mutex);
    while (!stop.stop_requested()) {
        const auto due = [&] {
            const auto entry = next();
            return entry != entries.end() && !entry->second.answer && entry->second.ask_at <= now();
        };
        if (!changed.wait_for(lock, stop, PAUSE_AFTER_SILENCE, due))
            continue;
        const auto [id, asked] = *next();
        lock.unlock();
        const auto answer = ask(id, stop);
        lock.lock();
        Entry& entry = entries[id];
        if (entry.version != asked.version)
            continue;
        entry.answer = answer;
        entry.ask_at = now() + PAUSE_AFTER_SILENCE;
        if (answer)
            silent_until = {};
        const bool is_news = answer == true && entry.was_guessed;
        changed.notify_all();
        if (is_news) {
            lock.unlock();
            publish(context.events, EntityChanged{EntityKind::AI_PROVIDER, id});
            lock.lock();
        }
    }
}

}
