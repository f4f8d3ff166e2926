#include "core/json.h"
#include "screen/picture_server.h"
#include "screen/portal.h"
#include "screen/sharing_failure.h"

#include <fmt/format.h>

#include <csignal>
#include <iostream>

namespace vellamor::screen
{

namespace
{

using namespace std::chrono_literals;

constexpr auto PATIENCE_WITH_PICTURES = 10s;

void emit(const std::string& line)
{
    fmt::print("{}\n", line);
    std::fflush(stdout);
}

template <class T>
T read_line()
{
    std::string line;
    if (!std::getline(std::cin, line))
        std::_Exit(0);
    return from_json<T>(line);
}

SharingCheck check()
{
    SharingCheck check = {.has_reader = has_reader()};
    try {
        check.kinds = Portal(1s).kinds();
    } catch (const SharingFailure& failure) {
        // Nobody waits for a desktop that is busy. Whoever wants its screen will hear if it never answers.
        if (failure.reason == SharingEnd::UNANSWERED)
            check.kinds = {SharedKind::SCREEN, SharedKind::WINDOW};
    }
    return check;
}

Size wait_for_size(const Pictures& pictures, const Portal& portal)
{
    const Deadline until = std::chrono::steady_clock::now() + PATIENCE_WITH_PICTURES;
    while (std::chrono::steady_clock::now() < until && !pictures.failure() && !portal.is_closed()) {
        if (const auto size = pictures.size())
            return *size;
        g_main_context_iteration(nullptr, FALSE);
        std::this_thread::sleep_for(10ms);
    }
    throw SharingFailure(SharingEnd::LOST, pictures.failure().value_or("no pictures"));
}

// Ends the program at once: threads still give pictures.
[[noreturn]] void end(SharingEnd reason, const std::string& detail)
{
    emit(to_json(SharingNews(SharingEnded{reason, detail})));
    std::_Exit(0);
}

[[noreturn]] void share()
{
    const auto wanted = read_line<SharingRequest>();
    const FileHandle listener = listen_at(wanted.socket);
    Portal portal;
    Portal::Stream stream = portal.share(wanted);
    Pictures pictures(stream.remote, stream.node);
    const auto [width, height] = wait_for_size(pictures, portal);
    emit(to_json(SharingNews(SharingBegun{width, height, std::move(stream.restore_token)})));

    const auto part = read_line<SharedPart>();
    pictures.choose(part);
    while (!pictures.at(NEVER))
        std::this_thread::sleep_for(10ms);
    std::thread([&] { serve_pictures(listener, pictures, part, wanted.fps); }).detach();
    while (!portal.is_closed() && !pictures.failure())
        g_main_context_iteration(nullptr, TRUE);
    end(portal.is_closed() ? SharingEnd::STOPPED : SharingEnd::LOST, pictures.failure().value_or("closed"));
}

}

}

int main(int count, char** arguments)
{
    using namespace vellamor;
    // Whoever reads the pictures may go at any time.
    std::signal(SIGPIPE, SIG_IGN);
    gst_init(nullptr, nullptr);
    if (count > 1 && std::string_view(arguments[1]) == "--check") {
        screen::emit(to_json(screen::check()));
        return 0;
    }
    try {
        screen::share();
    } catch (const screen::SharingFailure& failure) {
        screen::end(failure.reason, failure.what());
    } catch (const std::exception& failure) {
        screen::end(SharingEnd::LOST, failure.what());
    }
}
