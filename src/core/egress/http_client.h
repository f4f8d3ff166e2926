#pragma once

#include "core/egress/request.h"
#include "core/time.h"

#include <memory>
#include <mutex>

namespace vellamor
{

struct HttpRequest {
    using Sink = std::function<void(std::string_view piece)>;

    std::string method;
    std::string url;
    Headers headers;
    std::optional<std::string> body;
    // When the last byte of the reply has to be there. With NEVER, a minute of silence ends the exchange.
    Deadline until = NEVER;
    // Of the reply, headers and unpacked body together.
    std::uint64_t most_bytes = std::numeric_limits<std::uint64_t>::max();
    bool use_proxy = true;
    // Called once status and headers are there. What it returns takes the body; without that, the response
    // does.
    std::function<Sink(const EgressResponse& head)> on_head;
    std::stop_token stop;
};

// Never names the address, whose query may hold a key.
struct HttpFailure : std::exception {
    enum Kind { TIMEOUT, CONNECTION, TOO_LARGE, OTHER };

    HttpFailure(Kind kind, std::string detail) : kind(kind), detail(std::move(detail)) {}

    const char* what() const noexcept override { return detail.c_str(); }

    Kind kind;
    std::string detail;
};

// Speaks HTTP and knows no rules. Only the outbound gate has one: everybody else sends through that.
class HttpClient
{
public:
    HttpClient();
    ~HttpClient();

    // Follows no redirects. Throws HttpFailure when no whole reply came, AppError::cancelled() as soon as a
    // stop is asked for, and whatever the request's functions throw.
    EgressResponse exchange(const HttpRequest& request);

private:
    class Line;

    std::mutex mutex;
    // Their connections stay open for the next request.
    std::vector<std::unique_ptr<Line>> idle;
};

}
