#include "core/text.h"
#include "privacy/name_reader.h"
#include "privacy/passes.h"
#include "privacy/rules.h"
#include "privacy/surroundings.h"

#include <algorithm>

namespace vellamor::privacy
{

namespace
{

using Shape = NameWord::Shape;
using Link = NameWord::Link;

const std::string COURTESY_TITLE =
    R"( (?: \b D\. (?: \s*+ / \s*+ D (?: ña | ª | oña ) \.? | [ªº] \.? )? | \b Dña\. | \b D\.?ª\.? | \b (?i: don | doña | sr\. | sra\. | srta\.
    | señor | señora | señorita ) | \b Mr\.? | \b Mrs\.? | \b Ms\.? | \b Miss ) \s++ )";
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

// "Pérez et al.", "Pérez y col.", "Pérez & García", "Pérez (2019)", "Pérez MA,": authors, not patients.
bool is_cited(std::string_view text, const Span& name)
{
    static const Pattern citation(R"( ^ \s* (?: (?i: et\ al | y\ col | &\  )
        | \( (?: [0-9]{4} | [0-9]{0,3} $ ) | [A-Z]{1,3} (?: [,.;:] | \ and\b | \ y\b ) ) )");
    return citation.occurs_in(after(text, name.end, 16));
}

void find_titled(const NameReader& reader, Matches& matches)
{
    static const Pattern courtesy(COURTESY_TITLE);
    static const Pattern professional(PROFESSIONAL_TITLE);

    for (const Name& name : names_behind(courtesy, reader))
        if (!name.is_in_capitals || name.has_known_word)
            add_name(name.words >= 2 ? rules::NAME_TITLE_PRIVATE : rules::NAME_TITLE_SINGLE, name, matches);
    for (const Name& name : names_behind(professional, reader))
        if (!is_cited(reader.text, name.span))
            add_name(rules::NAME_TITLE_PROFESSIONAL, name, matches);
}

void find_labelled(const NameReader& reader, Matches& matches)
{
    static const Pattern patient(
        R"( \b (?i: paciente | enfermo | enferma | usuario | usuaria | patient | pte\. | pac\. )
        (?: \s*+ [,(] )? \s++ (?: (?i: llamad[oa] | de\s+nombre | named | called ) \s++ )?+ (?: )" +
        ANY_TITLE + R"( )*+ )");
    static const Pattern called(
        R"( \b (?i: se\s+llama(?:ba)? | me\s+llamo | llamad[oa] | de\s+nombre | a\s+nombre\s+de | named | called
        | my\s+name\s+is | his\s+name\s+is | her\s+name\s+is ) \s++ )");
    static const Pattern field(R"( \b (?i:
          (?: nombre | apellidos? ) (?: \s*+ (?: y | , | / | e ) \s*+ (?: apellidos? | nombre ) | \s+completo
              | \s+de(?:l | \s+la )? \s+ (?: paciente | alumn[oa] | menor | niñ[oa] | titular | interesad[oa] | familiar ) )?
        | (?: primer | segundo | 1\.?º?er | 2\.?º ) \s+ apellido
        | full\s+name | patient\s+name | name | paciente | pte\.? | pac\.? | usuari[oa] | titular | asegurad[oa] | trabajador[a]?
        | tutor[a]? | madre | padre | cuidador[a]? | acompañante | familiar | contacto | solicitante | interesad[oa]
        | firmado(?:\s+por)? | fdo\.? | signed(?:\s+by)? )
        (?: \h*+ [:=] \s*+ | \h*+ [\t|] \h*+ | \h*+ \R \h*+ (?= \N++ $ | \N++ \R ) ) (?: )" +
                               ANY_TITLE + R"( )*+ )");

    const auto is_surely_name = [](const Name& name) {
        return name.begins_with_given_name || name.has_known_word ||
               (name.words >= 2 && !name.is_in_capitals);
    };
    for (const Name& name : names_behind(patient, reader))
        if (is_surely_name(name))
            add_name(rules::NAME_PATIENT_CONTEXT, name, matches);
    for (const Name& name : names_behind(field, reader))
        if (!name.is_in_capitals || is_surely_name(name) || name.words >= 2)
            add_name(rules::NAME_FIELD, name, matches);
    for (const Name& name : names_behind(called, reader))
        add_name(is_surely_name(name) ? rules::NAME_CALLED : rules::NAME_CALLED_UNSURE, name, matches);
}

