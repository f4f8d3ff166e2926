#include "core/server/preview_frames.h"

namespace vellamor
{

void PreviewFrames::put(const std::string& id, std::string frame)
{
    auto shared = std::make_shared<const std::string>(std::move(frame));
    {
        const std::lock_guard lock(mutex);
        Preview& preview = previews[id];
        preview.frame.swap(shared);
        ++preview.version;
    }
    changed.notify_all();
}

PreviewFrames::Subscription PreviewFrames::subscribe(const std::string& id)
{
    const std::lock_guard lock(mutex);
    return {*this, id, previews[id].version};
}

PreviewFrames::Frame PreviewFrames::latest(const std::string& id) const
{
    const std::lock_guard lock(mutex);
    const auto preview = previews.find(id);
    return preview == previews.end() ? nullptr : preview->second.frame;
}

void PreviewFrames::remove(const std::string& id)
{
    {
        const std::lock_guard lock(mutex);
        previews.erase(id);
    }
    changed.notify_all();
}

PreviewFrames::Frame PreviewFrames::Subscription::next(const std::stop_token& stop,
                                                       std::chrono::milliseconds longest)
{
    std::unique_lock lock(previews.mutex);
    auto preview = previews.previews.find(id);
    const auto has_changed = [&] {
        preview = previews.previews.find(id);
        return preview == previews.previews.end() || preview->second.version != seen;
    };
    if (!previews.changed.wait_for(lock, stop, longest, has_changed) || preview == previews.previews.end())
        return nullptr;
    seen = preview->second.version;
    return preview->second.frame;
}

bool PreviewFrames::Subscription::has_ended() const
{
    const std::lock_guard lock(previews.mutex);
    return !previews.previews.contains(id);
}

}
