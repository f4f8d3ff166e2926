#include "core/text.h"
#include "privacy/detector/evidence.h"
#include "privacy/detector/homes.h"
#include "privacy/detector/name_context.h"
#include "privacy/detector/rules.h"
#include "privacy/detector/surroundings.h"
#include "privacy/detector/text_length.h"
#include "privacy/detector/words.h"

#include <algorithm>
#include <cmath>

namespace vellamor::privacy
{

namespace
{

// All are logarithms of odds. From here on a text is stopped for somebody or something.
constexpr double STOPS = -0.3;
// A long one tells of a patient among much else. There a whole name, by which she can be found, stops it
// sooner, and what may be anybody's or an institution's later: "la idea de Lucrecia", "calle Mayor, 5".
constexpr double STOPS_LONG_WHOLE_NAME = -2.1;
constexpr double STOPS_LONG_ONE_NAME = 0.6;
constexpr double STOPS_LONG_DATUM = 0;
// From here on it is offered to be hidden.
constexpr double HIDDEN = -2;
// What a rule has found is offered sooner, for it has the form of such a datum.
constexpr double FOUND = -3;
// So is a name, and nearly each one where somebody is a patient: others may be her relatives.
constexpr double NAMED = -2.5;
constexpr double NAMED_BESIDE_PATIENT = -8;

// Where less is said, there is nothing to judge by.
constexpr std::size_t FEWEST_WORDS = 10;

// "Pepa, un personaje inventado", "caso ficticio. Ana García", "la llamaremos Rosa", "Rosa (nombre
// cambiado)". Of whom that is said once is nobody, and so is whoever a tale is about.
class Invented
{
public:
    explicit Invented(std::string_view text)
        : text(text), invented(invented_word().find_all(text)), cases(invented_case().find_all(text))
    {
    }

    bool is(const Span& name) const
    {
        static const Pattern called(
            R"( (?i) \b (?: llamar (?: é | emos | l[aoe]s? ) | llam[eé]mosl[aoe]s? | (?<! me \h ) llamo
            | (?: l[aoe] | les ) \h (?: pongo | puse | pusimos | ponemos | pondr[eé] (?: mos )? ) | con \h el \h nombre \h de
            | rebauti (?: c[eé] | zo | zamos | zad[oa] \h como ) | pongamos \h que \h se \h llama )
            \h [«"“]? (?: (?: don | doña | señora? ) \h )? $ )");
        static const Pattern changed(
            R"( (?i) ^ [\h»”",(\[–-]{1,4} (?: (?: aunque | que ) \h )? (?: es \h (?: un \h )? )?
            (?: nombre \h (?: cambiado | ficticio | falso | figurado | supuesto | inventado | simulado )
            | no \h (?: se \h llama | es \h su \h (?: verdadero \h )? nombre | es \h el \h nombre ) ) )");
        constexpr std::size_t BESIDE = 60;
        return is_near(invented, name, ".\n") || is_near(cases, name, "") ||
               called.occurs_in(before(text, name.start, 40)) ||
               changed.occurs_in(after(text, name.end, BESIDE));
    }

private:
    // Nothing that ends what was said of the one may stand between them.
    bool is_near(const std::vector<Match>& places, const Span& name, std::string_view ends) const
    {
        constexpr std::size_t NEAR = 80;
        const auto start_of = [](const Match& place) { return place[0].start; };
        auto place = std::ranges::lower_bound(places, name.start - std::min(name.start, NEAR), {}, start_of);
        for (; place != places.end() && start_of(*place) < name.end + NEAR; ++place) {
            const Span between{std::min((*place)[0].end, name.end), std::max(start_of(*place), name.start)};
            if (between.start <= between.end &&
                between.of(text).find_first_of(ends) == std::string_view::npos)
                return true;
        }
        return false;
    }

    static const Pattern& invented_word()
    {
        static const Pattern word(
            R"( (?i) \b (?: (?: inventad | fictici | imaginari ) [oa] s? | invento | inventamos | inventar(?:me|nos)? ) \b )");
        return word;
    }

    // Whoever is named next belongs to it.
    static const Pattern& invented_case()
    {
        static const Pattern words(
            R"( (?i) \b (?: casos? | pacientes? | informe | historia | ficha | ejemplo ) \h
            (?: cl[ií]nic[oa] \h )? (?: (?: inventad | fictici | imaginari | simulad ) [oa] s?
            | de \h (?: ejemplo | mentira | prueba ) ) \b | \b (?: érase | había ) \h una \h vez \b )");
        return words;
    }

    const std::string_view text;
    const std::vector<Match> invented;
    const std::vector<Match> cases;
};

class Weighing
{
public:
    Weighing(const NameReader& reader, Matches& found)
        : text(reader.text), found(found), evidence(reader, found), length(how_long(reader.text)),
          stops(std::lerp(STOPS, STOPS_LONG_DATUM, length))
    {
    }

