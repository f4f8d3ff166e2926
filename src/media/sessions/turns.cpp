#include "media/sessions/turns.h"

#include "core/error.h"

namespace vellamor::media
{

Turns::Turn::Turn(Turns& turns, std::string name, const std::stop_token& stop)
    : turns(turns), name(std::move(name))
{
    std::unique_lock lock(turns.mutex);
    if (!turns.ended.wait(lock, stop, [&] { return !turns.taken.contains(this->name); }))
        throw AppError::cancelled();
    turns.taken.insert(this->name);
}

Turns::Turn::~Turn()
{
    const std::lock_guard lock(turns.mutex);
    turns.taken.erase(name);
    turns.ended.notify_all();
}

}
