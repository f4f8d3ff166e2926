#include "privacy/detector/name_context.h"

#include "privacy/detector/name_words.h"
#include "privacy/detector/surroundings.h"
#include "privacy/detector/words.h"

namespace vellamor::privacy
{

bool is_cited(std::string_view text, const Span& name)
{
    // On the next line stands a label: "Emilia Gil\nC. I. 172655809".
    static const Pattern citation(
        R"( ^ (?: \s* (?: (?i: et\ al | y\ col | &\  ) | \( (?: [0-9]{4} | [0-9]{0,3} $ ) )
        | \h* (?! (?: DNI | NIF | NIE | NHC | NSS | TSI | TIS | CIP | SIP | HC | CI | CC | TF | TEL | TLF | FN ) \b
            | F\.\h?(?i:n) | [CH]\.\h?[CI] )
          [A-Z]{1,3} (?: [,.;:] | \ and\b | \ y\b ) ) )");
    // "Jefferson T. Physical interventions … 2023", "Isidro-Urdaci A. et al.": in a reference the initial is
    // the author's.
    static const Pattern author(R"( ^ \p{Lu} [\p{L}'-]+ \h \p{Lu}{1,2} (?: \. \h \p{Lu}\p{L}+ )? $ )");
    static const Pattern reference(
        R"( (?i) ^ \.? (?: ,? \h (?: et\ al | y\ col ) | , \h (?-i: \p{Lu} [\p{L}'-]+ \h \p{Lu}{1,2} \b )
        | [^\n]* (?: \b (?: 19 | 20 ) \d\d \h? [;:(] | \( (?: 19 | 20 ) \d\d \) | doi | cochrane ) ) )");
    return citation.occurs_in(after(text, name.end, 16)) ||
           (author.occurs_in(name.of(text)) && reference.occurs_in(after(text, name.end, 200)));
}

bool names_a_thing(std::string_view text, const Span& name)
{
    static const Pattern thing(R"( (?i) \b (?:
          (?: enfermedad | s[ií]ndrome | escala | [ií]ndice | signo | prueba | test | maniobra | criterios
            | clasificaci[oó]n | ley | score | puntuación | m[eé]todo | técnica | reflejo | fenómeno | células
            | ganglio | ecuación | fórmula | tr[ií]ada | linfoma | teorema | efecto | virus | bacilo | puntos?
            | triángulo | ligamento | trompas? | aparato | tumor | mal | fractura
            | sonda | cat[eé]ter | drenaje | pinzas? | c[aá]nula | aguja | tubo ) \ del?
        | disease | syndrome | scale | score | sign | criteria | law | university
        | (?: hospital | universidad | fundaci[oó]n | instituto | cl[ií]nica | premio | calle | avenida | plaza
            | paseo | colegio | residencia | centro\ de\ salud | ambulatorio | c/ | ies | ceip | biblioteca
            | parque
            | teatro | estadio | aeropuerto )
          (?: \ (?: de | del | la | el | los | las | nacional | general | clínico | universitari[oa] | virgen ) ){0,3}
          (?: \ (?: dra?\. | doctora? | profesora? | general | padre | madre | sor ) )?
        ) \s* $ )");
    // "Felipe II"
    static const Pattern ruler(R"( ^ \h (?: I{2,3} | IV | VI{0,3} | IX | XI{0,3} | XIV | XV | XVI ) \b )");
    return thing.occurs_in(before(text, name.start, 48)) || ruler.occurs_in(after(text, name.end, 6));
}