    // Whoever is named in several places is the same everywhere.
    void judge_people()
    {
        const Invented invented(text);
        std::vector<double> odds_of_people;
        for (std::size_t person = 0; person < evidence.everybody().size(); ++person)
            odds_of_people.push_back(evidence.judge(person));
        std::vector<bool> stop;
        for (std::size_t person = 0; person < odds_of_people.size(); ++person)
            stop.push_back(odds_of_people[person] > stops_for(evidence.everybody()[person]));
        const bool is_stopped = std::ranges::find(stop, true) != stop.end();
        std::vector<std::pair<Span, Judged>> places;
        for (std::size_t person = 0; person < evidence.everybody().size(); ++person) {
            const auto& names = evidence.everybody()[person].names;
            const auto is_any = [&](const auto& is_it) { return std::ranges::any_of(names, is_it); };
            const double odds = odds_of_people[person];
            const Judged judged{
                .is_patient = stop[person] && !is_any([&](const Span& name) { return invented.is(name); }),
                // "Mi vecina Carmen Ortega": whatever else the text tells, as the instruction for an AI.
                .is_somebody = odds > (is_stopped ? NAMED_BESIDE_PATIENT : NAMED) ||
                               is_any([&](const Span& name) { return follows_relative(text, name.start); })};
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
        drop_emptied();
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
        std::vector<Span> identifiers;
        for (const DetectorMatch& match : found)
            if (match.rule->category != PrivacyCategory::PERSON_NAME && is_identifier(match) &&
                match.severity() == PrivacySeverity::CRITICAL)
                identifiers.push_back(match.span);
        // "Vive en la calle Mayor 5 y su DNI es…": of the same person
        const auto is_beside_identifier = [&](const Span& datum) {
            constexpr std::size_t BESIDE = 40;
            return std::ranges::any_of(identifiers, [&](const Span& identifier) {
                return identifier.start < datum.end + BESIDE && datum.start < identifier.end + BESIDE;
            });
        };
        for (DetectorMatch& match : found) {
            if (match.severity() == PrivacySeverity::LOW ||
                match.rule->category == PrivacyCategory::PERSON_NAME || is_identifier(match) ||
                is_beside_identifier(match.span))
                continue;
            const double odds = evidence.judge({asked_find(match)}).front();
            match.is_doubted = odds < stops;
            if (odds < FOUND)
                match.span.end = match.span.start;
        }
        drop_emptied();
    }

    void add_numbers()
    {
        // For each byte the number of the find that it belongs to, from 1.
        std::vector<std::uint32_t> find_at(text.size());
        for (std::size_t find = 0; find < found.size(); ++find)
            std::fill(find_at.begin() + found[find].span.start, find_at.begin() + found[find].span.end,
                      find + 1);
        const auto asked = asked_numbers(text, found);
        const std::vector<double> odds = evidence.judge(asked);
        for (std::size_t number = 0; number < asked.size(); ++number) {
            const Span& span = asked[number].span;
            if (odds[number] < HIDDEN || is_in_name_of_file(span))
                continue;
            const auto end = find_at.begin() + span.end;
            const auto known =
                std::find_if(find_at.begin() + span.start, end, [](std::uint32_t find) { return find > 0; });
            const Rule* const rule = known == end ? nullptr : found[*known - 1].rule;
            if (!rule || rule == &rules::SAID_NUMBER)
                found.push_back({&rules::NUMBER_JUDGED, span});
            // "LACASA 2044177": what seems to be a name leaves the digits free.
            else if (const std::size_t digits = text.find_first_of("0123456789", span.start);
                     rule->category == PrivacyCategory::PERSON_NAME && digits < span.end &&
                     found[*known - 1].span.end <= digits)
                found.push_back({&rules::NUMBER_JUDGED, {digits, span.end}});
            else if (rule == &rules::BED_ROOM)
                found.push_back({&rules::BED_ROOM_OF_PATIENT, span});
            else if ((rule == &rules::DATE || rule == &rules::DATE_TEXT) && odds[number] > stops)
                found.push_back({&rules::BIRTH_DATE_UNSURE, span});
        }
    }

    // Ways to a home have no form: "la que está sola, subiendo a la ermita". Only where a patient may be
    // meant.
    void add_homes()
    {
        if (!evidence.may_tell_of_patient())
            return;
        std::vector<Span> taken;
        for (const DetectorMatch& match : found)
            if (match.severity() != PrivacySeverity::LOW)
                taken.push_back(match.span);
        std::ranges::sort(taken);
        for (const Span& home : find_homes(text, evidence.all_clues()))
            add_free_parts(home, taken);
    }

    // Nor have the numbers of a bed, of a sample or of a birthday.
    void add_rows()
    {
        if (!evidence.may_tell_of_patient())
            return;
        std::vector<bool> is_taken(text.size());
        for (const DetectorMatch& match : found)
            if (match.severity() != PrivacySeverity::LOW && !is_code(match))
                std::fill(is_taken.begin() + match.span.start, is_taken.begin() + match.span.end, true);
        const auto asked = asked_rows(text);
        const std::vector<double> odds = evidence.judge(asked);
        for (std::size_t row = 0; row < asked.size(); ++row) {
            const Span& span = asked[row].span;
            const auto end = is_taken.begin() + span.end;
            if (odds[row] > HIDDEN && !is_in_name_of_file(span) &&
                std::find(is_taken.begin() + span.start, end, true) == end)
                found.push_back({&rules::NUMBER_JUDGED, span});
        }
    }

private:
    double stops_for(const Person& person) const
    {
        const bool is_whole = std::ranges::any_of(
            person.names, [&](const Span& name) { return text::words(name.of(text)).size() > 1; });
        return std::lerp(STOPS, is_whole ? STOPS_LONG_WHOLE_NAME : STOPS_LONG_ONE_NAME, length);
    }

    struct Judged {
        bool is_patient = false;
        // Otherwise the name is left alone.
        bool is_somebody = false;
    };

    void drop_emptied()
    {
        std::erase_if(found, [](const DetectorMatch& match) { return match.span.size() == 0; });
    }

    // "A7_0123456.MOV", "C0021.MP4"
    bool is_in_name_of_file(const Span& number) const
    {
        static const Pattern next(R"( ^ \. (?: [A-Z][A-Z\d]{2,3} | [a-z][a-z\d]{2,3} ) \b )");
        static const Pattern end(R"( \d \. [A-Z][A-Z\d]{2} $ )");
        return next.occurs_in(after(text, number.end, 5)) || end.occurs_in(number.of(text));
    }

    // "DVX 770318 R"
    bool is_code(const DetectorMatch& name) const
    {
        constexpr std::size_t LONGEST_CODE = 4;
        return name.rule == &rules::NAME_JUDGED && name.span.size() <= LONGEST_CODE &&
               name.span.end + 1 < text.size() && text::is_digit(text[name.span.end + 1]);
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
            if (person.is_somebody && !is_public)
                name.rule =
                    person.is_patient ? &rules::NAME_GIVEN_SURNAME_CLINICAL : &rules::NAME_GIVEN_SURNAME;
            return;
        }
        const bool is_in_table = name.rule == &rules::NAME_IN_TABLE;
        name.is_doubted = (!person.is_patient && !is_in_table) || is_public;
        const bool is_labelled =
            is_in_table || name.rule == &rules::NAME_FIELD || name.rule == &rules::NAME_PATIENT_CONTEXT;
        if (!is_labelled && !person.is_somebody)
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
    const Evidence evidence;
    // From 0 to 1.
    const double length;
    const double stops;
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
