#include "desktop/summons.h"

#include "core/error.h"

#include <fcntl.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <cstring>

namespace vellamor::desktop
{

namespace
{

constexpr const char* NAME = "vellamor.socket";
constexpr std::string_view DONE = "ok";
constexpr std::string_view ENDING = "fin";
// No leave to show a window looks like this.
const std::string HOW_IT_STANDS = "?";
constexpr timeval LONGEST_ANSWER = {.tv_sec = 2, .tv_usec = 0};

FileHandle open_socket()
{
    return FileHandle::take(::socket(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0), "socket");
}

// By way of the open folder, since an address takes no more than some hundred letters.
sockaddr_un address_in(const FileHandle& folder)
{
    sockaddr_un address = {.sun_family = AF_UNIX, .sun_path = {}};
    std::snprintf(address.sun_path, sizeof address.sun_path, "/proc/self/fd/%d/%s", folder.get(), NAME);
    return address;
}

std::string receive(const FileHandle& socket)
{
    setsockopt(socket.get(), SOL_SOCKET, SO_RCVTIMEO, &LONGEST_ANSWER, sizeof LONGEST_ANSWER);
    char text[4096];
    const ssize_t size = recv(socket.get(), text, sizeof text, 0);
    return {text, static_cast<std::size_t>(std::max<ssize_t>(size, 0))};
}

// Nothing when nobody answers.
std::string ask(const std::filesystem::path& data_folder, const std::string& text)
{
    try {
        const FileHandle folder(data_folder, O_PATH | O_DIRECTORY);
        const FileHandle socket = open_socket();
        const sockaddr_un address = address_in(folder);
        if (connect(socket.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0 ||
            ::send(socket.get(), text.data(), text.size(), MSG_NOSIGNAL) < 0)
            return {};
        return receive(socket);
    } catch (const std::system_error&) {
        return {};
    }
}

}

Summons::Summons(const std::filesystem::path& data_folder, std::function<void(std::string)> show)
    : folder(data_folder, O_PATH | O_DIRECTORY), socket(open_socket())
{
    const sockaddr_un address = address_in(folder);
    // Who has the data folder open is the only one who listens.
    unlink(address.sun_path);
    if (bind(socket.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0 ||
        listen(socket.get(), 4) != 0)
        throw last_system_error("bind");
    answering = std::thread([this, show = std::move(show)] { answer(show); });
}

Summons::~Summons()
{
    shutdown(socket.get(), SHUT_RDWR);
    answering.join();
    unlink(address_in(folder).sun_path);
}

void Summons::answer(const std::function<void(std::string)>& show) const
{
    while (true) {
        const int visitor = accept4(socket.get(), nullptr, nullptr, SOCK_CLOEXEC);
        if (visitor < 0 && errno != EINTR && errno != ECONNABORTED)
            return;
        if (visitor < 0)
            continue;
        const FileHandle connection = FileHandle::take(visitor, "accept");
        const std::string wish = receive(connection);
        if (wish != HOW_IT_STANDS && !is_ending)
            show(wish);
        const std::string_view reply = is_ending ? ENDING : DONE;
        ::send(visitor, reply.data(), reply.size(), MSG_NOSIGNAL);
    }
}

bool Summons::is_about_to_end(const std::filesystem::path& data_folder)
{
    return ask(data_folder, HOW_IT_STANDS) == ENDING;
}

bool Summons::send(const std::filesystem::path& data_folder, const std::string& leave)
{
    return ask(data_folder, leave) == DONE;
}

}
