#include "screen/picture_server.h"

#include <sys/socket.h>
#include <sys/un.h>

#include <cmath>
#include <cstring>

namespace vellamor::screen
{

namespace
{

using namespace std::chrono_literals;

constexpr int SENDING_BYTES = 4 << 20;

std::string number(std::uint64_t value, int bytes)
{
    std::string text;
    for (int shift = 8 * (bytes - 1); shift >= 0; shift -= 8)
        text += static_cast<char>(value >> shift);
    return text;
}

std::string identifier(std::uint32_t id)
{
    return number(id, id > 0xffffff ? 4 : id > 0xffff ? 3 : id > 0xff ? 2 : 1);
}

// The first bit tells that eight bytes hold the length.
std::string length(std::uint64_t size)
{
    return number(size | std::uint64_t(1) << 56, 8);
}

std::string element(std::uint32_t id, const std::string& contents)
{
    return identifier(id) + length(contents.size()) + contents;
}

std::string element(std::uint32_t id, std::uint64_t value)
{
    return element(id, number(value, 8));
}

void give_pictures(const FileHandle& listener, const Pictures& pictures, const SharedPart& part, double fps)
{
    listener.write(stream_start(part, fps));
    const std::chrono::duration<double> interval(1 / fps);
    const auto start = std::chrono::steady_clock::now();
    for (std::int64_t count = 0;; ++count) {
        const auto passed = std::chrono::steady_clock::now() - start;
        // Somebody who was held up for a moment gets what he has missed, so that the rate stays even.
        if (passed - count * interval > KEPT)
            count = static_cast<std::int64_t>(passed / interval);
        const auto time = start + std::chrono::duration_cast<std::chrono::nanoseconds>(
                                      interval * static_cast<double>(count));
        std::this_thread::sleep_until(time);
        const auto picture = pictures.at(time);
        listener.write(picture_start(picture->bytes().size(), time.time_since_epoch()));
        listener.write(picture->bytes());
    }
}

}

std::string stream_start(const SharedPart& part, double fps)
{
    constexpr std::uint64_t VIDEO = 1;
    constexpr std::uint64_t MILLISECOND = 1'000'000;
    const std::string kind = element(0x4282, "matroska") + element(0x4287, 4) + element(0x4285, 2);
    const std::string picture =
        element(0xb0, part.width) + element(0xba, part.height) + element(0x2eb524, "I420");
    const std::string track =
        element(0xd7, 1) + element(0x73c5, 1) + element(0x83, VIDEO) + element(0x86, "V_UNCOMPRESSED") +
        element(0x23e383, static_cast<std::uint64_t>(std::llround(1e9 / fps))) + element(0xe0, picture);
    const std::string endless = identifier(0x18538067) + number(~std::uint64_t(0) >> 7, 8);
    return element(0x1a45dfa3, kind) + endless + element(0x1549a966, element(0x2ad7b1, MILLISECOND)) +
           element(0x1654ae6b, element(0xae, track));
}

std::string picture_start(std::size_t size, std::chrono::nanoseconds time)
{
    // Of track 1, at the time of its cluster, and needing no other.
    const std::string block("\x81\0\0\x80", 4);
    const std::string moment = element(0xe7, std::chrono::round<std::chrono::milliseconds>(time).count());
    const std::string start = identifier(0xa3) + length(block.size() + size) + block;
    return identifier(0x1f43b675) + length(moment.size() + start.size() + size) + moment + start;
}

FileHandle listen_at(const std::string& socket)
{
    sockaddr_un address = {.sun_family = AF_UNIX};
    if (socket.size() >= sizeof(address.sun_path))
        throw std::runtime_error("the socket's name is too long");
    std::memcpy(address.sun_path, socket.data(), socket.size());
    auto listener = FileHandle::take(::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0), "socket");
    if (::bind(listener.get(), reinterpret_cast<const sockaddr*>(&address), sizeof(address)) != 0 ||
        ::listen(listener.get(), 8) != 0)
        throw std::system_error(errno, std::generic_category(), "bind");
    return listener;
}

void serve_pictures(const FileHandle& listener, const Pictures& pictures, const SharedPart& part, double fps)
{
    while (true) {
        auto client = FileHandle::take(::accept4(listener.get(), nullptr, nullptr, SOCK_CLOEXEC), "accept");
        ::setsockopt(client.get(), SOL_SOCKET, SO_SNDBUF, &SENDING_BYTES, sizeof(SENDING_BYTES));
        std::thread([client = std::move(client), &pictures, part, fps] {
            try {
                give_pictures(client, pictures, part, fps);
            } catch (const std::exception&) {
                // It has gone.
            }
        }).detach();
    }
}

}
