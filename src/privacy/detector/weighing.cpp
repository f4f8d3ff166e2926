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
constexpr double LONE_NAME = -1.5;
constexpr double FULL_NAME = -2.5;
constexpr double LONE_ADDRESS = -2;
constexpr double NUMBER = -0.5;
constexpr double SURE_BIRTH_DATE = 1;
// From here on a name is surely a patient's: what the word, and what word and passage together must have.
constexpr double SURE_WORD = -2;
constexpr double SURE_NAME = -0.4;
// Who has a public role is a patient only where the passage leaves no doubt: "Juan Gil, periodista, VIH
// negativo".
constexpr double SURE_PASSAGE = 1;
// That a passage tells of a patient makes no name of each of its words.
constexpr double MOST_OF_PASSAGE = 2;
constexpr double MOST_OF_PASSAGE_FOR_WORD = 1.5;
constexpr double MOST_OF_PASSAGE_FOR_ADDRESS = 1;
// Below these, what a rule has found is doubted.
constexpr double SURE_FIND = 2.5;
constexpr double SURE_OWNER = 1.5;
// Even with a label or a title it is nobody's to hide: "Dña. Ana Gil, gerente", "me llamo Ana y soy matrona"
constexpr double LABELLED = -2;
// "René Favaloro nació en La Plata el 12 de julio de 1923"
constexpr double ANYBODYS_BIRTH = -2;
// Where a passage has less, what is doubted is an institution's, and offered to everybody.
constexpr double SOME_PATIENT = -1;
constexpr double SOME_HOME = -0.75;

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

// "Hola, Sergi:", "Gracias, don Aurelio"
bool is_greeted(std::string_view text, const Span& name)
{
    static const Pattern greeting(
        R"( (?i) \b (?: hola | buen[oa]s \s (?: d[ií]as | tardes | noches ) | querid[oa]s? | estimad[oa]s?
            | gracias
        | saludos? | abrazos? | besos ) ,? \s (?: (?: a | para | don | doña ) \s )? $ )");
    return greeting.occurs_in(before(text, name.start, 32));
}

class Weighing
{
public:
    Weighing(const NameReader& reader, Matches& found)
        : text(reader.text), words(reader.words), found(found), clues(text, found),
          passages(asked_passages(text)), passage_odds(judge(clues, passages)),
          name_odds(judge(clues, asked_names(words)))
    {
    }

