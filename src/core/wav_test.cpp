#include "core/error.h"
#include "core/files.h"
#include "core/temporary_folder.h"
#include "core/wav.h"
#include "core/wav_fixture.h"

#include <gtest/gtest.h>

using namespace std::string_literals;

namespace vellamor
{

namespace
{

template <class... Numbers>
std::string bytes_of(Numbers... numbers)
{
    std::string bytes;
    (bytes.append(reinterpret_cast<const char*>(&numbers), sizeof(numbers)), ...);
    return bytes;
}

std::string chunk(const std::string& id, const std::string& contents)
{
    return id + bytes_of(static_cast<std::uint32_t>(contents.size())) + contents +
           std::string(contents.size() % 2, '\0');
}

using u16 = std::uint16_t;

std::string format(u16 tag, u16 bits, u16 channels = 1, std::uint32_t sample_rate = 16000)
{
    return chunk("fmt ", bytes_of(tag, channels, sample_rate, 0U, u16{0}, bits));
}

std::string extensible(u16 sub_format, u16 bits)
{
    return chunk("fmt ", bytes_of(u16{0xFFFE}, u16{1}, 16000U, 0U, u16{0}, bits, u16{22}, 0U, u16{0}) +
                             bytes_of(sub_format) + std::string(14, 'g'));
}

std::string wav(const std::string& chunks)
{
    return "RIFF"s + bytes_of(0U) + "WAVE" + chunks;
}

class Wav : public testing::Test
{
protected:
    Sound read(const std::string& bytes)
    {
        write_file_atomic(path, bytes);
        return read_wav(path);
    }

    std::string failure_of(const std::string& bytes)
    {
        try {
            read(bytes);
        } catch (const AppError& error) {
            return error.detail.value_or("");
        }
        return "";
    }

    TemporaryFolder folder;
    std::filesystem::path path = folder.path() / "sound.wav";
};

}

TEST_F(Wav, EveryEncodingComesOutBetweenMinusOneAndOne)
{
    const auto pcm16 = bytes_of(std::int16_t{-32768}, std::int16_t{16384});
    const auto pcm24 = "\x00\x00\x80\x00\x00\x40"s;
    const auto pcm32 = bytes_of(INT32_MIN, 1 << 30);
    const auto floats = bytes_of(-1.0F, 0.5F);

    const struct {
        std::string format;
        std::string data;
    } cases[] = {{format(1, 16), pcm16},    {format(1, 24), pcm24},     {format(1, 32), pcm32},
                 {format(3, 32), floats},   {extensible(1, 16), pcm16}, {extensible(3, 32), floats},
                 {extensible(1, 24), pcm24}};

    for (const auto& [format, data] : cases) {
        const Sound sound = read(wav(format + chunk("data", data)));
        EXPECT_EQ(sound.samples, (std::vector{-1.0F, 0.5F}));
        EXPECT_EQ(sound.sample_rate, 16000);
    }
}

TEST_F(Wav, ChannelsAreMixed)
{
    const auto frames =
        bytes_of(std::int16_t{16384}, std::int16_t{-16384}, std::int16_t{16384}, std::int16_t{0});
    EXPECT_EQ(read(wav(format(1, 16, 2) + chunk("data", frames))).samples, (std::vector{0.0F, 0.25F}));
}

TEST_F(Wav, TheDataChunkIsFoundAndReadAsFarAsItGoes)
{
    const std::string other = chunk("LIST", "odd");
    const std::string data = bytes_of(std::int16_t{16384}, std::int16_t{16384}) + "x";
    const auto with_size = [&](std::uint32_t size) {
        return wav(other + format(1, 16) + other + "data" + bytes_of(size) + data);
    };
    const std::vector<float> both = {0.5F, 0.5F};
    EXPECT_EQ(read(with_size(4)).samples, both);
    EXPECT_EQ(read(with_size(3)).samples, std::vector{0.5F});
    // Never finished, or cut off.
    for (const std::uint32_t size : {0U, UINT32_MAX, UINT32_MAX - 1, 100U})
        EXPECT_EQ(read(with_size(size)).samples, both);
}

TEST_F(Wav, LongSoundsAreReadInPieces)
{
    std::vector<std::int16_t> samples(100'001);
    for (std::size_t index = 0; index < samples.size(); ++index)
        samples[index] = static_cast<std::int16_t>(index * 7);
    write_wav(path, 8000, samples);
    const Sound sound = read_wav(path);
    EXPECT_EQ(sound.sample_rate, 8000);
    ASSERT_EQ(sound.samples.size(), samples.size());
    for (std::size_t index = 0; index < samples.size(); ++index)
        ASSERT_EQ(sound.samples[index] * 32768, samples[index]) << index;
}

TEST_F(Wav, FailuresSayWhatIsWrong)
{
    const std::string data = chunk("data", std::string(8, 'x'));
    const std::string unsupported = "formato WAV no admitido (solo PCM o float de 32 bits)";
    const std::string cut = "failed to fill whole buffer";

    const struct {
        std::string bytes;
        std::string text;
    } cases[] = {
        {"", cut},
        {"RIFF", cut},
        {"RIFX0000WAVE", "no es un archivo WAV"},
        {wav(""), "WAV sin bloque de datos"},
        {wav(format(1, 16)), "WAV sin bloque de datos"},
        {wav(format(1, 16) + "LIST" + bytes_of(UINT32_MAX)), "WAV sin bloque de datos"},
        {wav(data), "WAV sin bloque fmt"},
        {wav(chunk("fmt ", std::string(14, 'x'))), "bloque fmt incompleto"},
        {wav("fmt " + bytes_of(UINT32_MAX) + std::string(30, 'x')), cut},
        {wav(format(1, 16, 0) + data), "cabecera WAV no válida"},
        {wav(format(1, 16, 1, 0) + data), "cabecera WAV no válida"},
        {wav(format(1, 7) + data), "profundidad de bits no válida"},
        {wav(format(1, 8) + data), unsupported},
        {wav(format(3, 64) + data), unsupported},
        {wav(format(0xFFFE, 16) + data), unsupported},
    };

    for (const auto& [bytes, text] : cases)
        EXPECT_EQ(failure_of(bytes), text);
    EXPECT_TRUE(read(wav(format(3, 64) + chunk("data", "less"))).samples.empty());
}

}
