#pragma once

#include "core/error.h"

#include <chrono>
#include <stop_token>

namespace vellamor::editorial
{

// How long somebody waits for a document to be read. A small file can be made to keep any reader busy for
// good.
class Patience
{
public:
    explicit Patience(std::stop_token stop = {}, std::chrono::seconds limit = std::chrono::minutes{1});

    // To be called again and again. Throws once the time is up, or the program is about to end.
    void spend() const;

    // What is said then.
    static AppError exhausted();

    const std::stop_token stop;

private:
    const std::chrono::steady_clock::time_point until;
};

}