namespace
{

bool is_in_clinical_context(std::string_view text, const Span& name)
{
    // Of several people nobody in particular is told: "los pacientes", "diagnosticados".
    static const Pattern clinical(
        R"( (?i) \b (?: paciente | historia\ cl\p{L}* | nhc | ingres(?! \p{L}*s\b )\p{L}*
        | diagn[oó]stic(?! \p{L}*s\b )\p{L}* | habitaci[oó]n | cama | alta | urgencias | intervenid[oa]
            | operad[oa]
        | oper[eéó] | consulta | tratad[oa] | patient | admitted | discharged | diagnosed | medical\ record
            | ward
        | derivad[oa] | derivo | remitid[oa] | atendid[oa] | atend[ií]\p{L}* | falleci\p{L}* | [eé]xitus
        | operamos | operaron | ingresamos | lista\ de\ espera | caso\ de | dolor | lesi[oó]n | fiebre | alergia | gestante | embarazad[oa] | enferm[oa]
        | melanoma | fractura | operaci[oó]n | quimio(?:terapia)? | diálisis | TAC | TC | RMN? | ECG | EKG
            | EEG | EMG | PET | Rx | eco | Holter | ecograf[ií]a
        | ecocardio\p{L}* | electro\p{L}* | espirometr[ií]a | endoscopia | colonoscopia | gastroscopia
            | mamograf[ií]a | citolog[ií]a
        | densitometr[ií]a | gammagraf[ií]a | resonancia | radiograf[ií]a | sonda
        | tumor | ictus | infarto | le\ (?: quit | oper | diagnostic )\p{L}+ | s[ií]ntomas? | antibi[oó]tico | padece | sufr[ei]\p{L}* | medicaci[oó]n | receta | biopsia | quirófano | planta | informe
            | anal[ií]tica | UCI | box
        | c[aá]ncer | diabetes | insulina | di[aá]lisis | ambulancia | cirug[ií]a | trasplant\p{L}* | vacuna
            | cicatriz | laboratorio\ de | parto
        | prematur[oa] | aguas | beb[eé] | embarazo | terapia | ansiedad | depresi[oó]n | epilepsia
            | convulsi[oó]n | p[aá]rkinson | alzh[eé]imer
        | demencia | alcohol | silla\ de\ ruedas | marcapasos | pastillas? | tensi[oó]n | az[uú]car
            | coraz[oó]n | ri[ñn][oó]n | pulm[oó]n | pierna
        | cita | acude | acudi[oó] | refiere | visit[eé] ) \b )");
    return clinical.occurs_in(before(text, name.start, 70)) || clinical.occurs_in(after(text, name.end, 70));
}

// What is told of science, the arts or the past rarely stands beside a patient's name.
bool is_among_public_matters(std::string_view text, const Span& name)
{
    static const Pattern matters(
        R"( (?i) \b (?: universidad | investigador\p{L}* | cient[ií]fic\p{L}* | ensayo\ cl[ií]nico
        | revista | nobel | public(?: ó | aron | ado ) | descubri\p{L}* | invent(?: ó | aron | or ) | OMS
            | ministeri\p{L}*
        | congreso | pel[ií]cula | libro | novela | documental | siglo | famos[oa]s? | futbol\p{L}*
            | actriz | actor
        | cantante | gala | premios? | torneos? | campe[oó]n\p{L}* | r[eé]cord | concierto | cr[eé]ditos
            | montaje | ponen\p{L}*
        | inaugura\p{L}* | el\ mundo | (?: en | de ) \ 1[5-9]\d\d ) \b )");
    return matters.occurs_in(before(text, name.start, 120)) || matters.occurs_in(after(text, name.end, 120));
}

