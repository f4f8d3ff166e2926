/*
 * Finds in one Spanish or English sentence the effects it tells and the comparisons it makes, by
 * word lists and clause borders instead of grammar. Reader cuts the folded sentence into words and
 * numbered clauses. Each of its two readings first notes in told_by_word what every word says on
 * its own, and only then goes through the words again, because subjects and outcomes are
 * recognised by what their neighbours on both sides tell. An effect is then settled in a fixed
 * order: denial, outcome, worth of the outcome, and whether the sentence speaks of less of the
 * cause. bears_out compares such effects.
 */
#include "evidence/claims/effects.h"

#include "core/text.h"
#include "domain/spanish/claims/phrases.h"
#include "domain/spanish/figures/units.h"
#include "domain/spanish/reserves.h"
#include "evidence/claims/effect_words.h"

#include <algorithm>
#include <optional>

namespace vellamor::evidence
{

namespace
{

using claims::Phrases;

// An index means the same word in words, clauses and told_by_word. The words are views into text,
// so text must keep its place and length once they are cut, and a copied Reader would still point
// into the old one.
class Reader
{
public:
    // The blank at the end lets the last word match entries that end in one: "pain fell" has to
    // find "fell ".
    explicit Reader(std::string_view sentence) : text(claims::lower_without_marks(sentence) + " ")
    {
        // Keeps the punctuation that is blanked out in text. One character replaces one, so a
        // position in text is the same position here.
        const std::string marks = text;
        // So that a whole word is one before a full stop too.
        std::ranges::replace_if(
            text, [](char mark) { return std::string_view(",;:.()!?").find(mark) != std::string_view::npos; },
            ' ');
        // The place just behind the previous word, so that the stretch from here to the next word
        // holds only what parts the two.
        std::size_t end = 0;
        std::size_t clause = 0;
        for (const std::string_view word : text::words(text)) {
            const auto start = static_cast<std::size_t>(word.data() - text.data());
            const std::string_view between = std::string_view(marks).substr(end, start - end);
            words.push_back(word);
            // The point of "8.7" parts nothing.
            const bool is_in_number = between.size() == 1 && text::is_digit(word.front()) && end > 0 &&
                                      text::is_digit(marks[end - 1]);
            // A comma followed by "but" raises the number once, not twice. The word must already
            // be in words here, since begins looks it up there.
            if ((!is_in_number && between.find_first_of(",;:.()") != between.npos) ||
                begins(words.size() - 1, CLAUSES))
                ++clause;
            clauses.push_back(clause);
            end = start + word.size();
        }
    }

