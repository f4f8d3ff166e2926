#include "core/logging.h"

#include "core/text.h"

#include <spdlog/sinks/ansicolor_sink.h>
#include <spdlog/spdlog.h>

namespace vellamor
{

namespace
{

// Of a list such as "debug,net=warn", what holds for the whole program.
spdlog::level::level_enum level_from(std::string_view filter)
{
    for (const std::string_view part : text::split(filter, ',')) {
        const std::string name = text::lower(text::trim(part));
        const auto level = spdlog::level::from_str(name);
        if (level != spdlog::level::off || name == "off")
            return level;
    }
    return spdlog::level::info;
}

}

void start_logging(std::FILE* target)
{
    using Sink = spdlog::sinks::ansicolor_sink<spdlog::details::console_mutex>;
    const auto colours = std::getenv("NO_COLOR") ? spdlog::color_mode::never : spdlog::color_mode::automatic;
    auto logger = std::make_shared<spdlog::logger>("", std::make_shared<Sink>(target, colours));
    const char* filter = std::getenv("VELLAMOR_LOG");
    logger->set_level(level_from(filter ? filter : ""));
    spdlog::set_default_logger(std::move(logger));
}

}

template void fmt::detail::vformat_to(buffer<char>&, string_view, format_args, locale_ref);
