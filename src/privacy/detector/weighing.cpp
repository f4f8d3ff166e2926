#include "core/text.h"
#include "privacy/detector/judgement.h"
#include "privacy/detector/name_context.h"
#include "privacy/detector/rules.h"
#include "privacy/detector/surroundings.h"
#include "privacy/detector/words.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <unordered_set>

namespace vellamor::privacy
{

namespace
{

// All are logarithms of odds. A word that joins a name needs less than one alone.
constexpr double NAME = -3;
constexpr double JOINED_NAME = -3.5;
constexpr double LONE_ADDRESS = -3;
constexpr double NUMBER = -1.5;
constexpr double NUMBER_BESIDE_PATIENT = -4.5;
constexpr double SURE_BIRTH_DATE = 1;
// From here on a text is stopped for somebody's name, and below this a name that nothing but its words tells
// is left alone: less is enough where a patient is spoken of.
constexpr double PATIENT = -2;
constexpr double SOMEBODY = -8;
constexpr double SOMEBODY_BESIDE_PATIENT = -14;
// Who names many people thanks them, quotes them or tells of their work, and the more so the less is said of
// each.
constexpr double CROWD = 3;
constexpr double LENGTH = 3.5;
constexpr double SHORT_TEXT = 600;
// How much less a word needs that stands beside a known name.
constexpr double BESIDE_NAME = 4;
// That a passage tells of a patient makes no name of each of its words.
constexpr double MOST_OF_PASSAGE = 2;
constexpr double MOST_OF_PASSAGE_FOR_WORD = 1.5;
constexpr double MOST_OF_PASSAGE_FOR_ADDRESS = 1;
// Nor may the prose around a patient speak against her for ever.
constexpr double LEAST_OF_PASSAGE = -3;
// Below these, what a rule has found is doubted.
constexpr double SURE_FIND = 2.5;
constexpr double SURE_EMAIL = -1;
// Even with a label it is nobody's to hide.
constexpr double LABELLED = -2;
// "René Favaloro nació en La Plata el 12 de julio de 1923"
constexpr double ANYBODYS_BIRTH = -2;
// Where a passage has less, what is doubted is an institution's, and offered to everybody.
constexpr double SOME_PATIENT = -3;
constexpr double SOME_HOME = -0.75;
// How much less is enough in a text that tells of a patient: it may be where she lives.
constexpr double BESIDE_PATIENT = 6;

constexpr std::size_t MOST_JOINED = 8;
// Within how many bytes data are of one patient.
constexpr std::size_t ONE_PATIENT = 200;
constexpr std::size_t FEWEST_LETTERS = 4;

// Where less is said, there is nothing to judge by.
constexpr std::size_t FEWEST_WORDS = 10;

// "secretaria@…", "citas.externas@…"
bool is_office(std::string_view address)
{
    static const Pattern office(
        R"( (?i) ^ (?: secretar | info | dp[do]\b | rrhh | personal\b | aten | contacto
        | citas? | admi[ns] | gerencia | direcci | formaci | docencia | congreso | jornadas | prensa | casting
        | comunicaci | soporte | farmacia | urgencias | consulta | hola\b | buzon | registro | calidad
        | biblioteca | investiga | comite | ceic? | ensayos | inscrip | cursos? | reservas | sac\b | oficina
        | servicio | unidad | \p{L}+logia\b | pediatria | vigilancia | canal | segundaopinion | selecci | empleo | bolsa | correo | web | marketing | eventos
        | taller | gu[ií]as?\b | equipo | podcast | bolet[ií]n | newsletter | redaccion | suscrip | ventas | pedidos
        | [^@]* secretar )
        # Who writes from there works there.
        | @ \S* (?: hospital | salud | sanidad | clinic | medic | farma | \b uni(?:v|\p{L}*\.) | \.edu | fundacion | asociacion | sociedad
            | congreso | colegio | federacion | ministerio | junta | ayto | ayuntamiento | \b gob | editorial | revista | agencia ) )");
    return office.occurs_in(address);
}

// "Farmacia Ruiz, Plaza Mayor 4. Teléfono 975 21 00 00". Once somebody is spoken of, it may be theirs: "el
// hospital llamará a la hija, tel. …"
bool follows_institution(std::string_view text, const Span& find)
{
    static const Pattern institution(
        R"( (?i) \b (?: hospital | cl[ií]nica | centro | ambulatorio | consult(?: a | orio )
        | farmacia | servicio | secci[oó]n | unidad | universidad | facultad | colegio | escuela | instituto | fundaci[oó]n
        | asociaci[oó]n | federaci[oó]n | sociedad | ayuntamiento | ministerio | consejer[ií]a | biblioteca | laboratorio
        | empresa | proveedor | estudio | despacho | oficina | secretar[ií]a | inform[aá]tica | citas? | s\.\h?[la]\.
        | local | sede | catastr\p{L}+ | organizaci[oó]n | programa | radio | emisora | editorial
            | toxicolog[ií]a ) \b
        (?: (?! \b (?: pacientes? | usuari[oa] | señora? | sr[a]?\. | d(?: on | oña | ña\. ) | hij[oa] | niet[oa] | sobrin[oa]
            | madre | padre | espos[oa] | marido | mujer | herman[oa] | vecin[oa] | cuidador\p{L}* | familia\p{L}* | casa
            | domicilio | m[ií] | interesad[oa] ) \b ) (?s: . ) )*+ $ )");
    return institution.occurs_in(before(text, find.start, 160));
}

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
        static const Pattern word(R"( (?i) \b (?: inventad | fictici | imaginari ) [oa] s? \b )");
        return word;
    }

    const std::string_view text;
    const std::vector<Match> places;
};

