// The backend without a window: serves the page to a browser, and its methods to whoever has the token.
#include "app/dev_methods.h"
#include "core/hash.h"
#include "core/json.h"
#include "core/logging.h"
#include "core/rpc.h"
#include "core/server/local_server.h"
#include "core/text.h"
#include "core/url.h"
#include "page/page.h"

#include <fmt/format.h>
#include <semaphore.h>

#include <charconv>
#include <csignal>
#include <cstdio>

namespace vellamor::app
{

namespace
{

void call_method(Backend& backend, HttpExchange& exchange)
{
    if (!exchange.header(http::field::content_type).starts_with("application/json"))
        return exchange.reply(http::status::unsupported_media_type);
    RpcRequest request;
    http::status refusal = http::status::bad_request;
    try {
        const Json body = parse_json(exchange.read_body());
        refusal = http::status::unprocessable_entity;
        request = from_value<RpcRequest>(body);
    } catch (const JsonError& error) {
        return exchange.reply(refusal, "text/plain; charset=utf-8", error.what());
    }
    const std::string result = backend.router.dispatch(backend.context, request.cmd, request.args);
    exchange.reply(http::status::ok, "application/json", success_reply(result));
}

// Cookies go to every port of a host.
std::string cookie_name(const HttpExchange& exchange)
{
    return fmt::format("vellamor-{}", exchange.server_port());
}

std::string_view cookie_value(const HttpExchange& exchange)
{
    const std::string name = cookie_name(exchange) + "=";
    for (const std::string_view cookie : text::split(exchange.header(http::field::cookie), ';'))
        if (text::trim(cookie).starts_with(name))
            return text::trim(cookie).substr(name.size());
    return {};
}

// Other servers of this computer get it too, so the token can't be read from it.
std::string cookie_of(const AppContext& context)
{
    return sha256("cookie " + context.local.token);
}

// The page holds the token, so it is for those only who know it: from the address that the program prints,
// and from then on from the cookie that this gave them.
void show_page(const AppContext& context, HttpExchange& exchange)
{
    exchange.reply_headers.set(http::field::cache_control, "no-store");
    if (const auto token = exchange.query.find("token"); token != exchange.query.end()) {
        require_token(context, token->second);
        exchange.reply_headers.set(http::field::set_cookie,
                                   fmt::format("{}={}; HttpOnly; SameSite=Strict; Path=/",
                                               cookie_name(exchange), cookie_of(context)));
        exchange.reply_headers.set(http::field::location,
                                   fmt::format("http://{}{}", exchange.header(http::field::host),
                                               url::without_parameter(exchange.request().target(), "token")));
        return exchange.reply(http::status::see_other);
    }
    if (cookie_value(exchange) != cookie_of(context))
        require_token(context, {});
    page::PageFile file = page::page_file(fmt::format("/{}", fmt::join(exchange.path, "/")));
    constexpr std::string_view place = R"(<meta name="vellamor-token" content=")";
    if (const std::size_t start = file.contents.find(place); start != std::string::npos)
        file.contents.insert(start + place.size(), context.local.token);
    exchange.reply_headers.set("Content-Security-Policy", page::PAGE_POLICY);
    exchange.reply(http::status::ok, file.content_type, std::move(file.contents));
}

void serve(Backend& backend, HttpExchange& exchange)
{
    if (exchange.method() == http::verb::get || exchange.method() == http::verb::head)
        return show_page(backend.context, exchange);
    if (exchange.method() != http::verb::post || exchange.path.size() != 2 || exchange.path[0] != "rpc")
        return LocalServer::not_found(exchange);
    require_token(backend.context, exchange.path[1]);
    call_method(backend, exchange);
}

sem_t end_asked_for;

void wait_for_the_end()
{
    sem_init(&end_asked_for, 0, 0);
    for (const int signal : {SIGINT, SIGTERM, SIGHUP})
        std::signal(signal, [](int) { sem_post(&end_asked_for); });
    while (sem_wait(&end_asked_for) != 0) {
    }
}

std::uint16_t chosen_port()
{
    const char* chosen = std::getenv("VELLAMOR_DEV_PORT");
    const std::string_view text = chosen ? chosen : "0";
    std::uint16_t port = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), port);
    if (error != std::errc() || end != text.data() + text.size())
        throw AppError::invalid_input(fmt::format("VELLAMOR_DEV_PORT no es un puerto: «{}».", text));
    return port;
}

}

}

int main()
{
    using namespace vellamor;
    using namespace vellamor::app;
    // The output begins with the address.
    start_logging(stderr);
    try {
        Backend backend({
            .data_dir = data_folder(),
            .secrets = std::make_shared<MemoryStore>(),
            .dev_mode = true,
            .allow_loopback = std::getenv("VELLAMOR_EGRESS_ALLOW_LOOPBACK") != nullptr,
        });
        add_dev_methods(backend);
        const LocalServer server(backend.context, chosen_port(),
                                 [&](HttpExchange& exchange) { serve(backend, exchange); });
        fmt::print("{}/?token={}\n", *backend.context.local.address(), backend.context.local.token);
        std::fflush(stdout);
        wait_for_the_end();
        backend.finish_work();
        end_soon();
    } catch (...) {
        const AppError cause = current_app_error();
        fmt::print(stderr, "{} {}\n", cause.text(), cause.detail.value_or(""));
        return 1;
    }
}
