#include "core/bench.h"
#include "core/process/tools.h"
#include "core/temporary_folder.h"

#include <fmt/format.h>
#include <glib.h>

namespace vellamor::desktop
{

namespace
{

// Two frames later the page has been painted as it stood.
constexpr std::string_view FRAMES = "for (const frame of [1, 2]) await new Promise(requestAnimationFrame);";
constexpr std::string_view FIRST_VIEW =
    "while (!document.querySelector('#contenido h1')) await new Promise(requestAnimationFrame);";

double ms_until_painted(std::string_view program, const std::string& script)
{
    const TemporaryFolder data;
    const auto start = std::chrono::steady_clock::now();
    ChildProcess window({
        .program = program_folder() / program,
        .environment = {{"VELLAMOR_DATA_DIR", data.path()},
                        {"GTK_MODULES", program_folder() / "libwindow-driver.so"}},
        .takes_input = true,
        .gives_output = true,
    });
    g_autofree char* order = g_base64_encode(reinterpret_cast<const guchar*>(script.data()), script.size());
    window.write(fmt::format("run {}\n", order));
    while (const auto line = window.read_line())
        if (line->starts_with("driver: "))
            break;
    const std::chrono::duration<double, std::milli> taken = std::chrono::steady_clock::now() - start;
    window.write("close\n");
    window.wait();
    return taken.count();
}

// So many processes take part that the shortest run is a matter of luck.
double median(std::vector<double> values)
{
    std::ranges::sort(values);
    return values[values.size() / 2];
}

const Bench start("start: the first view on the screen, beside a bare window with an empty page", [] {
    std::vector<double> ours;
    std::vector<double> bare;
    // By turns, so that both meet the same machine.
    for (int run = 0; run < 11; ++run) {
        bare.push_back(ms_until_painted("bare-window", std::string(FRAMES)));
        ours.push_back(ms_until_painted("vellamor", fmt::format("{}{}", FIRST_VIEW, FRAMES)));
    }
    compare("start", median(ours), median(bare), 1.5);
});

}

}
