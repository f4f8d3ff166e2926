/*
 * Carries out single HTTP exchanges with libcurl and returns the reply or throws what went wrong.
 * exchange() borrows an idle line or makes one, and run() sets up its handle, drives the transfer
 * and cleans up after it. Meanwhile the library hands headers and body to receive(), which counts
 * them and passes them on to add_header() or add_body(). A line serves one thread at a time, and
 * the mutex guards only the list of idle ones.
 */
#include "core/egress/http_client.h"

#include "core/error.h"
#include "core/text.h"
#include "core/version.h"

#include <curl/curl.h>
#include <fmt/format.h>

#include <algorithm>

namespace vellamor
{

namespace
{

const std::string USER_AGENT = fmt::format("Vellamor/{} (aplicacion de escritorio)", APP_VERSION);
constexpr long CONNECT_SECONDS = 15;
// Applies only to requests without a deadline; the others are bounded by the time they have left.
constexpr long LONGEST_SILENCE_SECONDS = 60;
// Limits the lines kept for later, not how many exchanges may run at once.
constexpr std::size_t MOST_IDLE_LINES = 4;

struct Release {
    void operator()(CURL* easy) const { curl_easy_cleanup(easy); }

    void operator()(curl_slist* list) const { curl_slist_free_all(list); }
};

struct ReleaseMulti {
    void operator()(CURLM* multi) const { curl_multi_cleanup(multi); }
};

// A connection attempt that the system itself gives up on is reported as a failed connection, and
// only the system's error number shows that it was a timeout.
HttpFailure::Kind kind_of(CURLcode code, long system_error)
{
    switch (code) {
    case CURLE_OPERATION_TIMEDOUT:
        return HttpFailure::TIMEOUT;
    case CURLE_COULDNT_CONNECT:
        return system_error == ETIMEDOUT ? HttpFailure::TIMEOUT : HttpFailure::CONNECTION;
    case CURLE_COULDNT_RESOLVE_HOST:
    case CURLE_COULDNT_RESOLVE_PROXY:
    case CURLE_PROXY:
    case CURLE_SSL_CONNECT_ERROR:
    case CURLE_PEER_FAILED_VERIFICATION:
        return HttpFailure::CONNECTION;
    default:
        return HttpFailure::OTHER;
    }
}

bool is_printable(char character)
{
    return character == '\t' || (character >= ' ' && character <= '~');
}

}

// One request at a time, over connections that are kept for the next.
class HttpClient::Line
{
public:
    EgressResponse run(const HttpRequest& next)
    {
        request = &next;
        response = {};
        received = 0;
        sink = nullptr;
        failure = nullptr;
        const std::unique_ptr<curl_slist, Release> headers = prepare();
        // Wakes the poll in finish() from the stopping thread; curl_multi_wakeup is made to be
        // called from another thread. Without it a stop could go unnoticed for up to a second.
        const std::stop_callback wake(next.stop, [this] { curl_multi_wakeup(multi.get()); });

        curl_multi_add_handle(multi.get(), easy.get());
        const CURLcode result = finish();
        curl_multi_remove_handle(multi.get(), easy.get());
        // Checked before the result, because the library knows only that a callback gave up, while
        // this holds the reason.
        if (failure)
            std::rethrow_exception(failure);
        if (result != CURLE_OK)
            throw_failure(result);
        return std::move(response);
    }

private:
    template <class Value>
    void set(CURLoption option, Value value)
    {
        curl_easy_setopt(easy.get(), option, value);
    }

    // The type of the value must be the one the library writes for that name, hence 0L for a long.
    template <class Value>
    Value info(CURLINFO name, Value value)
    {
        curl_easy_getinfo(easy.get(), name, &value);
        return value;
    }

    std::unique_ptr<curl_slist, Release> prepare()
    {
        // Clears the options of the last request but keeps open connections for reuse.
        curl_easy_reset(easy.get());
        set(CURLOPT_URL, request->url.c_str());
        set(CURLOPT_PROTOCOLS_STR, "http,https");
        set(CURLOPT_USERAGENT, USER_AGENT.c_str());
        set(CURLOPT_ACCEPT_ENCODING, "");
        set(CURLOPT_NOSIGNAL, 1L);
        set(CURLOPT_ERRORBUFFER, explanation);
        set(CURLOPT_SUPPRESS_CONNECT_HEADERS, 1L);
        set(CURLOPT_CONNECTTIMEOUT, CONNECT_SECONDS);
        // Lets go of a name that is still being looked up, which may take half a minute more.
        set(CURLOPT_QUICK_EXIT, 1L);
        if (!request->use_proxy)
            set(CURLOPT_NOPROXY, "*");
        // Without a deadline, only silence ends the transfer: less than one byte a second for 60
        // seconds.
        if (request->until == NEVER) {
            set(CURLOPT_LOW_SPEED_LIMIT, 1L);
            set(CURLOPT_LOW_SPEED_TIME, LONGEST_SILENCE_SECONDS);
        } else {
            // Rounded up, so 2.3 ms left becomes 3 and the transfer is not cut off early.
            const auto left = std::chrono::ceil<std::chrono::milliseconds>(request->until -
                                                                           std::chrono::steady_clock::now());
            // To the library, none at all would mean no limit.
            set(CURLOPT_TIMEOUT_MS, std::max(1L, static_cast<long>(left.count())));
        }
        // The library does not copy the body, so the request must outlive the transfer. The size
        // is given because the data may contain zero bytes.
        if (request->body) {
            set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(request->body->size()));
            set(CURLOPT_POSTFIELDS, request->body->data());
        }
        if (request->method == "HEAD")
            set(CURLOPT_NOBODY, 1L);
        set(CURLOPT_CUSTOMREQUEST, request->method.c_str());
        set(CURLOPT_HEADERDATA, this);
        set(CURLOPT_HEADERFUNCTION, &Line::receive<&Line::add_header>);
        set(CURLOPT_WRITEDATA, this);
        set(CURLOPT_WRITEFUNCTION, &Line::receive<&Line::add_body>);

