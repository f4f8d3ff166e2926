#include "core/bench.h"

#include "core/error.h"
#include "core/text.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <limits>
#include <vector>

namespace vellamor
{

namespace
{

struct Entry {
    std::string name;
    std::function<void()> run;
};

std::vector<Entry>& entries()
{
    static std::vector<Entry> entries;
    return entries;
}

}

Bench::Bench(std::string name, std::function<void()> run)
{
    entries().push_back({std::move(name), std::move(run)});
}

void Bench::run_all(const std::string& filter)
{
    // Whoever stops a long one has seen what it had measured until then.
    std::setvbuf(stdout, nullptr, _IOLBF, BUFSIZ);
    std::ranges::sort(entries(), {}, &Entry::name);
    for (const Entry& entry : entries()) {
        if (text::lower(entry.name).find(text::lower(filter)) == std::string::npos)
            continue;
        fmt::print("{}\n", entry.name);
        try {
            entry.run();
        } catch (const std::exception& failure) {
            fmt::print("  not measured: {}\n", to_app_error(failure).text());
        }
    }
}

double best_ms(const std::function<void()>& work, int runs)
{
    double best = std::numeric_limits<double>::infinity();
    while (runs-- > 0) {
        const auto start = std::chrono::steady_clock::now();
        work();
        const std::chrono::duration<double, std::milli> taken = std::chrono::steady_clock::now() - start;
        best = std::min(best, taken.count());
    }
    return best;
}

void report(const std::string& what, double value, const std::string& unit)
{
    fmt::print("  {:<44}{:>10.2f} {}\n", what, value, unit);
}

void compare(const std::string& what, double ours, double yardstick, double allowed)
{
    fmt::print("  {:<44}{:>10.2f} ms{:>10.2f} ms{:>8.2f} × (at most {})\n", what, ours, yardstick,
               ours / yardstick, allowed);
}

void compare(const std::string& what, const std::function<void()>& ours,
             const std::function<void()>& yardstick, double allowed, int runs)
{
    double ours_ms = std::numeric_limits<double>::infinity();
    double yardstick_ms = ours_ms;
    while (runs-- > 0) {
        yardstick_ms = std::min(yardstick_ms, best_ms(yardstick, 1));
        ours_ms = std::min(ours_ms, best_ms(ours, 1));
    }
    compare(what, ours_ms, yardstick_ms, allowed);
}

}
