/*
 * Accepts connections on one thread and answers each on a thread of its own, request after
 * request, by handing the handler an exchange that reads the body and writes the reply. The list
 * of connections and their waiting times are shared between these threads and guarded by one
 * mutex. When the list is full, the connection that has waited longest for a request is shut to
 * make room. A thread takes its connection off the list as it ends, and the destructor waits until
 * the list is empty.
 */
#include "core/server/http_server.h"

#include "core/error.h"

#include <boost/asio/write.hpp>
#include <boost/url/parse.hpp>
#include <boost/url/url_view.hpp>
#include <poll.h>
#include <spdlog/spdlog.h>

#include <chrono>

namespace vellamor
{

using boost::asio::ip::tcp;
using boost::system::error_code;

HttpExchange::HttpExchange(Socket& socket, boost::beast::flat_buffer& buffer, Parser& parser,
                           std::stop_token stop)
    : stop(std::move(stop)), socket(socket), buffer(buffer), parser(parser),
      keeps_alive(parser.get().keep_alive())
{
    // A target that is not a plain path, such as the "*" of OPTIONS, leaves path and query empty,
    // and the handler still gets the exchange.
    const auto target = boost::urls::parse_origin_form(parser.get().target());
    if (!target)
        return;
    for (const auto& segment : target->segments())
        path.push_back(segment);
    // The first of several equal keys wins: "a=1&a=2" leaves a as "1".
    for (const auto& parameter : target->params())
        query.try_emplace(parameter.key, parameter.value);
}

std::string HttpExchange::read_body()
{
    const auto too_large = AppError::invalid_input("La petición es demasiado grande.");
    if (parser.content_length().value_or(0) > MOST_BODY_BYTES)
        throw too_large;
    // Catches a chunked body, which declares no length and so passes the check above. The read
    // then stops with body_limit.
    parser.body_limit(MOST_BODY_BYTES);
    // Such a client holds its body back until it is told to go on. Coming after the length check,
    // this never invites a body that is already refused.
    if (boost::beast::iequals(header(http::field::expect), "100-continue"))
        boost::asio::write(socket, boost::asio::buffer(std::string_view("HTTP/1.1 100 Continue\r\n\r\n")));
    error_code error;
    http::read(socket, buffer, parser, error);
    if (error == http::error::body_limit)
        throw too_large;
    if (error)
        throw boost::system::system_error(error);
    // Moved out rather than copied, so a handler can take the body only once.
    return std::move(parser.get().body());
}

// Starts every reply. It copies reply_headers, so they have to be set before, and it marks the
// reply as begun before a byte is sent: from then on an error can no longer be answered with
// another reply.
template <class Body>
http::response<Body> HttpExchange::head(http::status status, std::string_view content_type)
{
    http::response<Body> response(status, parser.get().version());
    for (const auto& field : reply_headers)
        response.insert(field.name_string(), field.value());
    if (!content_type.empty())
        response.set(http::field::content_type, content_type);
    begun = true;
    return response;
}

void HttpExchange::reply(http::status status, std::string_view content_type, std::string body)
{
    auto response = head<http::string_body>(status, content_type);
    response.body() = std::move(body);
    response.prepare_payload();
    // False too while part of the request's body is unread, since those bytes would be taken for
    // the next request. The client is then told that the connection closes.
    response.keep_alive(can_be_followed());
    http::response_serializer<http::string_body> serializer(response);
    // HEAD gets the length of the body that GET would get, but not the body.
    if (method() == http::verb::head)
        http::write_header(socket, serializer);
    else
        http::write(socket, serializer);
}

void HttpExchange::begin_reply(http::status status, std::string_view content_type,
                               std::optional<std::uint64_t> length)
{
    auto response = head<http::empty_body>(status, content_type);
    // With neither a length nor chunks, only the close can mark the end of the body, so no other
    // request may follow.
    if (length)
        response.content_length(*length);
    else
        keeps_alive = false;
    response.keep_alive(can_be_followed());
    http::response_serializer<http::empty_body> serializer(response);
    http::write_header(socket, serializer);
}

void HttpExchange::write(std::string_view bytes)
{
    boost::asio::write(socket, boost::asio::buffer(bytes));
}

bool HttpExchange::is_client_gone() const
{
    // A timeout of 0 only looks and doesn't wait. Unread data doesn't count; a client that has
    // closed its sending side does, and so do errors, which poll reports unasked.
    pollfd state = {.fd = socket.native_handle(), .events = POLLRDHUP, .revents = 0};
    return poll(&state, 1, 0) > 0;
}

namespace
{

constexpr std::size_t MOST_CONNECTIONS = 256;
// For a request to come, and all of its header with it.
constexpr std::chrono::seconds LONGEST_HEADER(10);

// A socket that has to have sent everything by a certain moment, however often it sends a little.
class TimedSocket
{
public:
    TimedSocket(tcp::socket& socket, std::chrono::steady_clock::time_point until)
        : socket(socket), until(until)
    {
    }

