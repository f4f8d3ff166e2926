#include "core/text.h"
#include "privacy/detector/homes.h"
#include "privacy/detector/name_context.h"
#include "privacy/detector/rules.h"
#include "privacy/detector/surroundings.h"
#include "privacy/detector/words.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

namespace vellamor::privacy
{

namespace
{

// All are logarithms of odds. How the judgements are put together was fitted to texts from which the clues
// weren't learned.

// From here on a text tells of a patient.
constexpr double PATIENT = 0.1;
// From here on it may: whoever is named is hidden, and nothing stopped.
constexpr double MAYBE_PATIENT = -0.8;
// From here on a closer look is worth its time.
constexpr double CLOSER_LOOK = -0.2;
// From here on somebody is one: in such a text, and where he is said to be one.
constexpr double SURE_PERSON = -1;
constexpr double SURE_TOLD = -0.5;
// From here on his own sentence makes him one, whatever else the text is about.
constexpr double TOLD_IN_SENTENCE = 0;
// Below these, a name is nobody's to hide: that of a rule, or one that only its words tell, beside a patient,
// and in any other text.
constexpr double TITLED_BESIDE_PATIENT = -7;
constexpr double SOMEBODY_BESIDE_PATIENT = -6;
constexpr double SOMEBODY = -1;
constexpr double NEIGHBOUR = -3;
// From here on what a rule has found stops a text. The longer it is, the more of everybody's it holds.
constexpr double SURE_FIND = -1.8;
constexpr double SURE_LABELLED = -4.5;
constexpr double LENGTH = 0.9;
constexpr double LENGTH_FOR_LABELLED = 1.25;
// Below these it is an institution's, and offered to everybody. Whoever is asked to write to a person may
// still be told whose address it is.
constexpr double SOME_FIND = -3;
constexpr double SOME_LABELLED = -4.5;
constexpr double SOME_MAIL = -6;
constexpr double NUMBER = -1.5;
constexpr double ROW = -1;
constexpr double SURE_BIRTH_DATE = 0;

// Where less is said, there is nothing to judge by.
constexpr std::size_t FEWEST_WORDS = 10;

// "Pepa, un personaje inventado", "paciente ficticio: Manuel García". Of whom that is said once is nobody.
class Invented
{
public:
    explicit Invented(std::string_view text) : text(text), places(invented().find_all(text)) {}

    bool is(const Span& name) const
    {
        constexpr std::size_t NEAR = 80;
        const auto start_of = [](const Match& place) { return place[0].start; };
        auto place = std::ranges::lower_bound(places, name.start - std::min(name.start, NEAR), {}, start_of);
        for (; place != places.end() && start_of(*place) < name.end + NEAR; ++place) {
            const Span between{std::min((*place)[0].end, name.end), std::max(start_of(*place), name.start)};
            if (between.start <= between.end &&
                between.of(text).find_first_of(".\n") == std::string_view::npos)
                return true;
        }
        return false;
    }

private:
    static const Pattern& invented()
    {
        static const Pattern word(
            R"( (?i) \b (?: (?: inventad | fictici | imaginari ) [oa] s? | invento | inventamos | inventar(?:me|nos)? ) \b )");
        return word;
    }

    const std::string_view text;
    const std::vector<Match> places;
};

class Weighing
{
public:
    Weighing(const NameReader& reader, Matches& found)
        : text(reader.text), found(found), clues(text, found), people(people_in(reader, found)),
          sentences(text)
    {
        for (const Person& person : people)
            odds.push_back(judge(clues, person, reader.words));
        for (const Asked& part : asked_parts(text))
            parts.emplace_back(part.span.end, odds_of_part(part));
    }

