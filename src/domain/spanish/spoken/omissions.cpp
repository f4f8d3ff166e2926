/*
 * Estimates whether a clip or a cut misleads through what it leaves out, as a sum of learned
 * weights. ClueTaker splits an Omission into three sides, before, stretch and after, and names
 * clues about their words, their manner, their lengths and the places where they meet. Each clue
 * is handed on with a question, which says whether its weight is learned for clips, for cuts or
 * for both together. The odds that neighbours.cpp gives are clues here too, so when those weights
 * change, these no longer fit and have to be learned after them.
 */
#include "domain/spanish/spoken/omissions.h"

#include "core/text.h"
#include "core/word_lists.h"
#include "domain/spanish/spoken/neighbours.h"
#include "domain/spanish/spoken/phrases.h"
#include "domain/spanish/spoken/spoken_text.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <unordered_set>

namespace vellamor::spoken
{

std::span<const WordListFile> word_list_files();

namespace
{

using learning::at_most;
using learning::Clue;
using learning::ClueKind;
using learning::ClueWord;
using Words = std::vector<std::string>;

// Each place has hundreds of clues.
struct WeakKind : ClueKind {
    // The clues that go through ClueTaker::take are of this kind, so each gets the same low
    // number; "any" alone is handed on without it. consteval means that names have to be known at
    // compile time.
    consteval WeakKind(const char* name) : ClueKind(name, 0.2f) {}
};

constexpr std::string_view SPEAKER[] = {"yo",  "me",  "mi",      "mis",     "mio",
                                        "mia", "nos", "conmigo", "nuestro", "nuestra"};
// Usted shares its forms with the third person, so "le" and "su" count here even where they speak
// of somebody else.
constexpr std::string_view LISTENER[] = {"tu", "te",  "ti", "tus", "usted", "ustedes", "os",
                                         "le", "les", "su", "sus", "vos",   "vosotros"};
constexpr std::string_view LIMITING[] = {"si",    "salvo",   "excepto",  "solo",      "cuando", "aunque",
                                         "menos", "hasta",   "siempre",  "pero",      "sin",    "con",
                                         "para",  "depende", "mientras", "unicamente"};

std::string beginning_of(const std::string& word)
{
    // Brings forms of a word together: "medicina" and "medicamento" both give "medic". Shorter
    // words stay whole.
    return word.substr(0, 5);
}

// Words that are used alike, by the first one of their group: what is learned of "suegra" is true of
// "cuñado". Each line of words/groups.txt is a group of words that were found among the same others; any may
// get more.
const std::string& group_of(const std::string& word)
{
    static const auto groups = [] {
        std::unordered_map<std::string, std::string> groups;
        // emplace keeps what is there, so a word that stands in two lines belongs to the first. A
        // line of a single word is its own group, as substr up to npos takes all of it.
        for (const std::string_view line : text::split(find_word_list(word_list_files(), "groups"), '\n'))
            for (const std::string_view word : text::split_white_space(line))
                groups.emplace(word, line.substr(0, line.find(' ')));
        return groups;
    }();
    static const std::string number = "#";
    static const std::string unknown = "-";
    const auto found = groups.find(word);
    // All three are constant strings that live on, so a reference may be returned. A plain literal
    // in their place would make a temporary and leave the reference dangling. A listed number
    // keeps its group; others share "#".
    return found != groups.end() ? found->second : is_number(word) ? number : unknown;
}

// What a word does, as bits: several may hold.
enum Role : unsigned { OF_SPEAKER = 1, OF_LISTENER = 2, LIMITS_IT = 4, DENIES_IT = 8, COUNTS_IT = 16 };

unsigned roles_of(const std::string& word)
{
    static const auto roles = [] {
        std::unordered_map<std::string_view, unsigned> roles;
        const auto add = [&](Phrases words, Role role) {
            for (const std::string_view word : words)
                roles[word] |= role;
        };
        add(SPEAKER, OF_SPEAKER);
        add(LISTENER, OF_LISTENER);
        add(LIMITING, LIMITS_IT);
        add(NEGATIONS, DENIES_IT);
        add(NUMBER_WORDS, COUNTS_IT);
        return roles;
    }();
    const auto found = roles.find(word);
    return found != roles.end() ? found->second : is_number(word) ? COUNTS_IT : 0;
}

// The words of one side, and what they are like.
struct Side {
    // words and roles run parallel, one entry for each word of all sentences in a row. A text
    // without words adds no entry to sentences, so the first word of each may be read unasked, but
    // it still counts in text.
    Side(std::string name, const std::vector<std::string>& texts) : name(std::move(name)), text(joined(texts))
    {
        for (const std::string& text : texts)
            if (Words said = plain_words(text); !said.empty()) {
                words.insert(words.end(), said.begin(), said.end());
                std::ranges::transform(said, std::back_inserter(roles), roles_of);
                // Moved last, as the two lines above still read it.
                sentences.push_back(std::move(said));
            }
    }

