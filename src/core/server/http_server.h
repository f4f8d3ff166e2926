#pragma once

#include <boost/asio/ip/tcp.hpp>
#include <boost/beast/core/flat_buffer.hpp>
#include <boost/beast/http.hpp>

#include <condition_variable>
#include <functional>
#include <list>
#include <map>
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

namespace vellamor
{

namespace http = boost::beast::http;

// A request and the way back to whoever sent it. Reading and writing wait for a slow client, which holds up
// nobody else, and throw once it is gone.
class HttpExchange
{
public:
    using Socket = boost::asio::ip::tcp::socket;
    using Parser = http::request_parser<http::string_body>;

    HttpExchange(Socket& socket, boost::beast::flat_buffer& buffer, Parser& parser, std::stop_token stop);

    // As it came, without its body.
    const Parser::value_type& request() const { return parser.get(); }

    http::verb method() const { return parser.get().method(); }

    std::string_view header(http::field name) const { return parser.get()[name]; }

    std::uint16_t server_port() const { return socket.local_endpoint().port(); }

    // A body that is too large is refused before it is read.
    std::string read_body();

    void reply(http::status status, std::string_view content_type = {}, std::string body = {});
    // The body follows through write(). Without a length it ends with the connection.
    void begin_reply(http::status status, std::string_view content_type,
                     std::optional<std::uint64_t> length = std::nullopt);
    void write(std::string_view bytes);

    bool has_begun() const { return begun; }

    bool is_client_gone() const;

    bool can_be_followed() const { return keeps_alive && parser.is_done(); }

    // Decoded.
    std::vector<std::string> path;
    std::map<std::string, std::string> query;
    // Go with the reply, whatever it is.
    http::fields reply_headers;
    // The server is ending.
    const std::stop_token stop;

private:
    static constexpr std::uint64_t MOST_BODY_BYTES = 32 << 20;

    template <class Body>
    http::response<Body> head(http::status status, std::string_view content_type);

    Socket& socket;
    boost::beast::flat_buffer& buffer;
    Parser& parser;
    bool keeps_alive;
    bool begun = false;
};

using HttpHandler = std::function<void(HttpExchange&)>;

// Listens on 127.0.0.1, with a thread for each connection. Port 0 is any free one. Its end waits for no
// client, only for handlers that don't follow the exchange's stop token.
class HttpServer
{
public:
    HttpServer(std::uint16_t port, HttpHandler handler);
    ~HttpServer();

    std::uint16_t port() const { return acceptor.local_endpoint().port(); }

private:
    struct Connection {
        HttpExchange::Socket socket;
        // Since when no request has come. Nothing while one is answered.
        std::optional<std::chrono::steady_clock::time_point> waiting_since = std::chrono::steady_clock::now();
    };

    using Connections = std::list<Connection>;

    void accept_connections();
    void serve(Connections::iterator connection);
    void answer_requests(Connection& connection);
    void set_waiting(Connection& connection, bool is_waiting);
    void make_room();

    const HttpHandler handler;
    boost::asio::io_context context;
    boost::asio::ip::tcp::acceptor acceptor;
    std::stop_source stopping;
    std::mutex mutex;
    std::condition_variable ended;
    // Each goes with its thread.
    Connections connections;
    std::thread accepting;
};

}