    // Whether somebody is a patient tells all that is said wherever the name stands, taken together: a guest
    // who was introduced once may speak of illnesses from then on.
    void judge_people()
    {
        const Invented invented(text);
        const double top = odds.empty() ? 0 : std::ranges::max(odds);
        std::vector<std::pair<Span, Judged>> places;
        for (std::size_t person = 0; person < people.size(); ++person) {
            const auto& names = people[person].names;
            double patient = std::numeric_limits<double>::lowest();
            for (const Span& name : names)
                patient = std::max(patient, odds_at(name.start));
            // Who is named often is no less somebody for that.
            const double own = odds[person] < 0 ? odds[person] / std::pow(names.size(), 0.3) : odds[person];
            const double total = own + std::min(patient, 0.0) + 0.9;
            const auto is_any = [&](const auto& is_it) { return std::ranges::any_of(names, is_it); };
            const bool is_beside_patient = patient > PATIENT || has_sure_datum ||
                                           (odds[person] > SURE_TOLD && is_any([&](const Span& name) {
                                                return is_told_as_patient(text, name);
                                            }));
            const bool is_sure =
                is_beside_patient ? total > SURE_PERSON || odds[person] == top : is_told_in_sentence(person);
            const bool is_maybe = is_beside_patient || is_sure || patient > MAYBE_PATIENT;
            // "Mi vecina Carmen Ortega": whatever else the text tells, as the instruction for an AI.
            const bool is_named = is_sure || (own > NEIGHBOUR && is_any([&](const Span& name) {
                                                  return follows_relative(text, name.start);
                                              }));
            const Judged judged{
                .is_patient = is_sure && !is_any([&](const Span& name) { return invented.is(name); }),
                .is_somebody = is_named || total > (is_maybe ? SOMEBODY_BESIDE_PATIENT : SOMEBODY),
                .is_titled = is_named || total > (is_maybe ? TITLED_BESIDE_PATIENT : SOMEBODY)};
            for (const Span& name : names)
                places.emplace_back(name, judged);
        }
        std::ranges::sort(places, {}, [](const auto& place) { return place.first; });

        std::vector<bool> is_found(places.size());
        const auto end_of = [](const auto& place) { return place.first.end; };
        for (DetectorMatch& match : found) {
            if (match.rule->category != PrivacyCategory::PERSON_NAME)
                continue;
            const auto place = std::ranges::upper_bound(places, match.span.start, {}, end_of);
            is_found[place - places.begin()] = true;
            settle(match, place->second);
        }
        std::erase_if(found, [](const DetectorMatch& match) { return match.span.size() == 0; });
        for (std::size_t place = 0; place < places.size(); ++place) {
            const auto& [name, judged] = places[place];
            // However much of a patient the text tells, "García et al." is an author.
            if (!is_found[place] && judged.is_somebody && !is_public_person(name.of(text)) &&
                !is_cited(text, name))
                found.push_back({judged.is_patient ? &rules::NAME_JUDGED_SURE : &rules::NAME_JUDGED, name});
        }
    }

    // What rather belongs to an institution is no reason to stop a text.
    void judge_data()
    {
        const auto remember_sure_datum = [&](const auto& may_be) {
            has_sure_datum = std::ranges::any_of(found, [&](const DetectorMatch& match) {
                return match.rule->category != PrivacyCategory::PERSON_NAME &&
                       match.severity() == PrivacySeverity::CRITICAL && may_be(match);
            });
        };
        remember_sure_datum(is_identifier);
        const double length = std::log(std::max(text.size() / 100.0, 1.0));
        for (DetectorMatch& match : found) {
            if (match.severity() == PrivacySeverity::LOW ||
                match.rule->category == PrivacyCategory::PERSON_NAME || is_identifier(match))
                continue;
            const double total =
                0.6 * judge(clues, {asked_find(match)}).front() + beside_patient(match.span.start) + 0.2;
            const bool is_labelled = match.rule == &rules::PHONE_ES_LABELLED;
            const double more = (is_labelled ? LENGTH_FOR_LABELLED : LENGTH) * length;
            match.is_doubted = total < (is_labelled ? SURE_LABELLED : SURE_FIND) + more;
            // "René Favaloro nació en La Plata el 12 de julio de 1923": everybody may know.
            const bool is_public_birth = match.rule == &rules::BIRTH_DATE && match.is_doubted &&
                                         !has_sure_datum && odds_at(match.span.start) < PATIENT;
            const double least = is_labelled                   ? SOME_LABELLED
                                 : match.rule == &rules::EMAIL ? SOME_MAIL
                                                               : SOME_FIND;
            const bool is_beside_patient = has_sure_datum || odds_at(match.span.start) > PATIENT;
            if (is_public_birth || total < least + (is_beside_patient ? 0 : more))
                match.span.end = match.span.start;
        }
        std::erase_if(found, [](const DetectorMatch& match) { return match.span.size() == 0; });
        remember_sure_datum([](const DetectorMatch&) { return true; });
    }