    // What rather belongs to an institution or to somebody known is no reason to stop a text. Where one datum
    // is surely a patient's, those around it are as well.
    void doubt()
    {
        const auto odds = judge(clues, asked_finds(found));
        std::vector<std::size_t> sure;
        for (std::size_t find = 0; find < odds.size(); ++find) {
            DetectorMatch& match = found[find];
            if (match.severity() != PrivacySeverity::CRITICAL)
                continue;
            const double total = odds[find] + odds_of_passage(match.span.start);
            match.is_doubted = is_public(match) || total < least_odds(match);
            if (!match.is_doubted && (total >= SURE_FIND || least_odds(match) < SURE_OWNER))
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

    // Of a name that nothing but a list of names tells, what stands around it has to speak for a patient.
    void drop_what_is_nobodys()
    {
        std::erase_if(found, [&](const DetectorMatch& match) {
            const double passage = odds_of_passage(match.span.start);
            if (match.rule == &rules::NAME_LONE)
                return odds_of_name(match.span) + passage < LONE_NAME;
            if (match.rule == &rules::NAME_GIVEN_SURNAME)
                return odds_of_name(match.span) + passage < FULL_NAME;
            const auto odds = [&] { return judge(clues, asked_finds({match})).front(); };
            if (match.rule == &rules::ADDRESS_JUDGED)
                return odds() + std::min(passage, MOST_OF_PASSAGE_FOR_ADDRESS) < LONE_ADDRESS;
            if (match.rule == &rules::BIRTH_DATE && match.is_doubted)
                return true;
            const PrivacyCategory category = match.rule->category;
            const bool is_contact = category == PrivacyCategory::EMAIL ||
                                    category == PrivacyCategory::PHONE ||
                                    category == PrivacyCategory::ADDRESS;
            return is_contact && match.is_doubted && match.rule != &rules::PHONE_ES_LABELLED &&
                   (category == PrivacyCategory::ADDRESS ? odds() + passage < SOME_HOME
                                                         : passage < SOME_PATIENT);
        });
        find_at.assign(text.size(), 0);
        for (std::size_t find = 0; find < found.size(); ++find)
            std::fill(find_at.begin() + found[find].span.start, find_at.begin() + found[find].span.end,
                      find + 1);
    }

    void add_numbers()
    {
        const auto asked = asked_numbers(text);
        const auto odds = judge(clues, asked);
        for (std::size_t number = 0; number < asked.size(); ++number) {
            const Span& span = asked[number].span;
            const double total = odds[number] + odds_of_passage(span.start);
            const DetectorMatch* const known = find_in(span);
            if (!known && total > NUMBER)
                found.push_back({&rules::NUMBER_JUDGED, span});
            else if (known && known->rule == &rules::DATE && total > SURE_BIRTH_DATE)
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
            const double odds = odds_of_name(name);
            const double passage = odds_of_passage(name.start);
            // Who presents, writes, signs or is greeted is no patient, unless the passage is about one.
            const bool has_role = passage <= SURE_PASSAGE && has_public_role(text, name);
            const bool is_sure = odds > SURE_WORD && odds + passage > SURE_NAME && !is_any_word(first, word);
            const bool is_place = first == word && !words[word].known.is_given_name && is_home(text, name);
            if (!is_place && !is_public_person(name.of(text)) && !names_a_thing(text, name) &&
                (passage > 0 || (!has_role && !is_cited(text, name))))
                add_name(name, is_sure && !has_role && (passage > SURE_PASSAGE || !is_greeted(text, name)));
        }
    }

private:
    // Whether the passage around it tells of a patient at all. A name in a list of speakers is none's.
    double odds_of_passage(std::size_t place) const
    {
        const auto next = std::ranges::upper_bound(passages, place, {}, &Asked::sentence);
        return passage_odds[next - passages.begin() - 1];
    }

    bool joins(std::size_t word) const
    {
        return words[word].link == NameWord::Link::BLANK || words[word].link == NameWord::Link::PARTICLE;
    }

    // Of a few letters, only what is known as a name: a picture's text is full of misread ones.
    bool may_be_name(std::size_t word, double least) const
    {
        const auto& [span, shape, link, known] = words[word];
        const double most =
            known.is_ordinary && !known.is_sure_name() ? MOST_OF_PASSAGE_FOR_WORD : MOST_OF_PASSAGE;
        return name_odds[word] + std::min(odds_of_passage(span.start), most) > least && !known.is_no_name &&
               (known.is_name() || text::length(span.of(text)) >= FEWEST_LETTERS);
    }

    // "CORTES YA HECHOS", "Bueno, se come la córnea": a lone word in capitals or of every day may be
    // anything.
    bool is_any_word(std::size_t first, std::size_t last) const
    {
        return first == last && !words[first].known.is_given_name &&
               (words[first].shape == NameWord::Shape::CAPITALS || words[first].known.is_everyday);
    }

    bool is_public(const DetectorMatch& match) const
    {
        const std::string_view data = match.span.of(text);
        return (match.rule == &rules::EMAIL && is_of_office(data)) ||
               (match.rule->category == PrivacyCategory::PERSON_NAME && is_public_person(data));
    }

    bool is_mobile(const DetectorMatch& match) const
    {
        return text[match.span.start] == '6' || text[match.span.start] == '7';
    }

    // What has neither a label nor a form of its own is doubted soon. A labelled telephone may be that of an
    // institution which is named before it, and a clinical word nearby tells of somebody, not of a patient.
    double least_odds(const DetectorMatch& match) const
    {
        static constexpr const Rule* UNSURE[] = {
            &rules::PHONE_INTL,     &rules::PHONE_ES,   &rules::PHONE_US,  &rules::ADDRESS_ES,
            &rules::ADDRESS_JUDGED, &rules::ADDRESS_EN, &rules::NAME_LONE, &rules::QUASI_IDENTIFIERS_3};
        static constexpr const Rule* OFTEN_LABELLED[] = {
            &rules::EMAIL,       &rules::PHONE_ES_LABELLED,    &rules::NAME_TITLE_PRIVATE,
            &rules::NAME_CALLED, &rules::NAME_PATIENT_CONTEXT, &rules::NAME_FIELD};
        constexpr double NEVER = std::numeric_limits<double>::lowest();
        if (match.rule == &rules::ADDRESS_ES && is_home(text, match.span))
            return LABELLED;
        if (match.rule == &rules::PHONE_ES_LABELLED && !is_mobile(match) &&
            follows_institution(text, match.span))
            return SURE_FIND;
        if (std::ranges::find(OFTEN_LABELLED, match.rule) != std::end(OFTEN_LABELLED))
            return LABELLED;
        if (match.rule == &rules::BIRTH_DATE)
            return ANYBODYS_BIRTH;
        if (match.rule == &rules::NAME_GIVEN_SURNAME_CLINICAL)
            return SURE_OWNER;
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
        else if (is_sure && known->rule == &rules::NAME_TITLE_SINGLE)
            known->rule = &rules::NAME_TITLE_PRIVATE;
        else if (is_sure && known->rule->name == rules::NAME_CALLED.name)
            known->rule = &rules::NAME_CALLED;
    }

    const std::string_view text;
    const std::vector<NameWord>& words;
    Matches& found;
    const Clues clues;
    const std::vector<Asked> passages;
    const std::vector<double> passage_odds;
    const std::vector<double> name_odds;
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
    weighing.doubt();
    weighing.drop_what_is_nobodys();
    weighing.add_numbers();
    weighing.add_names();
}

}