        // Otherwise a large body waits a second for leave to come.
        std::unique_ptr<curl_slist, Release> headers(curl_slist_append(nullptr, "Expect:"));
        // An empty value is written as "name;" because the library reads "name:" as an order to
        // leave the header out.
        for (const auto& [name, value] : request->headers)
            curl_slist_append(headers.get(), (value.empty() ? name + ";" : name + ": " + value).c_str());
        set(CURLOPT_HTTPHEADER, headers.get());
        // The list is not copied by the library either, so run() holds it until the handle has
        // been removed.
        return headers;
    }

    CURLcode finish()
    {
        for (int running = 1; running && !request->stop.stop_requested();) {
            if (curl_multi_perform(multi.get(), &running) != CURLM_OK)
                return CURLE_FAILED_INIT;
            if (running)
                curl_multi_poll(multi.get(), nullptr, 0, 1000, nullptr);
        }
        int left = 0;
        // A transfer that finished just as the stop came still counts. No message means it was
        // interrupted, and throw_failure() then reports a cancellation.
        const CURLMsg* message = curl_multi_info_read(multi.get(), &left);
        return message ? message->data.result : CURLE_ABORTED_BY_CALLBACK;
    }

    [[noreturn]] void throw_failure(CURLcode code)
    {
        if (request->stop.stop_requested())
            throw AppError::cancelled();
        throw HttpFailure(kind_of(code, info(CURLINFO_OS_ERRNO, 0L)),
                          *explanation ? explanation : curl_easy_strerror(code));
    }

    // No exception may pass through the library: it is kept until the transfer has ended.
    template <auto Use>
    static std::size_t receive(char* bytes, std::size_t, std::size_t size, void* line)
    {
        auto& self = *static_cast<Line*>(line);
        try {
            // Headers and body count together, and the body is counted after unpacking, so a small
            // compressed reply cannot grow past the limit.
            self.received += size;
            if (self.received > self.request->most_bytes)
                throw HttpFailure(HttpFailure::TOO_LARGE,
                                  fmt::format("respuesta de más de {} bytes", self.request->most_bytes));
            (self.*Use)({bytes, size});
            return size;
        } catch (...) {
            self.failure = std::current_exception();
            // Any number other than the size received makes the library abort the transfer.
            return 0;
        }
    }

    void add_header(std::string_view line)
    {
        // A new status line starts afresh, so headers of an interim reply such as 100 do not mix
        // with those of the final one.
        if (line.starts_with("HTTP/")) {
            response = {};
            return;
        }
        if (const std::size_t colon = line.find(':'); colon != line.npos) {
            const std::string_view value = text::trim(line.substr(colon + 1));
            // A value with other characters is dropped whole. Of repeated headers the last one
            // stays.
            if (std::ranges::all_of(value, is_printable))
                response.headers.insert_or_assign(text::lower(line.substr(0, colon)), value);
        }
        // The empty line that ends the headers. One ends what comes before the reply too ("100 Continue"),
        // and what may follow its body.
        if (text::trim(line).empty() && response.status == 0) {
            response.status = static_cast<int>(info(CURLINFO_RESPONSE_CODE, 0L));
            // Asked once, before any body arrives, so the caller can choose by status and headers
            // where the body goes. Without a sink it is gathered in the response.
            if (response.status >= 200)
                sink = request->on_head(response);
        }
    }

    void add_body(std::string_view piece)
    {
        if (sink)
            sink(piece);
        else
            response.body += piece;
    }

    // Declared before the easy handle and therefore destroyed after it.
    std::unique_ptr<CURLM, ReleaseMulti> multi{curl_multi_init()};
    std::unique_ptr<CURL, Release> easy{curl_easy_init()};
    const HttpRequest* request = nullptr;
    EgressResponse response;
    std::uint64_t received = 0;
    HttpRequest::Sink sink;
    std::exception_ptr failure;
    char explanation[CURL_ERROR_SIZE] = "";
};

HttpClient::HttpClient()
{
    // Counted by the library, and safe to call again.
    curl_global_init(CURL_GLOBAL_DEFAULT);
}

HttpClient::~HttpClient() = default;

EgressResponse HttpClient::exchange(const HttpRequest& request)
{
    std::unique_ptr<Line> line;
    {
        const std::scoped_lock lock(mutex);
        if (!idle.empty()) {
            line = std::move(idle.back());
            idle.pop_back();
        }
    }
    if (!line)
        line = std::make_unique<Line>();
    // Runs without the lock, so other threads can exchange at the same time. If it throws, the
    // line is destroyed together with its connections.
    EgressResponse response = line->run(request);
    // One whose exchange failed is not used again.
    const std::scoped_lock lock(mutex);
    // With six exchanges ending together, four lines are kept and the other two close.
    if (idle.size() < MOST_IDLE_LINES)
        idle.push_back(std::move(line));
    return response;
}

}