    void add_numbers()
    {
        // For each byte the number of the find that it belongs to, from 1.
        std::vector<std::uint32_t> find_at(text.size());
        for (std::size_t find = 0; find < found.size(); ++find)
            std::fill(find_at.begin() + found[find].span.start, find_at.begin() + found[find].span.end,
                      find + 1);
        const auto asked = asked_numbers(text, found);
        const auto odds_of_numbers = judge(clues, asked);
        for (std::size_t number = 0; number < asked.size(); ++number) {
            const Span& span = asked[number].span;
            const double total = 0.8 * odds_of_numbers[number] + beside_patient(span.start) + 0.35;
            const auto end = find_at.begin() + span.end;
            const auto known =
                std::find_if(find_at.begin() + span.start, end, [](std::uint32_t find) { return find > 0; });
            const Rule* const rule = known == end ? nullptr : found[*known - 1].rule;
            const bool is_day = rule == &rules::DATE || rule == &rules::DATE_TEXT;
            if ((!rule || rule == &rules::SAID_NUMBER) && total > NUMBER)
                found.push_back({&rules::NUMBER_JUDGED, span});
            else if (rule == &rules::BED_ROOM && total > NUMBER)
                found.push_back({&rules::BED_ROOM_OF_PATIENT, span});
            else if (is_day && total > SURE_BIRTH_DATE)
                found.push_back({&rules::BIRTH_DATE_UNSURE, span});
        }
    }

    // Ways to a home have no form: "la que está sola, subiendo a la ermita". Only where a patient may be
    // meant.
    void add_homes()
    {
        if (!may_tell_of_patient())
            return;
        std::vector<Span> taken;
        for (const DetectorMatch& match : found)
            if (match.severity() != PrivacySeverity::LOW)
                taken.push_back(match.span);
        std::ranges::sort(taken);
        for (const Span& home : find_homes(text, clues))
            add_free_parts(home, taken);
    }

    // Nor have the numbers of a bed, of a sample or of a birthday.
    void add_rows()
    {
        if (!may_tell_of_patient())
            return;
        std::vector<bool> is_taken(text.size());
        for (const DetectorMatch& match : found)
            if (match.severity() != PrivacySeverity::LOW && !is_code(match))
                std::fill(is_taken.begin() + match.span.start, is_taken.begin() + match.span.end, true);
        const auto asked = asked_rows(text);
        const auto odds_of_rows = judge(clues, asked);
        for (std::size_t row = 0; row < asked.size(); ++row) {
            const Span& span = asked[row].span;
            const auto end = is_taken.begin() + span.end;
            if (odds_of_rows[row] + std::min(odds_at(span.start), 0.0) > ROW &&
                std::find(is_taken.begin() + span.start, end, true) == end)
                found.push_back({&rules::NUMBER_JUDGED, span});
        }
    }

private:
    // "DVX 770318 R"
    bool is_code(const DetectorMatch& name) const
    {
        constexpr std::size_t LONGEST_CODE = 4;
        return name.rule == &rules::NAME_JUDGED && name.span.size() <= LONGEST_CODE &&
               name.span.end + 1 < text.size() && text::is_digit(text[name.span.end + 1]);
    }

    bool may_tell_of_patient() const
    {
        return has_sure_datum ||
               std::ranges::any_of(parts, [](const auto& part) { return part.second > CLOSER_LOOK; });
    }

    // What a rule has found within keeps its own meaning. Before an address nothing but "vive en la" is left.
    void add_free_parts(const Span& home, const std::vector<Span>& taken)
    {
        std::size_t start = home.start;
        const auto add_to = [&](std::size_t end) {
            static const Pattern words(R"( \p{L}{4} .* [\p{L}\d] )");
            if (const auto part = end > start ? words.find(Span{start, end}.of(text)) : std::nullopt)
                found.push_back({.rule = &rules::ADDRESS_JUDGED,
                                 .span = {start + part->front().start, start + part->front().end},
                                 .is_doubted = true});
        };
        for (const Span& span : taken)
            if (span.overlaps(home)) {
                if (start > home.start)
                    add_to(span.start);
                start = std::max(start, span.end);
            }
        add_to(home.end);
    }

    struct Judged {
        bool is_patient = false;
        // Otherwise a name that only its words tell is left alone, and one with a title.
        bool is_somebody = false;
        bool is_titled = false;
    };

    // That this part tells of a patient, by all that it says and by whoever is named there. Who names many
    // people thanks them, quotes them or tells of their work.
    double odds_of_part(const Asked& part) const
    {
        double sum = 0.02;
        double count = 1;
        for (std::size_t person = 0; person < people.size(); ++person)
            if (std::ranges::any_of(people[person].names,
                                    [&](const Span& name) { return part.span.overlaps(name); })) {
                sum += std::exp(odds[person]);
                ++count;
            }
        const double said = judge(clues, {part}).front();
        // Long texts say more of everything.
        constexpr double SHORT = 300;
        const double length = std::max<double>(part.span.size(), 1);
        return 0.79 * said * std::min(1.0, SHORT / length) + 0.76 * std::log(sum) - std::log(count) +
               0.66 * std::log(length) - 2.6;
    }

