#include "core/egress/test_server_fixture.h"

#include "core/text.h"

#include <fmt/format.h>

namespace vellamor
{

TestServer::TestServer(std::function<Reply(const Request&)> answer) : answer(std::move(answer)) {}

TestServer::TestServer(std::vector<Reply> replies)
    : TestServer([replies = std::move(replies), next = std::size_t(0)](const Request&) mutable {
          return replies[std::min(next++, replies.size() - 1)];
      })
{
}

std::string TestServer::url(std::string_view path) const
{
    return fmt::format("http://127.0.0.1:{}{}", server.port(), path);
}

std::vector<TestServer::Request> TestServer::requests() const
{
    const std::scoped_lock lock(mutex);
    return received;
}

void TestServer::serve(HttpExchange& exchange)
{
    Request request{.method = std::string(exchange.request().method_string()),
                    .target = std::string(exchange.request().target()),
                    .headers = {},
                    .body = exchange.read_body(),
                    .arrived = std::chrono::steady_clock::now()};
    for (const auto& field : exchange.request())
        request.headers[text::lower(field.name_string())] = field.value();
    Reply reply;
    {
        const std::scoped_lock lock(mutex);
        received.push_back(request);
        reply = answer(request);
    }

    for (const auto& [name, value] : reply.headers)
        exchange.reply_headers.set(name, value);
    const auto status = static_cast<http::status>(reply.status);
    if (reply.end == Reply::WHOLE && reply.status != 0)
        return exchange.reply(status, {}, reply.body);
    if (reply.status != 0) {
        exchange.begin_reply(status, {}, reply.body.size() + 1);
        exchange.write(reply.body);
    }
    while (reply.end != Reply::CUT_SHORT && !exchange.is_client_gone() && !exchange.stop.stop_requested())
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    throw std::runtime_error("the reply ends here");
}

}
