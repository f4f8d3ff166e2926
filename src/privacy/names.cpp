#include "core/text.h"
#include "privacy/name_word.h"
#include "privacy/passes.h"
#include "privacy/rules.h"
#include "privacy/surroundings.h"
#include "privacy/words.h"

#include <algorithm>

namespace vellamor::privacy
{

namespace
{

const std::string COURTESY_TITLE =
    R"( \b (?: D\. | Dña\. | D\.?ª\.? | Don | Doña | Sr\. | Sra\. | Srta\. | Señor
    | Señora | Mr\.? | Mrs\.? | Ms\.? | Miss ) \s+ )";
const std::string PROFESSIONAL_TITLE = R"( \b (?: Dr\. | Dra\. | Prof\. | Profa\. | Doctor | Doctora ) \s+ )";
const std::string PATIENT = R"( \b (?i: paciente | enfermo | enferma | usuario | usuaria | patient ) \s+ )";
const std::string FIELD = R"( \b (?i: nombre (?: \s+y\s+apellidos | \s+completo )? | apellidos | full\s+name
    | patient\s+name | name | paciente | firmado(?:\s+por)? | fdo\.? | signed(?:\s+by)? ) \s* : )";

// What a name can't go on with, for another one follows.
const std::string NEXT_NAME = COURTESY_TITLE + "|" + PROFESSIONAL_TITLE + "|" + PATIENT + "|" + FIELD;

// A capitalised word and as many more as the quantifier says, with the particles of surnames between them. In
// a form the label of the next line is no part of the name: "Nombre: Ana" above "Fecha de ingreso: ayer".
std::string name_of(const std::string& further_words)
{
    return NAME_WORD + R"( (?: (?! \h*+ \R \s*+ \p{L} [\p{L}\h]{0,30}+ : ) \s++
        (?: (?: de\s+la | de\s+los | de\s+las | del | de | la | y | van\s+der | van | von | da | dos | di ) \s++ )?
        (?! )" +
           NEXT_NAME + ")" + NAME_WORD + ")" + further_words;
}

const std::string NAME = "( " + name_of("{0,3}") + " )";

std::string_view first_word(std::string_view name)
{
    const std::string_view word = text::split_white_space(name).front();
    return word.substr(0, word.find('-'));
}

bool begins_with_given_name(std::string_view name)
{
    static const WordList given_names(R"(
        maria mª m.ª jose antonio manuel francisco juan david javier daniel carlos jesus alejandro miguel
        rafael pedro pablo angel sergio fernando luis jorge alberto alvaro adrian diego raul enrique
        ramon vicente ivan ruben oscar andres joaquin santiago eduardo victor roberto mario jaime
        ignacio marcos hugo salvador ricardo emilio julio tomas agustin gabriel felix carmen ana
        isabel dolores pilar teresa rosa josefa cristina laura marta elena lucia paula sara raquel
        francisca antonia mercedes julia beatriz nuria silvia rosario juana irene patricia andrea
        rocio monica alba sandra sonia alicia susana yolanda marina natalia margarita eva inmaculada
        claudia concepcion encarnacion amparo victoria manuela angela esther noelia lorena veronica
        catalina montserrat jordi josep joan marc iker aitor ane nerea xavier begona gloria consuelo
        emilia lourdes fatima mohamed ahmed youssef gonzalo guillermo nicolas martin lucas mateo leo
        sofia valeria daniela carla ines clara james john robert michael william richard joseph
        thomas charles christopher matthew anthony mark paul steven andrew kenneth george mary
        jennifer linda elizabeth barbara susan jessica sarah karen nancy lisa margaret betty ashley
        emily emma olivia sophia peter brian kevin jason anna helen)");
    return given_names.contains(first_word(name));
}

bool is_full_name(std::string_view name)
{
    const auto is_capitalised = [](std::string_view word) {
        return text::is_upper_case(text::first_character(word));
    };
    return std::ranges::count_if(text::split_white_space(name), is_capitalised) >= 2;
}