class Weighing
{
public:
    Weighing(const NameReader& reader, Matches& found)
        : text(reader.text), words(reader.words), found(found), clues(text, found),
          passages(asked_passages(text)), passage_odds(passages.size()),
          name_odds(judge(clues, asked_names(words)))
    {
        remember_places();
    }

    // Names that no rule finds.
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
            // Who presents, writes or signs is no patient, unless the passage is about one.
            if (!is_place && !is_public_person(name.of(text)) && !names_a_thing(text, name) &&
                (odds_of_passage(name.start) > 0 || (!has_public_role(text, name) && !is_cited(text, name))))
                add_name(name);
        }
    }

    // Whether somebody is a patient tells all that is said wherever the name stands, taken together: a guest
    // who was introduced once may speak of illnesses from then on.
    void judge_people()
    {
        std::vector<DetectorMatch*> people;
        std::vector<Asked> asked;
        for (DetectorMatch& match : found)
            if (match.rule->category == PrivacyCategory::PERSON_NAME &&
                (match.rule != &rules::NAME_PUBLIC || !is_public_person(match.span.of(text)))) {
                people.push_back(&match);
                asked.push_back(asked_person(words, match.span));
            }
        const auto known = people_of(asked);
        const bool tells_of_patient = std::ranges::any_of(known, &Person::is_patient);
        for (std::size_t person = 0; person < people.size(); ++person)
            settle(*people[person], known[person], tells_of_patient);
        std::erase_if(found, [](const DetectorMatch& match) { return match.span.size() == 0; });
    }

    // What rather belongs to an institution is no reason to stop a text. Where one datum is surely a
    // patient's, those around it are as well.
    void doubt()
    {
        const auto odds = judge(clues, asked_finds(found));
        std::vector<std::size_t> sure;
        for (std::size_t find = 0; find < odds.size(); ++find) {
            DetectorMatch& match = found[find];
            if (match.severity() != PrivacySeverity::CRITICAL)
                continue;
            if (match.rule->category != PrivacyCategory::PERSON_NAME) {
                const double total = odds[find] + odds_of_passage(match.span.start);
                match.is_doubted = is_of_office(match) || total < least_odds(match);
            }
            if (!match.is_doubted)
                sure.push_back(match.span.start);
        }
        std::ranges::sort(sure);
        for (DetectorMatch& match : found) {
            if (!match.is_doubted || match.rule->category == PrivacyCategory::PERSON_NAME)
                continue;
            const std::size_t first = match.span.start - std::min(match.span.start, ONE_PATIENT);
            const auto near = std::ranges::lower_bound(sure, first);
            if (near != sure.end() && *near < match.span.end + ONE_PATIENT)
                match.is_doubted = is_of_office(match);
        }
    }

    void drop_what_is_nobodys()
    {
        is_about_patient = std::ranges::any_of(
            found, [](const DetectorMatch& match) { return match.severity() == PrivacySeverity::CRITICAL; });
        const double less = is_about_patient ? BESIDE_PATIENT : 0;
        std::erase_if(found, [&](const DetectorMatch& match) {
            const double passage = odds_of_passage(match.span.start);
            const auto odds = [&] { return judge(clues, asked_finds({match})).front(); };
            if (match.rule == &rules::ADDRESS_JUDGED)
                return odds() + std::min(passage, MOST_OF_PASSAGE_FOR_ADDRESS) < LONE_ADDRESS - less / 2;
            if (match.rule == &rules::BIRTH_DATE && match.is_doubted)
                return true;
            const PrivacyCategory category = match.rule->category;
            // Whoever is asked to write to a person may still be told whose address it is.
            const bool is_contact = is_of_office(match) || category == PrivacyCategory::PHONE ||
                                    category == PrivacyCategory::ADDRESS;
            return is_contact && match.is_doubted && match.rule != &rules::PHONE_ES_LABELLED &&
                   (category == PrivacyCategory::ADDRESS ? odds() + passage < SOME_HOME - less
                                                         : passage < SOME_PATIENT - less);
        });
        remember_places();
    }

    void add_numbers()
    {
        const auto asked = asked_numbers(text, found);
        const auto odds = judge(clues, asked);
        for (std::size_t number = 0; number < asked.size(); ++number) {
            const Span& span = asked[number].span;
            const double total = odds[number] + odds_of_passage(span.start);
            const DetectorMatch* const known = find_in(span);
            const double least = is_about_patient ? NUMBER_BESIDE_PATIENT : NUMBER;
            if (!known && total > least)
                found.push_back({&rules::NUMBER_JUDGED, span});
            else if (known && (known->rule == &rules::DATE || known->rule == &rules::DATE_TEXT) &&
                     total > SURE_BIRTH_DATE)
                found.push_back({&rules::BIRTH_DATE_UNSURE, span});
            else if (known && known->rule == &rules::BED_ROOM && total > least)
                found.push_back({&rules::BED_ROOM_OF_PATIENT, span});
        }
    }

