#include "privacy/detector/name_context.h"
#include "privacy/detector/passes.h"
#include "privacy/detector/rules.h"
#include "privacy/detector/surroundings.h"
#include "privacy/detector/words.h"

#include <algorithm>

namespace vellamor::privacy
{

namespace
{

const std::string COURTESY_TITLE =
    R"( (?: \b (?<! \d- ) D\. (?: \s*+ / \s*+ D (?: ña | ª | oña ) \.? | [ªº] \.? )? | \b Dña\. | \b D\.?ª\.?
    | \b (?i: don | doña | sr\. | sra\. | srta\. | señor | señora | señorita ) | \b Mr\.? | \b Mrs\.? | \b Ms\.? | \b Miss ) \s++ )";
const std::string PROFESSIONAL_TITLE =
    R"( \b (?: Dr\. | Dra\. | Prof\. | Profa\. | Doctor | Doctora ) \s++ )";
const std::string ANY_TITLE = "(?:" + COURTESY_TITLE + "|" + PROFESSIONAL_TITLE + ")";

// The names that stand directly behind a pattern.
std::vector<Name> names_behind(const Pattern& pattern, const NameReader& reader)
{
    std::vector<Name> names;
    for (const Match& match : pattern.find_all(reader.text))
        if (const auto name = reader.name_at(match[0].end))
            names.push_back(*name);
    return names;
}

void add_name(const Rule& rule, const Name& name, Matches& matches)
{
    matches.push_back({&rule, name.span});
}

// "se llamaba dositeo lamas", in the words of a speaker
void find_small_called(std::string_view text, Matches& matches)
{
    constexpr std::string_view CALLED = "se llama";
    static const Pattern name(R"( ^ (?: ba )? \s ( \p{Ll}{4,} ) \b (?: \s ( \p{Ll}{4,} ) \b )? )");
    for (std::size_t at = text.find(CALLED); at != std::string_view::npos; at = text.find(CALLED, at + 1)) {
        const std::size_t start = at + CALLED.size();
        const std::string_view rest = after(text, start, 48);
        const auto found = name.find(rest);
        if (!found)
            continue;
        const KnownWord known = known_word((*found)[1].of(rest));
        if (known.is_ordinary || known.is_no_name)
            continue;
        const bool goes_on = (*found)[2].size() > 0 && known_word((*found)[2].of(rest)).is_surname;
        matches.push_back(
            {&rules::NAME_CALLED_UNSURE, {start + (*found)[1].start, start + (*found)[goes_on ? 2 : 1].end}});
    }
}

void find_titled(const NameReader& reader, Matches& matches)
{
    static const Pattern courtesy(COURTESY_TITLE);
    static const Pattern professional(PROFESSIONAL_TITLE);

    for (const Name& name : names_behind(courtesy, reader))
        if (!name.is_in_capitals || name.has_known_word)
            add_name(name.words >= 2 ? rules::NAME_TITLE_PRIVATE : rules::NAME_TITLE_SINGLE, name, matches);
    // "dña angustias", "la sra dominguez pacheco", as people write in a hurry
    static const Pattern small(
        R"( \b (?i: don | doña | dña | sr | sra | señora? ) \.? \s ( \p{Ll}{3,} (?: \s de \s dios )? ) \b )");
    for (const Match& match : small.find_all(reader.text)) {
        const KnownWord known = known_word(match[1].of(reader.text));
        const auto name = reader.name_at(match[1].start);
        if (name && name->words >= 2)
            add_name(rules::NAME_TITLE_PRIVATE, *name, matches);
        else if ((known.is_given_name || (known.is_surname && known.is_sure_name())) && !known.is_no_name)
            matches.push_back({&rules::NAME_TITLE_SINGLE, match[1]});
    }
    // "apellido bongiovanni": whatever is no everyday word
    static const Pattern surname(
        R"( (?i) \b apellid(?: o | os | ad[oa] ) (?: \s*+ : )? \s ( (?-i: \p{Ll}{4,} ) ) \b )");
    for (const Match& match : surname.find_all(reader.text))
        if (const KnownWord known = known_word(match[1].of(reader.text));
            !known.is_ordinary && !known.is_no_name)
            matches.push_back({&rules::NAME_CALLED, match[1]});
    for (const Name& name : names_behind(professional, reader))
        if (!is_cited(reader.text, name.span) && !names_a_thing(reader.text, name.span))
            add_name(rules::NAME_TITLE_PROFESSIONAL, name, matches);
}

