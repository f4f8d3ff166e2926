#include "asr/model_file.h"

#include <cstdint>
#include <fstream>

namespace vellamor::asr
{

ModelKind model_kind(const std::filesystem::path& path)
{
    struct {
        std::int32_t mark = 0;
        std::int32_t vocabulary = 0;
        std::int32_t sound[4] = {};
        std::int32_t text_length = 0;
        std::int32_t text_width = 0;
    } start;

    std::ifstream(path, std::ios::binary).read(reinterpret_cast<char*>(&start), sizeof(start));
    std::error_code failed;
    const std::uintmax_t size = std::filesystem::file_size(path, failed);
    if (failed || start.mark != 0x67676d6c)
        return ModelKind::NONE;

    // Where one has the size of its vocabulary, the other has the length of a short name.
    constexpr std::int32_t LONGEST_NAME = 1000;
    constexpr std::uintmax_t LEAST_VOICE = 100'000;
    if (start.vocabulary <= LONGEST_NAME)
        return size >= LEAST_VOICE ? ModelKind::VOICE : ModelKind::NONE;

    // Each token has a row of weights, of four bits at least.
    const std::int64_t least_speech = std::int64_t{start.vocabulary} * start.text_width / 2;
    return least_speech > 0 && size >= static_cast<std::uintmax_t>(least_speech) ? ModelKind::SPEECH
                                                                                 : ModelKind::NONE;
}

}
