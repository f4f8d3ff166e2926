#pragma once

#include "core/json.h"
#include "core/process/tools.h"

#include <cstdlib>
#include <map>

namespace vellamor::capture
{

// A Wayland desktop for tests, with a screen that changes at each beat. While it is there, it is this
// program's own.
class PortalFixture
{
public:
    PortalFixture()
    {
        auto variables = from_json<std::map<std::string, std::string>>(program.read_line().value());
        variables["VELLAMOR_EQUAL_PRIORITY"] = "1";
        for (const auto& [name, value] : variables) {
            const char* before = std::getenv(name.c_str());
            replaced[name] = before ? std::optional<std::string>(before) : std::nullopt;
            setenv(name.c_str(), value.c_str(), 1);
        }
    }

    ~PortalFixture()
    {
        for (const auto& [name, value] : replaced)
            value ? setenv(name.c_str(), value->c_str(), 1) : unsetenv(name.c_str());
    }

    // "refuse", "ignore" or "allow" what it is asked for, "hang" altogether, "stop" sharing, "shrink" what is
    // shown or let it "vanish".
    void tell(const std::string& order) { program.write(order + "\n"); }

    // How often it has asked its user since the last call.
    int questions()
    {
        int count = 0;
        while (program.read_line({}, std::chrono::steady_clock::now() + std::chrono::milliseconds(100)))
            ++count;
        return count;
    }

private:
    ChildProcess program{{.program = find_tool("portal").value(), .takes_input = true, .gives_output = true}};
    std::map<std::string, std::optional<std::string>> replaced;
};

}
