#pragma once

#include "core/describe.h"

// What the program and vellamor-screen write to each other, one JSON object a line. That program asks the
// desktop to share its screen and gives the pictures to whoever connects to its socket.
namespace vellamor
{

CHOICE(SharedKind, SCREEN, WINDOW)

// What can be shared on this computer. Asked for with --check.
struct SharingCheck {
    // Whether GStreamer can read what the desktop shares.
    bool has_reader = false;
    std::vector<SharedKind> kinds;
};
RECORD(SharingCheck, has_reader, kinds)

struct SharingRequest {
    SharedKind kind{};
    bool with_cursor = false;
    double fps = 30;
    std::string socket;
    // For how long the user may think it over.
    std::int64_t patience_s = 0;
    // With it the desktop gives the same again, and doesn't ask the user if he has allowed that.
    std::optional<std::string> restore_token;
};
RECORD(SharingRequest, kind, with_cursor, fps, socket, patience_s, restore_token)

struct SharingBegun {
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::optional<std::string> restore_token;
};
RECORD(SharingBegun, width, height, restore_token)

// The answer to it: which part is wanted.
struct SharedPart {
    std::uint32_t x = 0;
    std::uint32_t y = 0;
    std::uint32_t width = 0;
    std::uint32_t height = 0;
};
RECORD(SharedPart, x, y, width, height)

// REFUSED and STOPPED by the user, UNANSWERED by the desktop, and LOST where it or the window has gone.
CHOICE(SharingEnd, REFUSED, STOPPED, UNANSWERED, LOST)

struct SharingEnded {
    SharingEnd reason{};
    std::string detail;
};
RECORD(SharingEnded, reason, detail)

VARIANT(SharingNews, "type", (BEGUN, SharingBegun), (ENDED, SharingEnded))

}