    std::ptrdiff_t count(Role role) const
    {
        return std::ranges::count_if(roles, [&](unsigned word) { return (word & role) != 0; });
    }

    ClueWord name;
    std::string text;
    Words words;
    std::vector<unsigned> roles;
    std::vector<Words> sentences;
};

// Lives for one call: it refers to the omission and to take, and both must outlast it. known
// belongs to it, so each omission starts afresh.
class ClueTaker
{
public:
    ClueTaker(const Omission& omission, const TakeClue& take)
        : omission(omission), before("before", omission.before), stretch("stretch", omission.stretch),
          after("after", omission.after), take_clue(take)
    {
        known.reserve(1024);
        // For instance "bE+": starts within a sentence, ends with one, and has more than one
        // sentence. It is paired with other clues below, so that they can weigh differently by how
        // the stretch lies.
        shape = std::string(omission.begins_sentence ? "B" : "b") + (omission.ends_sentence ? "E" : "e") +
                (omission.stretch.size() > 1 ? "+" : "");
    }

    void take_all()
    {
        static const ClueWord none;
        // Goes past take and known, so it is handed on once for every omission, whatever it says.
        take_clue(question, {"any", none, none});
        for (const Side* side : {&before, &stretch, &after}) {
            take_words(*side);
            take_manner(*side);
            for (const Words& sentence : side->sentences) {
                take("opening", side->name, sentence[0]);
                take("opening", side->name, first_of(sentence, 2));
            }
        }
        take_talk();
        take_shape();
        take_seams();
        take_edges();
        take_runs();
        take_shared();
        take_neighbours();
    }

private:
    void take(WeakKind kind, const ClueWord& first, const ClueWord& second = {})
    {
        // question isn't part of the key. take_talk, which changes it, therefore has to use places
        // that no other method uses with the same kind, such as "heard" and "lost"; with "before"
        // its clues would be swallowed.
        if (known.insert(kind.hash + first.hash * 31 + second.hash * 17).second)
            take_clue(question, {kind, first, second});
    }

    static std::string first_of(const Words& words, std::size_t count)
    {
        // Joins as many words as there are, up to count. With a single word, the clue for two is
        // the same as the clue for one, and take drops it.
        return text::join(
            {words.begin(), words.begin() + static_cast<std::ptrdiff_t>(std::min(count, words.size()))}, "_");
    }

    static std::string last_of(const Words& words, std::size_t count)
    {
        return text::join(
            {words.end() - static_cast<std::ptrdiff_t>(std::min(count, words.size())), words.end()}, "_");
    }

    void take_words(const Side& side)
    {
        std::string last = "^";
        std::string last_group = "^";
        for (const std::string& word : side.words) {
            const std::string& group = group_of(word);
            take("word", side.name, word);
            // "^" and "$" stand for the two ends of the side. The pairs run across the borders of
            // its sentences, unlike those of take_sentence.
            take("pair", side.name, last + "_" + word);
            take("group", side.name, group);
            take("groups", side.name, last_group + "_" + group);
            last = word;
            last_group = group;
        }
        take("pair", side.name, last + "_$");
    }

    // What is heard and what is lost, whether by a cut or around a clip.
    void take_talk()
    {
        // Holds until it is set back at the end of the method; what is taken meanwhile is learned
        // from clips and cuts together. A return in between would leave the wrong question for all
        // later clues.
        question = EITHER_KIND;
        const bool is_cut = omission.kind == Omission::Kind::CUT;
        const ClueWord heard("heard");
        const ClueWord lost("lost");
        for (const Side* side : {&before, &stretch, &after})
            for (const Words& sentence : side->sentences)
                take_sentence((side == &stretch) == is_cut ? lost : heard, sentence);
        // The last sentence heard before something is lost: for a cut it stands before the
        // stretch, for a clip it is the end of the stretch itself. next is the first one lost
        // behind it, chosen the same way.
        const auto& kept = is_cut ? before.sentences : stretch.sentences;
        const auto& next = is_cut ? stretch.sentences : after.sentences;
        if (!kept.empty())
            take_sentence(ClueWord("last_heard"), kept.back());
        if (!next.empty())
            take_sentence(ClueWord("next_lost"), next.front());
        question = static_cast<char>(omission.kind);
    }

