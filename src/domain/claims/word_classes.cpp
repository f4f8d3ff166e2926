#include "domain/claims/word_classes.h"

#include <algorithm>

namespace vellamor::claims
{

namespace
{

constexpr std::string_view VERBS[] = {
    // Helping
    "ahorr", "alivi", "ayud", "calm", "cicatriz", "combat", "control", "corrig", "cur", "defiend", "elimin",
    "facilit", "favorec", "filtr", "fortalec", "funcion", "hidrat", "mantien", "mejor", "normaliz", "preven",
    "previen", "previn", "proteg", "protej", "quit", "recuper", "refuerz", "regul", "relaj", "salv", "servir",
    "sirv", "sobreviv",
    // Harming
    "afect", "agrav", "alter", "asfixi", "atac", "caus", "contagi", "dan", "debilit", "deprim", "deshidrat",
    "destroz", "destruy", "dificult", "duel", "empeor", "enferm", "enganch", "engord", "estorb", "estrope",
    "fallec", "infect", "inflam", "interfier", "intoxic", "irrit", "lesion", "mare", "mat", "muer", "muri",
    "obstruy", "padec", "perjudic", "provoc", "quem", "resfri", "sangr", "satur", "sufr", "vomit",
    // More and less, sooner and later
    "aceler", "acort", "adelant", "adelgaz", "alarg", "aument", "baj", "bloque", "crec", "disminu",
    "disminuy", "duplic", "elev", "estimul", "fren", "increment", "inhib", "limit", "multiplic", "pierd",
    "prolong", "ralentiz", "reduc", "reduj", "retien", "retras", "sub", "triplic",
    // What goes by itself, what is needed, what comes of it
    "abandon", "absorb", "aport", "cambi", "contien", "depend", "desgast", "resec", "adormec", "despiert",
    "desaparec", "desarroll", "desencaden", "dur", "equival", "evit", "gener", "hered", "impid", "influy",
    "ingres", "necesit", "origin", "produc", "produj", "requier", "tard", "toler", "transmit"};

// Of the third person, and of those that follow another verb: "puede bajar".
constexpr std::string_view ENDINGS[] = {
    "ado",  "ido",   "a",     "an",   "e",    "en",   "o",    "io",   "aron", "ieron", "ar",   "er",  "ir",
    "ando", "iendo", "ara",   "aran", "era",  "eran", "ira",  "iran", "aba",  "aban",  "ia",   "ian", "arlo",
    "arla", "arlos", "arlas", "erlo", "erla", "irlo", "irla", "arse", "erse", "irse",  "arte", ""};

// Other words that look like these, or nouns that tell nothing yet.
constexpr std::string_view NO_VERBS[] = {
    "durado",   "resfriado", "contenido", "sufrido", "enfermera", "enfermo",    "enferma",
    "tarde",    "cadera",    "carrera",   "madera",  "bajo",      "caso",       "cure",
    "dan",      "duro",      "genero",    "generar", "ingreso",   "mato",       "mejor",
    "sub",      "sufre",     "mate",      "cur",     "seria",     "enfermeria", "limite",
    "controlo", "duelo",     "control",   "sangre",  "necesite",  "necesites"};

constexpr std::string_view effect_phrases[] = {
    "da sintomas",     "dan sintomas",    "dar sintomas",      "da fiebre",
    "da alergia",      "no sirve",        "no sirven",         "no hace nada",
    "no hacen nada",   "apenas hace",     "hace falta",        "hacen falta",
    "no es necesari",  "no obliga",       "no impide",         "no pasa nada",
    "es senal de",     "son senal",       "es sintoma",        "se pasa sol",
    "se pasan sol",    "se pasa en",      "se pasan en",       "se va en",
    "se van en",       "se va sol",       "se van sol",        "se quita con",
    "se pega",         "se pegan",        "pegar la",          "pegarte",
    "te pega",         "puede dar",       "pueden dar",        "te puede dar",
    "crea adiccion",   "crean adiccion",  "crea dependencia",  "crean dependencia",
    "causa de",        "de por vida",     "tiene cura",        "tienen cura",
    "es bueno para",   "es buena para",   "es malo para",      "es mala para",
    "son buenos para", "son malos para",  "son buenas para",   "va bien para",
    "van bien para",   "sienta mal",      "sientan mal",       "sienta bien",
    "hace dano",       "hacen dano",      "siguen viv",        "sigue viv",
    "pasa factura",    "sin receta",      "funciona igual",    "la mayoria de",
    "casi todos los",  "casi todas las",  "cada vez hay mas",  "cada vez hay menos",
    "no depende de",   "depende de la",   "tiene que ver con", "tienen que ver con",
    "no existe",       "no hay prueba",   "no hay pruebas",    "no hay evidencia",
    "hay evidencia",   "esta demostrado", "se ha demostrado",  "los estudios",
    "un estudio",      "no cuenta como",  "vale igual",        "mas riesgo",
    "menos riesgo",    "no es solo",      "no son solo",       "deja secuelas",
    "dejan secuelas",  "es capaz de"};

constexpr std::string_view effect_nouns[] = {
    "asociacion entre", "relacion entre", "relacionad", "eficac",      "eficaz",        "efectiv",
    "inefic",           "benefici",       "riesgo",     "mortalidad",  "supervivencia", "incidencia",
    "prevalencia",      "efecto",         "diagnost",   "tratamiento", "sintoma",       "complicacion",
    "probabilidad",     "mejor",          "peor",       "asocia",      "relacion"};

constexpr std::string_view health_qualities[] = {
    "adictiv",   "benign",   "cancerigen", "comun",      "contagios", "cronic",       "curable",
    "efica",     "efectiv",  "frecuente",  "grave",      "habitual",  "hereditari",   "imprescind",
    "incurable", "ineficaz", "inofensiv",  "innecesari", "inutil",    "irreversible", "leve",
    "malign",    "mortal",   "necesari",   "normal",     "peligros",  "perjudicial",  "prevenible",
    "rara",      "raro",     "reversible", "saludable",  "segura",    "seguro",       "seguros",
    "seguras",   "toxic",    "evitable",   "un mito",    "mentira",   "falso",        "verdad que"};

constexpr std::string_view talk[] = {"hola ",
                                     "bienvenid",
                                     "gracias",
                                     "suscrib",
                                     "canal ",
                                     "video",
                                     "directo ",
                                     "episodio",
                                     "podcast",
                                     "post ",
                                     "hilo ",
                                     "perfil",
                                     "comentario",
                                     "enlace",
                                     "boletin",
                                     "newsletter",
                                     "taller",
                                     "inscri",
                                     "libro",
                                     "capitulo",
                                     "desliza",
                                     "compart",
                                     "nos vemos",
                                     "te leo",
                                     "hablamos",
                                     "hablaremos",
                                     "veremos",
                                     "hablar de",
                                     "semana que viene",
                                     "la web",
                                     "aplicacion",
                                     "mostrador",
                                     "asamblea",
                                     "reunion",
                                     "charla",
                                     "ponencia",
                                     "curso ",
                                     "jornada",
                                     "entrada",
                                     "sala ",
                                     "planta ",
                                     "plazas",
                                     "reserv",
                                     "pide tu cita",
                                     "cita previa",
                                     "bibliote",
                                     "pagina",
                                     "fotos",
                                     "foto ",
                                     "musica",
                                     "pelicula",
                                     "bandeja",
                                     "correo",
                                     "mensaje",
                                     "seguidores",
                                     "like",
                                     "presupuesto",
                                     "factura ",
                                     "aparca",
                                     "autobus",
                                     "horario",
                                     "edicion",
                                     "libreria",
                                     "euros"};

constexpr std::string_view first_person[] = {
    "soy",     "estoy",    "tengo",    "llevo",   "voy",     "hago",     "veo",
    "trabajo", "he",       "yo",       "me",      "mi",      "mis",      "conmigo",
    "nos",     "nosotros", "nosotras", "nuestro", "nuestra", "nuestros", "nuestras",
    "os",      "vosotros", "vosotras", "vuestro", "vuestra", "vuestros", "vuestras"};

}

const Phrases EFFECT_PHRASES = effect_phrases;
const Phrases EFFECT_NOUNS = effect_nouns;
const Phrases HEALTH_QUALITIES = health_qualities;
const Phrases TALK = talk;
const Phrases FIRST_PERSON = first_person;

bool is_effect_verb(std::string_view word)
{
    if (std::ranges::find(NO_VERBS, word) != std::end(NO_VERBS))
        return false;
    return std::ranges::any_of(VERBS, [&](std::string_view verb) {
        return word.starts_with(verb) &&
               std::ranges::find(ENDINGS, word.substr(verb.size())) != std::end(ENDINGS);
    });
}

}
