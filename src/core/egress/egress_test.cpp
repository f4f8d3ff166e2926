/*
 * Sends real requests through the gate to small HTTP servers on this machine, then compares three
 * views of each: what the caller gets back, what the server received, and what the gate logged.
 * Most tests script a server's replies, call gate.send() or gate.download(), and read log(), whose
 * newest entry comes first. Failures are caught with failure_of(), so a test can go on to check
 * the log and the server after an error. Settings are tested by building a second gate over the
 * same database, and the pacing test works on plain time values without a server.
 */
#include "core/context_fixture.h"
#include "core/egress/test_server_fixture.h"
#include "core/files.h"
#include "core/hash.h"
#include "core/settings.h"
#include "core/text.h"

#include <spdlog/sinks/ostream_sink.h>
#include <spdlog/spdlog.h>

namespace vellamor
{

namespace
{

using namespace std::chrono_literals;
using enum EgressCategory;

// Gives each test a gate and a short way to compare its log. The context behind it also supplies
// the database, the secrets and the temporary folder that some tests look into.
class EgressTest : public ContextFixture
{
protected:
    // "ALLOWED GET 127.0.0.1/path 200", newest first.
    std::vector<std::string> log() const
    {
        std::vector<std::string> lines;
        // An entry without a status is shown as 0, which keeps a request that got no reply apart
        // from one that did. Only the ten newest entries are read.
        for (const auto& entry : context.egress.recent_log(10))
            lines.push_back(fmt::format("{} {} {}{} {}", to_text(entry.verdict), entry.method, entry.host,
                                        entry.path, entry.status.value_or(0)));
        return lines;
    }