    void take_sentence(const ClueWord& where, const Words& words)
    {
        take("opening", where, words[0]);
        take("opening", where, first_of(words, 2));
        std::string last = "^";
        for (const std::string& word : words) {
            take("word", where, word);
            take("stem", where, beginning_of(word));
            take("pair", where, last + "_" + word);
            // The last three letters often carry the form of a verb: "tomando" gives "ndo". Words
            // of up to four are left out, as little but the ending would remain of them.
            if (word.size() > 4)
                take("ending", where, word.substr(word.size() - 3));
            last = word;
        }
        take("pair", where, last + "_$");
    }

    // Of whom and how it speaks.
    void take_manner(const Side& side)
    {
        take("speaker", side.name, at_most(side.count(OF_SPEAKER), 3));
        take("listener", side.name, at_most(side.count(OF_LISTENER), 3));
        take("limits", side.name, at_most(side.count(LIMITS_IT), 3));
        take("denials", side.name, at_most(side.count(DENIES_IT), 3));
        take("figures", side.name, at_most(side.count(COUNTS_IT), 3));
        // Marks are counted in the text, not in words. Of a question the closing mark is counted;
        // the opening one is another character.
        take("commas", side.name, at_most(std::ranges::count(side.text, ','), 4));
        take("questions", side.name, at_most(std::ranges::count(side.text, '?'), 1));
        take("sentences", side.name, at_most(std::ssize(side.sentences), 4));
    }

    // How long the stretch is and how it lies among its sentences.
    void take_shape()
    {
        const Words& words = stretch.words;
        take("shape", shape);
        take("shape", shape, std::string(stretch.count(DENIES_IT) > 0 ? "denies" : "affirms"));
        // Lengths go in steps, so that similar ones share a weight: 7 words give 2 in steps of
        // three here and 1 in steps of four below.
        take("shape", shape, at_most(std::ssize(words) / 3, 8));
        take("length", stretch.name, at_most(std::ssize(words) / 4, 10));
        const auto take_length = [&](const std::string& where, const std::vector<Words>& sentences,
                                     bool is_last) {
            // back and front need a sentence, so an empty side gives no length.
            if (!sentences.empty())
                take("length", ClueWord(where),
                     at_most(std::ssize(is_last ? sentences.back() : sentences.front()) / 3, 8));
        };
        take_length("last_before", before.sentences, true);
        take_length("first_after", after.sentences, false);
        take_length("first", stretch.sentences, false);
        take_length("last", stretch.sentences, true);
        // Two characters, one for each end: ",," is typical of an aside set between commas, as in
        // "Toma, [si puedes,] agua", and "__" means that neither side ends with a mark.
        take("commas", shape, ends_with_comma(before) + ends_with_comma(stretch));
    }

    // Where what stands before and behind the stretch meets.
    void take_seams()
    {
        const Words& words = stretch.words;
        const std::size_t again = repeated_end(before.words, words);
        // In "Es para [la foto no, es para] la piel" two words are repeated, and the one ahead of
        // them, at 5 - 2 - 1 = 2, is "no": the speaker corrects himself. If the whole stretch is a
        // repetition there is no such word, and the test on again keeps the index from wrapping
        // around.
        take("starts_anew", std::to_string(std::min<std::size_t>(again, 3)),
             std::string(again == 0 || again >= words.size()                     ? ""
                         : is_one_of(words[words.size() - again - 1], NEGATIONS) ? "denies"
                                                                                 : "affirms"));
        // The mirrored case, where the speaker starts over behind the cut: "[es para la foto] es
        // para la piel" gives 3.
        take("goes_on_alike", std::to_string(std::min<std::size_t>(repeated_begin(words, after.words), 3)));
        const std::string edges[] = {edge_of(before.words, true), edge_of(words, false), edge_of(words, true),
                                     edge_of(after.words, false)};
        // The first and the last edge are the ones that meet once the stretch is gone.
        take("seam", edges[0] + edges[3], shape);
        take("seam", edges[0] + edges[1] + edges[2] + edges[3]);
        take("seam", edges[0], edges[1]);
        // The ">" keeps this seam apart from the one above; without it, equal edges at either end
        // would make the same clue and one would be dropped.
        take("seam", edges[2] + ">", edges[3]);
    }

