#pragma once

#include "core/files.h"
#include "domain/records/shared_screen.h"
#include "screen/glib.h"

namespace vellamor::screen
{

// The desktop's own way of sharing its screen: it asks the user, and gives a stream of PipeWire. What is
// shared stays so until this object goes.
class Portal
{
public:
    // Throws SharingFailure where no desktop answers in time, as everything here does.
    explicit Portal(std::chrono::milliseconds patience = std::chrono::seconds(10));

    std::vector<SharedKind> kinds() const;

    struct Stream {
        FileHandle remote;
        std::uint32_t node = 0;
        std::optional<std::string> restore_token;
    };

    Stream share(const SharingRequest& wanted);

    // Whether the user or the desktop has ended the sharing. Known once the main context has run.
    bool is_closed() const { return has_closed; }

private:
    Owned<GVariant> call(const char* interface, const char* method, GVariant* arguments,
                         GUnixFDList** files = nullptr) const;
    std::uint32_t property(const char* name) const;
    // Calls a method whose answer comes later, and waits for that. It belongs to the options' token.
    Owned<GVariant> ask(const char* method, GVariant* arguments, std::chrono::milliseconds patience) const;

    const std::chrono::milliseconds patience;
    Owned<GDBusConnection> bus;
    std::string session;
    bool has_closed = false;
};

}
