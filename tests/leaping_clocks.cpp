// Lets the clocks of whoever loads it leap, as after a sleep or when the clock is set. VELLAMOR_LEAPS names a
// file with two numbers of nanoseconds: by how much the time of day is ahead, and the time since the boot
// with its sleep.
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/syscall.h>
#include <sys/time.h>
#include <unistd.h>

#include <cstdint>
#include <cstdlib>
#include <ctime>

namespace
{

constexpr std::int64_t NONE[2] = {};
// The clocks are asked before this is loaded whole.
constinit const volatile std::int64_t* leaps = NONE;

[[gnu::constructor]] void open_leaps()
{
    const char* path = std::getenv("VELLAMOR_LEAPS");
    const int file = path ? open(path, O_RDONLY | O_CLOEXEC) : -1;
    if (file < 0)
        return;
    if (void* shared = mmap(nullptr, sizeof NONE, PROT_READ, MAP_SHARED, file, 0); shared != MAP_FAILED)
        leaps = static_cast<const std::int64_t*>(shared);
    close(file);
}

}

extern "C" int clock_gettime(clockid_t clock, timespec* time) noexcept
{
    constexpr std::int64_t SECOND = 1'000'000'000;
    const auto result = static_cast<int>(syscall(SYS_clock_gettime, clock, time));
    const std::int64_t leap = clock == CLOCK_REALTIME ? leaps[0] : clock == CLOCK_BOOTTIME ? leaps[1] : 0;
    const std::int64_t shown = time->tv_sec * SECOND + time->tv_nsec + leap;
    *time = {.tv_sec = shown / SECOND, .tv_nsec = shown % SECOND};
    return result;
}

// What ffmpeg stamps pictures and sound with.
extern "C" int gettimeofday(timeval* __restrict time, void* __restrict) noexcept
{
    timespec now{};
    const int result = clock_gettime(CLOCK_REALTIME, &now);
    *time = {.tv_sec = now.tv_sec, .tv_usec = now.tv_nsec / 1000};
    return result;
}
