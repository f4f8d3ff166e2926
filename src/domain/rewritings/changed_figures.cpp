#include "domain/rewritings/changed_figures.h"

#include <algorithm>
#include <cmath>

namespace vellamor::compared
{

namespace
{

constexpr double TINY = 1e-6;
constexpr std::string_view TIME = "día";
constexpr std::string_view TIMES = "vez";

bool are_near(double one, double other, double share)
{
    return std::abs(one - other) <= share * std::max(std::abs(one), std::abs(other)) + TINY;
}

// "Cada ocho horas" is three times a day, and what lasts four hours is taken every four.
bool are_one_rhythm(const Amount& time, const Amount& times)
{
    constexpr double LIKE = 0.09;
    return time.unit == TIME && times.unit == TIMES && time.per_days == 0 && times.per_days > 0 &&
           are_near(time.value, times.per_days / times.value, LIKE);
}

// "Cada quince días" is every other week.
bool are_as_often(const Amount& one, const Amount& other)
{
    constexpr double LIKE = 0.09;
    constexpr double WEEK = 7;
    return one.unit == TIMES && other.unit == TIMES && one.per_days >= WEEK && other.per_days >= WEEK &&
           are_near(one.per_days / one.value, other.per_days / other.value, LIKE);
}

bool are_same(const Amount& one, const Amount& other)
{
    return has_same_value(one, other) || has_same_value(other, one) || are_one_rhythm(one, other) ||
           are_one_rhythm(other, one) || are_as_often(one, other);
}

bool may_be_same(const Amount& one, const Amount& other)
{
    const bool is_open = one.unit.empty() || other.unit.empty() || one.kind == AmountKind::AGE ||
                         other.kind == AmountKind::AGE;
    return is_open && std::abs(one.number - other.number) < TINY;
}

// "Una fruta", "las dos manos", "el tercer día": may be no figure at all.
bool is_weak(const Amount& amount)
{
    constexpr double FEW = 3;
    const bool has_digits = amount.text.find_first_of("0123456789") != amount.text.npos;
    return amount.is_loose || (!has_digits && amount.number <= FEW && amount.unit != "%");
}

// "Dos controles al año": the "año" alone is no figure.
bool counts(const Amount& amount)
{
    const bool is_bare = amount.number == 1 && amount.text.find(' ') == amount.text.npos &&
                         amount.text.find_first_of("0123456789") == amount.text.npos;
    return amount.kind != AmountKind::LABEL && !(is_bare && (amount.unit == TIME || amount.unit == TIMES));
}

struct Pair {
    std::size_t lost = 0;
    std::size_t added = 0;
    // What may be the same goes first, then what has the same unit or number, then what stands in the same
    // place.
    std::tuple<bool, bool, bool, bool, double> distance;
};

double place_in(const std::vector<Amount>& amounts, const Amount& amount)
{
    return static_cast<double>(amount.start) / static_cast<double>(amounts.back().end);
}

}

ChangedFigures compare_figures(const std::vector<Amount>& original, const std::vector<Amount>& variant)
{
    const auto only_in = [](const std::vector<Amount>& amounts, const std::vector<Amount>& others) {
        std::vector<Amount> own;
        std::ranges::copy_if(amounts, std::back_inserter(own), [&](const Amount& amount) {
            return counts(amount) && std::ranges::none_of(others, [&](const Amount& other) {
                       return counts(other) && are_same(amount, other);
                   });
        });
        return own;
    };
    std::vector<Amount> lost = only_in(original, variant);
    std::vector<Amount> added = only_in(variant, original);

    std::vector<Pair> pairs;
    for (std::size_t from = 0; from < lost.size(); ++from)
        for (std::size_t to = 0; to < added.size(); ++to) {
            const Amount& one = lost[from];
            const Amount& other = added[to];
            const bool are_alike = one.unit == other.unit || std::abs(one.number - other.number) < TINY;
            if ((is_weak(one) && is_weak(other) && one.unit != TIME) || !are_alike)
                continue;
            pairs.push_back(
                {from,
                 to,
                 {!may_be_same(one, other), is_weak(other), one.unit != other.unit,
                  one.number != other.number, std::abs(place_in(original, one) - place_in(variant, other))}});
        }
    std::ranges::sort(pairs, {}, &Pair::distance);

    ChangedFigures figures;
    std::vector<bool> is_lost_paired(lost.size());
    std::vector<bool> is_added_paired(added.size());
    for (const Pair& pair : pairs) {
        if (is_lost_paired[pair.lost] || is_added_paired[pair.added])
            continue;
        is_lost_paired[pair.lost] = is_added_paired[pair.added] = true;
        if (!may_be_same(lost[pair.lost], added[pair.added]))
            figures.changed.emplace_back(lost[pair.lost], added[pair.added]);
    }
    for (std::size_t at = 0; at < lost.size(); ++at)
        if (!is_lost_paired[at] && !is_weak(lost[at]))
            figures.missing.push_back(std::move(lost[at]));
    for (std::size_t at = 0; at < added.size(); ++at)
        if (!is_added_paired[at] && !is_weak(added[at]))
            figures.added.push_back(std::move(added[at]));
    return figures;
}

}