// "La enfermera Ana Gil", "Ana Gil, consejera de Salud": named for what they do, wrote or said.
bool has_public_role(std::string_view text, const Span& name)
{
    static const std::string ROLE = R"( (?: autor(?:a|es)? | investigadora? | profesora? | catedr[aá]tic[oa]
        | doctora? | dra?\. | ministr[oa] | consellera? | consejer[oa] | president[ea] | directora? | periodista
        | escritora? | actor | actriz | cantante | (?:ex)?futbolista | fil[oó]sof[oa] | cirujan[oa]
            | cient[ií]fic[oa]
        | nutricionista | farmac[eé]utic[oa] | enfermer[oa] | historiadora? | ilustradora? | fisioterapeuta | secretari[oa]
        | concejala? | rectora? | vocal | presentadora? | supervisora? | matrona | divulgadora? | cociner[oa] de | compañer[oa]
        | inform[aá]tic[oa] | t[eé]cnic[oa] | monitora? | comunicaci[oó]n | artista | m[uú]sic[oa] | fot[oó]graf[oa]
        | entrenadora? | residente\ de | celadora? | internista | urgencista | intensivista
        | anestesista | dentista | especialista | profe | maestr[oa] | fisio | R[1-5] | delegad[oa]
            | comercial | abogad[oa] | voluntari[oa] | becari[oa] | TCAE | FEA | adjunt[oa] | investigador
        | m[eé]dic[oa]s? | psiquiatra | pediatra | nobel | coordinadora? | jef[ea]
            | decan[oa]
        | portavoz | alcalde(?:sa)? | juez[a]? | gerente ) )";
    // "cardióloga". Any word may begin like one, so they are looked for only where one ends.
    static const std::string SPECIALIST = R"( \p{L}+[oó]log[oa] )";
    static const Pattern ends_of_specialists(R"( (?i) log[oa] )");
    // "La ministra de Sanidad, "
    static const std::string FIELD = R"( (?: \ del? (?: \ [\p{L}.]+ ){1,6} )? )";
    static const std::string END = R"( \s* [:,]? \s* $ )";
    static const Pattern specialist_before_name(R"( (?i) \b )" + SPECIALIST + FIELD + END);
    static const Pattern before_name(R"( (?i) \b (?: seg[uú]n | )" + ROLE + FIELD + R"(
        | entrevista (?: \ a | \ con )? | modera | moderadora? | ponentes? | (?: libro | equipo | estudio
            | documental ) \ de
        | (?: liderad | dirigid | publicad | escrit | descubiert | inventad | descrit )[oa] \ por
        # "Guion: Eva Gil y Luis Mora", "presenta Eva Gil"
        | \b (?: gui[oó]n | c[aá]mara | m[uú]sica | montaje | edici[oó]n | fotograf[ií]as? | fotos? | producci[oó]n | realizaci[oó]n
            | direcci[oó]n | sonido | textos? | ilustraci[oó]n(?:es)? | diseño | locuci[oó]n | voz | voces | jurado | colabora(?:n|dores)?
            | presentan? | conducen? | modera | imparten? | asisten(?:tes)? | participan | invitad[oa]s?
                | autor(?:a|es|as)? | ponentes? | monitor(?:a|es)?
            | reparto | cr[eé]ditos | agradecimientos ) \h*+ : (?: [\h,]++ (?: \p{Lu} [\p{L}.'-]*+ | de | del | la | y | e ) )*+
        | \b (?: presentan? | modera | imparten? | dirige | entrevist(?:a|amos) | charla | taller | conferencia | a\ cargo | de\ la\ mano
            | (?<! \b me\  | \b le\  | \b te\  | \b nos\  ) escribe | firma | ilustra | (?: canci[oó]n | disco
                | texto | cuadro ) ) (?: \ de | \ a | \ con | \ por | , )?
        | [»”"] ,? \ de | dec[ií]a | (?<! nacid[oa]\ ) en\ 1 (?: [5-8]\d | 9[0-6] ) \d ) )" +
                                     END);
    static const Pattern after_name(R"( (?i) ^ (?:
          (?: \s* [,(–-] \s* | \h* \R \h* ) (?: (?: el | la | un | una | actual | ex | nuev[oa] ) \s+ )* (?: )" +
                                    ROLE + "|" + SPECIALIST + R"( ) \b (?! \s* : )
        | \h+ (?: lo\ | la\ | se\ )? (?: descubr | describi | demostr | public | invent | escrib | afirm
            | señal | advi[er]
            | defiend | sostien | propus | desarroll | gan[oó]\b | acuñ | dibuj | investig | lider | dirig
            | vacun[oó]\b
            | anunci | trasplant ) ) )");
    const std::string_view start = before(text, name.start, 90);
    return after_name.occurs_in(after(text, name.end, 48)) || before_name.occurs_in(start) ||
           (ends_of_specialists.occurs_in(start) && specialist_before_name.occurs_in(start));
}

}

bool is_told_as_patient(std::string_view text, const Span& name)
{
    static const Pattern before_name(
        R"( (?i) \b (?: paciente | mujer | var[oó]n | hombre | niñ[oa] | chic[oa] | señora?
        | beb[eé] (?: \ de )? ) (?: \ de\ \d+\ \p{L}+ )? \s* [,:(]? \s* $ )");
    // "ECG de Natividad Lamela", "RM de columna lumbar. Socorro Garmendia."
    static const Pattern examination(
        R"( (?i) \b (?: ECG | EKG | EEG | EMG | TC | TAC | RMN? | PET | Rx | Holter | MAPA | eco(?: graf[ií]a
            | cardio\p{L}+ )? | electro\p{L}+ | espirometr[ií]a
        | (?: colono | gastro | endo | bronco | cisto | colpo | artro | fibro ) scopia | biopsia
            | mamograf[ií]a | citolog[ií]a | densitometr[ií]a | gammagraf[ií]a | resonancia | radiograf[ií]a
            | anal[ií]tica
            | tomograf[ií]a | angiograf[ií]a | esc[aá]ner | cultivo | papanicolau? | pr[oó]tesis | marcapasos | f[eé]rula | escayola | yeso
            | herida | cicatriz | sutura | hernia )
        (?: \ (?: de | del | (?-i: [\p{Ll}\d] ) [\p{L}\d]* ) ){0,4} (?: [.:,]? \h | \h de \h ) $ )");
    static const Pattern after_name(
        R"( (?i) ^ \.? [\s,(]* (?: paciente | (?: var[oó]n | mujer | hombre | masculino
            | femenin[oa] ) \ de\ \d | ingresad[oa] | nacid[oa] | gestante | embarazada | hab\.? \s? \d
        | (?: de\ )? \d{1,3} \s (?: años | a\. | meses ) )
        # "Chelo, de Bueu, mariscadora, 58 años", "Marga, 41."
        | ^ (?: , \h [^,.;:\d\n]{2,24} ){1,2}+ , \h \d{1,3} \h años | ^ , \h [2-9]\d (?= \. \s | , \h ) )");
    return before_name.occurs_in(before(text, name.start, 48)) ||
           examination.occurs_in(before(text, name.start, 48)) ||
           after_name.occurs_in(after(text, name.end, 64));
}

