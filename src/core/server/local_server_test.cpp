#include "core/server/local_server.h"

#include "core/context.h"
#include "core/temporary_folder.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

namespace vellamor
{

class LocalServerTest : public testing::Test
{
protected:
    // What the server answers until that is enough or it hangs up.
    std::string get(const std::string& path, const std::function<bool(std::string_view)>& is_enough)
    {
        boost::asio::io_context io;
        boost::asio::ip::tcp::socket socket(io);
        socket.connect({boost::asio::ip::address_v4::loopback(), context.local.port});
        const std::string request =
            fmt::format("GET {} HTTP/1.1\r\nHost: localhost:{}\r\n\r\n", path, context.local.port.load());
        socket.send(boost::asio::buffer(request));
        std::string answer;
        std::vector<char> piece(4096);
        boost::system::error_code end;
        while (!end && !is_enough(answer))
            answer.append(piece.data(), socket.receive(boost::asio::buffer(piece), 0, end));
        return answer;
    }

    static auto holds(std::string_view text)
    {
        return [text](std::string_view answer) { return answer.find(text) != answer.npos; };
    }

    const TemporaryFolder folder;
    AppContext context{{.data_dir = folder.path()}};
    const LocalServer server{context};
};

TEST_F(LocalServerTest, LivePreviewIsSeenAsPictureAndAsStream)
{
    const std::string address = "/preview/" + context.local.token + "/c%C3%A1mara";
    EXPECT_TRUE(holds(" 204 ")(get(address + "/frame", holds("\r\n\r\n"))));
    context.previews.put("cámara", "<1>");
    EXPECT_TRUE(holds("Content-Type: image/jpeg\r\n")(get(address + "/frame", holds("<1>"))));

    // Who has this one gets the next as soon as there is one.
    std::string answer = get(address + "/frame?after=another", holds("<1>"));
    const std::size_t name = answer.find("ETag: \"") + 7;
    const std::string after = answer.substr(name, answer.find('"', name) - name);
    const std::jthread next([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        context.previews.put("cámara", "<next>");
    });
    EXPECT_TRUE(holds("<next>")(get(address + "/frame?after=" + after, holds("<next>"))));

    std::jthread camera([&](const std::stop_token& stop) {
        while (!stop.stop_requested())
            context.previews.put("cámara", "<2>");
        context.previews.remove("cámara");
    });
    const auto has_picture =
        holds("--vellamorframe\r\nContent-Type: image/jpeg\r\nContent-Length: 3\r\n\r\n<2>\r\n");
    // The stream ends with the preview.
    get(address, [&](std::string_view answer) {
        if (has_picture(answer))
            camera.request_stop();
        return false;
    });
    EXPECT_TRUE(camera.get_stop_token().stop_requested());
}

TEST_F(LocalServerTest, NothingRunsInADrawing)
{
    const auto path = context.paths.root / "a.SVG";
    write_file_atomic(path, "<svg xmlns='http://www.w3.org/2000/svg'/>");
    const std::string address = fmt::format("/media/{}?path={}", context.local.token, path.string());
    EXPECT_TRUE(holds("Content-Security-Policy: sandbox\r\n")(get(address, holds("<svg"))));
}

TEST_F(LocalServerTest, NormalStartKeepsWhatTheDevelopmentServerOpens)
{
    setenv("VELLAMOR_DEV_TOKEN", "elegido", 1);
    EXPECT_EQ(LocalApi(true).token, "elegido");
    EXPECT_NE(LocalApi(false).token, "elegido");
    unsetenv("VELLAMOR_DEV_TOKEN");
    EXPECT_TRUE(holds(" 404 ")(get("/rpc/" + context.local.token, holds("\r\n\r\n"))));
}

TEST_F(LocalServerTest, WhoSendsNothingKeepsNobodyWaiting)
{
    boost::asio::io_context io;
    std::vector<boost::asio::ip::tcp::socket> silent;
    for (int visit = 0; visit < 400; ++visit)
        silent.emplace_back(io).connect({boost::asio::ip::address_v4::loopback(), context.local.port});
    const auto start = std::chrono::steady_clock::now();
    EXPECT_TRUE(holds("ok")(get("/health", holds("ok"))));
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(5));
}

TEST_F(LocalServerTest, WhoComesAndGoesLeavesNothingOpen)
{
    const auto open_files = [] {
        return std::ranges::distance(std::filesystem::directory_iterator("/proc/self/fd"));
    };
    const auto before = open_files();
    // More than may be connected at once.
    for (int visit = 0; visit < 400; ++visit) {
        boost::asio::io_context io;
        boost::asio::ip::tcp::socket(io).connect(
            {boost::asio::ip::address_v4::loopback(), context.local.port});
    }
    // Answered once all the others have been met.
    EXPECT_TRUE(holds("ok")(get("/health", holds("ok"))));
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(30);
    while (open_files() > before && std::chrono::steady_clock::now() < end)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    EXPECT_LE(open_files(), before);
}

}
