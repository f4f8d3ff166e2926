#pragma once

#include "core/error.h"
#include "domain/services/session_sound.h"

namespace vellamor::analysis
{

// For tests and measurements: one file is the sound of every recording. Fails when there is none.
class PreparedSound final : public SessionSound
{
public:
    explicit PreparedSound(std::filesystem::path file) : file(std::move(file)) {}

    std::filesystem::path wav(const std::string&, const std::string&, const JobHandle&) override
    {
        if (!std::filesystem::exists(file))
            throw AppError(ErrorCode::DISK_FULL, "El disco está lleno.");
        return file;
    }

private:
    const std::filesystem::path file;
};

}