bool is_named_for_role(std::string_view text, const Span& name)
{
    // Few are, and only of these more is asked.
    const bool is_known = is_public_person(name.of(text));
    return (is_known || has_public_role(text, name)) && !is_told_as_patient(text, name) &&
           (is_known || !is_in_clinical_context(text, name));
}

Bearer bearer_of(std::string_view text, const Span& name)
{
    if (is_told_as_patient(text, name))
        return Bearer::PATIENT;
    if (is_public_person(name.of(text)))
        return Bearer::PUBLIC;
    const bool is_clinical = is_in_clinical_context(text, name);
    if (has_public_role(text, name))
        return is_clinical ? Bearer::ANYBODY : Bearer::PUBLIC;
    return is_clinical && !is_among_public_matters(text, name) ? Bearer::PATIENT : Bearer::ANYBODY;
}

bool follows_relative(std::string_view text, std::size_t name)
{
    static const WordList relatives(
        R"(marido mujer esposa esposo pareja hijo hija madre padre hermano hermana nieto nieta
        abuelo abuela sobrino sobrina tio tia suegro suegra cunado cunada primo prima novio novia yerno nuera vecino
        vecina cuidador cuidadora)");
    static const WordList whose("mi tu su sus nuestro nuestra");
    std::string_view rest = before(text, name, 40);
    if (!rest.ends_with(' '))
        return false;
    rest.remove_suffix(rest.ends_with(", ") ? 2 : 1);
    const auto take_word = [&] {
        const std::size_t start = rest.find_last_of(" \n\"(") + 1;
        const std::string_view word = rest.substr(start);
        rest = rest.substr(0, start - std::min<std::size_t>(start, 1));
        return word;
    };
    return relatives.contains(take_word()) && whose.contains(take_word());
}

}
