#pragma once

#include "domain/spanish/spoken/shown_clip.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace vellamor::spoken
{

// What a cut may take out, as SafetyIssue::rule names it.
inline constexpr std::string_view NEGATION = "CUT_NEGATION";
inline constexpr std::string_view RISK = "CUT_RISK_ESTIMATE";
inline constexpr std::string_view CONDITION = "CUT_CONDITION";

// What a cut may take only if it is said again.
struct Loss {
    std::string_view rule;
    std::string_view kind;
};

// The gravest one in a whole text.
std::optional<Loss> loss_of(std::string_view text);

// The words of a sentence that a clip shows, and those of them that cuts take out.
class ShownSentence
{
public:
    ShownSentence(const TranscriptSegment& segment, const ShownClip& clip);

    bool goes_whole() const;
    // The gravest thing that the range takes out for good.
    std::optional<Loss> loss_by(const TimeRange& range) const;
    // What the rest of the sentence can do without: "bueno, pues nada", or what was said just before.
    bool takes_aside(const TimeRange& range) const;
    // "Veinte, no, perdón, veinticinco": what the speaker takes back himself, before he says it rightly.
    bool takes_slip(const TimeRange& range) const;
    // "[No es] verdad", "[no lo] mezcles": what was denied stays and is said.
    bool frees_denied(const TimeRange& range) const;
    bool says_again(const TimeRange& range) const;
    std::string removed_by(const TimeRange& range) const;

private:
    struct ShownWord {
        const Word* word;
        std::string said;
        bool is_removed;
    };

    bool stands_apart(const TimeRange& range) const;
    std::string left_before(const TimeRange& range) const;
    bool is_said_again(std::size_t index) const;
    std::vector<std::string_view> said(std::size_t start, std::size_t end) const;

    std::vector<ShownWord> words;
};

}