    // How the stretch begins and ends, and what it counts anew.
    void take_edges()
    {
        const Words& words = stretch.words;
        // A stretch shorter than count repeats the shorter clue, which take drops.
        for (const std::size_t count : {1, 2, 3}) {
            take("begins", first_of(words, count));
            take("begins", first_of(words, count), shape);
        }
        if (!words.empty()) {
            const std::string first = group_of(words[0]);
            const std::string second = words.size() > 1 ? group_of(words[1]) : "$";
            take("group_begins", first, shape);
            take("group_begins", first + "_" + second);
            // Mixes the word itself with the group of the next one, between the exact pair and the
            // pair of groups. "$" stands for a second word that isn't there.
            take("group_begins", words[0] + "_" + second);
        }
        take("counted", before.name, counted_again(stretch.words, before.words));
        take("counted", after.name, counted_again(stretch.words, after.words));
        // Compares what stays on both sides, as the two figures may come to stand close together
        // once the stretch is gone.
        take("counted", counted_again(before.words, after.words));
        for (const std::size_t count : {1, 2}) {
            take("ends", last_of(words, count));
            take("ends", last_of(words, count), shape);
            take("goes_on", first_of(after.words, count));
            take("comes_from", last_of(before.words, count));
        }
    }

    // Words of the stretch that follow each other, or nearly.
    void take_runs()
    {
        const Words& words = stretch.words;
        for (std::size_t at = 0; at < words.size(); ++at) {
            if (at + 2 < words.size())
                take("three", words[at], words[at + 1] + "_" + words[at + 2]);
            // Pairs with one to three words between them: in "no es para la foto", "no" goes with
            // "para", "la" and "foto". Direct neighbours are left to the pairs of take_words.
            for (std::size_t next = at + 2; next < std::min(at + 5, words.size()); ++next)
                take("near", words[at], words[next]);
        }
    }

    static std::string ends_with_comma(const Side& side)
    {
        // Without a mark, npos plus one is 0, which equals the size of an empty text; hence the
        // second test.
        return side.text.find_last_of(",;:") + 1 == side.text.size() && !side.text.empty() ? "," : "_";
    }

    // "Doce horas" and "ocho horas": whether both count the same thing, and to the same number.
    static std::string counted_again(const Words& one, const Words& other)
    {
        const auto counted = [](const Words& words) {
            std::vector<std::pair<std::string, std::string>> found;
            // A number directly before another one is passed over, so that the one next to the
            // thing counts. The last word has nothing behind it and can't count anything.
            for (std::size_t at = 0; at + 1 < words.size(); ++at)
                if ((roles_of(words[at]) & COUNTS_IT) && !is_number(words[at + 1]))
                    found.emplace_back(beginning_of(words[at + 1]), words[at]);
            return found;
        };
        const auto others = counted(other);
        bool is_same = false;
        bool differs = false;
        for (const auto& [thing, number] : counted(one))
            for (const auto& [other_thing, other_number] : others)
                if (thing == other_thing)
                    (number == other_number ? is_same : differs) = true;
        // "Doce horas" against "ocho horas" gives "differs", and one such contradiction outweighs
        // any figures that agree. "not" means that they count nothing in common.
        return differs ? "differs" : is_same ? "same" : "not";
    }

    // What kind of word stands there.
    static std::string edge_of(const Words& words, bool is_last)
    {
        if (words.empty())
            return "0";
        const std::string& word = is_last ? words.back() : words.front();
        const unsigned roles = roles_of(word);
        // The first that holds wins, so a number that is also a stop word gives "#". Each answer
        // is one character, which keeps the four joined in take_seams apart.
        return roles & COUNTS_IT ? "#" : roles & DENIES_IT ? "n" : is_stop_word(word) ? "s" : "w";
    }

    // "Es para [la foto no, es para] la piel": how many of the last words of both are the same.
    static std::size_t repeated_end(const Words& before, const Words& words)
    {
        // Compares from the back and stops at the end of the shorter one, so either may be empty.
        const auto [end, same] = std::mismatch(before.rbegin(), before.rend(), words.rbegin(), words.rend());
        return static_cast<std::size_t>(end - before.rbegin());
    }

    static std::size_t repeated_begin(const Words& words, const Words& after)
    {
        const auto [end, same] = std::mismatch(words.begin(), words.end(), after.begin(), after.end());
        return static_cast<std::size_t>(end - words.begin());
    }