    // One word can give one entry, so a sentence may say the same thing twice: "no significant
    // effect on pain" gives NONE for "pain" at "significant" and again at "effect". The result is
    // moved out of said, so a Reader is good for one reading.
    std::vector<SaidEffect> read()
    {
        // Has to be complete before the second pass, since is_subject and listed_behind ask about
        // words further on.
        for (std::size_t at = 0; at < words.size(); ++at)
            told_by_word.push_back(read_told(at));
        // Worked out once, at the first effect that is kept, and shared by the rest: a "may"
        // anywhere hedges the whole sentence.
        std::optional<bool> hedged;
        bool is_denied = false;
        for (std::size_t at = 0; at < words.size(); ++at) {
            if (at > 0 && clauses[at] != clauses[at - 1])
                is_denied = false;
            // "did not reduce pain and improved sleep"
            if (is_denied && at > 0 && (words[at - 1] == "and" || words[at - 1] == "y") && told_at(at))
                is_denied = false;
            // "Un día sí y otro no" says how often.
            const bool tells_turns = at > 0 && (words[at - 1] == "otro" || words[at - 1] == "otra");
            if (begins(at, NEGATIONS) && !begins(at, NO_NEGATIONS) && !tells_turns) {
                is_denied = true;
                // The "no" itself tells no effect; it only changes how the words behind it are
                // read.
                continue;
            }
            auto told = told_at(at);
            // In "no effect on pain", "effect" tells nothing by itself, and only the "no" before
            // it makes it NONE. Words that already tell a direction keep it here, so that it can
            // be recorded later as what was denied.
            if (is_denied && !told && begins(at, ANY_EFFECT))
                told = Effect::NONE;
            if ((begins(at, SAME) && !compares_effects(at)) || begins(at, FAILS))
                told = Effect::NONE;
            // A word that only describes the cause gives no entry of its own, but
            // has_less_of_cause still finds it when the real verb is reached.
            if (!told || is_subject(at))
                continue;
            std::string outcome = outcome_at(at);
            // "No benefit in pregnant women" names those who have none of anything.
            if (is_denied && names_people(outcome))
                outcome.clear();
            // Nothing in the sentence says what "no significant difference" is about.
            if (outcome.empty() && *told != Effect::NONE && !is_denied)
                continue;
            // "increased sleep" comes here as WORSE and leaves as BETTER. Words of quality are
            // left alone, since "improved sleep" is already judged. NONE must not reach turned,
            // which would make BETTER of it.
            if (*told != Effect::NONE && !tells_quality(at) && is_wanted(outcome))
                told = turned(*told);
            // The effect is told of the cause itself, not of its absence. "Quitting smoking
            // reduced pain" is BETTER for quitting, so it is recorded as WORSE with is_inverted
            // set: smoking goes with more pain.
            const bool is_inverted = *told != Effect::NONE && has_less_of_cause(at);
            if (is_inverted)
                told = turned(*told);
            if (!hedged)
                hedged = is_hedged(claims::FoldedSentence(text));
            // "Rates were 20% and 16%, a difference that was not significant."
            const bool is_general = outcome.empty();
            // Only NONE and denied effects get here without an outcome. They take all telling
            // words of the sentence instead, and is_general marks that the outcome was not found
            // in its place.
            if (is_general)
                for (const std::string_view word : words)
                    if (says_something(word))
                        outcome.append(word).append(" ");
            // Set after both turns, so denied holds the final direction. "Did not reduce pain"
            // becomes NONE with BETTER as denied, while "no effect on pain" leaves denied empty.
            const bool is_denial = is_denied && *told != Effect::NONE;
            // Asked before outcome is moved into the entry, and after a general outcome has been
            // filled in.
            const bool is_of_something_wanted = is_wanted(outcome);
            said.push_back({.effect = is_denied ? Effect::NONE : *told,
                            .is_judged = tells_quality(at),
                            .is_inverted = is_inverted,
                            .denied = is_denial ? told : std::nullopt,
                            .outcome = std::move(outcome),
                            .is_general = is_general,
                            .is_of_something_wanted = is_of_something_wanted,
                            .is_hedged = *hedged});
        }
        return std::move(said);
    }

