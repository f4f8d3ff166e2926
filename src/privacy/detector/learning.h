#pragma once

#include "core/learning/lesson.h"
#include "privacy/detector/marked_texts.h"

namespace vellamor::privacy
{

// From which is learned how much each clue counts.
learning::Lesson lesson_of(const std::vector<MarkedText>& texts);

// Writers are divided into parts, so that each text can be judged by what others teach.
inline constexpr std::size_t PARTS = 5;

inline std::size_t part_of(const MarkedText& text)
{
    return text.writer % PARTS;
}

// Patients who are only mentioned: innocent long texts and slides, each with one of whom a short text tells.
std::vector<MarkedText> mentions_made_of(const std::vector<MarkedText>& texts);

// The lines of words/clues.txt as all teach them but those of a part, for each part; the last ones by all.
std::vector<std::string> learn_by_parts(const std::vector<MarkedText>& texts);

}
