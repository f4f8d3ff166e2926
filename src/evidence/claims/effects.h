#pragma once

#include <string_view>

namespace vellamor::evidence
{

// What a sentence in Spanish or English says of an effect: that two things rise and fall together, that one
// falls where the other rises, or that there is none. It is a guess by the words.
enum class Effect { UNSAID, ALONG, AGAINST, NONE };

// Less pain is better: what falls, what gets worse and what works are told apart.
enum class Measure { AMOUNT, QUALITY, EFFICACY };
inline constexpr Measure MEASURES[] = {Measure::AMOUNT, Measure::QUALITY, Measure::EFFICACY};

Effect effect_in(std::string_view sentence, Measure measure);

}