    // In winner, 1 stands for the first side, -1 for the second and 0 for neither. The first pass
    // is needed here too, because winner_by_amount asks what the words before the comparison tell.
    std::vector<SaidComparison> read_comparisons()
    {
        for (std::size_t at = 0; at < words.size(); ++at)
            told_by_word.push_back(read_told(at));
        std::vector<SaidComparison> found;
        for (std::size_t at = 0; at < words.size(); ++at) {
            if (begins(at, EQUAL)) {
                // Two words are stepped over, which is the whole of "similar to": "yoga is similar
                // to walking" gives "yoga is " and "walking ".
                found.push_back({.first = joined(first_of_clause(at), at),
                                 .second = joined(at + 2, end_of_clause(at)),
                                 .outcome = {},
                                 .winner = 0,
                                 .is_judged = true});
                continue;
            }
            // Words of judgement come before amounts, since "mas eficaz " also matches "mas " in
            // COMPARING.
            const bool is_judged = begins(at, SUPERIOR) || begins(at, INFERIOR);
            if (!is_judged && !begins(at, COMPARING))
                continue;
            const std::size_t than = find_than(at);
            if (than == 0)
                continue;
            int winner = begins(at, INFERIOR) ? -1 : 1;
            if (!is_judged)
                winner = winner_by_amount(at, than);
            // "Con agua fría, la fuerza mejoró más que con calor."
            constexpr std::string_view WITH[] = {"con ", "sin ", "with ", "without ", "after ", "tras "};
            // In the sentence above, "más" stands in the second clause, which begins at "la". The
            // clause before it begins with "con ", so the first side reaches back to "con agua
            // fria", and "con calor" is the second.
            std::size_t first = first_of_clause(at);
            if (first > 0 && begins(first_of_clause(first - 1), WITH))
                first = first_of_clause(first - 1);
            // "Molesta menos a quienes hacen ejercicio que a quienes se infiltran", "more with patching than
            // with the game"
            const bool names_both =
                than + 2 < words.size() &&
                std::ranges::any_of(
                    words.begin() + static_cast<std::ptrdiff_t>(at),
                    words.begin() + static_cast<std::ptrdiff_t>(than), [&](std::string_view word) {
                        return is_group(word) && (word == words[than + 1] || word == words[than + 2]);
                    });
            // If both sides are named behind the comparing word, the first one is what stands
            // before "than": "more with patching than with the game" gives "with patching " and
            // "with the game ". Otherwise it is the clause up to the comparing word. The outcome
            // is empty where "than" follows at once.
            found.push_back({.first = names_both ? joined(at + 1, than) : joined(first, at),
                             .second = joined(than + 1, end_of_clause(than)),
                             .outcome = joined(at + 1, than),
                             .winner = is_denied_before(at) ? 0 : winner,
                             .is_judged = is_judged});
        }
        return found;
    }

private:
    static bool is_article(std::string_view word)
    {
        constexpr std::string_view ARTICLES[] = {"el", "la", "lo", "los", "las"};
        return std::ranges::find(ARTICLES, word) != std::end(ARTICLES);
    }

    // They stand before each of two groups that are compared.
    static bool is_group(std::string_view word)
    {
        constexpr std::string_view GROUPS[] = {"quienes", "quien", "with",  "con",
                                               "los",     "las",   "those", "among"};
        return std::ranges::find(GROUPS, word) != std::end(GROUPS);
    }

    // Walks back while the number stays the same, which is enough because clause numbers never
    // fall from one word to the next.
    std::size_t first_of_clause(std::size_t at) const
    {
        while (at > 0 && clauses[at - 1] == clauses[at])
            --at;
        return at;
    }

    // The index behind the last word of the clause, so it may equal words.size(). The index passed
    // in must be that of a word.
    std::size_t end_of_clause(std::size_t at) const
    {
        const std::size_t clause = clauses[at];
        while (at < words.size() && clauses[at] == clause)
            ++at;
        return at;
    }

    // Copies the words, so the result outlives the Reader. It is empty when from is not before to.
    std::string joined(std::size_t from, std::size_t to) const
    {
        std::string text;
        for (std::size_t at = from; at < to; ++at)
            text.append(words[at]).append(" ");
        return text;
    }

    // 0 where nothing is compared: "más que 5" is a number's bound.
    std::size_t find_than(std::size_t at) const
    {
        // The search starts behind at, so 0 can never be a real find. It also demands a word
        // behind "than", which the callers read without asking again.
        constexpr std::size_t REACH = 12;
        const bool is_rank = words[at] == "superior" || words[at] == "inferior";
        for (std::size_t next = at + 1;
             next + 1 < std::min(at + REACH, words.size()) && clauses[next] == clauses[at]; ++next)
            // "gusta más si creemos que es caro"
            if (words[next] == "si" || words[next] == "if")
                break;
            // "en los que usan audífonos que en los que no"
            else if (words[next] == "que" && is_article(words[next - 1]))
                continue;
            else if ((begins(next, THAN) || (is_rank && (words[next] == "to" || words[next] == "a"))) &&
                     !text::is_digit(words[next + 1].front()))
                return next;
        return 0;
    }