    EgressGate& gate = context.egress;
};

using Lines = std::vector<std::string>;

}

TEST_F(EgressTest, WhatFailsForAMomentIsAskedForAgain)
{
    // Two failures and then a success, so the third attempt is the one whose reply the caller
    // sees.
    const TestServer server(
        {{.status = 503}, {.status = 503}, {.headers = {{"ETag", "\"a\""}}, .body = "{\"a\":1}"}});
    const auto response = gate.send({.category = BIBLIOGRAPHY,
                                     .origin = "evidence.pubmed",
                                     .url = server.url("/find?api_key=k"),
                                     .headers = {{"accept", "application/json"}}});
    EXPECT_EQ(response.status, 200);
    // The server wrote "ETag"; the client stores header names in lower case, so the lookup uses
    // that form.
    EXPECT_EQ(response.header("etag"), "\"a\"");
    EXPECT_EQ(response.json(), Json({{"a", 1}}));

    const auto requests = server.requests();
    ASSERT_EQ(requests.size(), 3);
    // The waits grow: at least half a second before the second attempt, at least a second before
    // the third. Only lower limits are checked, so a slow machine does not fail the test.
    EXPECT_GE(requests[1].arrived - requests[0].arrived, 500ms);
    EXPECT_GE(requests[2].arrived - requests[1].arrived, 1s);
    EXPECT_EQ(requests[2].target, "/find?api_key=k");
    EXPECT_EQ(requests[2].headers.at("accept"), "application/json");
    EXPECT_EQ(requests[2].headers.at("user-agent"), "Vellamor/1.0.0 (aplicacion de escritorio)");
    // Three attempts make one log entry, with the status of the last. The path is logged without
    // its query, which is where the key was.
    EXPECT_EQ(log(), Lines{"ALLOWED GET 127.0.0.1/find 200"});
}

TEST_F(EgressTest, NothingIsTriedThatCannotEndInTime)
{
    // The server asks for 20 seconds of patience but the request must end within 10. A second
    // attempt could not start in time, so the 503 is handed back at once instead of after a
    // useless wait.
    const TestServer server({{.status = 503, .headers = {{"retry-after", "20"}}}});
    const EgressRequest request = {
        .category = BIBLIOGRAPHY, .url = server.url(), .until = std::chrono::steady_clock::now() + 10s};
    EXPECT_EQ(gate.send(request).status, 503);
    EXPECT_EQ(server.requests().size(), 1);
    EXPECT_EQ(log(), Lines{"ALLOWED GET 127.0.0.1/ 503"});
}

TEST_F(EgressTest, FailuresTellWhatHappenedAndAreLogged)
{
    struct Case {
        TestServer::Reply reply;
        EgressRequest request;
        ErrorCode expected;
        std::string logged;
    };

    // In the second case the headers arrive before the connection is cut, so the log has status
    // 200 although the caller gets a NETWORK error. In the third the server never answers, so the
    // limit of 100 ms runs out and the log has 0; its method is POST because it has a body and
    // names no method. The last lacks consent, and the verdict in the log says so.
    const Case cases[] = {
        {{.status = 429},
         {.category = BIBLIOGRAPHY, .max_retries = 0},
         ErrorCode::RATE_LIMITED,
         "ALLOWED GET 127.0.0.1/ 429"},
        {{.status = 200, .body = "half", .end = TestServer::Reply::CUT_SHORT},
         {.category = BIBLIOGRAPHY},
         ErrorCode::NETWORK,
         "ALLOWED GET 127.0.0.1/ 200"},
        {{.status = 0},
         {.category = AI_TEXT,
          .body = TextBody{"text/plain", "hola"},
          .consent_id = "c",
          .consent_host = "127.0.0.1",
          .time_limit = 100ms},
         ErrorCode::TIMEOUT,
         "ALLOWED POST 127.0.0.1/ 0"},
        {{.status = 200},
         {.category = AI_TEXT},
         ErrorCode::EGRESS_BLOCKED,
         "BLOCKED_NO_CONSENT GET 127.0.0.1/ 0"},
    };
    // Each case is copied, because the address is known only once its server runs and has to be
    // written into the request.
    for (auto [reply, request, expected, logged] : cases) {
        const TestServer server({reply});
        request.url = server.url();
        const AppError error = failure_of([&] { gate.send(request); });
        EXPECT_EQ(to_text(error.code), to_text(expected)) << error.text();
        EXPECT_EQ(log().front(), logged);
        // None of these failures may lead to a second attempt. Zero is accepted too, for the
        // request that is refused for lack of consent.
        EXPECT_LE(server.requests().size(), 1);
    }
    std::string closed;
    {
        // The temporary server is gone at the end of this statement, which leaves an address where
        // nobody listens any more.
        closed = TestServer({TestServer::Reply()}).url();
    }
    const auto error =
        failure_of([&] { gate.send({.category = BIBLIOGRAPHY, .url = closed, .max_retries = 0}); });
    EXPECT_EQ(error.code, ErrorCode::OFFLINE);
    // One entry for each of the four cases and one for the refused connection.
    EXPECT_EQ(log().size(), 5);
}

TEST_F(EgressTest, AnyOtherReplyIsForTheCallerToJudge)
{
    // The byte FF can never occur in UTF-8, so this body is neither valid text nor valid JSON.
    const TestServer server([](const auto& request) {
        return TestServer::Reply{.status = request.target == "/voice" ? 429 : 500, .body = "no\xFF"};
    });
    const auto text = gate.send({.category = AI_TEXT,
                                 .url = server.url(),
                                 .body = json_body(Json{{"a", 1}}),
                                 .consent_id = "c",
                                 .consent_host = "127.0.0.1"});
    EXPECT_EQ(text.status, 500);
    // Reading the reply as text puts U+FFFD in place of the bad byte, whereas reading it as JSON
    // fails.
    EXPECT_EQ(text.text(), "no\uFFFD");
    EXPECT_EQ(failure_of([&] { text.json(); }).code, ErrorCode::PROVIDER_ERROR);
    // The same status made a BIBLIOGRAPHY request throw RATE_LIMITED in an earlier test; for audio
    // it comes back as an ordinary reply.
    EXPECT_EQ(gate.send({.category = AUDIO_TRANSCRIPTION,
                         .url = server.url("/voice"),
                         .body = AudioForm{{{"language", "es"}}, AudioBody("fLaC")}})
                  .status,
              429);

    const auto requests = server.requests();
    // One request for each call, so neither the 500 nor the 429 was repeated.
    ASSERT_EQ(requests.size(), 2);
    EXPECT_EQ(requests[0].headers.at("content-type"), "application/json");
    const std::string type = requests[1].headers.at("content-type");
    // The boundary cannot be known beforehand, so it is read from the header and then used to
    // build the expected body. Only its length is checked: the prefix and 32 more characters.
    const std::string boundary = type.substr(type.find('=') + 1);
    EXPECT_EQ(boundary.size(), std::string("vellamor-").size() + 32);
    // Fields come before the file. Each part opens with two dashes and the boundary, and the last
    // boundary has two more dashes after it, without which a server would wait for another part.
    EXPECT_EQ(requests[1].body,
              "--" + boundary + "\r\nContent-Disposition: form-data; name=\"language\"\r\n\r\nes\r\n--" +
                  boundary +
                  "\r\nContent-Disposition: form-data; name=\"file\"; filename=\"audio.flac\"\r\n"
                  "Content-Type: audio/flac\r\n\r\nfLaC\r\n--" +
                  boundary + "--\r\n");
    const auto logged = gate.recent_log(1).at(0);
    EXPECT_EQ(logged.content_type, "multipart/form-data (audio/flac)");
    // The log counts the content and not the framing: 8 bytes for "language", 2 for "es" and 4 for
    // "fLaC" make 14.
    EXPECT_EQ(logged.request_bytes, 14);
}

TEST_F(EgressTest, ACancelledRequestEndsAtOnceAndIsLogged)
{
    // Three moments at which a stop can come: before any reply, around a 503 that asks for a wait
    // of 30 seconds, and in the middle of a body.
    const TestServer silent({TestServer::Reply{.status = 0}});
    const TestServer busy({TestServer::Reply{.status = 503, .headers = {{"retry-after", "30"}}}});
    const TestServer slow({TestServer::Reply{.body = "x", .end = TestServer::Reply::SILENT}});
    for (const TestServer* server : {&silent, &busy, &slow}) {
        std::stop_source user;
        // Stops the request once the server has seen it. The loop also watches the thread's own
        // stop token, so that leaving the scope can join the thread even if no request ever
        // arrives.
        const std::jthread impatience([&](const std::stop_token& stop) {
            while (server->requests().empty() && !stop.stop_requested())
                std::this_thread::sleep_for(1ms);
            // The slow server is left to the sink below, which asks for the stop when the first
            // piece of the body is in. That way the headers have surely been read before the
            // request ends.
            if (server != &slow)
                user.request_stop();
        });
        const auto start = std::chrono::steady_clock::now();
        const auto error = failure_of([&] {
            gate.send({.category = BIBLIOGRAPHY,
                       .url = server->url(),
                       .sink = [&](const EgressResponse&, std::string_view) { user.request_stop(); },
                       .stop = user.get_token()});
        });
        EXPECT_EQ(error.code, ErrorCode::CANCELLED);
        // Well below the 30 seconds the busy server asks for, so waiting them out would fail here.
        EXPECT_LT(std::chrono::steady_clock::now() - start, 10s);
    }
    // Newest first: the slow server's status had arrived before the stop, while the other two are
    // logged with 0.
    EXPECT_EQ(log(),
              (Lines{"ALLOWED GET 127.0.0.1/ 200", "ALLOWED GET 127.0.0.1/ 0", "ALLOWED GET 127.0.0.1/ 0"}));
}

TEST_F(EgressTest, RedirectsTakeNothingToAnotherHost)
{
    const TestServer other({{.body = "other"}});
    const std::string elsewhere =
        "http://localhost" + other.url().substr(std::string("http://127.0.0.1").size());
    const TestServer server([&](const auto& request) {
        const std::string target = request.target == "/away"      ? elsewhere
                                   : request.target == "/port"    ? other.url()
                                   : request.target == "/outside" ? "https://example.org/?key=k"
                                   : request.target == "/round"   ? "/round"
                                                                  : "/end";
        // The final page replies with the method and body it received, which shows what survived
        // the redirect. "/again" uses 307 and the other paths use 302.
        return request.target == "/end" ? TestServer::Reply{.body = request.method + request.body}
                                        : TestServer::Reply{.status = request.target == "/again" ? 307 : 302,
                                                            .headers = {{"location", target}}};
    });
    const TextBody text{"text/plain", "hola"};

    struct Case {
        std::string path;
        EgressRequest request;
        // The body of the reply, or the detail of the failure.
        std::string expected;
    };

    // A bare request may follow to another host, but one with a key header or a consented text may
    // not. With a key, another port of the same host counts as elsewhere too. Within one server a
    // 302 turns the POST into a GET without its body, giving "GET", and a 307 keeps both, giving
    // "POSThola". The audio request ends with neither a detail nor a body.
    const Case cases[] = {
        {"/away", {.category = BIBLIOGRAPHY, .headers = {{"Accept", "text/plain"}}}, "other"},
        {"/away",
         {.category = BIBLIOGRAPHY, .headers = {{"X-Api-Key", "k"}}},
         "redirección a destino no permitido: localhost"},
        {"/away",
         {.category = AI_TEXT, .body = text, .consent_id = "c", .consent_host = "127.0.0.1"},
         "redirección a destino no permitido: localhost"},
        {"/port",
         {.category = BIBLIOGRAPHY, .headers = {{"X-Api-Key", "k"}}},
         "redirección a destino no permitido: 127.0.0.1"},
        {"/outside", {.category = BIBLIOGRAPHY}, "redirección a destino no permitido: example.org"},
        {"/round", {.category = BIBLIOGRAPHY}, "demasiadas redirecciones"},
        {"/here", {.category = AI_TEXT, .body = text, .consent_id = "c", .consent_host = "127.0.0.1"}, "GET"},
        {"/again",
         {.category = AI_TEXT,
          .headers = {{"authorization", "k"}},
          .body = text,
          .consent_id = "c",
          .consent_host = "127.0.0.1"},
         "POSThola"},
        {"/away", {.category = AUDIO_TRANSCRIPTION, .body = AudioForm{{}, AudioBody("fLaC")}}, ""},
    };
    for (auto [path, request, expected] : cases) {
        request.url = server.url(path);
        std::string result;
        const auto error = failure_of([&] { result = gate.send(request).body; });
        // The detail stands for a failure and the body for a success, so one expected string
        // serves both kinds of case.
        EXPECT_EQ(error.detail.value_or(result), expected) << path;
        if (error.detail) {
            EXPECT_EQ(error.message, "El servicio ha redirigido a un destino no permitido.");
        }
    }
    // Only the first case got through; a key, text or audio that had followed its redirect would
    // raise this count.
    EXPECT_EQ(other.requests().size(), 1);
}

TEST_F(EgressTest, AReplyLongerThanWantedIsGivenUp)
{
    // The reply is 5,000 bytes long, so it is over the first limit of 4,000 and under the second
    // of 6,000.
    const TestServer server({{.body = std::string(5'000, 'x')}});
    EgressRequest request{.category = BIBLIOGRAPHY, .url = server.url(), .longest_reply = 4'000};
    EXPECT_EQ(failure_of([&] { gate.send(request); }).message,
              "La respuesta del servicio externo es demasiado grande.");
    // Giving up on the size must not count as a passing failure, or the same long reply would be
    // fetched again.
    EXPECT_EQ(server.requests().size(), 1);
    request.longest_reply = 6'000;
    EXPECT_EQ(gate.send(request).body.size(), 5'000);
}

TEST_F(EgressTest, GoingOfflineEndsWhatIsUnderWay)
{
    // This machine can be reached offline, so the stranger is a name that leads here.
    const TestServer server({{.body = "x", .end = TestServer::Reply::SILENT}});
    // The HTTP library reads its proxy from this variable, so the request for the outside name
    // arrives at the local server.
    setenv("https_proxy", server.url().c_str(), 1);
    // Goes offline only after the request has reached the server; earlier, the request would be
    // refused and not interrupted.
    const std::jthread user([&] {
        while (server.requests().empty())
            std::this_thread::sleep_for(1ms);
        gate.set_offline(true);
    });
    const auto start = std::chrono::steady_clock::now();
    const auto error =
        failure_of([&] { gate.send({.category = BIBLIOGRAPHY, .url = "https://api.crossref.org/works"}); });
    // The variable belongs to the whole process, so it is cleared before other tests send
    // anything.
    unsetenv("https_proxy");
    // The caller is told about offline mode, not that the request was cancelled.
    EXPECT_EQ(error.message, "El modo sin conexión está activado: no sale ninguna petición del equipo.");
    EXPECT_LT(std::chrono::steady_clock::now() - start, 10s);
    // The verdict is the one given when the request set out, and the answer of the proxy does not
    // pass for a status of the service.
    EXPECT_EQ(log(), Lines{"ALLOWED GET api.crossref.org/works 0"});
}

TEST_F(EgressTest, NoHeaderOrMethodCanSmuggleInAnother)
{
    const TestServer server({TestServer::Reply()});
    // A line break in each place that ends up in the head of a request: the method, a header's
    // value, a header's name and the content type.
    const EgressRequest requests[] = {
        {.category = BIBLIOGRAPHY, .method = "GET / HTTP/1.1\r\nx: y\r\n\r\nGET"},
        {.category = BIBLIOGRAPHY, .headers = {{"a", "b\r\nc: d"}}},
        {.category = BIBLIOGRAPHY, .headers = {{"a: b\nc", "d"}}},
        {.category = BIBLIOGRAPHY, .body = TextBody{"text/plain\r\nc: d", ""}},
    };
    for (auto request : requests) {
        request.url = server.url();
        EXPECT_EQ(failure_of([&] { gate.send(request); }).code, ErrorCode::INVALID_INPUT);
    }
    // These are refused before anything is sent, and unlike a request without consent they leave
    // no log entry.
    EXPECT_TRUE(server.requests().empty());
    EXPECT_TRUE(log().empty());
}

TEST_F(EgressTest, ADownloadIsThereOnceItIsWholeAndTheOneExpected)
{
    // Large enough to arrive in many pieces, so that progress is reported more than once or twice.
    const std::string model(3'000'000, 'm');
    const TestServer server([&](const auto& request) {
        return request.target == "/model" ? TestServer::Reply{.body = model}
               : request.target == "/half"
                   ? TestServer::Reply{.body = model, .end = TestServer::Reply::CUT_SHORT}
                   : TestServer::Reply{.status = 404, .body = "no"};
    });
    // Nothing here creates the two folders in between; the download has to.
    const auto target = folder.path() / "modelos" / "whisper" / "ggml.bin";
    std::vector<double> fractions;
    const auto download = [&](std::string path, const std::string& sha256) {
        gate.download({.category = MODEL_DOWNLOAD, .origin = "analysis.models", .url = server.url(path)},
                      {.target = target,
                       .sha256 = sha256,
                       .job = JobHandle({}, {}, [&](std::optional<double> fraction, const std::string& step) {
                           EXPECT_EQ(step, "Descargando");
                           // value() throws when no fraction is given, so the test also requires
                           // that the size is known at each report.
                           fractions.push_back(fraction.value());
                       })});
    };
    // For send() a 404 is a result, but a download has no use for the page and turns it into a
    // failure.
    EXPECT_EQ(failure_of([&] { download("/none", sha256(model)); }).detail, "HTTP 404");
    EXPECT_EQ(failure_of([&] { download("/half", sha256(model)); }).code, ErrorCode::NETWORK);
    EXPECT_EQ(failure_of([&] { download("/model", sha256("other")); }).code, ErrorCode::INTEGRITY);
    // The folder has been made by now, yet none of the three failures left a partial file in it.
    EXPECT_TRUE(std::filesystem::is_empty(target.parent_path()));

    // The expected hash may be written in capitals.
    download("/model", text::upper(sha256(model)));
    EXPECT_EQ(read_file(target), model);
    EXPECT_GT(fractions.size(), 2);
    EXPECT_EQ(fractions.back(), 1);
    EXPECT_EQ(log().front(), "ALLOWED GET 127.0.0.1/model 200");
}

TEST_F(EgressTest, ADownloadSaysWhenNothingMoreComes)
{
    const TestServer server({{.body = "la mitad", .end = TestServer::Reply::SILENT}});
    std::stop_source stop;
    std::string steps;
    // The callback ends the download itself: the first step other than "Descargando" asks for the
    // stop, since the silent server would not finish the reply.
    const JobHandle job(stop.get_token(), {}, [&](std::optional<double>, const std::string& step) {
        steps += step + "|";
        if (step != "Descargando")
            stop.request_stop();
    });
    EXPECT_EQ(failure_of([&] {
                  gate.download(
                      {.category = MODEL_DOWNLOAD, .origin = "analysis.models", .url = server.url()},
                      {.target = folder.path() / "ggml.bin", .sha256 = "", .job = job});
              }).code,
              ErrorCode::CANCELLED);
    // Each step shows up once, so the notice of silence came after the download had begun and was
    // not repeated before the stop.
    EXPECT_EQ(steps, "Descargando|El servicio no responde por ahora|");
}

TEST_F(EgressTest, WhatTheUserAllowsHoldsAfterTheNextStart)
{
    EXPECT_EQ(failure_of([&] { gate.allow_host(" ", AI_TEXT); }).code, ErrorCode::INVALID_INPUT);
    EXPECT_EQ(failure_of([&] { gate.allow_host(".org", AI_TEXT); }).code, ErrorCode::INVALID_INPUT);
    // The program's own use of a host cannot be removed, unlike what the user added.
    EXPECT_EQ(failure_of([&] { gate.remove_host("api.crossref.org", BIBLIOGRAPHY); }).code,
              ErrorCode::CONFLICT);
    gate.allow_host("b.org", AI_TEXT);
    // Stored trimmed and in lower case, so it becomes "a.org" and sorts before "b.org".
    gate.allow_host(" A.org ", AI_TEXT);
    gate.allow_host("c.org", AI_TEXT);
    gate.allow_host("a.org", AUDIO_TRANSCRIPTION);
    // What the program itself uses it for stays.
    gate.allow_host("api.crossref.org", AI_TEXT);
    gate.remove_host("api.crossref.org", AI_TEXT);
    gate.remove_host("c.org", AI_TEXT);
    gate.set_offline(true);
    // Neither removed host is left, and the audio permission for a.org sits in a setting of its
    // own.
    EXPECT_EQ(to_json(*settings::get_raw(context, "egress.extra_hosts")),
              R"([["a.org","AI_TEXT"],["b.org","AI_TEXT"]])");
    EXPECT_EQ(to_json(*settings::get_raw(context, "egress.audio_hosts")), R"(["a.org"])");

    settings::set(context.database, "egress.relay_address", std::string("https://Relay.example.org/v1"));
    // A second gate over the same database plays the part of the next start.
    EgressGate next(context.database, {});
    next.load_settings();
    auto expected = gate.allowed_hosts();
    // The relay is the last entry, and its host is taken from the stored address in lower case,
    // without scheme or path. Nothing else may differ.
    expected.back().host = "relay.example.org";
    EXPECT_EQ(to_json(next.allowed_hosts()), to_json(expected));
    // Offline mode was stored as well, so the new gate refuses without having been told.
    EXPECT_EQ(failure_of([&] {
                  next.send({.category = BIBLIOGRAPHY, .url = "https://api.crossref.org/"});
              }).message,
              "El modo sin conexión está activado: no sale ninguna petición del equipo.");
}

TEST_F(EgressTest, StoredAddressesThatNothingCanBeSentToStopNoStart)
{
    // Three entries that are no usable host and one that is, followed by a relay address with a
    // space in it.
    settings::set_raw(context, "egress.extra_hosts",
                      R"([[".org","AI_TEXT"],["","AI_TEXT"],["a/b","AI_TEXT"],["a.org","AI_TEXT"]])");
    settings::set(context.database, "egress.relay_address", std::string("https://a b"));
    EgressGate next(context.database, {});
    next.load_settings();
    next.allow_host("b.org", AI_TEXT);
    // The bad entries were skipped on loading, so the next save writes the list without them.
    EXPECT_EQ(to_json(*settings::get_raw(context, "egress.extra_hosts")),
              R"([["a.org","AI_TEXT"],["b.org","AI_TEXT"]])");
}

TEST_F(EgressTest, EveryHostOfAnAddressCanBeAllowed)
{
    // Odd spellings, some of which url::parse may reject; those are passed over, since the promise
    // covers only addresses it can read.
    for (const std::string address : {"https://.a.org", "https://a%2Fb", "https://a%20b", "https://[::1]:8",
                                      "https://ñ.es", "https://a.", "https://", "https:///a"})
        if (const auto read = url::parse(address)) {
            EXPECT_NO_THROW(gate.allow_host(read->host, AI_TEXT)) << address;
        }
}

TEST_F(EgressTest, HostsAllowedAtTheSameMomentAreAllKept)
{
    {
        // The threads are joined when this vector goes out of scope, so the check below sees the
        // finished list.
        std::vector<std::jthread> threads;
        for (int index = 0; index < 8; ++index)
            threads.emplace_back([&, index] { gate.allow_host(fmt::format("{}.org", index), AI_TEXT); });
    }
    // The hosts share one stored list. If two threads read it and both wrote it back, one host
    // would be lost and the count would be below 8.
    EXPECT_EQ(settings::get_raw(context, "egress.extra_hosts")->as_array().size(), 8);
}

TEST_F(EgressTest, NoSecretIsWrittenAnywhere)
{
    std::ostringstream messages;
    const auto logger = spdlog::default_logger();
    // Sends the program's messages into a string for the length of the test, at the most detailed
    // level.
    spdlog::set_default_logger(
        std::make_shared<spdlog::logger>("", std::make_shared<spdlog::sinks::ostream_sink_mt>(messages)));
    spdlog::set_level(spdlog::level::trace);

    context.secrets->set("ai.provider.a.key", "5ecret");
    const std::string key = context.secrets->get("ai.provider.a.key").value();
    // The redirect repeats the request's target, key included, in its location header, so the key
    // also comes back from outside.
    const TestServer server([](const auto& request) {
        return request.target.starts_with("/away")
                   ? TestServer::Reply{.status = 302,
                                       .headers = {{"location", "https://a.org" + request.target}}}
                   : TestServer::Reply{.end = TestServer::Reply::CUT_SHORT};
    });
    // Five ways to fail: a reply cut short, a redirect to another host, a connection to port 1, a
    // host the consent does not cover, and an address that cannot be read.
    for (const std::string& address :
         {server.url("/"), server.url("/away"), std::string("http://127.0.0.1:1/"),
          std::string("https://a.org/"), std::string("http://:bad/")}) {
        const auto error = failure_of([&] {
            // The key travels in the address, a header and the body, so a leak from any of them
            // would be found.
            gate.send({.category = AI_TEXT,
                       .url = url::with_parameters(address, {{"api_key", key}}),
                       .headers = {{"authorization", "Bearer " + key}},
                       .body = json_body(Json{{"key", key}}),
                       .consent_id = "c",
                       .consent_host = "127.0.0.1"});
        });
        messages << to_json(error);
    }
    // The old logger returns before the string stream goes out of scope, or later messages would
    // be written to a stream that no longer exists.
    spdlog::set_default_logger(logger);

    // Even the unreadable address has its entry, so the search below covers what was logged for
    // all five.
    EXPECT_EQ(gate.recent_log(10).size(), 5);
    EXPECT_EQ(messages.str().find(key), std::string::npos);
    for (const auto& file : std::filesystem::recursive_directory_iterator(folder.path()))
        if (file.is_regular_file()) {
            EXPECT_EQ(read_file(file.path()).find(key), std::string::npos) << file.path();
        }
}

TEST(PacingTest, RequestsToOneHostStartApart)
{
    // Times are passed in and turns are returned as times, so nothing here sleeps.
    Pacing pacing;
    const Deadline now = std::chrono::steady_clock::now();
    EXPECT_EQ(pacing.take_turn("a", 350ms, now), now);
    EXPECT_EQ(pacing.take_turn("a", 350ms, now), now + 350ms);
    // Turns are counted from the last one given, not from the moment of asking: after 0 and 350 ms
    // comes 700 ms, although this call is made at 10 ms.
    EXPECT_EQ(pacing.take_turn("a", 350ms, now + 10ms), now + 700ms);
    EXPECT_EQ(pacing.take_turn("b", 350ms, now), now);
    // The next turn would have been at 1,050 ms, which has passed by 2 s, so the request may start
    // at once. Unused turns are not saved up.
    EXPECT_EQ(pacing.take_turn("a", 350ms, now + 2s), now + 2s);
}

}
