#include "core/wav.h"

#include "core/error.h"
#include "core/files.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <string>

static_assert(std::endian::native == std::endian::little, "WAV files are little-endian");

namespace vellamor
{

namespace
{

template <class Number>
Number number_at(const char* bytes)
{
    Number number;
    std::memcpy(&number, bytes, sizeof(number));
    return number;
}

float from_pcm16(const char* bytes)
{
    return number_at<std::int16_t>(bytes) * 0x1p-15F;
}

float from_pcm24(const char* bytes)
{
    // As the upper three bytes of four, so that the sign is in its place.
    char wide[4] = {};
    std::memcpy(wide + 1, bytes, 3);
    return static_cast<float>(number_at<std::int32_t>(wide) >> 8) * 0x1p-23F;
}

float from_pcm32(const char* bytes)
{
    return static_cast<float>(number_at<std::int32_t>(bytes)) * 0x1p-31F;
}

template <float (*convert)(const char*), std::size_t width>
void mix(const char* bytes, std::size_t frames, std::size_t channels, std::vector<float>& samples)
{
    const std::size_t before = samples.size();
    samples.resize(before + frames);
    for (float& sample : std::span(samples).subspan(before)) {
        for (std::size_t channel = 0; channel < channels; ++channel, bytes += width)
            sample += convert(bytes);
        sample /= static_cast<float>(channels);
    }
}

struct Encoding {
    std::uint16_t tag = 0;
    std::uint16_t bits = 0;
    decltype(&mix<from_pcm16, 2>) mix = nullptr;
};

constexpr Encoding ENCODINGS[] = {
    {1, 16, mix<from_pcm16, 2>},
    {1, 24, mix<from_pcm24, 3>},
    {1, 32, mix<from_pcm32, 4>},
    {3, 32, mix<number_at<float>, 4>},
};

struct Format {
    std::uint16_t tag = 0;
    std::uint16_t channels = 0;
    std::uint32_t sample_rate = 0;
    std::uint16_t bits = 0;

    std::size_t frame_size() const { return std::size_t{channels} * (bits / 8U); }
};

class WavReader
{
public:
    WavReader(const std::filesystem::path& path, std::stop_token stop)
        : file(path, O_RDONLY), stop(std::move(stop))
    {
    }

    Sound read()
    {
        char head[12];
        read_whole(head, sizeof(head));
        if (std::memcmp(head, "RIFF", 4) != 0 || std::memcmp(head + 8, "WAVE", 4) != 0)
            throw AppError::io("no es un archivo WAV");

        std::optional<Format> format;
        while (true) {
            char chunk[8];
            if (read_up_to(chunk, sizeof(chunk)) < sizeof(chunk))
                throw AppError::io("WAV sin bloque de datos");
            const std::string_view id(chunk, 4);
            const auto size = number_at<std::uint32_t>(chunk + 4);
            if (id == "data")
                return read_sound(format, size);
            if (id == "fmt ")
                format = read_format(size);
            else
                skip(size);
            skip(size % 2);
        }
    }

private:
    // Fewer only at the end of the file.
    std::size_t read_up_to(char* target, std::size_t size) const
    {
        std::size_t done = 0;
        while (done < size) {
            const std::size_t count = file.read(target + done, size - done);
            if (count == 0)
                break;
            done += count;
        }
        return done;
    }

    void read_whole(char* target, std::size_t size) const
    {
        if (read_up_to(target, size) < size)
            throw AppError::io("failed to fill whole buffer");
    }

    // The number of bytes that were there. Reads them, since a pipe can't be wound forward.
    std::uint64_t skip(std::uint64_t size)
    {
        std::uint64_t done = 0;
        while (done < size) {
            const std::size_t count =
                file.read(buffer.data(), std::min<std::uint64_t>(buffer.size(), size - done));
            if (count == 0)
                break;
            done += count;
        }
        return done;
    }

    Format read_format(std::uint32_t size)
    {
        std::array<char, 26> bytes{};
        const std::size_t used = std::min<std::size_t>(size, bytes.size());
        read_whole(bytes.data(), used);
        if (size < 16)
            throw AppError::io("bloque fmt incompleto");
        if (skip(size - used) < size - used)
            throw AppError::io("failed to fill whole buffer");

        Format format{.tag = number_at<std::uint16_t>(bytes.data()),
                      .channels = number_at<std::uint16_t>(&bytes[2]),
                      .sample_rate = number_at<std::uint32_t>(&bytes[4]),
                      .bits = number_at<std::uint16_t>(&bytes[14])};
        constexpr std::uint16_t EXTENSIBLE = 0xFFFE;
        if (format.tag == EXTENSIBLE && used == bytes.size())
            format.tag = number_at<std::uint16_t>(&bytes[24]);
        return format;
    }

    Sound read_sound(const std::optional<Format>& format, std::uint32_t declared)
    {
        if (!format)
            throw AppError::io("WAV sin bloque fmt");
        if (format->channels == 0 || format->sample_rate == 0)
            throw AppError::io("cabecera WAV no válida");
        if (format->bits < 8)
            throw AppError::io("profundidad de bits no válida");

        // What was written as a stream never learned its length.
        const std::uint64_t size = declared == 0 || declared == UINT32_MAX ? UINT64_MAX : declared;
        Sound sound{.samples = {}, .sample_rate = format->sample_rate};
        const auto* encoding = std::ranges::find_if(ENCODINGS, [&](const Encoding& known) {
            return known.tag == format->tag && known.bits == format->bits;
        });
        if (encoding != std::end(ENCODINGS)) {
            read_samples(*format, *encoding, size, sound.samples);
        } else if (size >= format->frame_size() && skip(format->frame_size()) == format->frame_size()) {
            // Without a single frame it is silence in any format.
            throw AppError::io("formato WAV no admitido (solo PCM o float de 32 bits)");
        }
        return sound;
    }

    void read_samples(const Format& format, const Encoding& encoding, std::uint64_t size,
                      std::vector<float>& samples)
    {
        const std::size_t frame_size = format.frame_size();

        struct stat status {
        };

        // The header may declare gigabytes that were never written.
        if (fstat(file.get(), &status) == 0)
            samples.reserve(std::min<std::uint64_t>(size, status.st_size) / frame_size);

        buffer.resize(std::max(buffer.size() / frame_size, std::size_t{1}) * frame_size);
        while (size > 0) {
            if (stop.stop_requested())
                throw AppError::cancelled();
            const std::size_t wanted = std::min<std::uint64_t>(buffer.size(), size);
            const std::size_t count = read_up_to(buffer.data(), wanted);
            encoding.mix(buffer.data(), count / frame_size, format.channels, samples);
            if (count < wanted)
                break;
            size -= count;
        }
    }

    FileHandle file;
    const std::stop_token stop;
    std::vector<char> buffer = std::vector<char>(1 << 16);
};

}

Sound read_wav(const std::filesystem::path& path, const std::stop_token& stop)
{
    return WavReader(path, stop).read();
}

}