// "Enfermedad de Carlos López", "Hospital Gregorio Marañón": things that bear a name.
bool names_a_thing(std::string_view text, const Span& name)
{
    static const Pattern thing(R"( (?i) \b (?:
          (?: enfermedad | s[ií]ndrome | escala | [ií]ndice | signo | prueba | test | maniobra | criterios
            | clasificaci[oó]n | ley | score | puntuación | m[eé]todo | técnica | reflejo | fenómeno | células
            | ganglio | ecuación | fórmula | tr[ií]ada | linfoma | teorema | efecto | virus | bacilo | puntos?
            | triángulo | ligamento | trompas? | aparato | tumor | mal | fractura ) \ del?
        | disease | syndrome | scale | score | sign | criteria | law | university
        | (?: hospital | universidad | fundaci[oó]n | instituto | cl[ií]nica | premio | calle | avenida | plaza
            | paseo | colegio | residencia | centro\ de\ salud | ambulatorio | c/ | ies | ceip | biblioteca | parque
            | teatro | estadio | aeropuerto )
          (?: \ (?: de | del | la | el | nacional | general | clínico | universitari[oa] | virgen ) ){0,3}
        ) \s* $ )");
    return thing.occurs_in(before(text, name.start, 48));
}

bool is_in_clinical_context(std::string_view text, const Span& name)
{
    // Of several people nobody in particular is told: "los pacientes", "diagnosticados".
    static const Pattern clinical(
        R"( (?i) \b (?: paciente | historia\ cl\p{L}* | nhc | ingres(?! \p{L}*s\b )\p{L}*
        | diagn[oó]stic(?! \p{L}*s\b )\p{L}* | habitaci[oó]n | cama | alta | urgencias | intervenid[oa] | operad[oa]
        | oper[eéó] | consulta | tratad[oa] | patient | admitted | discharged | diagnosed | medical\ record | ward
        | derivad[oa] | derivo | remitid[oa] | atendid[oa] | atend[ií]\p{L}* | falleci\p{L}* | [eé]xitus
        | biopsia | quirófano | planta | informe | anal[ií]tica | UCI | box | cita | acude | acudi[oó] | refiere | visit[eé] ) \b )");
    return clinical.occurs_in(before(text, name.start, 70)) || clinical.occurs_in(after(text, name.end, 70));
}

// Who is told of for what they found, wrote or said, or for their office.
bool is_public(std::string_view text, const Span& name)
{
    static const std::string ROLE =
        R"( (?: autor[a]?(?:es)? | investigador[a]? | profesor[a]? | catedr[aá]tic[oa] | doctor[a]?
        | dra?\. | ministr[oa] | conseller[a]? | consejer[oa] | president[ea] | director[a]? | periodista | escritor[a]?
        | actor | actriz | cantante | futbolista | fil[oó]sof[oa] | cirujan[oa] | cient[ií]fic[oa] | \p{L}+[oó]log[oa]
        | m[eé]dic[oa] | psiquiatra | pediatra | nobel | coordinador[a]? | jef[ea] | decan[oa] | portavoz | alcalde(?:sa)? ) )";
    static const Pattern role_before(
        R"( (?i) (?: \b seg[uú]n | \b )" + ROLE +
        R"( | \b (?: entrevista (?: \ a | \ con )? | modera | moderador[a]? | ponentes?
        | libro\ de | equipo\ de | estudio\ de | (?: liderad | dirigid | publicad | escrit | descubiert | inventad | descrit )[oa]\ por
        | dec[ií]a | \b en\ 1[5-9]\d\d ) ) \s* [:,]? \s* $ )");
    static const Pattern role_after(
        R"( (?i) ^ (?: \s* , \s* (?: (?: el | la | un | una | actual | ex )\s+ )* )" + ROLE +
        R"( \b | \s+ (?: lo\ | la\ )? (?: descubr | describi | demostr | public | invent | escrib | escrit | afirm | señal
        | advi[er] | defiend | sostien | propus | desarroll | gan[oó] | acuñ | dibuj | investig | lider | dirig | vacun | anunci ) ) )");
    static const Pattern patient_after(
        R"( (?i) ^ [\s,(]* (?: paciente | ingresad[oa] | nacid[oa] | de\ \d+\ años ) \b )");
    return !patient_after.occurs_in(after(text, name.end, 24)) &&
           (role_before.occurs_in(before(text, name.start, 48)) ||
            role_after.occurs_in(after(text, name.end, 48)));
}

void find_bare(const NameReader& reader, Matches& matches)
{
    for (const Name& name : reader.bare_names()) {
        if (is_cited(reader.text, name.span) || names_a_thing(reader.text, name.span))
            continue;
        const bool clinical = is_in_clinical_context(reader.text, name.span);
        const Rule& rule = is_public(reader.text, name.span)
                               ? (clinical ? rules::NAME_GIVEN_SURNAME : rules::NAME_PUBLIC)
                               : (clinical ? rules::NAME_GIVEN_SURNAME_CLINICAL : rules::NAME_GIVEN_SURNAME);
        add_name(rule, name, matches);
    }
}

}

void find_names(const NameReader& reader, Matches& matches)
{
    find_titled(reader, matches);
    find_labelled(reader, matches);
    find_bare(reader, matches);
}

}