void find_labelled(const NameReader& reader, Matches& matches)
{
    static const Pattern patient(
        R"( \b (?i: paciente | enfermo | enferma | usuario | usuaria | patient | pte\. | pac\. )
        (?: \s*+ [,(] )? \s++ (?: (?i: llamad[oa] | de\s+nombre | named | called ) \s++ )?+ (?: )" +
        ANY_TITLE + R"( )*+ )");
    static const Pattern called(
        R"( \b (?i: se\s+llama(?:ba)? | me\s+llamo | (?: me | le | lo | la ) \s+ (?: dicen | llaman | dec[ií]an | llam[aá]ba(?: n | mos ) )
            | mi\s+nombre\s+es | llamad[oa] | de\s+nombre | a\s+nombre\s+de | named | called
        | apellid(?:o|os|ad[oa]) | my\s+name\s+is | his\s+name\s+is | her\s+name\s+is ) \s++ (?: ["“«] (?: (?: el | la ) \s )? )?+ )");
    static const std::string SEPARATOR =
        R"( (?: \h*+ [:=] \s*+ | \h*+ [\t|] \h*+ | \h*+ \R \h*+ (?! \N{0,40} : ) ) (?: )" + ANY_TITLE + ")*+";
    static const Pattern field(R"( \b (?i:
          (?: nombre | apellidos? ) (?: \s*+ (?: y | , | / | e ) \s*+ (?: apellidos? | nombre ) | \s+completo
              | \s+de(?:l | \s+la )? \s+ (?: paciente | alumn[oa] | menor | niñ[oa] | titular | interesad[oa]
                  | familiar ) )?
        | (?: primer | segundo | 1\.?º?er | 2\.?º ) \s+ apellido
        | full\s+name | patient\s+name | name | paciente | pte\.? | pac\.? | firmado(?:\s+por)? | fdo\.?
        | signed(?:\s+by)? ) )" +
                               SEPARATOR);
    // These may be followed by a company as well.
    static const Pattern role(
        R"( \b (?i: (?: usuari[oa] | titular | asegurad[oa] | trabajadora? | tutora? | madre | padre
        | cuidadora? | acompañante | familiar | contacto | solicitante | interesad[oa] | alumn[oa]
        | herman[oa] | hij[oa] | beneficiari[oa] | residente | fallecid[oa] | lesionad[oa] | intern[oa] | donante | receptora?
        | menor | voluntari[oa] | participante )
        (?: /[oa] | \([oa]\) )? ) )" +
        SEPARATOR);

    // "401-1 BUSTOS neumonía"
    static const Pattern bed(R"( (?m) ^ \h*+ \d{3} (?: [- ] [12AB] | [AB] )? (?: \h*+ [:.–-] )? \h++ )");
    static const Pattern relative(
        R"( \b (?i: madre | padre | herman[oa] | hij[oa] | marido | mujer | espos[oa] | pareja | abuel[oa] ) \h*+ : \h*+ )");

    const auto is_surely_name = [](const Name& name) {
        return name.begins_with_given_name || name.has_known_word ||
               (name.words >= 2 && !name.is_in_capitals);
    };
    for (const Name& name : names_behind(patient, reader))
        if (is_surely_name(name))
            add_name(rules::NAME_PATIENT_CONTEXT, name, matches);
    // "Nombre: Resonancia", "Firmado: Subdirección Médica", "Paciente: XXXX", "Paciente: C/ Mayor"
    static const Pattern no_name(R"( ^ (?: \p{L} | (\p{L}) \1{2,} .* ) $ )");
    for (const Name& name : names_behind(field, reader))
        if ((!name.is_in_capitals || is_surely_name(name) || name.words >= 2) && !name.is_of_ordinary_words &&
            !no_name.occurs_in(name.span.of(reader.text)))
            add_name(rules::NAME_FIELD, name, matches);
    for (const Name& name : names_behind(role, reader))
        if (name.begins_with_given_name || name.has_known_word)
            add_name(rules::NAME_FIELD, name, matches);
    for (const Name& name : names_behind(bed, reader))
        if (name.has_known_word || (name.is_in_capitals && name.words == 1))
            add_name(rules::NAME_CALLED_UNSURE, name, matches);
    for (const Name& name : names_behind(relative, reader))
        if (!name.is_in_capitals)
            add_name(rules::NAME_FIELD, name, matches);
    // "Si tu hijo se llama Hugo o Lucía" tells of nobody.
    static const Pattern or_another(R"( ^ \s o \s \p{Lu} )");
    for (const Name& name : names_behind(called, reader))
        if (!or_another.occurs_in(after(reader.text, name.span.end, 4)))
            add_name(is_surely_name(name) ? rules::NAME_CALLED : rules::NAME_CALLED_UNSURE, name, matches);
}