void add_name(std::string_view text, const Rule& rule, const Span& name, Matches& matches)
{
    static const WordList no_names(R"(
        varon mujer hombre nino nina con sin de del el la los las un una en que se no male female
        with without the a an was is has had who and or al por para su sus este esta esto ese esa
        como cuando donde segun tras ante desde hasta entre sobre presenta refiere acude ingresa
        diagnosticado diagnosticada tratado tratada adulto adulta joven anciano anciana pediatrico
        pediatrica oncologico oncologica cronico cronica critico critica hospital clinica centro
        servicio unidad universidad instituto fundacion sociedad asociacion ministerio tipo grado
        fase estadio)");
    if (!no_names.contains(first_word(name.of(text))))
        matches.push_back({&rule, name});
}

// "Pérez et al.", "Pérez y col.", "Pérez & García", "Pérez (2019)": authors, not patients.
bool is_cited(std::string_view text, const Span& name)
{
    static const Pattern citation(
        R"( ^ \s* (?: et\ al | y\ col | &\  | \( (?: [0-9]{4} | [0-9]{0,3} $ ) ) )");
    return citation.occurs_in(lower_after(text, name.end, 16));
}

void find_titled(std::string_view text, Matches& matches)
{
    static const Pattern courtesy(COURTESY_TITLE + NAME);
    static const Pattern professional(PROFESSIONAL_TITLE + NAME);

    for (const Match& match : courtesy.find_all(text))
        add_name(text, is_full_name(match[1].of(text)) ? rules::NAME_TITLE_PRIVATE : rules::NAME_TITLE_SINGLE,
                 match[1], matches);
    for (const Match& match : professional.find_all(text))
        if (!is_cited(text, match[1]))
            add_name(text, rules::NAME_TITLE_PROFESSIONAL, match[1], matches);
}

void find_labelled(std::string_view text, Matches& matches)
{
    static const Pattern patient(PATIENT +
                                 R"( (?: (?i: llamad[oa] | de\s+nombre | named | called ) \s+ )? )" + NAME);
    // An empty field has the next label below it. "Zoe García Edad: 45" is none.
    static const Pattern field(FIELD + "(?! \\s*+ " + FIELD +
                               R"( | \h*+ \R \s*+ \p{L}++ (?: \h++ \p{Ll}++ )*+ \h*+ : ) \s*+ (?: )" +
                               COURTESY_TITLE + "|" + PROFESSIONAL_TITLE + ")?+" + NAME);
    static const Pattern called(
        R"( \b (?i: se\s+llama(?:ba)? | me\s+llamo | llamad[oa] | de\s+nombre | named | called
        | my\s+name\s+is | his\s+name\s+is | her\s+name\s+is ) \s+ )" +
        NAME);

    const auto is_surely_name = [&](const Span& name) {
        return begins_with_given_name(name.of(text)) || is_full_name(name.of(text));
    };
    for (const Match& match : patient.find_all(text))
        if (is_surely_name(match[1]))
            add_name(text, rules::NAME_PATIENT_CONTEXT, match[1], matches);
    for (const Match& match : field.find_all(text))
        add_name(text, rules::NAME_FIELD, match[1], matches);
    for (const Match& match : called.find_all(text))
        add_name(text, is_surely_name(match[1]) ? rules::NAME_CALLED : rules::NAME_CALLED_UNSURE, match[1],
                 matches);
}

// Forms put it behind the surnames: "GARCÍA LÓPEZ, MARÍA".
bool has_given_name(std::string_view name)
{
    return std::ranges::any_of(text::split_white_space(name), begins_with_given_name);
}