private:
    void remember_places()
    {
        find_at.assign(text.size(), 0);
        for (std::size_t find = 0; find < found.size(); ++find)
            std::fill(find_at.begin() + found[find].span.start, find_at.begin() + found[find].span.end,
                      find + 1);
    }

    template <class Take>
    void for_words_of(const Span& name, const Take& take) const
    {
        const auto start_of = [](const NameWord& word) { return word.span.start; };
        for (auto word = std::ranges::lower_bound(words, name.start, {}, start_of);
             word != words.end() && word->span.start < name.end; ++word)
            take(*word);
    }

    struct Person {
        // That what is said of somebody is said of a patient.
        double odds = 0;
        // The same for one place: a name that stands often is no less somebody's.
        double odds_of_place = 0;
        // In this text, where others are named as well.
        bool is_patient = false;
    };

    // Names that share a word are one person's.
    std::vector<Person> people_of(const std::vector<Asked>& names) const
    {
        struct Said {
            double odds = 0;
            std::size_t times = 0;
            bool is_invented = false;
        };

        std::unordered_map<std::string, Said> said;
        std::vector<double> here_alone;
        const auto odds = judge(clues, names);
        const Invented invented(text);
        for (std::size_t name = 0; name < names.size(); ++name) {
            const Span& span = names[name].span;
            const double here =
                odds[name] + odds_of_name(span) + std::max(odds_of_passage(span.start), LEAST_OF_PASSAGE);
            here_alone.push_back(here);
            const bool is_invented = invented.is(span);
            for_words_of(span, [&](const NameWord& word) {
                Said& known = said[plain_latin(word.span.of(text))];
                known.odds += here;
                ++known.times;
                known.is_invented |= is_invented;
            });
        }
        std::vector<Person> people;
        std::unordered_set<const Said*> different;
        for (std::size_t name = 0; name < names.size(); ++name) {
            const Said* most = nullptr;
            bool is_invented = false;
            for_words_of(names[name].span, [&](const NameWord& word) {
                const Said& known = said[plain_latin(word.span.of(text))];
                is_invented |= known.is_invented;
                if (!most || known.times > most->times)
                    most = &known;
            });
            different.insert(most);
            // What is said again and again is no new proof each time.
            people.push_back({.odds = most ? most->odds / std::sqrt(most->times) : here_alone[name],
                              .odds_of_place = most ? most->odds / most->times : here_alone[name],
                              .is_patient = !is_invented});
        }
        const double length = std::max(static_cast<double>(text.size()) / SHORT_TEXT, 1.0);
        const double least =
            PATIENT - LENGTH * std::log(length) + CROWD * std::log(std::max<double>(different.size(), 1));
        for (Person& person : people)
            person.is_patient &= person.odds > least;
        return people;
    }

    // Empties the span of a name that is nobody's.
    void settle(DetectorMatch& name, const Person& person, bool tells_of_patient) const
    {
        // Whoever has a public role may be ill as well.
        if (name.rule == &rules::NAME_PUBLIC) {
            if (person.is_patient)
                name.rule = &rules::NAME_GIVEN_SURNAME_CLINICAL;
            return;
        }
        name.is_doubted = !person.is_patient || is_public_person(name.span.of(text));
        const bool is_guess = name.rule == &rules::NAME_LONE || name.rule == &rules::NAME_GIVEN_SURNAME ||
                              name.rule == &rules::NAME_JUDGED;
        if (is_guess && person.odds_of_place < (tells_of_patient ? SOMEBODY_BESIDE_PATIENT : SOMEBODY))
            name.span.end = name.span.start;
        if (name.is_doubted)
            return;
        if (name.rule == &rules::NAME_GIVEN_SURNAME)
            name.rule = &rules::NAME_GIVEN_SURNAME_CLINICAL;
        else if (name.rule == &rules::NAME_TITLE_SINGLE)
            name.rule = &rules::NAME_TITLE_PRIVATE;
        else if (name.rule == &rules::NAME_JUDGED)
            name.rule = &rules::NAME_JUDGED_SURE;
        else if (name.rule->name == rules::NAME_CALLED.name)
            name.rule = &rules::NAME_CALLED;
    }

    std::size_t passage_at(std::size_t place) const
    {
        return std::ranges::upper_bound(passages, place, {}, &Asked::sentence) - passages.begin() - 1;
    }

    // Whether the passage around it tells of a patient at all. A name in a list of speakers is none's.
    double odds_of_passage(std::size_t place) const
    {
        const std::size_t passage = passage_at(place);
        // Most passages name nobody and are never asked for.
        std::optional<double>& odds = passage_odds[passage];
        if (!odds)
            odds = judge(clues, {passages[passage]}).front();
        return *odds;
    }

    bool joins(std::size_t word) const
    {
        return words[word].link == NameWord::Link::BLANK || words[word].link == NameWord::Link::PARTICLE;
    }

    // "Ítalo Bressan": two capitalised words of which one is known as a name, or neither as anything else.
    bool is_beside_name(std::size_t word) const
    {
        const auto is_pair = [&](std::size_t second) {
            if (second == 0 || second >= words.size() || words[second].link != NameWord::Link::BLANK)
                return false;
            const auto may_belong = [](const NameWord& word) {
                return word.shape == NameWord::Shape::CAPITALISED && !word.known.is_no_name;
            };
            const NameWord& first = words[second - 1];
            const bool is_known = first.known.is_name() || words[second].known.is_name();
            const bool is_ordinary = first.known.is_ordinary || words[second].known.is_ordinary;
            return may_belong(first) && may_belong(words[second]) && (is_known || !is_ordinary);
        };
        return is_pair(word) || is_pair(word + 1);
    }

    // Of a few letters, only what is known as a name: a picture's text is full of misread ones.
    bool may_be_name(std::size_t word, double least) const
    {
        const auto& [span, shape, link, known] = words[word];
        const double most =
            known.is_ordinary && !known.is_sure_name() ? MOST_OF_PASSAGE_FOR_WORD : MOST_OF_PASSAGE;
        if (is_beside_name(word))
            least -= BESIDE_NAME;
        return name_odds[word] + most > least && !known.is_no_name &&
               (known.is_name() || text::length(span.of(text)) >= FEWEST_LETTERS) &&
               name_odds[word] + std::min(odds_of_passage(span.start), most) > least;
    }

    bool is_of_office(const DetectorMatch& match) const
    {
        return match.rule == &rules::EMAIL && is_office(match.span.of(text));
    }

    bool is_mobile(const DetectorMatch& match) const
    {
        return text[match.span.start] == '6' || text[match.span.start] == '7';
    }

    // What has neither a label nor a form of its own is doubted soon. A labelled telephone may be that of an
    // institution which is named before it.
    double least_odds(const DetectorMatch& match) const
    {
        static constexpr const Rule* UNSURE[] = {&rules::PHONE_INTL,     &rules::PHONE_ES,
                                                 &rules::PHONE_US,       &rules::ADDRESS_ES,
                                                 &rules::ADDRESS_JUDGED, &rules::ADDRESS_EN};
        if (match.rule == &rules::EMAIL)
            return SURE_EMAIL;
        constexpr double NEVER = std::numeric_limits<double>::lowest();
        if (match.rule == &rules::BIRTH_DATE)
            return ANYBODYS_BIRTH;
        if (match.rule == &rules::ADDRESS_ES && is_home(text, match.span))
            return LABELLED;
        if (match.rule == &rules::PHONE_ES_LABELLED)
            return !is_mobile(match) && follows_institution(text, match.span) ? SURE_FIND : LABELLED;
        return std::ranges::find(UNSURE, match.rule) != std::end(UNSURE) ? SURE_FIND : NEVER;
    }

    // Those of its best word.
    double odds_of_name(const Span& span) const
    {
        const auto start_of = [](const NameWord& word) { return word.span.start; };
        double best = std::numeric_limits<double>::lowest();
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

    // A rule may have found a part of it already.
    void add_name(const Span& name)
    {
        // However much of a patient the text tells, "García et al." is an author.
        if (is_cited(text, name))
            return;
        DetectorMatch* const known = find_in(name);
        if (!known || known->rule->category != PrivacyCategory::PERSON_NAME ||
            known->severity() == PrivacySeverity::LOW)
            found.push_back({&rules::NAME_JUDGED, name});
        else
            known->span = {std::min(known->span.start, name.start), std::max(known->span.end, name.end)};
    }

    const std::string_view text;
    const std::vector<NameWord>& words;
    Matches& found;
    const Clues clues;
    const std::vector<Asked> passages;
    mutable std::vector<std::optional<double>> passage_odds;
    const std::vector<double> name_odds;
    // Known once the names and numbers of the rules were judged.
    bool is_about_patient = false;
    // For each byte the number of the find that it belongs to, from 1.
    std::vector<std::uint32_t> find_at;
};

}

void weigh(const NameReader& reader, Matches& found)
{
    if (text::words(reader.text).size() < FEWEST_WORDS) {
        std::erase_if(found, [](const DetectorMatch& match) { return match.rule == &rules::ADDRESS_JUDGED; });
        return;
    }
    Weighing weighing(reader, found);
    weighing.add_names();
    weighing.judge_people();
    weighing.doubt();
    weighing.drop_what_is_nobodys();
    weighing.add_numbers();
}

}
