#include "asr/options.h"

#include <algorithm>
#include <charconv>
#include <stdexcept>
#include <string_view>
#include <thread>

namespace vellamor::asr
{

namespace
{

std::int32_t read_threads(std::string_view text)
{
    if (text.empty())
        throw std::runtime_error("cannot parse integer from empty string");
    // The reader knows no plus.
    const std::string_view digits = text.substr(text.front() == '+' && !text.starts_with("+-") ? 1 : 0);
    std::int32_t threads = 0;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), threads);
    if (error == std::errc::invalid_argument || end != digits.data() + digits.size())
        throw std::runtime_error("invalid digit found in string");
    if (error == std::errc::result_out_of_range)
        throw std::runtime_error(text.front() == '-' ? "number too small to fit in target type"
                                                     : "number too large to fit in target type");
    return std::clamp(threads, 1, 64);
}

}

Options read_options(std::span<const char* const> arguments)
{
    if (arguments.empty())
        throw std::runtime_error("falta el modo (transcribe | serve | vad | --version)");
    Options options{.mode = arguments.front()};
    // Half of the processors: the desktop program has work of its own.
    options.threads = std::clamp(static_cast<std::int32_t>(std::thread::hardware_concurrency() / 2), 1, 4);

    for (std::size_t index = 1; index < arguments.size(); index += 2) {
        const std::string option = arguments[index];
        const bool has_value = index + 1 < arguments.size();
        const char* value = has_value ? arguments[index + 1] : "";
        if (option == "--model")
            options.model = value;
        else if (option == "--wav")
            options.wav = value;
        else if (option == "--language")
            options.language = value;
        else if (option == "--prompt-file")
            options.prompt_file = value;
        else if (option != "--threads")
            throw std::runtime_error("argumento desconocido: " + option);
        if (!has_value)
            throw std::runtime_error("falta el valor de " + option);
        if (option == "--threads")
            options.threads = read_threads(value);
    }
    return options;
}

}
