/*
 * Turns a file of marked texts into examples to learn from. read_marked_texts cuts each line at
 * its braces, within which the claims stand, and notes for each sentence its kind, its person and
 * whether it is kept apart. lesson_of makes of them the examples for both questions, without the
 * sentences kept apart or those of persons whom the caller leaves out.
 */
#include "domain/spanish/claims/marked_texts.h"

#include "core/files.h"
#include "core/text.h"
#include "domain/spanish/claims/sentence_clues.h"
#include "domain/spanish/prose.h"

#include <algorithm>

namespace vellamor::claims
{

namespace
{

// It begins like the heading of a person, so it also stands as the person of what follows, until
// the next heading.
constexpr std::string_view KEPT_APART = "== kept apart";

// What stands before the line: "R|No suspendas el anticoagulante."
ClaimKind take_kind(std::string_view& claim)
{
    constexpr std::pair<std::string_view, ClaimKind> MARKS[] = {
        {"R|", ClaimKind::RECOMMENDATION}, {"O|", ClaimKind::OPINION}, {"I|", ClaimKind::INTERPRETATION}};
    const auto* const mark =
        std::ranges::find_if(MARKS, [&](const auto& known) { return claim.starts_with(known.first); });
    if (mark == std::end(MARKS))
        return ClaimKind::FACTUAL;
    // The mark is taken off the caller's view too, so that it doesn't become part of the sentence.
    claim.remove_prefix(mark->first.size());
    return mark->second;
}

}

std::vector<MarkedSentence> read_marked_texts(const std::filesystem::path& path)
{
    const std::string file = read_file(path);
    std::vector<MarkedSentence> sentences;
    std::string person;
    // Counts the lines of "%%". Before the first heading, this number takes the place of the
    // person, so each text counts as somebody else's.
    std::size_t text = 0;
    bool is_kept_apart = false;
    for (const std::string_view line : text::split(file, '\n')) {
        text += line == "%%" ? 1 : 0;
        // Once set, it holds for the rest of the file, whatever headings follow.
        is_kept_apart |= line == KEPT_APART;
        if (line.starts_with("== "))
            person = line;
        if (line.starts_with("== ") || line == "%%")
            continue;
        for (std::size_t start = 0; start < line.size();) {
            const bool is_claim = line[start] == '{';
            // A claim ends at its closing brace, and other text before the next opening one, which
            // stays for the next round. Without a closing brace the claim runs to the end of the
            // line.
            const std::size_t end = std::min(line.find(is_claim ? '}' : '{', start), line.size());
            std::string_view part = line.substr(start, end - start);
            std::optional<ClaimKind> kind;
            if (is_claim) {
                part.remove_prefix(1);
                kind = take_kind(part);
            }
            // Several sentences within one pair of braces all get its kind.
            for (const std::string_view sentence : prose::statements(part))
                sentences.push_back({std::string(sentence), kind,
                                     person.empty() ? std::to_string(text) : person, is_kept_apart});
            start = end + (is_claim ? 1 : 0);
        }
    }
    return sentences;
}

learning::Lesson lesson_of(const std::vector<MarkedSentence>& sentences,
                           const std::function<bool(const std::string&)>& is_unknown)
{
    // A sentence has few clues. Even those that only two share help, as cross-validation shows.
    learning::Lesson lesson({.fewest = 2});
    const auto add = [&](Question question, bool answer, std::string_view sentence) {
        // The clues added next belong to the example begun last, so this has to come before them.
        lesson.begin_example(static_cast<char>(question), answer);
        for_each_clue(sentence, [&](const learning::Clue& clue) { lesson.add(clue); });
    };
    for (const MarkedSentence& sentence : sentences) {
        if (sentence.is_kept_apart || (is_unknown && is_unknown(sentence.person)))
            continue;
        add(Question::CLAIM, sentence.kind.has_value(), sentence.text);
        // Advice is learned from claims alone. classify_sentence asks for it likewise only after
        // it has let a sentence through as a claim.
        if (sentence.kind)
            add(Question::ADVICE, sentence.kind == ClaimKind::RECOMMENDATION, sentence.text);
    }
    return lesson;
}

}