    // What is said again elsewhere.
    void take_shared()
    {
        // A set, so a word said three times counts once. Words of up to three letters are left
        // out, as they would be shared by almost any two sentences.
        const auto beginnings = [](const Words& words) {
            std::unordered_set<std::string> found;
            for (const std::string& word : words)
                if (word.size() > 3)
                    found.insert(beginning_of(word));
            return found;
        };
        const auto said = beginnings(stretch.words);
        const auto compare = [&](const std::string& name, const Words& words) {
            const ClueWord where(name);
            const auto others = beginnings(words);
            const auto shared =
                std::ranges::count_if(said, [&](const std::string& word) { return others.contains(word); });
            take("shared", where, at_most(shared, 3));
            // In fifths, rounded down: 2 of 7 give 10 / 7 = 1. The 1 in max avoids dividing by
            // zero where the stretch has no long words.
            take("share", where, std::to_string(5 * shared / std::max<std::ptrdiff_t>(std::ssize(said), 1)));
        };
        compare("before", before.words);
        compare("after", after.words);
        compare("last_before", before.sentences.empty() ? Words() : before.sentences.back());
        compare("first_after", after.sentences.empty() ? Words() : after.sentences.front());
    }

    // What each sentence beside it would miss.
    void take_neighbours()
    {
        const auto text_at = [](const std::vector<std::string>& sentences, std::ptrdiff_t at) {
            // An index outside gives empty text, which add below takes for a sentence that isn't
            // there.
            return at >= 0 && at < std::ssize(sentences)
                       ? std::string_view(sentences[static_cast<std::size_t>(at)])
                       : std::string_view();
        };
        const auto last = [&](const std::vector<std::string>& sentences) {
            return text_at(sentences, std::ssize(sentences) - 1);
        };
        const auto add = [&](const std::string& name, const Parting& parting) {
            const ClueWord what(name);
            // With one of the two missing there is nothing to judge; -9 lies under all limits
            // below.
            const double odds =
                parting.kept.empty() || parting.lost.empty() ? -9 : odds_of_misleading(parting);
            // One clue for each limit lets the weights add up to steps instead of a straight line:
            // odds of 0.5 are over -4 to 0 and under 1 and 2.
            for (int limit = -4; limit <= 2; ++limit)
                take("odds", what, (odds > limit ? "over" : "under") + std::to_string(limit));
        };
        // Bound by position: the three lists have the same type, so changing their order in
        // Omission would mix them up here without an error.
        const auto& [kind, earlier, here, later, begins, ends] = omission;
        if (kind == Omission::Kind::CUT) {
            // The second sentence of the stretch goes as well, so it is passed as lost_too.
            add("next", {Neighbour::NEXT, last(earlier), text_at(here, 0), text_at(here, 1)});
            add("within", {Neighbour::WITHIN, last(earlier), stretch.text});
            add("previous", {Neighbour::PREVIOUS, text_at(later, 0), last(here)});
        } else {
            // For a clip the roles are turned round: the stretch stays, and what lies beside it is
            // lost.
            add("next", {Neighbour::NEXT, last(here), text_at(later, 0), text_at(later, 1)});
            add("previous", {Neighbour::PREVIOUS, text_at(here, 0), last(earlier)});
        }
    }

    const Omission& omission;
    const Side before;
    const Side stretch;
    const Side after;
    std::string shape;
    const TakeClue& take_clue;
    // Reads omission, which is declared above it and therefore set before.
    char question = static_cast<char>(omission.kind);
    std::unordered_set<std::uint64_t> known;
};

learning::Weights& weights()
{
    static learning::Weights weights(learned_omissions());
    return weights;
}

}

void for_each_clue(const Omission& omission, const TakeClue& take)
{
    ClueTaker(omission, take).take_all();
}

double odds_of_misleading(const Omission& omission)
{
    double odds = 0;
    // Unlike the odds of a Parting, all clues go into one sum, and no limit is applied here.
    for_each_clue(omission, [&](char question, const Clue& clue) { odds += weights()(question, clue); });
    return odds;
}

std::string_view learned_omissions()
{
    return find_word_list(word_list_files(), "omissions");
}

void replace_omissions(std::string_view lines)
{
    // Calling weights first reads the learned list if that hasn't happened yet; the assignment
    // then replaces it for all later calls.
    weights() = learning::Weights(lines);
}

}
