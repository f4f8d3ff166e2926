/*
 * Serves recordings, live previews and events to the page, and hands all other requests to a
 * second handler. A request first has to name this server as its host, then gets its cross-origin
 * headers, and is matched by the shape of its path, whose second part must be the token. What
 * fails before a reply has begun becomes a JSON error with a fitting status; what fails later can
 * only end the connection. The two streams run until the server stops, their subscription ends or
 * the client is gone.
 */
#include "core/server/local_server.h"

#include "core/context.h"
#include "core/rpc.h"
#include "core/server/http_replies.h"

#include <fcntl.h>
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
    // The port has to be there: on port 8080 "localhost:8080" passes and "localhost" doesn't. A
    // request without the header doesn't pass either.
    const std::string_view host = exchange.header(http::field::host);
    const std::uint16_t port = exchange.server_port();
    return host == fmt::format("127.0.0.1:{}", port) || host == fmt::format("localhost:{}", port);
}

void allow_origin(HttpExchange& exchange)
{
    const std::string_view origin = exchange.header(http::field::origin);
    http::fields& headers = exchange.reply_headers;
    // Set for unknown origins too, because the reply differs by origin and a cache must not give
    // one origin's reply to another.
    headers.set(http::field::vary, "Origin");
    // The request is still answered, but without these headers a browser keeps the reply from the
    // page's scripts.
    if (std::ranges::find(ORIGINS, origin) == std::end(ORIGINS))
        return;
    headers.set(http::field::access_control_allow_origin, origin);
    headers.set(http::field::access_control_allow_methods, "GET, POST, PUT, OPTIONS");
    headers.set(http::field::access_control_allow_headers, "content-type, range");
    headers.set(http::field::access_control_expose_headers,
                "content-range, accept-ranges, content-length, etag");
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

// A piece at a time, so that memory doesn't grow with the recording.
void send_part(HttpExchange& exchange, const FileHandle& file, ByteRange range)
{
    std::vector<char> piece(256 << 10);
    file.seek(range.first);
    // Both ends belong to the range, hence the 1. A range of 0 to 299999 is 300000 bytes: a piece
    // of 262144 and one of 37856, if each read fills its piece.
    for (std::uint64_t left = range.last - range.first + 1; left > 0;) {
        const std::size_t size = file.read(piece.data(), std::min<std::uint64_t>(left, piece.size()));
        // The header has already promised the full length. Throwing ends the connection, which
        // shows the client that the body is incomplete.
        if (size == 0)
            throw std::runtime_error("the file has become shorter");
        exchange.write({piece.data(), size});
        left -= size;
    }
}

void send_media(AppContext& context, HttpExchange& exchange)
{
    const auto asked = exchange.query.find("path");
    if (asked == exchange.query.end())
        throw AppError::invalid_input("Falta la ruta del archivo.");
    const std::filesystem::path path = asked->second;
    // What is no file, such as a pipe, must not keep the request waiting.
    const FileHandle file = context.folders.open(path, O_RDONLY | O_NONBLOCK);
    // Taken once, so that the range, the headers and the bytes sent agree even if the recording
    // grows meanwhile.
    const std::optional<std::uint64_t> known_size = file.size();
    if (!known_size)
        throw AppError::not_found("archivo");

    const std::uint64_t size = *known_size;
    const std::string_view wanted = exchange.header(http::field::range);
    const std::optional<ByteRange> range = parse_range(wanted, size);
    // A malformed range is refused like one outside the file, and the reply tells the size. An
    // empty file can satisfy no range, so there the header is ignored and the reply is an ordinary
    // one of length 0.
    if (!wanted.empty() && !range && size > 0) {
        exchange.reply_headers.set(http::field::content_range, fmt::format("bytes */{}", size));
        return exchange.reply(http::status::range_not_satisfiable);
    }
    exchange.reply_headers.set(http::field::accept_ranges, "bytes");
    exchange.reply_headers.set("X-Content-Type-Options", "nosniff");
    const std::string_view type = content_type_for(path);
    // Opened at its address, a drawing with a script in it would read whatever the token opens.
    if (type == "image/svg+xml")
        exchange.reply_headers.set("Content-Security-Policy", "sandbox");
    if (range)
        exchange.reply_headers.set(http::field::content_range,
                                   fmt::format("bytes {}-{}/{}", range->first, range->last, size));
    // For an empty file size - 1 wraps round to the largest number, so both uses of part below
    // look at the size first.
    const ByteRange part = range.value_or(ByteRange{0, size - 1});
    exchange.begin_reply(range ? http::status::partial_content : http::status::ok, type,
                         size == 0 ? 0 : part.last - part.first + 1);
    if (size > 0 && exchange.method() != http::verb::head)
        send_part(exchange, file, part);
}

// The latest picture at once, or the one "after" another, whose name came with it. So a live picture is a row
// of short requests: the window's engine doesn't close a stream that nobody looks at any more, and after six
// of them it would fetch nothing else.
void send_preview_frame(AppContext& context, HttpExchange& exchange)
{
    constexpr std::chrono::seconds longest_wait(2);
    const std::string& id = exchange.path[2];
    // A name made from the picture's bytes, so the same picture keeps its name while the program
    // runs. It goes out in quotes as the etag and is compared without them in "after".
    const auto name_of = [](const std::string& frame) {
        return fmt::format("{:x}", std::hash<std::string>()(frame));
    };
    PreviewFrames::Frame frame = context.previews.latest(id);
    if (const auto after = exchange.query.find("after"); frame && after != exchange.query.end()) {
        PreviewFrames::Subscription frames = context.previews.subscribe(id);
        // Looked up again once subscribed: a picture that came between the first look and the
        // subscription would otherwise be missed, and the client would wait for the one after it.
        frame = context.previews.latest(id);
        // Waits only if the client already has the latest picture. If it has an older one, the
        // latest goes out at once.
        if (frame && name_of(*frame) == after->second)
            frame = frames.next(exchange.stop, longest_wait);
    }
    // Either there is no picture yet or no new one came within the wait.
    if (!frame)
        return exchange.reply(http::status::no_content);
    exchange.reply_headers.set(http::field::etag, fmt::format("\"{}\"", name_of(*frame)));
    exchange.reply(http::status::ok, "image/jpeg", *frame);
}

// How long a stream waits before it looks whether anybody is still there.
constexpr std::chrono::seconds LONGEST_SILENCE(15);

void stream_preview(AppContext& context, HttpExchange& exchange)
{
    const std::string& id = exchange.path[2];
    // Subscribed before the latest is fetched, so that no picture falls between the two.
    PreviewFrames::Subscription frames = context.previews.subscribe(id);
    PreviewFrames::Frame frame = context.previews.latest(id);
    exchange.begin_reply(http::status::ok, "multipart/x-mixed-replace; boundary=vellamorframe");
    // A quiet preview writes nothing, so no write would fail and reveal a client that has left. It
    // has to be asked for in each round.
    while (!frames.has_ended() && !exchange.stop.stop_requested() && !exchange.is_client_gone()) {
        if (frame)
            exchange.write(
                fmt::format("--vellamorframe\r\nContent-Type: image/jpeg\r\nContent-Length: {}\r\n\r\n{}\r\n",
                            frame->size(), *frame));
        frame = frames.next(exchange.stop, LONGEST_SILENCE);
    }
}

void stream_events(AppContext& context, HttpExchange& exchange)
{
    // Before the reply begins, so that a client which sees the stream open misses no event from
    // then on.
    EventBus::Subscription events = context.events.subscribe();
    exchange.begin_reply(http::status::ok, "text/event-stream");
    // A proxy keeps the reply back until its body begins.
    exchange.write(":\n\n");
    while (!exchange.stop.stop_requested() && !events.is_closed()) {
        const auto received = events.next(exchange.stop, LONGEST_SILENCE);
        // A line that starts with a colon is a comment, which the browser skips. Sent after each
        // silence, it also makes the write fail and throw once the client is gone, which ends this
        // loop.
        exchange.write(received ? fmt::format("data: {}\n\n", *received->event) : ":\n\n");
    }
}

struct Route {
    // "*" is any one part; the first of them is the token.
    std::vector<std::string_view> path;
    void (*serve)(AppContext&, HttpExchange&);
};

// Each route needs at least two parts with the token second, because route() reads path[1] without
// looking at the length. The previews read path[2] in the same way.
const Route ROUTES[] = {
    {{"media", "*"}, send_media},
    {{"preview", "*", "*"}, stream_preview},
    {{"preview", "*", "*", "frame"}, send_preview_frame},
    {{"events", "*"}, stream_events},
};

}

