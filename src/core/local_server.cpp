#include "core/local_server.h"

#include "core/context.h"
#include "core/rpc.h"

#include <fmt/format.h>
#include <openssl/crypto.h>

namespace vellamor
{

namespace
{

// The window's own page, and the page's development server.
constexpr std::string_view ORIGINS[] = {
    "vellamor://localhost",  "http://localhost:5173", "http://127.0.0.1:5173",
    "http://localhost:4173", "http://127.0.0.1:4173",
};

// A page of another name that was led to this address must not get through.
bool is_for_this_server(const HttpExchange& exchange)
{
    const std::string_view host = exchange.header(http::field::host);
    const std::uint16_t port = exchange.server_port();
    return host == fmt::format("127.0.0.1:{}", port) || host == fmt::format("localhost:{}", port);
}

void allow_origin(HttpExchange& exchange)
{
    const std::string_view origin = exchange.header(http::field::origin);
    http::fields& headers = exchange.reply_headers;
    headers.set(http::field::vary, "Origin");
    if (std::ranges::find(ORIGINS, origin) == std::end(ORIGINS))
        return;
    headers.set(http::field::access_control_allow_origin, origin);
    headers.set(http::field::access_control_allow_methods, "GET, POST, PUT, OPTIONS");
    headers.set(http::field::access_control_allow_headers, "content-type, range");
    headers.set(http::field::access_control_expose_headers, "content-range, accept-ranges, content-length");
}

http::status status_of(ErrorCode code)
{
    switch (code) {
    case ErrorCode::INVALID_INPUT:
        return http::status::bad_request;
    case ErrorCode::NOT_FOUND:
        return http::status::not_found;
    case ErrorCode::PERMISSION_DENIED:
        return http::status::forbidden;
    default:
        return http::status::internal_server_error;
    }
}

void stream_events(AppContext& context, HttpExchange& exchange)
{
    constexpr std::chrono::seconds longest_silence(15);
    EventBus::Subscription events = context.events.subscribe();
    exchange.reply_headers.set(http::field::cache_control, "no-store");
    exchange.begin_reply(http::status::ok, "text/event-stream");
    while (!exchange.stop.stop_requested() && !events.is_closed()) {
        const auto received = events.next(exchange.stop, longest_silence);
        exchange.write(received ? fmt::format("data: {}\n\n", to_event_json(*received->event)) : ":\n\n");
    }
}

}

void require_token(const AppContext& context, std::string_view token)
{
    const std::string& expected = context.local.token;
    // The time that the comparison takes tells nothing.
    if (token.size() != expected.size() || CRYPTO_memcmp(token.data(), expected.data(), token.size()) != 0)
        throw AppError(ErrorCode::PERMISSION_DENIED, "Acceso no autorizado al servidor local.");
}

LocalServer::LocalServer(AppContext& context, std::uint16_t port, HttpHandler others)
    : context(context), others(std::move(others)),
      server(port, [this](HttpExchange& exchange) { answer(exchange); })
{
    context.local.port = server.port();
}

void LocalServer::answer(HttpExchange& exchange) const
{
    if (!is_for_this_server(exchange))
        return exchange.reply(http::status::forbidden, "text/plain; charset=utf-8", "host no permitido");
    allow_origin(exchange);
    if (exchange.method() == http::verb::options)
        return exchange.reply(http::status::ok);
    try {
        route(exchange);
    } catch (...) {
        if (exchange.has_begun())
            throw;
        const AppError error = current_app_error();
        exchange.reply(status_of(error.code), "application/json", error_reply(error));
    }
}

void LocalServer::route(HttpExchange& exchange) const
{
    const std::vector<std::string>& path = exchange.path;
    const bool is_get = exchange.method() == http::verb::get || exchange.method() == http::verb::head;
    if (is_get && path.size() == 1 && path[0] == "health")
        return exchange.reply(http::status::ok, "text/plain; charset=utf-8", "ok");
    if (is_get && path.size() == 2 && path[0] == "events") {
        require_token(context, path[1]);
        return stream_events(context, exchange);
    }
    others(exchange);
}

}
