#include "core/text.h"
#include "privacy/detector/judgement.h"
#include "privacy/detector/name_context.h"
#include "privacy/detector/rules.h"
#include "privacy/detector/surroundings.h"

#include <algorithm>

namespace vellamor::privacy
{

namespace
{

// All are logarithms of odds. A word that joins a name needs less than one alone.
constexpr double NAME = -1.5;
constexpr double JOINED_NAME = -2.5;
constexpr double SURE_NAME = 2.5;
constexpr double NUMBER = -1;
constexpr double BIRTH_DATE = 1;
// Below these, what a rule has found is doubted.
constexpr double SURE_FIND = 2.5;
constexpr double FOUND_NAME = 1;

constexpr std::size_t MOST_JOINED = 8;
// Within how many bytes data are of one patient.
constexpr std::size_t ONE_PATIENT = 200;
constexpr std::size_t FEWEST_LETTERS = 4;

// Where less is said, there is nothing to judge by.
constexpr std::size_t FEWEST_WORDS = 10;

// "secretaria@…", "citas.externas@…"
bool is_of_office(std::string_view address)
{
    static const Pattern office(
        R"( (?i) ^ (?: secretar | info | dp[do]\b | rrhh | personal\b | aten | contacto
        | citas? | admi[ns] | gerencia | direcci | formaci | docencia | congreso | jornadas | prensa
        | comunicaci | soporte | farmacia | urgencias | consulta | hola\b | buzon | registro | calidad
        | biblioteca | investiga | comite | ceic? | ensayos | inscrip | cursos? | reservas | sac\b | oficina
        | servicio | unidad | \p{L}+logia\b | pediatria ) )");
    return office.occurs_in(address);
}

// "vecino de Alcalá"
bool is_home(std::string_view text, const Span& name)
{
    static const Pattern home(R"( (?i) \b (?: (?: vecin[oa] | natural | procedente | oriund[oa] ) \s de
        | (?: nacid[oa] | vive | resid[ei]\p{L}* ) \s en ) \s $ )");
    return home.occurs_in(before(text, name.start, 24));
}

class Weighing
{
public:
    Weighing(const NameReader& reader, Matches& found)
        : text(reader.text), words(reader.words), found(found), clues(text, found),
          name_odds(judge(clues, asked_names(words))), find_at(text.size())
    {
        for (std::size_t find = 0; find < found.size(); ++find)
            std::fill(find_at.begin() + found[find].span.start, find_at.begin() + found[find].span.end,
                      find + 1);
    }

    // What rather belongs to an institution, a colleague or somebody known is no reason to stop a text. Where
    // one datum is surely a patient's, those around it are as well.
    void doubt()
    {
        const auto odds = judge(clues, asked_finds(found));
        std::vector<std::size_t> sure;
        for (std::size_t find = 0; find < odds.size(); ++find) {
            DetectorMatch& match = found[find];
            if (match.severity() != PrivacySeverity::CRITICAL)
                continue;
            match.is_doubted = odds[find] < SURE_FIND || is_public(match);
            if (!match.is_doubted)
                sure.push_back(match.span.start);
        }
        std::ranges::sort(sure);
        for (DetectorMatch& match : found) {
            const std::size_t first = match.span.start - std::min(match.span.start, ONE_PATIENT);
            const auto near = std::ranges::lower_bound(sure, first);
            if (match.is_doubted && near != sure.end() && *near < match.span.end + ONE_PATIENT)
                match.is_doubted = is_public(match);
        }
    }

    void add_numbers()
    {
        const auto asked = asked_numbers(text);
        const auto odds = judge(clues, asked);
        for (std::size_t number = 0; number < asked.size(); ++number) {
            const Span& span = asked[number].span;
            const DetectorMatch* const known = find_in(span);
            if (!known && odds[number] > NUMBER)
                found.push_back({&rules::NUMBER_JUDGED, span});
            else if (known && known->rule == &rules::DATE && odds[number] > BIRTH_DATE)
                found.push_back({&rules::BIRTH_DATE_UNSURE, span});
        }
    }

