/*
 * Sorts a reader's comment into one CommentKind by fixed Spanish phrases and drafts an answer from
 * a template. rule_reply calls classify_comment first, and the kind then decides on the template,
 * the moderation advice and part of the warnings. Hostility is judged sentence by sentence, the
 * other kinds over the comment as a whole. The phrase lists overlap, so the result depends on the
 * order in which classify_comment asks. Nothing is kept between calls.
 */
#include "editorial/assistance/replies.h"

#include "domain/spanish/prose.h"
#include "editorial/documents/references.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::editorial
{

namespace
{

// One of these makes its sentence hostile unless the same sentence also has something from
// OWN_INSULTS: "eres un payaso" counts, "me llamó payaso" does not.
constexpr std::string_view INSULTS[] = {
    "asesino", "asesina", "asesinos",  "mentiroso",  "mentirosa",   "mentirosos",   "mentirosas",
    "idiota",  "idiotas", "imbécil",   "imbéciles",  "farsante",    "farsantes",    "payaso",
    "payasa",  "payasos", "estafador", "estafadora", "estafadores", "sinvergüenza", "sinvergüenzas"};
// Whoever says so speaks of himself or of somebody else.
constexpr std::string_view OWN_INSULTS[] = {"soy",     "siento",   "sentí",      "fui",     "quedé",
                                            "llamó",   "llamaron", "llamaban",   "parezco", "sentía",
                                            "mi jefe", "mi ex",    "de hospital"};
// Much is sold and bought in a pharmacy. These are what people are called whom somebody has bought.
constexpr std::string_view BOUGHT[] = {
    "un vendido",     "una vendida",     "unos vendidos",   "unas vendidas",   "menudo vendido",
    "menuda vendida", "estás vendido",   "estás vendida",   "estáis vendidos", "eres vendido",
    "sois vendidos",  "cuánto te pagan", "cuánto os pagan", "quién te paga",   "quién os paga"};
// Too common to count alone. is_hostile wants one of BUYERS in the same sentence, or a sentence of
// hardly any words.
constexpr std::string_view SOLD[] = {"vendido",   "vendida",   "vendidos", "vendidas", "comprado", "comprada",
                                     "comprados", "compradas", "os pagan", "te pagan", "te paga",  "os paga"};
// Harmless without a word from SOLD: "os pagan los laboratorios" is hostile, "los laboratorios
// investigan" is not.
constexpr std::string_view BUYERS[] = {"las farmacéuticas", "los laboratorios", "la industria",
                                       "las farmas",        "el lobby",         "las multinacionales",
                                       "por mentir",        "por decir",        "por engañar"};
// These count even where nothing is asked, unlike OWN_STATE. "Tengo" is so broad that ONLY_ASKING
// has to take its harmless uses out again.
constexpr std::string_view PERSONAL_CASE_PHRASES[] = {
    "me duele",          "tengo",        "mi madre",        "mi padre",     "mi hijo",
    "mi hija",           "mi marido",    "mi mujer",        "mi abuelo",    "mi abuela",
    "estoy tomando",     "tomo",         "me han recetado", "me recetaron", "debo tomar",
    "puedo tomar",       "puedo dejar",  "qué dosis",       "mi caso",      "me han diagnosticado",
    "me diagnosticaron", "mis análisis", "me operaron"};
// Of whom somebody asks who begins with "mi", and what he tells of himself.
constexpr std::string_view RELATIVES[] = {
    "bebé",  "niño", "niña", "hermano", "hermana", "suegro", "suegra", "pareja", "novio", "novia", "nieto",
    "nieta", "tío",  "tía",  "amigo",   "amiga",   "peque",  "primo",  "prima",  "abu",   "marido"};
// These count only in a comment with a question mark, since many people mention such things
// without wanting advice.
constexpr std::string_view OWN_STATE[] = {"estoy",
                                          "llevo",
                                          "padezco",
                                          "sufro",
                                          "noto",
                                          "peso",
                                          "soy alérgica",
                                          "soy alérgico",
                                          "soy diabética",
                                          "soy diabético",
                                          "soy asmática",
                                          "soy asmático",
                                          "me la pongo",
                                          "me lo pongo",
                                          "me pongo",
                                          "me la tomo",
                                          "me lo tomo",
                                          "me tomo",
                                          "me vacuno",
                                          "me opero",
                                          "me operan",
                                          "me ha salido",
                                          "me ha dado",
                                          "me sale",
                                          "me salen",
                                          "me duelen",
                                          "me pica",
                                          "me han dicho",
                                          "me han puesto",
                                          "me han quitado",
                                          "me han operado",
                                          "me han dado",
                                          "me han mandado",
                                          "me han subido",
                                          "me han bajado",
                                          "me han salido",
                                          "me han hecho",
                                          "me han cambiado",
                                          "me han visto",
                                          "me han encontrado",
                                          "me han detectado",
                                          "me pasa",
                                          "a mí me"};
// "Tengo una duda" tells nothing of anybody's health.
constexpr std::string_view ONLY_ASKING[] = {
    "tengo una duda",           "tengo una pregunta", "tengo curiosidad", "estoy de acuerdo", "estoy viendo",
    "llevo tiempo siguiéndote", "mandado a mi",       "enviado a mi",     "pasado a mi"};
// Looked for after the personal phrases: "¿es veneno lo que tomo?" has "tomo" and is therefore
// answered as a personal case.
constexpr std::string_view MISINFORMATION_PHRASES[] = {
    "es un negocio", "es todo un negocio", "nos ocultan",  "no quieren que", "no les interesa",
    "plandemia",     "chemtrails",         "es veneno",    "es un veneno",   "son veneno",
    "son un veneno", "puro veneno",        "lo cura todo", "cura el cáncer", "nos envenenan",
    "se forran",     "nos engañan",        "nos mienten",  "ocultan",        "son un negocio"};
// "No estoy de acuerdo, ¿tienes estudios?" has "estoy" from OWN_STATE and a question mark. It gets
// as far as this list only because "estoy de acuerdo" is in ONLY_ASKING.
constexpr std::string_view DISAGREEMENT_PHRASES[] = {
    "no estoy de acuerdo", "eso no es así", "eso es falso", "te equivocas",
    "se equivoca",         "no es cierto",  "discrepo"};
// Asked last, so that thanks out of politeness do not hide a question or an objection in the same
// comment.
constexpr std::string_view THANKS_PHRASES[] = {"gracias",     "muy claro", "muy útil",  "me ha ayudado",
                                               "enhorabuena", "muy buen",  "muy bueno", "me encanta",
                                               "excelente",   "genial"};

// The reply goes through fmt, so a literal brace in it would have to be doubled. A template may
// leave out any of the four arguments, as the one for thanks does.
struct Template {
    // {0} is the sentence about the source, {1} whether the author speaks of himself; {2} and {3} promise a
    // source where there is one.
    std::string_view reply;
    // For the author's eyes. It is copied as it stands and never formatted, so placeholders would
    // not be filled in here.
    std::string_view moderation;
};

// In the order of CommentKind.
constexpr Template TEMPLATES[] = {
    {"Gracias por contarlo. Por aquí {1} valorar casos personales: cada situación necesita ver la historia "
     "completa. Lo que explico en la pieza es información general.{0} Coméntalo con tu médico, que conoce tu "
     "caso.",
     "Responder sin dar indicaciones individuales. Si el comentario incluye datos de salud identificables, "
     "valora "
     "ocultarlo o pedir que lo borre."},
    {"Buena pregunta. Lo que se sabe está en la pieza{2}.{0} Si algo no queda claro, dime qué "
     "parte y "
     "lo aclaro.",
     "Responder. Si la respuesta exige datos que no están en tus fuentes, dilo en lugar de improvisar "
     "cifras."},
    {"Gracias por el matiz. Me baso en esto:{0} Si tienes otra referencia, compártela y la reviso.",
     "Responder una vez, con la fuente. No entrar en una discusión de varios mensajes."},
    {"Entiendo la desconfianza. Lo que puedo aportar es lo que está comprobado{3}.{0} Lo que no se "
     "sabe, "
     "también lo digo en la pieza.",
     "Responder una vez sin repetir el bulo ni ridiculizar. Si incita a abandonar tratamientos, valora "
     "ocultarlo "
     "según las normas de la plataforma."},
    {"Gracias a ti por verlo. Me alegra que te haya servido.", "Respuesta opcional."},
    {"", "No responder. Si contiene insultos o acusaciones, ocúltalo o denúncialo según las normas de la "
         "plataforma. Si alude a conflictos de intereses, comprueba que tu declaración está visible."},
    {"Gracias por el comentario.{0}", "Respuesta opcional."},
};

// Takes the place of the MISINFORMATION reply when the script was not reviewed, because that one
// speaks of "lo que está comprobado". It uses {0} alone; fmt ignores the arguments left over.
constexpr std::string_view UNREVIEWED_ANSWER =
    "Entiendo la desconfianza.{0} Si ves algo que no cuadra, dímelo y lo reviso.";

}

// One phrase found is enough. The search is built by the caller, so that several lists can be
// tried on the same text.
static bool has_any(const prose::PhraseSearch& search, std::span<const std::string_view> phrases)
{
    return std::ranges::any_of(phrases, [&](auto phrase) { return !search.find(phrase).empty(); });
}

// "Vendidos." says enough; "me han vendido uno genérico" is no insult.
static bool is_hostile(std::string_view comment)
{
    constexpr std::size_t MOST_WORDS_OF_A_SHOUT = 2;
    // Taken sentence by sentence so that an excuse covers only its own sentence. In "Soy celíaca.
    // Eres un payaso." the "soy" would otherwise excuse the insult.
    return std::ranges::any_of(prose::sentences(comment), [](const prose::Sentence& sentence) {
        const prose::PhraseSearch search(sentence.text);
        // BOUGHT is enough by itself, and OWN_INSULTS does not excuse it. That list bears on
        // INSULTS only.
        return has_any(search, BOUGHT) || (has_any(search, INSULTS) && !has_any(search, OWN_INSULTS)) ||
               (has_any(search, SOLD) &&
                (has_any(search, BUYERS) || prose::words(sentence.text).size() <= MOST_WORDS_OF_A_SHOUT));
    });
}

// Gives exactly one kind, also when several lists match, and OTHER when nothing does, as for an
// empty comment.
CommentKind classify_comment(std::string_view comment)
{
    const prose::PhraseSearch search(comment);
    const auto has_any = [&](std::span<const std::string_view> phrases) {
        // The qualified name is needed: inside its own initializer a plain has_any would mean this
        // lambda and not the function above.
        return editorial::has_any(search, phrases);
    };
    // Looking for the closing mark is enough. The opening "¿" is another character, and many
    // people leave it out.
    const bool asks = comment.find('?') != comment.npos;
    // The relative must follow "mi" directly. ONLY_ASKING does not cancel this: "Tengo una duda,
    // ¿mi hermana puede vacunarse?" is still a personal question.
    const bool tells_of_relative = std::ranges::any_of(
        RELATIVES, [&](auto relative) { return !search.find(fmt::format("mi {}", relative)).empty(); });
    // ONLY_ASKING is looked for in the whole comment. "Tengo una duda, ¿hay estudios?" matches
    // "tengo" but also "tengo una duda", so it ends as a general question.
    const bool is_personal = (has_any(PERSONAL_CASE_PHRASES) && !has_any(ONLY_ASKING)) ||
                             (asks && (tells_of_relative || (has_any(OWN_STATE) && !has_any(ONLY_ASKING))));
    // The first match wins. Hostile stands first because it gets no reply at all, and personal
    // comes before the topics so that "Gracias, ¿puedo tomar esto?" gets the reply without
    // individual advice.
    return is_hostile(comment)               ? CommentKind::HOSTILE
           : is_personal                     ? CommentKind::PERSONAL_MEDICAL_QUESTION
           : has_any(MISINFORMATION_PHRASES) ? CommentKind::MISINFORMATION
           : has_any(DISAGREEMENT_PHRASES)   ? CommentKind::DISAGREEMENT
           : asks                            ? CommentKind::GENERAL_QUESTION
           : has_any(THANKS_PHRASES)         ? CommentKind::THANKS
                                             : CommentKind::OTHER;
}

// Without a value, sources means that there is no script to lean on; an empty list means a script
// that cites nothing. Only the second can bring the warning about missing sources.
CommentReply rule_reply(std::string_view comment, const std::optional<std::vector<SourceRecord>>& sources,
                        GrammaticalPerson person, bool is_reviewed)
{
    // The first sources that were not withdrawn are kept, in the order given. The reply itself
    // names just the first of them; the rest are only in the references.
    constexpr std::size_t MOST_REFERENCES = 2;
    CommentReply reply{.kind = classify_comment(comment)};
    if (sources)
        for (const SourceRecord& source : *sources)
            if (!is_withdrawn(source) && reply.references.size() < MOST_REFERENCES)
                reply.references.push_back(format_reference(source));

    // Begins with a blank because the templates put {0} straight behind a full stop or colon. It
    // stays empty when there is no reference, except for a disagreement, whose "Me baso en esto:"
    // would otherwise lead to nothing.
    std::string about_source;
    if (!reply.references.empty())
        about_source = fmt::format(" La fuente principal es: {}.", reply.references[0]);
    else if (reply.kind == CommentKind::DISAGREEMENT)
        about_source = " (aún no tengo una fuente enlazada en este guion)";
    // Found by the place of the kind, so a new CommentKind needs its entry in TEMPLATES at the
    // same position.
    const Template& chosen = entry_of(TEMPLATES, reply.kind);
    // Only the reply changes; the moderation advice remains that of the chosen template.
    const bool claims_too_much = reply.kind == CommentKind::MISINFORMATION && !is_reviewed;
    // The text is picked at run time, so fmt cannot check it while compiling, and a malformed
    // placeholder would throw here. The empty reply for a hostile comment stays empty.
    reply.reply = fmt::format(fmt::runtime(claims_too_much ? UNREVIEWED_ANSWER : chosen.reply), about_source,
                              person == GrammaticalPerson::FIRST ? "no puedo" : "no podemos",
                              reply.references.empty() ? "" : " y en su fuente",
                              reply.references.empty() ? "" : " y su fuente");
    reply.moderation = chosen.moderation;

    // Thanks and silence need no source, so a missing one is not worth a warning there.
    const bool answers = reply.kind != CommentKind::THANKS && reply.kind != CommentKind::HOSTILE;
    if (reply.kind == CommentKind::PERSONAL_MEDICAL_QUESTION)
        reply.warnings.emplace_back(
            "El comentario parece una consulta personal: la respuesta no debe contener "
            "consejo médico individual.");
    if (sources && answers && reply.references.empty())
        reply.warnings.emplace_back("El guion no tiene fuentes enlazadas: la respuesta no cita ninguna.");
    // Checked for every kind, also where no reply is drafted. A lone '@' is enough.
    if (comment.find('@') != comment.npos)
        reply.warnings.emplace_back("El comentario contiene lo que parece un correo o un usuario: no lo "
                                    "reproduzcas en la respuesta.");
    return reply;
}

}