    template <class Buffers>
    std::size_t read_some(const Buffers& buffers, error_code& error)
    {
        // Counted from a fixed moment, so a byte now and then buys no more time. Rounded up,
        // because 0.4 ms cut down to 0 would end the wait early.
        const auto left =
            std::chrono::ceil<std::chrono::milliseconds>(until - std::chrono::steady_clock::now()).count();
        pollfd state = {.fd = socket.native_handle(), .events = POLLIN, .revents = 0};
        if (left > 0 && poll(&state, 1, static_cast<int>(left)) > 0)
            return socket.read_some(buffers, error);
        error = boost::asio::error::timed_out;
        return 0;
    }

    // Beast asks a stream for this throwing form too.
    template <class Buffers>
    std::size_t read_some(const Buffers& buffers)
    {
        error_code error;
        const std::size_t count = read_some(buffers, error);
        if (error)
            throw boost::system::system_error(error);
        return count;
    }

private:
    tcp::socket& socket;
    const std::chrono::steady_clock::time_point until;
};

// A client that is still sending would lose the reply if the connection just closed.
void close_gently(tcp::socket& socket)
{
    // Checked after each successful read, and one read waits a second at most, so a thread is held
    // here for about three seconds.
    constexpr std::chrono::seconds longest(2);
    const auto end = std::chrono::steady_clock::now() + longest;
    const timeval pause = {.tv_sec = 1, .tv_usec = 0};
    setsockopt(socket.native_handle(), SOL_SOCKET, SO_RCVTIMEO, &pause, sizeof pause);
    // Sends the end of the reply while still reading. Closing with unread data would make the
    // system reset the connection, and the client could lose what it hasn't read yet.
    shutdown(socket.native_handle(), SHUT_WR);
    std::vector<char> waste(1 << 16);
    while (recv(socket.native_handle(), waste.data(), waste.size(), 0) > 0)
        if (std::chrono::steady_clock::now() > end)
            return;
}

tcp::acceptor listen_on(boost::asio::io_context& context, std::uint16_t port)
{
    try {
        // Opens, binds and listens in one step, so a port that is taken fails while the server is
        // being built.
        return {context, {boost::asio::ip::address_v4::loopback(), port}};
    } catch (const boost::system::system_error& failure) {
        throw AppError(ErrorCode::IO, "No se ha podido abrir el servidor local.")
            .with_detail(failure.code().message());
    }
}

}

// The accepting thread is the last member, so everything it uses exists before it starts.
HttpServer::HttpServer(std::uint16_t port, HttpHandler handler)
    : handler(std::move(handler)), acceptor(listen_on(context, port)),
      accepting([this] { accept_connections(); })
{
}

HttpServer::~HttpServer()
{
    // The order matters. The stop is requested first, so that accept, woken by the shutdown, finds
    // it and returns. After the join no connection can be added, and the lock is taken only then
    // because the accepting thread needs it too.
    stopping.request_stop();
    shutdown(acceptor.native_handle(), SHUT_RDWR);
    accepting.join();
    std::unique_lock lock(mutex);
    // Whatever waits for a client returns at once.
    for (Connection& connection : connections)
        shutdown(connection.socket.native_handle(), SHUT_RDWR);
    // Waiting frees the mutex, which each thread needs to take its connection off the list.
    ended.wait(lock, [&] { return connections.empty(); });
}

void HttpServer::accept_connections()
{
    while (true) {
        tcp::socket socket(context);
        error_code error;
        acceptor.accept(socket, error);
        if (stopping.stop_requested())
            return;
        try {
            if (error)
                throw boost::system::system_error(error);
            socket.set_option(tcp::no_delay(true), error);
            // Held until the thread has started, so the list can't change between the count and
            // the insertion. A failure frees it before the pause below.
            std::unique_lock lock(mutex);
            if (connections.size() >= MOST_CONNECTIONS)
                make_room();
            // A list keeps this iterator valid while other connections come and go.
            const auto connection = connections.insert(connections.end(), Connection{std::move(socket)});
            try {
                std::thread([this, connection] { serve(connection); }).detach();
            } catch (...) {
                connections.erase(connection);
                throw;
            }
        } catch (const std::exception& failure) {
            // Some end soon.
            spdlog::warn("el servidor local no ha podido atender una conexión: {}", failure.what());
            // Keeps a lasting failure, such as having no file descriptors left, from turning this
            // loop into a busy one.
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
        }
    }
}

// Whoever opens connections and sends nothing would keep films from loading. A browser that loses one on
// which it has nothing asked opens another.
void HttpServer::make_room()
{
    // The caller holds the mutex. Connections with a request being answered have no waiting time
    // and are passed over.
    Connection* longest = nullptr;
    for (Connection& connection : connections)
        if (connection.waiting_since && (!longest || connection.waiting_since < longest->waiting_since))
            longest = &connection;
    // A shut connection stays on the list until its thread ends, so the count may pass 256 for a
    // while; at 512 newcomers are refused.
    if (!longest || connections.size() >= 2 * MOST_CONNECTIONS)
        throw std::runtime_error("demasiadas conexiones");
    // Its thread ends in a moment.
    shutdown(longest->socket.native_handle(), SHUT_RDWR);
    // Otherwise the next call could choose the same connection again and make no room.
    longest->waiting_since.reset();
}

void HttpServer::set_waiting(Connection& connection, bool is_waiting)
{
    const std::lock_guard lock(mutex);
    connection.waiting_since = is_waiting ? std::optional(std::chrono::steady_clock::now()) : std::nullopt;
}

void HttpServer::serve(Connections::iterator connection)
{
    answer_requests(*connection);
    // Told while the lock is held: once it is free, the server may be gone.
    const std::lock_guard lock(mutex);
    // Closes the socket as well, so nothing may use the connection after this.
    connections.erase(connection);
    ended.notify_all();
}

void HttpServer::answer_requests(Connection& connection)
{
    tcp::socket& socket = connection.socket;
    // Outlives each request, since a read may already have taken in the beginning of the next one.
    // The parser serves a single message and is made anew.
    boost::beast::flat_buffer buffer;
    while (!stopping.stop_requested()) {
        HttpExchange::Parser parser;
        // Beast's default limit could refuse a large declared body while only the header is read.
        // read_body sets the limit that counts.
        parser.body_limit(boost::none);
        // A browser sends the cookies of every server that this machine ever ran.
        parser.header_limit(64 << 10);
        error_code error;
        set_waiting(connection, true);
        TimedSocket timed(socket, std::chrono::steady_clock::now() + LONGEST_HEADER);
        http::read_header(timed, buffer, parser, error);
        // Before the handler runs, so that make_room doesn't shut a connection in the middle of a
        // reply.
        set_waiting(connection, false);
        // A closed connection, a timeout and a malformed header all end here without a reply.
        if (error)
            return;
        HttpExchange exchange(socket, buffer, parser, stopping.get_token());
        try {
            handler(exchange);
        } catch (const std::exception&) {
            // The client is gone, or the reply broke off: the end of the connection tells it.
            return;
        }
        if (!exchange.can_be_followed())
            return close_gently(socket);
    }
}

}