    // "alivia más que", "da más recaídas que": what there is more of may be good or bad.
    int winner_by_amount(std::size_t at, std::size_t than) const
    {
        // Says whether the first side has more or less; the rest of the method says whether more
        // is good.
        const int more = begins(at, COMPARING_LESS) ? -1 : 1;
        std::string outcome;
        for (std::size_t next = at + 1; next < than; ++next)
            if (says_something(words[next]))
                outcome.append(words[next]).append(" ");
        // The nearest effect told before the comparison decides first. In "mejoró más que",
        // "mejoro" is BETTER, so more of it wins; after "increased pain more than" the side with
        // more loses. Other comparing words are passed over, as they only state amounts.
        for (std::size_t before = at; before > first_of_clause(at); --before)
            if (const auto told = told_at(before - 1); told && !begins(before - 1, COMPARING))
                return *told == Effect::BETTER ? more : -more;
        // "Yoga had fewer falls than walking": more is -1 and falls are not wanted, so the sign
        // turns and yoga wins with 1. If nothing telling stands before "than", the words before
        // the comparison are the outcome.
        return is_wanted(outcome.empty() ? joined(first_of_clause(at), at) : outcome) ? more : -more;
    }

    // Looks at the clause up to the comparison, and here an "and" does not lift the denial as it
    // does in read.
    bool is_denied_before(std::size_t at) const
    {
        for (std::size_t before = at; before > first_of_clause(at); --before)
            if (begins(before - 1, NEGATIONS) && !begins(before - 1, NO_NEGATIONS))
                return true;
        return false;
    }

    // Only for BETTER and WORSE: NONE would come out as BETTER.
    static Effect turned(Effect effect) { return effect == Effect::BETTER ? Effect::WORSE : Effect::BETTER; }

    // The text from this word to the end of the sentence, not just the word, so that a phrase can
    // run over several words.
    std::string_view rest(std::size_t at) const
    {
        return std::string_view(text).substr(static_cast<std::size_t>(words[at].data() - text.data()));
    }

    // False for an index behind the last word, so callers may ask about at + 1 without a check. A
    // phrase of several words needs single blanks between them, so it does not match across a
    // comma and a blank.
    bool begins(std::size_t at, Phrases phrases) const
    {
        return at < words.size() && std::ranges::any_of(phrases, [&](std::string_view phrase) {
                   return rest(at).starts_with(phrase);
               });
    }

    // Has no check of its own: told_by_word must be filled, and at must be the index of a word.
    std::optional<Effect> told_at(std::size_t at) const { return told_by_word[at]; }

    // "The effects were similar in women" finds one in both.
    bool compares_effects(std::size_t at) const
    {
        constexpr std::string_view EFFECTS[] = {"effect",    "benefit", "efecto",
                                                "beneficio", "result",  "reduction"};
        return (at > 1 && begins(at - 2, EFFECTS)) || (at > 0 && begins(at - 1, EFFECTS));
    }

    // "a 23% lower risk", "fewer strokes"
    bool speaks_for_itself(std::size_t from) const
    {
        // With nothing behind "linked to", from equals words.size(). The bound is tested first, so
        // clauses[from] is not read then.
        constexpr std::size_t REACH = 5;
        for (std::size_t at = from; at < std::min(from + REACH, words.size()) && clauses[at] == clauses[from];
             ++at)
            if (begins(at, LESS) || begins(at, MORE))
                return true;
        return false;
    }

