#include "core/secrets.h"

namespace vellamor
{

void MemoryStore::set(const std::string& name, const std::string& secret, const Patience&)
{
    const std::scoped_lock lock(mutex);
    secrets.insert_or_assign(name, secret);
}

std::optional<std::string> MemoryStore::get(const std::string& name, const Patience&)
{
    const std::scoped_lock lock(mutex);
    const auto found = secrets.find(name);
    return found == secrets.end() ? std::nullopt : std::optional(found->second);
}

bool MemoryStore::has(const std::string& name, const Patience&)
{
    const std::scoped_lock lock(mutex);
    return secrets.contains(name);
}

void MemoryStore::remove(const std::string& name, const Patience&)
{
    const std::scoped_lock lock(mutex);
    secrets.erase(name);
}

}
