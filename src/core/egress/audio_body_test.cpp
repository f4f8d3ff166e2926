#include "core/egress/audio_body.h"

#include "core/error.h"

#include <gtest/gtest.h>

namespace vellamor
{

namespace
{

const std::string FRAME = "\xFF\xFB\x90\x64";

// A page of an Ogg file with one segment.
std::string page(const std::string& body, char flags = 2)
{
    return std::string("OggS\0", 5) + flags + std::string(20, '\0') + '\1' + static_cast<char>(body.size()) +
           body;
}

std::string tag(const std::string& size, std::size_t length)
{
    return "ID3" + std::string(3, '\0') + size + std::string(length, 'x');
}

}

TEST(AudioBodyTest, TheBytesTellWhatIsAudio)
{
    const std::string zeros(4, '\0');
    const std::pair<std::string, std::string_view> cases[] = {
        {page("OpusHead") + page("\1vorbis") + page("x", 0) + "anything", "audio/ogg"},
        {page("OpusHead"), "audio/ogg"},
        {page("OpusHead") + page("\200theora"), ""},
        {page("OpusHead").substr(0, 30), ""},
        {page("OpusHead", 0), ""},
        {"OggS", ""},
        {"RIFF" + zeros + "WAVE", "audio/wav"},
        {"RIFF" + zeros + "AVI ", ""},
        {"RIFF" + zeros, ""},
        {"fLaC", "audio/flac"},
        {FRAME, "audio/mpeg"},
        {tag({0, 0, 1, 2}, 130) + std::string(100, '\0') + FRAME, "audio/mpeg"},
        {tag({0, 0, 1, 2}, 130) + "GIF8", ""},
        {tag({0, 0, 1, 2}, 129), ""},
        {tag("\200\0\0\0", 0) + FRAME, ""},
        {"\xFF\xD8\xFF\xE0 a picture", ""},
        {"\xFF\xFB\xF0\x64", ""},
        {"", ""},
    };
    for (const auto& [bytes, expected] : cases) {
        const auto kind = sniff_audio(bytes);
        EXPECT_EQ(kind ? content_type_of(*kind) : "", expected)
            << testing::PrintToString(bytes.substr(0, 60));
    }
}

TEST(AudioBodyTest, OnlyAudioOfABoundedSizeCanLeave)
{
    EXPECT_EQ(AudioBody(FRAME + std::string(AudioBody::MOST_BYTES - 4, 'x')).kind(), AudioKind::MP3);
    EXPECT_THROW(AudioBody(FRAME + std::string(AudioBody::MOST_BYTES - 3, 'x')), AppError);
    EXPECT_THROW(AudioBody("ftypmp42"), AppError);
}

}
