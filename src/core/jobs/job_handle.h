#pragma once

#include <functional>
#include <optional>
#include <stop_token>
#include <string>

namespace vellamor
{

// What a piece of work knows of the job it is done for: where to tell how far it has come, and whether it is
// still wanted. An empty one serves work that no job asked for.
class JobHandle
{
public:
    using Report = std::function<void(std::optional<double> fraction, const std::string& step)>;

    JobHandle() = default;
    explicit JobHandle(std::stop_token token, std::string id = {}, Report report = {});

    // False once the job is cancelled. Never waits for the database.
    bool progress(std::optional<double> fraction, const std::string& step = {}) const;

    bool is_cancelled() const { return token.stop_requested(); }

    void check_cancelled() const;

    // For a part of the work: its 0 to 1 are the stretch between these fractions of the whole, and the step
    // text stands where the part tells none.
    JobHandle stretch(double from, double to, std::string step = {}) const;

    std::string id;
    std::stop_token token;

private:
    Report report;
};

}