    // What the word says on its own, before denial, outcome and cause are looked at. It never
    // answers NONE; that comes from read. The exceptions stand first because words like "mas" and
    // "menos" would otherwise match LESS or MORE at once.
    std::optional<Effect> read_told(std::size_t at) const
    {
        constexpr std::string_view BEFORE_CAUSES[] = {
            "any",    "all",  "other",    "the",    "a",         "known", "leading",
            "common", "main", "specific", "single", "unknown",   "root",  "major",
            "first",  "una",  "la",       "otra",   "cualquier", "toda",  "principal"};
        // "quita más días de dolor"
        const bool is_intensive =
            words[at] == "mas" && at > 0 && (begins(at - 1, LESS) || begins(at - 1, BETTER));
        // The word two places on shows whether a number follows: in "mas de 20" it is "20", so
        // "mas" tells nothing, but in "mas de lo normal" it is "lo" and the bound does not apply.
        const bool is_bound = begins(at, BOUNDS) && at + 2 < words.size() &&
                              (text::is_digit(words[at + 2].front()) || words[at + 2].starts_with("un") ||
                               words[at + 2] == "la" || words[at + 2] == "half" || words[at + 2] == "a");
        // "dos o más noches", "65 years or more"
        const bool is_open_end = at > 0 && (words[at - 1] == "o" || words[at - 1] == "or");
        // "death from any cause", "una causa frecuente"
        const bool is_noun = at > 0 && (words[at] == "cause" || words[at] == "causa") &&
                             std::ranges::find(BEFORE_CAUSES, words[at - 1]) != std::end(BEFORE_CAUSES);
        if (begins(at, NO_AMOUNTS) || is_bound || is_intensive || is_open_end || is_noun)
            return std::nullopt;
        // "causa menos molestias"
        constexpr std::string_view FEWER[] = {"menos ", "less ", "fewer "};
        if (begins(at, MORE) && begins(at + 1, FEWER))
            return std::nullopt;
        // "associated with stroke" means more of it, "associated with fewer strokes" speaks for itself.
        if (begins(at, TIED) && !speaks_for_itself(at + 2))
            return at > 0 && words[at - 1] == "inversely" ? Effect::BETTER : Effect::WORSE;
        // Asked before LESS and MORE because "worse" is in MORE as well; the direction comes from
        // the table of quality.
        if (tells_quality(at))
            return begins(at, WORSE) ? Effect::WORSE : Effect::BETTER;
        // Most outcomes are complaints.
        if (begins(at, LESS))
            return Effect::BETTER;
        return begins(at, MORE) ? std::optional(Effect::WORSE) : std::nullopt;
    }

    bool tells_quality(std::size_t at) const { return begins(at, BETTER) || begins(at, WORSE); }

    static bool is_wanted(std::string_view outcome)
    {
        // From the front of each word, so "sleepiness" counts as wanted as well as "sleep".
        return std::ranges::any_of(text::split(outcome, ' '), [](std::string_view word) {
            return std::ranges::any_of(WANTED,
                                       [&](std::string_view wanted) { return word.starts_with(wanted); });
        });
    }

    static bool names_people(std::string_view outcome)
    {
        const auto named = text::split(outcome, ' ');
        return std::ranges::any_of(named, is_people);
    }

    // "Reducir la sal baja la tensión": the first of them only says of what there is less.
    bool is_subject(std::size_t at) const
    {
        constexpr std::string_view CAUSES[] = {
            "mas ",   "more ", "higher ", "longer ", "reducir ", "reducing ", "reduction ", "bajar ",
            "menos ", "less ", "lower ",  "fewer ",  "restric",  "aumentar ", "increasing "};
        // A helper right before the word makes it the verb: in "puede reducir el dolor", "reducir"
        // is told as the effect. In another clause the word before does not count.
        if (!begins(at, CAUSES) || (at > 0 && clauses[at - 1] == clauses[at] && can_do(at - 1)))
            return false;
        // In "reducir la sal baja la tension" the later "baja" tells an effect, so "reducir" is
        // the subject. "mas " and "mejor " are in ENDS and do not count as that later verb.
        for (std::size_t next = at + 1; next < words.size() && clauses[next] == clauses[at]; ++next)
            if (told_at(next) && !begins(next, ENDS))
                return true;
        return false;
    }

    // "puede reducir", "helps to reduce"
    bool can_do(std::size_t at) const
    {
        constexpr std::string_view HELPERS[] = {
            "puede", "pueden", "podria",   "podrian", "a",     "logra", "may",  "can",
            "could", "might",  "to",       "with",    "had",   "has",   "have", "significantly",
            "para",  "de",     "tuvieron", "tienen",  "tiene", "not",   "no"};
        // Whole words are compared, so "a" does not match every word that begins with it.
        return std::ranges::find(HELPERS, words[at]) != std::end(HELPERS);
    }