    void add_names()
    {
        for (std::size_t word = 0; word < words.size(); ++word) {
            if (!may_be_name(word, NAME) || words[word].shape == NameWord::Shape::INITIAL)
                continue;
            std::size_t first = word;
            while (first > 0 && word - first < MOST_JOINED && joins(first) &&
                   may_be_name(first - 1, JOINED_NAME))
                --first;
            while (word + 1 < words.size() && word - first < MOST_JOINED && joins(word + 1) &&
                   may_be_name(word + 1, JOINED_NAME))
                ++word;
            const Span name{words[first].span.start, words[word].span.end};
            const bool is_place = first == word && !words[word].known.is_given_name && is_home(text, name);
            if (!is_place && !is_public_person(name.of(text)) && !names_a_thing(text, name) &&
                !is_cited(text, name))
                add_name(name, odds_of_name(name) > SURE_NAME && !is_heading(first, word));
        }
    }

private:
    bool joins(std::size_t word) const
    {
        return words[word].link == NameWord::Link::BLANK || words[word].link == NameWord::Link::PARTICLE;
    }

    // Of a few letters, only what is known as a name: a picture's text is full of misread ones.
    bool may_be_name(std::size_t word, double least) const
    {
        const auto& [span, shape, link, known] = words[word];
        return name_odds[word] > least && !known.is_no_name &&
               (known.is_name() || text::length(span.of(text)) >= FEWEST_LETTERS);
    }

    // "CORTES YA HECHOS": a word in capitals may be anything.
    bool is_heading(std::size_t first, std::size_t last) const
    {
        return first == last && words[first].shape == NameWord::Shape::CAPITALS &&
               !words[first].known.is_given_name;
    }

    bool is_public(const DetectorMatch& match) const
    {
        const std::string_view data = match.span.of(text);
        return (match.rule == &rules::EMAIL && is_of_office(data)) ||
               (match.rule->category == PrivacyCategory::PERSON_NAME &&
                (is_public_person(data) || odds_of_name(match.span) < FOUND_NAME));
    }

    // Those of its best word.
    double odds_of_name(const Span& span) const
    {
        const auto start_of = [](const NameWord& word) { return word.span.start; };
        double best = FOUND_NAME - 1;
        for (std::size_t word = std::ranges::lower_bound(words, span.start, {}, start_of) - words.begin();
             word < words.size() && words[word].span.start < span.end; ++word)
            best = std::max(best, name_odds[word]);
        return best;
    }

    // What a rule has found there.
    DetectorMatch* find_in(const Span& span)
    {
        const auto find = std::find_if(find_at.begin() + span.start, find_at.begin() + span.end,
                                       [](std::size_t find) { return find > 0; });
        return find == find_at.begin() + span.end ? nullptr : &found[*find - 1];
    }

    // A rule may have found a part of it already, or have left open whose name it is.
    void add_name(const Span& name, bool is_sure)
    {
        DetectorMatch* const known = find_in(name);
        if (!known || known->rule->category != PrivacyCategory::PERSON_NAME ||
            known->severity() == PrivacySeverity::LOW) {
            found.push_back({is_sure ? &rules::NAME_JUDGED_SURE : &rules::NAME_JUDGED, name});
            return;
        }
        known->span = {std::min(known->span.start, name.start), std::max(known->span.end, name.end)};
        if (is_sure && known->rule == &rules::NAME_GIVEN_SURNAME)
            known->rule = &rules::NAME_GIVEN_SURNAME_CLINICAL;
        else if (is_sure && known->rule->name == rules::NAME_CALLED.name)
            known->rule = &rules::NAME_CALLED;
    }

    const std::string_view text;
    const std::vector<NameWord>& words;
    Matches& found;
    const Clues clues;
    const std::vector<double> name_odds;
    // For each byte the number of the find that it belongs to, from 1.
    std::vector<std::uint32_t> find_at;
};

}

void weigh(const NameReader& reader, Matches& found)
{
    if (text::words(reader.text).size() < FEWEST_WORDS)
        return;
    Weighing weighing(reader, found);
    weighing.doubt();
    weighing.add_numbers();
    weighing.add_names();
}

}
