#pragma once

#include "core/context.h"
#include "domain/services/session_pictures.h"

namespace vellamor::media
{

class TrackPictures final : public SessionPictures
{
public:
    explicit TrackPictures(AppContext& context) : context(context) {}

    void each(const std::string& session_id, const std::string& track_id,
              const std::optional<TimeRange>& stretch, std::uint32_t every_ms, const JobHandle& job,
              const std::function<void(std::int64_t at_ns, GreyPicture picture)>& use) override;

private:
    AppContext& context;
};

}
