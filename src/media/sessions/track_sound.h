#pragma once

#include "core/context.h"
#include "domain/services/session_sound.h"
#include "media/sessions/turns.h"

namespace vellamor::media
{

class TrackSound final : public SessionSound
{
public:
    explicit TrackSound(AppContext& context) : context(context) {}

    std::filesystem::path wav(const std::string& session_id, const std::string& track_id,
                              const JobHandle& job) override;

private:
    AppContext& context;
    Turns turns;
};

}
