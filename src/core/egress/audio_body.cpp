#include "core/egress/audio_body.h"

#include "core/error.h"

#include <algorithm>
#include <array>

namespace vellamor
{

namespace
{

constexpr std::string_view EXTENSIONS[] = {"ogg", "mp3", "wav", "flac"};
constexpr std::string_view CONTENT_TYPES[] = {"audio/ogg", "audio/mpeg", "audio/wav", "audio/flac"};

constexpr std::string_view CODECS_IN_OGG[] = {"OpusHead", "\1vorbis", "\177FLAC", "Speex   "};

std::uint8_t byte(std::string_view bytes, std::size_t position)
{
    return static_cast<std::uint8_t>(bytes[position]);
}

// An Ogg file may hold video too. Every stream in it begins with a page of its own, and these come first.
bool is_ogg_audio(std::string_view bytes)
{
    constexpr std::size_t HEADER = 27;
    constexpr std::uint8_t BEGINS_A_STREAM = 0x02;
    constexpr int MOST_PAGES = 32;

    for (int page = 0; page < MOST_PAGES; ++page) {
        if (bytes.size() < HEADER)
            return page > 0;
        const std::size_t segments = byte(bytes, 26);
        if (!bytes.starts_with(std::string_view("OggS\0", 5)) || bytes.size() < HEADER + segments)
            return false;
        if (!(byte(bytes, 5) & BEGINS_A_STREAM))
            return page > 0;
        std::size_t length = 0;
        for (std::size_t segment = 0; segment < segments; ++segment)
            length += byte(bytes, HEADER + segment);
        bytes.remove_prefix(HEADER + segments);
        const std::string_view body = bytes.substr(0, length);
        const auto begins_body = [&](std::string_view codec) { return body.starts_with(codec); };
        if (body.size() < length || std::ranges::none_of(CODECS_IN_OGG, begins_body))
            return false;
        bytes.remove_prefix(length);
    }
    return true;
}

bool is_mpeg_frame(std::string_view bytes)
{
    if (bytes.size() < 4 || byte(bytes, 0) != 0xFF || byte(bytes, 1) < 0xE0)
        return false;
    const int version = byte(bytes, 1) & 0x18;
    const int layer = byte(bytes, 1) & 0x06;
    const int bitrate = byte(bytes, 2) >> 4;
    const int sample_rate = byte(bytes, 2) >> 2 & 3;
    return version != 0x08 && layer != 0 && bitrate != 0 && bitrate != 15 && sample_rate != 3;
}

bool is_mp3(std::string_view bytes)
{
    constexpr std::size_t TAG_HEADER = 10;
    constexpr std::size_t MOST_PADDING = 4096;
    if (!bytes.starts_with("ID3") || bytes.size() < TAG_HEADER)
        return is_mpeg_frame(bytes);
    std::size_t size = 0;
    for (std::size_t position = 6; position < TAG_HEADER; ++position) {
        if (byte(bytes, position) >= 0x80)
            return false;
        size = size << 7 | byte(bytes, position);
    }
    if (bytes.size() < TAG_HEADER + size)
        return false;
    bytes.remove_prefix(TAG_HEADER + size);
    const std::size_t padding = bytes.substr(0, MOST_PADDING).find_first_not_of('\0');
    return is_mpeg_frame(
        bytes.substr(padding == bytes.npos ? std::min(bytes.size(), MOST_PADDING) : padding));
}

}

std::string_view extension_of(AudioKind kind)
{
    return entry_of(EXTENSIONS, kind);
}

std::string_view content_type_of(AudioKind kind)
{
    return entry_of(CONTENT_TYPES, kind);
}

std::optional<AudioKind> sniff_audio(std::string_view bytes)
{
    const auto when = [](bool holds, AudioKind kind) { return holds ? std::optional(kind) : std::nullopt; };
    if (bytes.starts_with("OggS"))
        return when(is_ogg_audio(bytes), AudioKind::OGG);
    if (bytes.size() >= 12 && bytes.starts_with("RIFF") && bytes.substr(8).starts_with("WAVE"))
        return AudioKind::WAV;
    if (bytes.starts_with("fLaC"))
        return AudioKind::FLAC;
    return when(is_mp3(bytes), AudioKind::MP3);
}

AudioBody::AudioBody(std::string bytes)
{
    const auto kind = sniff_audio(bytes);
    if (!kind)
        throw AppError(
            ErrorCode::EGRESS_BLOCKED,
            "El fichero no es un audio admitido: solo puede salir audio (Ogg/Opus, MP3, WAV o FLAC) "
            "hacia el servicio de transcripción.")
            .with_recovery("El vídeo y las imágenes no se envían. Vuelve a intentar la transcripción.");
    if (bytes.size() > MOST_BYTES)
        throw AppError(ErrorCode::EGRESS_BLOCKED, "El tramo de audio supera el tamaño máximo permitido.")
            .with_recovery("Divide el audio en tramos más cortos.");
    detected = *kind;
    contents = std::make_shared<const std::string>(std::move(bytes));
}

}
