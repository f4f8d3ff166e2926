// The program: the backend behind its window.
#include "app/backend.h"
#include "app/dialog_methods.h"
#include "core/logging.h"
#include "core/rpc.h"
#include "core/server/local_server.h"
#include "desktop/self_check.h"
#include "desktop/starting.h"
#include "desktop/window.h"

#include <boost/asio/post.hpp>
#include <boost/asio/thread_pool.hpp>
#include <fmt/format.h>
#include <spdlog/spdlog.h>

#include <clocale>
#include <future>

namespace vellamor::desktop
{

namespace
{

// Some methods take minutes, and each keeps a thread.
constexpr std::size_t MOST_CALLS_AT_ONCE = 32;

// Without the answer to this the page has nothing to show.
constexpr std::string_view FIRST_METHOD = "app.bootstrap";

class Program
{
public:
    Program(Window& window, std::unique_ptr<app::Backend> opened) : window(window), opened(std::move(opened))
    {
        app::register_dialogs(
            backend.router, [&](const app::FileChoice& choice) { return window.choose(choice); },
            show_in_folder, [&](std::string text) { window.copy(std::move(text)); });
        // It takes a while to ask the tools and the keychain, and the page takes a while to load.
        first_result = std::async(std::launch::async, [this] {
            return backend.router.dispatch(backend.context, FIRST_METHOD, {});
        });
    }

    void answer(std::string request, Window::Answer reply)
    {
        boost::asio::post(calls, [this, request = std::move(request), reply = std::move(reply)] {
            reply(call_method(request));
        });
    }

    // Being asked again while it finishes its work changes nothing.
    void close()
    {
        if (!closing.joinable())
            closing = std::jthread([this] {
                backend.finish_work();
                window.close();
            });
    }

private:
    std::string call_method(std::string_view request)
    {
        try {
            const auto [method, arguments] = from_json<RpcRequest>(request);
            if (method == FIRST_METHOD && !page_has_begun.exchange(true))
                return success_reply(first_result.get());
            return success_reply(backend.router.dispatch(backend.context, method, arguments));
        } catch (...) {
            return error_reply(current_app_error());
        }
    }

    void forward_events(const std::stop_token& stop)
    {
        while (!stop.stop_requested())
            if (const auto received = events.next(stop))
                window.send_event(*received->event);
    }

    Window& window;
    const std::unique_ptr<app::Backend> opened;
    app::Backend& backend = *opened;
    const LocalServer server{backend.context};
    std::future<std::string> first_result;
    std::atomic<bool> page_has_begun = false;
    boost::asio::thread_pool calls{MOST_CALLS_AT_ONCE};
    // Before the page can ask for anything that it expects to hear of.
    EventBus::Subscription events = backend.context.events.subscribe();
    std::jthread forwarding{[this](const std::stop_token& stop) { forward_events(stop); }};
    std::jthread closing;
};

// What the desktop gave this start to come to the front with. GTK takes it away when it starts.
std::string leave_to_show()
{
    for (const char* name : {"XDG_ACTIVATION_TOKEN", "DESKTOP_STARTUP_ID"})
        if (const char* leave = std::getenv(name))
            return leave;
    return {};
}

void run()
{
    // The user's language, but numbers with a point: libraries write them into files by this setting.
    std::setlocale(LC_ALL, "");
    std::setlocale(LC_NUMERIC, "C");
    Window window;
    Starting starting(app::data_folder());
    auto backend = starting.open_backend();
    if (!backend)
        return;
    Program program(window, std::move(backend));
    starting.show_instead(window);
    window.run({
        .on_request = [&](std::string request,
                          Window::Answer reply) { program.answer(std::move(request), std::move(reply)); },
        .on_close_wanted =
            [&] {
                starting.stop_answering();
                program.close();
            },
    });
    app::end_soon();
}

}

}

int main(int count, char** arguments)
{
    using namespace vellamor;
    using namespace vellamor::desktop;
    if (const auto code = check_installation_if_asked({arguments + 1, arguments + count}))
        return *code;
    start_logging(stdout);
    const std::string leave = leave_to_show();
    try {
        run();
    } catch (...) {
        const AppError cause = current_app_error();
        if (cause.code == ErrorCode::CONFLICT && Summons::send(app::data_folder(), leave))
            return 0;
        spdlog::error("el arranque ha fallado: {} ({})", cause.text(), cause.detail.value_or(""));
        fmt::print(stderr, "{}\n", AppError(ErrorCode::INTERNAL, "Vellamor no ha podido arrancar.").text());
        show_failure(app::failure_at_start(cause, app::data_folder()));
        return 1;
    }
}
