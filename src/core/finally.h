#pragma once

#include <utility>

namespace vellamor
{

// Does its work when the scope ends, however that is left:
//
//     const Finally tidy_up([&] { std::filesystem::remove(file, ignored); });
template <class Work>
class [[nodiscard]] Finally
{
public:
    explicit Finally(Work work) : work(std::move(work)) {}

    Finally(const Finally&) = delete;
    Finally& operator=(const Finally&) = delete;

    ~Finally() { work(); }

private:
    Work work;
};

}