void require_token(const AppContext& context, std::string_view token)
{
    // The sizes are compared first because CRYPTO_memcmp reads the same number of bytes from both.
    const std::string& expected = context.local.token;
    // The time that the comparison takes tells nothing.
    if (token.size() != expected.size() || CRYPTO_memcmp(token.data(), expected.data(), token.size()) != 0)
        throw AppError(ErrorCode::PERMISSION_DENIED, "Acceso no autorizado al servidor local.");
}

// The server is the last member: its threads call answer() as soon as it listens, when the others
// are already in place, and it is destroyed first, so they outlast every request.
LocalServer::LocalServer(AppContext& context, std::uint16_t port, HttpHandler others)
    : context(context), others(std::move(others)),
      server(port, [this](HttpExchange& exchange) { answer(exchange); })
{
    // Asked of the server, since port 0 lets the system choose.
    context.local.port = server.port();
}

void LocalServer::answer(HttpExchange& exchange) const
{
    if (!is_for_this_server(exchange))
        return exchange.reply(http::status::forbidden, "text/plain; charset=utf-8", "host no permitido");
    allow_origin(exchange);
    // A browser asks this way before some requests to another origin. The headers set above are
    // the whole answer, and no token is needed.
    if (exchange.method() == http::verb::options)
        return exchange.reply(http::status::ok);
    try {
        route(exchange);
    } catch (...) {
        // A second reply would land inside the first one's body. Thrown on, the error makes the
        // server end the connection.
        if (exchange.has_begun())
            throw;
        const AppError error = current_app_error();
        exchange.reply(status_of(error.code), "application/json", error_reply(error));
    }
}

void LocalServer::route(HttpExchange& exchange) const
{
    const std::vector<std::string>& path = exchange.path;
    // The token check below covers only this server's own routes, not what goes to the others.
    if (exchange.method() != http::verb::get && exchange.method() != http::verb::head)
        return others(exchange);
    if (path.size() == 1 && path[0] == "health")
        return exchange.reply(http::status::ok, "text/plain; charset=utf-8", "ok");
    // The number of parts has to match too, so "preview/x/y" is the stream and "preview/x/y/frame"
    // a single picture.
    const auto is_asked_for = [&](const Route& route) {
        return std::ranges::equal(
            path, route.path, [](const auto& part, auto wanted) { return wanted == "*" || part == wanted; });
    };
    const Route* route = std::ranges::find_if(ROUTES, is_asked_for);
    if (route == std::end(ROUTES))
        return others(exchange);
    require_token(context, path[1]);
    // Recordings change while they are made.
    exchange.reply_headers.set(http::field::cache_control, "no-store");
    route->serve(context, exchange);
}

}
