#pragma once

#include <chrono>
#include <condition_variable>
#include <map>
#include <memory>
#include <mutex>
#include <stop_token>
#include <string>

namespace vellamor
{

// The latest picture of each live preview, as JPEG data. Whoever is slower than the camera misses pictures
// and holds up nobody.
class PreviewFrames
{
public:
    using Frame = std::shared_ptr<const std::string>;

    class Subscription
    {
    public:
        // Waits for a picture later than the last one given. Null once the preview has ended, a stop is asked
        // for or the time is up.
        Frame next(const std::stop_token& stop, std::chrono::milliseconds longest = std::chrono::hours(24));
        bool has_ended() const;

    private:
        friend class PreviewFrames;

        Subscription(PreviewFrames& previews, std::string id, std::uint64_t seen)
            : previews(previews), id(std::move(id)), seen(seen)
        {
        }

        PreviewFrames& previews;
        const std::string id;
        std::uint64_t seen;
    };

    void put(const std::string& id, std::string frame);
    // May come before the first picture.
    Subscription subscribe(const std::string& id);
    // Null when there is none.
    Frame latest(const std::string& id) const;
    // Ends the preview for everybody who watches it.
    void remove(const std::string& id);

private:
    struct Preview {
        Frame frame;
        std::uint64_t version = 0;
    };

    mutable std::mutex mutex;
    std::condition_variable_any changed;
    std::map<std::string, Preview> previews;
};

}
