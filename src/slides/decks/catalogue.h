#pragma once

#include "domain/records/decks.h"

// The formats and themes from which decks begin. Each deck keeps a copy of its own.
namespace vellamor::slides
{

inline constexpr std::uint32_t MOST_SLIDES = 200;
inline constexpr std::uint32_t MOST_ELEMENTS = 60;

const std::vector<SlideFormat>& formats();
const std::vector<DeckTheme>& themes();

}
