#pragma once

#include "core/server/http_server.h"

namespace vellamor
{

class AppContext;

// What the page can't receive through the window: recordings, live previews and, in a browser, events. It
// answers only who knows the context's token.
class LocalServer
{
public:
    // Requests that no route of this server takes go to the others.
    explicit LocalServer(AppContext& context, std::uint16_t port = 0, HttpHandler others = not_found);

    static void not_found(HttpExchange& exchange) { exchange.reply(http::status::not_found); }

private:
    void answer(HttpExchange& exchange) const;
    void route(HttpExchange& exchange) const;

    AppContext& context;
    const HttpHandler others;
    HttpServer server;
};

void require_token(const AppContext& context, std::string_view token);

}
