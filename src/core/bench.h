#pragma once

#include <functional>
#include <string>

// Measurements for ./dev bench stand beside what they measure, in files named _bench.cpp:
//
//     static const Bench reading("read a transcript", [] { report("ours", best_ms([&] { … }), "ms"); });
namespace vellamor
{

class Bench
{
public:
    Bench(std::string name, std::function<void()> run);
    // Those whose name contains the filter, in whatever case.
    static void run_all(const std::string& filter);
};

// The shortest of several runs, since everything else that the machine does only adds to it.
double best_ms(const std::function<void()>& work, int runs = 7);

void report(const std::string& what, double value, const std::string& unit);
// Ours beside a yardstick measured in the same run, and how many times the yardstick is allowed.
void compare(const std::string& what, double ours, double yardstick, double allowed);
// Runs both in turns, so that whatever else the machine does slows both alike.
void compare(const std::string& what, const std::function<void()>& ours,
             const std::function<void()>& yardstick, double allowed, int runs = 7);

}
