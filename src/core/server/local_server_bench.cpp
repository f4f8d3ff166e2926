#include "core/bench.h"
#include "core/context.h"
#include "core/server/local_server.h"
#include "core/temporary_folder.h"

#include <boost/asio/read_until.hpp>
#include <boost/asio/streambuf.hpp>
#include <fcntl.h>
#include <fmt/format.h>

namespace vellamor
{

namespace
{

constexpr std::uint64_t MEGABYTE = 1 << 20;
constexpr std::uint64_t PLACE = 6000 * MEGABYTE;
constexpr std::uint64_t REST = 256 * MEGABYTE;

// A recording of which only the end takes room on the disk.
FileHandle make_recording(const std::filesystem::path& path)
{
    FileHandle file(path, O_RDWR | O_CREAT);
    file.seek(PLACE);
    const std::string piece(MEGABYTE, 'x');
    for (std::uint64_t written = 0; written < REST; written += piece.size())
        file.write(piece);
    file.flush();
    return file;
}

class Player
{
public:
    Player(const AppContext& context, const std::filesystem::path& path)
        : request(fmt::format("GET /media/{}?path={} HTTP/1.1\r\nHost: localhost:{}\r\nRange: bytes=",
                              context.local.token, path.string(), context.local.port.load()))
    {
        socket.connect({boost::asio::ip::address_v4::loopback(), context.local.port});
    }

    void play(std::uint64_t first, std::uint64_t size)
    {
        socket.send(boost::asio::buffer(fmt::format("{}{}-{}\r\n\r\n", request, first, first + size - 1)));
        boost::asio::streambuf head;
        const std::size_t head_size = boost::asio::read_until(socket, head, "\r\n\r\n");
        for (std::uint64_t taken = head.size() - head_size; taken < size;)
            taken += socket.read_some(boost::asio::buffer(piece));
    }

private:
    boost::asio::io_context io;
    boost::asio::ip::tcp::socket socket{io};
    const std::string request;
    std::vector<char> piece = std::vector<char>(256 << 10);
};

const Bench media("local server: a recording of 6 GB, beside reading it from the disk", [] {
    const TemporaryFolder folder;
    AppContext context({.data_dir = folder.path()});
    const LocalServer server(context);
    const std::filesystem::path path = folder.path() / "clip.mp4";
    const FileHandle file = make_recording(path);
    Player player(context, path);

    const auto read = [&](std::uint64_t size) {
        std::vector<char> piece(256 << 10);
        file.seek(PLACE);
        for (std::uint64_t taken = 0; taken < size;)
            taken += file.read(piece.data(), piece.size());
    };
    const auto measure = [&](const std::string& what, std::uint64_t size, double allowed) {
        // Otherwise both would read from memory.
        const auto forget = [&] { posix_fadvise(file.get(), 0, 0, POSIX_FADV_DONTNEED); };
        compare(
            what, [&] { forget(), player.play(PLACE, size); }, [&] { forget(), read(size); }, allowed);
    };
    measure("seek, first MB", MEGABYTE, 2);
    // On its way to the player every byte is copied twice more, which takes longer than a fast disk.
    measure("play 256 MB", REST, 4);
});

}

}
