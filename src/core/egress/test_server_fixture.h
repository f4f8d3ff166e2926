#pragma once

#include "core/egress/request.h"
#include "core/server/http_server.h"
#include "core/time.h"

namespace vellamor
{

// For tests: a service on this machine that answers what it is told to and remembers what it was asked.
class TestServer
{
public:
    struct Request {
        std::string method;
        // Path and query, as they came.
        std::string target;
        // Names in lower case.
        std::map<std::string, std::string> headers;
        std::string body;
        Deadline arrived;
    };

    struct Reply {
        // With 0 nothing at all is said.
        int status = 200;
        Headers headers = {};
        std::string body = {};

        // What can go wrong: the service hangs up before the end of the body, or says no more after what it
        // has sent.
        enum { WHOLE, CUT_SHORT, SILENT } end = WHOLE;
    };

    explicit TestServer(std::function<Reply(const Request&)> answer);
    // One after the other; the last one stays.
    explicit TestServer(std::vector<Reply> replies);

    // "http://127.0.0.1:PORT" and the path.
    std::string url(std::string_view path = "") const;
    std::vector<Request> requests() const;

private:
    void serve(HttpExchange& exchange);

    const std::function<Reply(const Request&)> answer;
    mutable std::mutex mutex;
    std::vector<Request> received;
    HttpServer server{0, [this](HttpExchange& exchange) { serve(exchange); }};
};

}