    // "El mes pasado atendí a Carmen Ruiz", in a text on something else.
    bool is_told_in_sentence(std::size_t person)
    {
        // Less is about one thing.
        constexpr std::size_t SHORT = 500;
        if (text.size() < SHORT)
            return false;
        return std::ranges::any_of(people[person].names, [&](const Span& name) {
            const std::size_t sentence = sentences.at(name.start);
            const auto [known, is_new] = odds_of_sentences.try_emplace(sentence);
            if (is_new)
                known->second = judge(clues, {sentences.asked(sentence)}).front();
            return known->second + odds[person] > TOLD_IN_SENTENCE;
        });
    }

    double odds_at(std::size_t place) const
    {
        return std::ranges::upper_bound(parts, place, {}, &std::pair<std::size_t, double>::first)->second;
    }

    // How much more it needs, or less, to be hers. That a text tells of a patient makes no datum of each
    // number.
    double beside_patient(std::size_t place) const
    {
        const double patient = has_sure_datum ? std::max(odds_at(place), 0.0) : odds_at(place);
        return 1.1 * std::min(patient, 0.0) + 0.2 * std::max(patient, 0.0);
    }

    // What nobody but its owner has: no judgement excuses it.
    static bool is_identifier(const DetectorMatch& match)
    {
        static constexpr const Rule* OTHERS[] = {
            &rules::PHONE_INTL,    &rules::PHONE_ES,   &rules::PHONE_US,       &rules::PHONE_ES_LABELLED,
            &rules::PHONE_ES_BARE, &rules::ADDRESS_ES, &rules::ADDRESS_JUDGED, &rules::ADDRESS_EN,
            &rules::EMAIL,         &rules::BIRTH_DATE, &rules::FILE_NUMBER};
        return std::ranges::find(OTHERS, match.rule) == std::end(OTHERS);
    }

    // Empties the span of a name that is nobody's.
    void settle(DetectorMatch& name, const Judged& person) const
    {
        const bool is_public = is_public_person(name.span.of(text));
        // Whoever has a public role may be ill as well.
        if (name.rule == &rules::NAME_PUBLIC) {
            if (person.is_patient && !is_public)
                name.rule = &rules::NAME_GIVEN_SURNAME_CLINICAL;
            return;
        }
        name.is_doubted = !person.is_patient || is_public;
        const bool is_guess = name.rule == &rules::NAME_LONE || name.rule == &rules::NAME_GIVEN_SURNAME ||
                              name.rule == &rules::NAME_JUDGED;
        const bool is_labelled = name.rule == &rules::NAME_FIELD || name.rule == &rules::NAME_PATIENT_CONTEXT;
        if (is_guess ? !person.is_somebody : !is_labelled && !person.is_titled)
            name.span.end = name.span.start;
        if (name.is_doubted)
            return;
        if (name.rule == &rules::NAME_GIVEN_SURNAME)
            name.rule = &rules::NAME_GIVEN_SURNAME_CLINICAL;
        else if (name.rule == &rules::NAME_TITLE_SINGLE)
            name.rule = &rules::NAME_TITLE_PRIVATE;
        else if (name.rule->name == rules::NAME_CALLED.name)
            name.rule = &rules::NAME_CALLED;
    }

    const std::string_view text;
    Matches& found;
    const Clues clues;
    const std::vector<Person> people;
    const Sentences sentences;
    // Of those that were asked about, that they tell of a patient.
    std::unordered_map<std::size_t, double> odds_of_sentences;
    // Of each of them, that he is a patient.
    std::vector<double> odds;
    // Whether a number or an address was found that is surely a patient's. Then she may be named as well.
    bool has_sure_datum = false;
    // Where each part of the text ends, and that it tells of a patient.
    std::vector<std::pair<std::size_t, double>> parts;
};

}

void weigh(const NameReader& reader, Matches& found)
{
    if (text::words(reader.text).size() < FEWEST_WORDS) {
        std::erase_if(found, [](const DetectorMatch& match) {
            return match.rule == &rules::ADDRESS_JUDGED || match.rule == &rules::SAID_NUMBER;
        });
        return;
    }
    Weighing weighing(reader, found);
    weighing.judge_data();
    weighing.judge_people();
    weighing.add_numbers();
    weighing.add_homes();
    weighing.add_rows();
    std::erase_if(found, [](const DetectorMatch& match) { return match.rule == &rules::SAID_NUMBER; });
}

}