void find_bare(const NameReader& reader, Matches& matches)
{
    for (const Name& name : reader.bare_names()) {
        if (is_cited(reader.text, name.span) || names_a_thing(reader.text, name.span) ||
            (name.is_guess && !is_told_as_patient(reader.text, name.span)))
            continue;
        switch (bearer_of(reader.text, name.span)) {
        case Bearer::PATIENT:
            add_name(rules::NAME_GIVEN_SURNAME_CLINICAL, name, matches);
            break;
        case Bearer::ANYBODY:
            add_name(rules::NAME_GIVEN_SURNAME, name, matches);
            break;
        case Bearer::PUBLIC:
            add_name(rules::NAME_PUBLIC, name, matches);
            break;
        }
    }
}

// "Avisa a Txomin", "su mujer, Felisa", "operamos a Quique Barberá": whatever stands there is somebody.
void find_mentioned(const NameReader& reader, Matches& matches)
{
    static const Pattern person(R"( (?i) \b (?:
          (?: marido | mujer | esposa | esposo | pareja | hij[oa] | madre | padre | herman[oa] | niet[oa] | abuel[oa]
            | sobrin[oa] | vecin[oa] | cuidadora? | alumn[oa] | menor | niñ[oa] | chic[oa] | beb[eé] | señora? | familia
            | amig[oa] | compañer[oa] )
          (?: \s*+ [,(] )? (?: \s++ (?: de | es ) )?+
        | (?: avis | llam | habl | visit | ve[ora] | vi | atend | atiend | conoc | ingres | oper | deriv | cit | pas
            | escrib | pregunt | recog | traslad | interven | explor ) \p{L}{0,5}+ \s++ (?: a | con | por )
        | (?: me | nos | le ) \s+ (?: lo\s+ )? (?: cont[oó] | dijo | cuenta | dice | explic[oó] | pregunt[oó]
            | pidi[oó] | ha\s+escrito )
        | hola | querid[oa] | estimad[oa] | (?: abrazos? | besos? | recuerdos ) \s+ (?: a | para )
        | se \s+ nos \s+ (?: fue | ha \s+ ido )
        | ha\s+ (?: llamado | venido | vuelto | muerto | fallecido | preguntado )
        | soy | est[aá] | pobre | vino
        | (?: [01]?\d | 2[0-3] ) [:.] [0-5]\d (?: \s* h\.? )? (?: \s* [–-] )? ) \s++ )");
    static const Pattern family(
        R"( (?i) \b (?: familia | caso | matrimonio | herman[oa]s | gemel[oa]s | melliz[oa]s | señores ) \s++ )");

    // "la Trini"
    static const Pattern familiar(R"( (?<! \p{L} ) (?: el | la ) \s $ )");
    // "Julia, mi hija", "Paquita, la de la panadería", "Kevin, 19"
    static const Pattern explained(
        R"( (?i) ^ , \s (?: \d{1,2} (?= \s? (?: [,.;] | años | a\. ) ) | (?: mi | su | nuestr[oa] ) \s \p{L}+
        | (?: el | la ) \s (?: de | del | que | \p{L}+ \s (?: de | que ) ) ) \b )");

    // "Pasamos por Nueva York" tells of nobody.
    const auto is_somebody = [&](const Name& name) {
        if (name.words == 1 || name.is_in_capitals)
            return name.words == 1 && name.begins_with_given_name;
        const Bearer bearer = bearer_of(reader.text, name.span);
        return bearer == Bearer::PATIENT || (bearer == Bearer::ANYBODY && name.has_known_word);
    };
    for (const Name& name : names_behind(person, reader))
        if (is_somebody(name))
            add_name(rules::NAME_LONE, name, matches);
    for (const NameWord& word : reader.words)
        if (word.shape == NameWord::Shape::CAPITALISED && !word.known.is_no_name &&
            follows_relative(reader.text, word.span.start))
            if (const auto name = reader.name_at(word.span.start))
                add_name(rules::NAME_LONE, *name, matches);
    for (const Name& name : reader.lone_given_names())
        if (!names_a_thing(reader.text, name.span) && !is_cited(reader.text, name.span) &&
            (!is_named_for_role(reader.text, name.span) ||
             familiar.occurs_in(before(reader.text, name.span.start, 4)) ||
             explained.occurs_in(after(reader.text, name.span.end, 32))))
            add_name(rules::NAME_LONE, name, matches);
    for (const Name& name : names_behind(family, reader))
        if (name.has_known_word)
            add_name(rules::NAME_LONE, name, matches);
}

}

void find_names(const NameReader& reader, Matches& matches)
{
    find_mentioned(reader, matches);
    find_titled(reader, matches);
    find_small_called(reader.text, matches);
    find_labelled(reader, matches);
    find_bare(reader, matches);
}

}