// Reports print names in capitals, and abbreviations too: "Paciente: EPOC GRAVE". What stands before them
// tells which they are, or a given name among them.
void find_capitals(std::string_view text, Matches& matches)
{
    static const std::string WORDS =
        R"( \p{Lu}{2,}+ (?: (?: - | \h++ ) (?! \p{L}++ \h*+ : ) \p{Lu}{2,}+ ){0,6} \b )";
    static const std::string TITLE = "(?i:" + COURTESY_TITLE + ")";
    static const Pattern field("(" + FIELD + R"( ) \s*+ (?: )" + TITLE + ")?+ (" + WORDS +
                               R"( (?: \h*+ , \h*+ )" + WORDS + ")? )");

    static const struct {
        const Rule& rule;
        Pattern pattern;
    } titled[] = {{rules::NAME_PATIENT_CONTEXT, Pattern(PATIENT + "(" + WORDS + ")")},
                  {rules::NAME_TITLE_PRIVATE, Pattern(TITLE + "(" + WORDS + ")")}};

    for (const Match& match : field.find_all(text))
        if (has_given_name(match[2].of(text)) || !text::lower(match[1].of(text)).starts_with("paciente"))
            add_name(text, rules::NAME_FIELD, match[2], matches);
    for (const auto& [rule, pattern] : titled)
        for (const Match& match : pattern.find_all(text))
            if (is_full_name(match[1].of(text)) && has_given_name(match[1].of(text)))
                add_name(text, rule, match[1], matches);
}

// "Enfermedad de Carlos López", "Hospital Gregorio Marañón": things that bear a name.
bool names_a_thing(std::string_view text, const Span& name)
{
    static const Pattern thing(R"( (?i) (?:
          (?: enfermedad | s[ií]ndrome | escala | [ií]ndice | signo | prueba | test | maniobra | criterios
            | clasificaci[oó]n | ley | score | puntuación | m[eé]todo | técnica | reflejo | fenómeno | células
            | ganglio | ecuación | fórmula | tr[ií]ada | linfoma )\ de
        | disease | syndrome | scale | score | sign | criteria | law | hospital | universidad | university
        | fundaci[oó]n | instituto | cl[ií]nica | premio | calle | avenida | plaza
        ) \s* $ )");
    return thing.occurs_in(before(text, name.start, 28));
}

bool is_in_clinical_context(std::string_view text, const Span& name)
{
    static constexpr std::string_view words[] = {
        "paciente", "historia cl", "nhc",        "ingres",     "diagnostic",     "diagnóstic", "habitaci",
        "cama ",    "alta ",       "urgencias",  "intervenid", "operad",         "consulta",   "tratad",
        "patient",  "admitted",    "discharged", "diagnosed",  "medical record", "ward",       "derivad",
        "remitid",  "atendid",     "falleci",    "exitus"};
    return contains_any(lower_before(text, name.start, 70) + ' ' + lower_after(text, name.end, 70), words);
}

bool begins_sentence(std::string_view text, std::size_t position)
{
    static const Pattern words_before(R"( [\p{L}\p{N},] [^\S\n]* $ )");
    return !words_before.occurs_in(before(text, position, 16));
}

// The capital letter of "Ayer María López" says nothing: the name may begin with the next word. It may also
// stand below a heading: "Servicio de Cardiología", "María López".
std::optional<Span> find_name_within(const Pattern& pattern, std::string_view text, const Span& run)
{
    auto rests = text::split(run.of(text), '\n');
    std::string_view& first = rests.front();
    first.remove_prefix(begins_sentence(text, run.start) ? first_word(first).size() : first.size());
    for (const std::string_view rest : rests) {
        if (text::trim(rest).empty())
            continue;
        const auto match = pattern.find(text, rest.data() - text.data());
        if (match && begins_with_given_name(match->front().of(text)))
            return match->front();
    }
    return std::nullopt;
}

void find_given_names(std::string_view text, Matches& matches)
{
    static const Pattern pattern(name_of("{1,3}"));
    std::size_t from = 0;
    while (const auto match = pattern.find(text, from)) {
        Span name = match->front();
        if (!begins_with_given_name(name.of(text)))
            name = find_name_within(pattern, text, name).value_or(name);
        from = name.end;
        if (!begins_with_given_name(name.of(text)) || is_cited(text, name) || names_a_thing(text, name))
            continue;
        const bool clinical = is_in_clinical_context(text, name);
        add_name(text, clinical ? rules::NAME_GIVEN_SURNAME_CLINICAL : rules::NAME_GIVEN_SURNAME, name,
                 matches);
    }
}

}

void find_names(std::string_view text, Matches& matches)
{
    find_titled(text, matches);
    find_labelled(text, matches);
    find_capitals(text, matches);
    find_given_names(text, matches);
}

}