    // Looks for it before the verb, where causes stand, and in "on the low-sodium diet".
    bool has_less_of_cause(std::size_t at) const
    {
        // A cause is sought only in the first five words of the clause, and only before the
        // effect. The words in POOR are sought behind the effect, up to the end of the clause.
        constexpr std::size_t REACH = 5;
        const auto first =
            static_cast<std::size_t>(std::ranges::find(clauses, clauses[at]) - clauses.begin());
        for (std::size_t before = first; before < std::min(at, first + REACH); ++before)
            if (begins(before, WITHOUT) && is_cause(before, at))
                return true;
        for (std::size_t behind = at + 1; behind < words.size() && clauses[behind] == clauses[at]; ++behind)
            if (begins(behind, POOR))
                return true;
        return false;
    }

    bool is_cause(std::size_t before, std::size_t at) const
    {
        // Another effect that was told on the way there ends the cause.
        for (std::size_t between = before + 1; between < at; ++between)
            if (words[between] == "and" || words[between] == "y")
                return false;
        // "Reducir" tells an effect itself, so it speaks of a cause only where it is the subject.
        // "Quitting" tells none and is taken as one at once. For "reducir la sal baja la tension"
        // this turns BETTER into WORSE: salt goes with higher tension.
        return is_subject(before) || !told_at(before);
    }

    bool is_passive(std::size_t at) const
    {
        // "was significantly reduced", but "significantly reduced pain"
        const std::size_t before = at > 1 && words[at - 1].ends_with("ly") ? at - 2 : at - 1;
        // With at 0 the subtraction above wraps around, but at > 0 is tested before that index is
        // used.
        return at > 0 && std::ranges::find(PASSIVE, words[before]) != std::end(PASSIVE);
    }

    // What follows the verb, or else what stands before it: "reduced falls", "falls were reduced".
    std::string outcome_at(std::size_t at) const
    {
        // They say themselves of what there is more or less.
        if (begins(at, OF_WEIGHT))
            return "weight ";
        // "Falls were reduced this winter" must give "falls", not "winter". Amounts such as
        // "fewer" are left out, since "there were fewer falls" names the outcome behind them.
        const bool stands_behind = is_passive(at) && !begins(at, NOUNS) && !begins(at, QUANTITIES);
        std::string outcome = stands_behind ? "" : words_behind(at);
        return outcome.empty() ? words_before(at) : outcome;
    }

    // Leaves out short words, numbers and whatever is in NOTHING. An outcome made only of such
    // words is empty, and that is what sends the search the other way or drops the effect.
    static bool says_something(std::string_view word)
    {
        return word.size() >= 3 && !text::is_digit(word.front()) &&
               std::ranges::find(NOTHING, word) == std::end(NOTHING);
    }

    // A better life is no longer one.
    bool is_of_quality(std::size_t at) const
    {
        return at > 1 && (words[at - 2] == "quality" || words[at - 2] == "calidad");
    }

    std::string words_behind(std::size_t at) const
    {
        constexpr std::size_t MOST = 8;
        std::string outcome;
        std::size_t next = at + 1;
        // Has to come before the loop: "in " and "que " are in ENDS and would stop it at the first
        // word. "An increase in cancer" thus starts at "cancer".
        if ((begins(at, NOUNS) && begins(next, LEADS)) || (next < words.size() && words[next] == "que"))
            ++next;
        // "mas " is in ENDS as well, so without this step an outcome behind it would be lost.
        if (next < words.size() && words[next] == "mas")
            ++next;
        for (const std::size_t first = next; next < std::min(first + MOST, words.size()); ++next) {
            // "baja un 20 %" tells how much, "reduce un marcador" of what.
            const bool is_amount =
                words[next] == "un" && next + 1 < words.size() && text::is_digit(words[next + 1].front());
            if (clauses[next] != clauses[at] || is_amount || begins(next, ENDS) || begins(next, NEGATIONS))
                break;
            if (says_something(words[next]) && !is_of_quality(next))
                outcome.append(words[next]).append(" ");
        }
        // An empty outcome must stay empty, so that outcome_at can try the words before; a list
        // without its first item is not added.
        return outcome.empty() ? outcome : outcome + listed_behind(next);
    }

