#include "ai/pending_requests.h"

#include "core/error.h"

#include <algorithm>

namespace vellamor::ai
{

namespace
{

constexpr auto LIFETIME = std::chrono::minutes(10);
constexpr std::ptrdiff_t MOST_REQUESTS = 64;

AppError is_being_sent()
{
    return AppError::conflict("Esta petición ya se está enviando.");
}

}

void PendingRequests::add(const std::string& token, PreparedRequest request, std::any context)
{
    const std::lock_guard lock(mutex);
    entries.emplace(token, Entry{.request = std::move(request),
                                 .context = std::move(context),
                                 .expires_at = std::chrono::steady_clock::now() + LIFETIME});
}

const PendingRequests::Entry& PendingRequests::find(const std::string& token) const
{
    const auto found = entries.find(token);
    if (found == entries.end() ||
        (!found->second.sending && found->second.expires_at <= std::chrono::steady_clock::now()))
        throw request_expired();
    return found->second;
}

PreparedRequest PendingRequests::get(const std::string& token) const
{
    const std::lock_guard lock(mutex);
    return find(token).request;
}

PreparedRequest PendingRequests::get_to_change(const std::string& token) const
{
    const std::lock_guard lock(mutex);
    const Entry& entry = find(token);
    if (entry.sending)
        throw is_being_sent();
    return entry.request;
}

void PendingRequests::change(const std::string& token, const std::function<void(PreparedRequest&)>& change)
{
    const std::lock_guard lock(mutex);
    if (find(token).sending)
        throw is_being_sent();
    change(entries.at(token).request);
}

void PendingRequests::decide(const std::string& token, const std::function<void(PreparedRequest&)>& decision)
{
    const std::lock_guard lock(mutex);
    if (const auto entry = entries.find(token); entry != entries.end())
        decision(entry->second.request);
}

std::any PendingRequests::take_context(const std::string& token, const std::type_info& type)
{
    const std::lock_guard lock(mutex);
    const auto found = entries.find(token);
    if (found == entries.end() || found->second.context.type() != type ||
        found->second.expires_at <= std::chrono::steady_clock::now())
        return {};
    return std::exchange(found->second.context, {});
}

PreparedRequest PendingRequests::begin_sending(const std::string& token, const std::stop_source& stop)
{
    const std::lock_guard lock(mutex);
    if (find(token).sending)
        throw is_being_sent();
    Entry& entry = entries.at(token);
    entry.sending = stop;
    return entry.request;
}

PendingRequests::Sending::Sending(PendingRequests& pending, const std::string& token)
    : pending(pending), token(token), request(pending.begin_sending(token, stop))
{
}

PendingRequests::Sending::~Sending()
{
    const std::lock_guard lock(pending.mutex);
    if (const auto entry = pending.entries.find(token); entry != pending.entries.end())
        entry->second.sending.reset();
}

bool PendingRequests::remove(const std::string& token)
{
    const std::lock_guard lock(mutex);
    const auto entry = entries.extract(token);
    return entry && entry.mapped().sending && entry.mapped().sending->request_stop();
}

std::vector<std::string> PendingRequests::remove_old()
{
    std::vector<std::string> removed;
    const std::lock_guard lock(mutex);
    const auto now = std::chrono::steady_clock::now();
    auto too_many =
        std::ranges::count_if(entries, [](const auto& item) { return !item.second.sending; }) - MOST_REQUESTS;
    for (auto item = entries.begin(); item != entries.end();) {
        const Entry& entry = item->second;
        if (entry.sending || (entry.expires_at > now && too_many <= 0)) {
            ++item;
            continue;
        }
        --too_many;
        removed.push_back(item->first);
        item = entries.erase(item);
    }
    return removed;
}

AppError request_expired()
{
    return AppError(ErrorCode::NOT_FOUND, "La petición preparada ya no existe o ha caducado.")
        .with_recovery("Vuelve a lanzar la acción para revisar de nuevo el texto que se enviaría.");
}

}
