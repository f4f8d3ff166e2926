#include "asr/model_file.h"

#include "core/files.h"

#include <fcntl.h>
#include <ggml.h>

#include <algorithm>
#include <array>
#include <stdexcept>

namespace vellamor::asr
{

namespace
{

constexpr std::int32_t MARK = 0x67676d6c;

struct Damaged : std::runtime_error {
    using runtime_error::runtime_error;
};

// Reads what describes a model, and passes over its weights.
class ModelFile
{
public:
    explicit ModelFile(const std::filesystem::path& path)
        : file(path, O_RDONLY | O_CLOEXEC), size(file.size().value_or(0))
    {
    }

    template <std::size_t COUNT>
    std::array<std::int32_t, COUNT> integers()
    {
        std::array<std::int32_t, COUNT> values{};
        auto* target = reinterpret_cast<char*>(values.data());
        for (std::size_t missing = sizeof(values); missing > 0;) {
            const std::size_t count = take(target, missing);
            target += count;
            missing -= count;
        }
        return values;
    }

    std::int32_t integer() { return integers<1>()[0]; }

    void skip(std::uint64_t bytes)
    {
        const std::uint64_t buffered = std::min<std::uint64_t>(bytes, end - next);
        next += buffered;
        if (bytes == buffered)
            return;
        position += bytes - buffered;
        if (position > size)
            throw Damaged("cut off");
        file.seek(position);
    }

    bool is_at_end() const { return next == end && position == size; }

private:
    std::size_t take(char* target, std::size_t wanted)
    {
        if (next == end) {
            next = 0;
            end = file.read(buffer.data(), buffer.size());
            position += end;
            if (end == 0)
                throw Damaged("cut off");
        }
        const std::size_t count = std::min(wanted, end - next);
        std::copy_n(buffer.data() + next, count, target);
        next += count;
        return count;
    }

    const FileHandle file;
    const std::uint64_t size;
    // Behind what the buffer holds.
    std::uint64_t position = 0;
    std::array<char, 4096> buffer{};
    std::size_t next = 0;
    std::size_t end = 0;
};

void require(bool holds)
{
    if (!holds)
        throw Damaged("not a size that the library can take");
}

bool is_within(std::int32_t value, std::int32_t least, std::int32_t most)
{
    return value >= least && value <= most;
}

void pass_tensor(ModelFile& model)
{
    const auto [dimensions, name_length, type] = model.integers<3>();
    // A single number has no dimension.
    require(is_within(dimensions, 0, 4) && is_within(name_length, 1, 200) &&
            is_within(type, 0, GGML_TYPE_COUNT - 1));
    const std::int64_t block = ggml_blck_size(static_cast<ggml_type>(type));
    require(block > 0);
    std::int64_t elements = 1;
    for (std::int32_t dimension = 0; dimension < dimensions; ++dimension) {
        const std::int32_t length = model.integer();
        // The library counts them in 31 bits.
        require(length > 0 && elements <= INT32_MAX / length);
        elements *= length;
    }
    model.skip(name_length);
    model.skip(elements / block * ggml_type_size(static_cast<ggml_type>(type)));
}

void pass_speech_header(ModelFile& model, std::int32_t vocabulary)
{
    const auto [sound_length, width, heads, layers, text_length, text_width, text_heads, text_layers, bands,
                type] = model.integers<10>();
    // Every Whisper model has these, whatever its size.
    require(is_within(vocabulary, 51864, 51866) && sound_length == 1500 && text_length == 448 &&
            (bands == 80 || bands == 128));
    require(is_within(width, 64, 2048) && text_width == width && is_within(layers, 1, 64) &&
            is_within(text_layers, 1, 64));
    for (const std::int32_t count : {heads, text_heads})
        require(is_within(count, 1, 64) && width % count == 0);
    require(type >= 0);

    const auto [filter_bands, frequencies] = model.integers<2>();
    require(filter_bands == bands && frequencies == 201);
    model.skip(sizeof(float) * bands * frequencies);

    const std::int32_t words = model.integer();
    require(is_within(words, 1, vocabulary));
    for (std::int32_t word = 0; word < words; ++word) {
        const std::int32_t length = model.integer();
        require(length >= 0);
        model.skip(length);
    }
}

void pass_voice_header(ModelFile& model, std::int32_t name_length)
{
    model.skip(name_length);
    // The version says nothing of the form, and there is only one.
    model.integers<3>();
    constexpr std::array<std::int32_t, 19> FORM = {512, 64, 4,  129, 128, 3,   128, 64,  3, 64,
                                                   64,  3,  64, 128, 3,   128, 128, 128, 1};
    require(model.integers<FORM.size()>() == FORM);
}

ModelKind read_kind(ModelFile& model)
{
    constexpr std::int32_t LONGEST_NAME = 100;
    require(model.integer() == MARK);
    // Where one has the size of its vocabulary, the other has the length of a short name.
    const std::int32_t size = model.integer();
    const bool is_voice = is_within(size, 1, LONGEST_NAME);
    if (is_voice)
        pass_voice_header(model, size);
    else
        pass_speech_header(model, size);
    do
        pass_tensor(model);
    while (!model.is_at_end());
    return is_voice ? ModelKind::VOICE : ModelKind::SPEECH;
}

}

ModelKind model_kind(const std::filesystem::path& path)
{
    try {
        ModelFile model(path);
        return read_kind(model);
    } catch (const std::runtime_error&) {
        return ModelKind::NONE;
    }
}

}
