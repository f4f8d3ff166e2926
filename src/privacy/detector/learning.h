#pragma once

#include "core/learning/lesson.h"
#include "privacy/detector/marked_texts.h"

namespace vellamor::privacy
{

// From which is learned how much each clue counts.
learning::Lesson lesson_of(const std::vector<MarkedText>& texts);

}
