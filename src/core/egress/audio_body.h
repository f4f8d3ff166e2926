#pragma once

#include "core/describe.h"
#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace vellamor
{

CHOICE(AudioKind, OGG, MP3, WAV, FLAC)

// "ogg" and "audio/ogg".
std::string_view extension_of(AudioKind kind);
std::string_view content_type_of(AudioKind kind);

// Tells by the bytes themselves, so that a video under another name is found out.
std::optional<AudioKind> sniff_audio(std::string_view bytes);

// Audio that may leave the machine. Anything else can't be made into one: it is refused here.
class AudioBody
{
public:
    static constexpr std::size_t MOST_BYTES = 24 * 1024 * 1024;

    explicit AudioBody(std::string bytes);

    std::string_view bytes() const { return *contents; }

    AudioKind kind() const { return detected; }

private:
    std::shared_ptr<const std::string> contents;
    AudioKind detected{};
};

}
