#pragma once

#include <optional>
#include <string_view>
#include <vector>

// What figures are told in, in Spanish and English. Words are expected as spoken::plain_letters gives them.
namespace vellamor
{

enum class UnitKind { MEASURE, TIME, DOSE, PEOPLE, TIMES, PERCENT };

struct Unit {
    UnitKind kind{};
    // The same for all that can be compared: "mg" for grams too.
    std::string_view name;
    // How many of those it is.
    double factor = 1;
    // How many words it takes.
    std::size_t length = 1;
};

// The unit that these words begin with.
std::optional<Unit> unit_at(const std::vector<std::string_view>& words);

bool is_people(std::string_view word);

}
