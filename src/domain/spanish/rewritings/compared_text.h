#pragma once

#include <bitset>
#include <string>
#include <string_view>
#include <vector>

// Texts that may say the same in other words, read sentence by sentence: what each speaks of, and whether it
// denies, doubts or limits that.
namespace vellamor::compared
{

struct Term {
    // Without accents and in small letters.
    std::string word;
    bool is_denied = false;
    // Of all that a "no" denies, the first thing.
    bool follows_denial = false;
};

struct Sentence {
    std::string text;
    // Without accents and in small letters.
    std::vector<std::string> words;
    // Which of them stand within reach of a "no", a "sin" or a "nadie".
    std::vector<bool> denied;
    // Which of them deny something: not the "nunca" of "no salgas nunca", which says it once more.
    std::vector<bool> denials;
    std::vector<Term> terms;
    // How they begin.
    std::bitset<512> beginnings;
    bool begins_paragraph = false;
    bool denies = false;
    bool asks = false;
    bool is_unsure = false;
    bool is_limited = false;
    std::vector<std::string> doubts;
    std::vector<std::string> limits;
    // What its conditions name: "anticoagulantes" in "si tomas anticoagulantes, …".
    std::vector<std::string> limited_to;
};

using Text = std::vector<Sentence>;

Text read(std::string_view text);

// Without accents and in small letters.
std::vector<std::string> words_of(std::string_view text);

// Forms of one word: "sustituye" and "sustituir".
bool are_related(std::string_view a, std::string_view b);

bool speaks_of(const Sentence& sentence, std::string_view word);

}