    // "Reduced pain, glucose and weight": the things behind the first one, where "and" stands before the
    // last.
    std::string listed_behind(std::size_t next) const
    {
        constexpr std::string_view JOINTS[] = {"and ", "y ", "e ", "or ", "o "};
        constexpr std::size_t MOST = 4;
        std::string listed;
        // "Reduced pain, glucose and weight" arrives at "glucose". The first round takes it and
        // stops at "and", the second takes "weight" and returns "glucose weight ". Without a joint
        // before the last item nothing is returned, since a comma may just as well begin another
        // statement.
        while (next > 0 && next < words.size()) {
            const bool is_last = begins(next, JOINTS);
            if ((!is_last && clauses[next] == clauses[next - 1]) || begins(next, CLAUSES))
                break;
            const std::size_t first = is_last ? next + 1 : next;
            for (next = first; next < words.size() && clauses[next] == clauses[first] && !begins(next, ENDS);
                 ++next) {
                // "Reduced pain, improved sleep and …" says something else of the next one.
                if (next - first == MOST || told_at(next) || begins(next, NEGATIONS))
                    return "";
                if (says_something(words[next]))
                    listed.append(words[next]).append(" ");
            }
            if (is_last)
                return listed;
            if (next == first)
                break;
        }
        return "";
    }

    std::string words_before(std::size_t at) const
    {
        // Goes back at most nine words within the clause and stops at another effect, whose
        // outcome would otherwise be mixed in. Nouns are passed: before "greater", "the reduction
        // in pain was" gives "reduction pain ".
        constexpr std::size_t MOST = 9;
        std::size_t first = at;
        while (first > 0 && at - first < MOST && clauses[first - 1] == clauses[at] &&
               (!told_at(first - 1) || begins(first - 1, NOUNS)))
            --first;
        std::string outcome;
        for (std::size_t before = first; before < at; ++before)
            if (says_something(words[before]) && !is_of_quality(before))
                outcome.append(words[before]).append(" ");
        return outcome;
    }

    std::string text;
    std::vector<std::string_view> words;
    // One number for each word, rising where a new clause begins.
    std::vector<std::size_t> clauses;
    // What read_told found for each word, kept because several methods ask for it again and again.
    // It holds no denial and no turning.
    std::vector<std::optional<Effect>> told_by_word;
    std::vector<SaidEffect> said;
};

}

// Compares directions only; whether both speak of the same outcome is not asked here.
bool bears_out(const SaidEffect& result, const SaidEffect& claimed)
{
    // A claim that something does not reduce pain is NONE with BETTER denied, so a result of NONE
    // or WORSE bears it out and BETTER does not. The test that denied is set matters: any effect
    // is unequal to an empty optional, so a plain "no effect" would be borne out by every result.
    return result.effect == claimed.effect ||
           (claimed.effect == Effect::NONE && claimed.denied && result.effect != claimed.denied);
}

// The words of the Reader end with this call, so the entries must own their text. A sentence
// without words gives an empty list.
std::vector<SaidEffect> effects_in(std::string_view sentence)
{
    return Reader(sentence).read();
}

std::vector<SaidComparison> comparisons_in(std::string_view sentence)
{
    return Reader(sentence).read_comparisons();
}

// Looks at the whole sentence, so a doubt in one clause also counts for effects told in another.
bool is_hedged(const claims::FoldedSentence& sentence)
{
    return sentence.has(HEDGES) || sentence.has(reserves::doubts(reserves::Doubt::UNKNOWN));
}

}
