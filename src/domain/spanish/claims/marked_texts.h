#pragma once

#include "core/learning/lesson.h"
#include "domain/records/claims.h"

#include <filesystem>
#include <optional>

namespace vellamor::claims
{

// Texts as people write and speak, separated by lines of "%%", from which is learned what a claim is, and by
// which it is measured. Claims stand in braces, with R, O or I before a line if they aren't factual:
// "{R|No suspendas el anticoagulante.}" A line of "== " tells who writes from there on; before the first one,
// each text is by somebody else. What stands behind "== kept apart" is only measured.
inline constexpr const char* MARKED_TEXTS = "src/domain/spanish/claims/texts.txt";

struct MarkedSentence {
    std::string text;
    // None for what is no claim.
    std::optional<ClaimKind> kind;
    std::string person;
    // Only measured, never learned from.
    bool is_kept_apart = false;
};

std::vector<MarkedSentence> read_marked_texts(const std::filesystem::path& file = MARKED_TEXTS);

// Of all but those that are kept apart, and those of the persons of whom nothing is to be known.
learning::Lesson lesson_of(const std::vector<MarkedSentence>& sentences,
                           const std::function<bool(const std::string& person)>& is_unknown = {});

}
