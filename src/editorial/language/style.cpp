/*
 * Looks for traits that make a text sound generic and adds them up to a score from 0 to 100. The
 * text is split and prepared once in an Analysis, which each signal reads and none changes. A
 * signal returns a finding with its matches and its weight, or nothing when its threshold isn't
 * reached. The signals don't depend on each other, and analyze_style only collects them in a fixed
 * order. Places are counted in characters, while pointers and sizes of strings count bytes, so one
 * has to be converted into the other.
 */
#include "editorial/language/style.h"

#include "core/pattern.h"
#include "core/text.h"
#include "domain/spanish/prose.h"
#include "domain/spanish/word_forms.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>
#include <set>

namespace vellamor::editorial
{

namespace
{

// Sought through expression_matches, so other forms of the same words count too and needn't be
// listed.
const std::vector<std::string> CLICHES = {
    "en el mundo actual",
    "en la era digital",
    "en la actualidad",
    "en el vertiginoso mundo",
    "es importante destacar",
    "es importante señalar",
    "es importante recordar",
    "cabe destacar",
    "cabe señalar",
    "cabe mencionar",
    "vale la pena mencionar",
    "vale la pena destacar",
    "sin lugar a dudas",
    "sin duda alguna",
    "juega un papel fundamental",
    "juega un papel crucial",
    "juega un papel clave",
    "desempeña un papel fundamental",
    "desempeña un papel crucial",
    "a lo largo de la historia",
    "un antes y un después",
    "cambio de paradigma",
    "un mundo de posibilidades",
    "abre un abanico de posibilidades",
    "sumérgete",
    "sumerjámonos",
    "adentrémonos",
    "vamos a desentrañar",
    "desentrañar los secretos",
    "navegar por",
    "en este viaje",
    "un viaje fascinante",
    "revoluciona",
    "revolucionario",
    "de vanguardia",
    "en constante evolución",
    "en definitiva",
    "en conclusión",
    "en resumen",
    "es fundamental",
    "es crucial",
    "resulta esencial",
    "aprovechar al máximo",
    "llevar al siguiente nivel",
    "potenciar al máximo",
    "tapiz",
    "piedra angular",
    "la clave del éxito",
    "no es de extrañar",
    "más importante que nunca",
};

// Set phrases, sought only as phrases and without trying other forms of their words. "En este
// sentido" is a connector as well, so at the beginning of a sentence it can count for both
// signals.
const std::vector<std::string> HOLLOW_PHRASES = {
    "como todos sabemos",
    "como es bien sabido",
    "es bien sabido",
    "hoy en día",
    "cada vez más",
    "en este sentido",
    "dicho lo anterior",
    "en este contexto",
    "de alguna manera",
    "de una u otra forma",
    "a nivel de",
    "en términos generales",
    "como veremos a continuación",
    "en las siguientes líneas",
    "lo cierto es que",
};

// None of these is the beginning of another, so the first that fits is the only one. That matters
// to the signal, which takes the length of its match from here.
constexpr std::string_view CONNECTORS[] = {
    "además",        "asimismo",       "por lo tanto", "sin embargo",     "en consecuencia",
    "por otro lado", "por otra parte", "no obstante",  "en primer lugar", "en segundo lugar",
    "por último",    "finalmente",     "igualmente",   "de igual modo",   "en este sentido"};

// Compared with the word in lower case but with its accents, which is why "como" and "cómo" are
// both here. The signal that uses them has already left out words of fewer than five letters.
const std::set<std::string_view> STOPWORDS = {
    "a",       "al",     "algo", "ante",   "antes",  "aquí",   "así",   "aun",    "aunque",  "bien",  "cada",
    "como",    "cómo",   "con",  "contra", "cual",   "cuando", "de",    "del",    "desde",   "donde", "dos",
    "durante", "e",      "el",   "él",     "ella",   "ellas",  "ellos", "en",     "entre",   "era",   "eran",
    "es",      "esa",    "esas", "ese",    "eso",    "esos",   "esta",  "está",   "están",   "estas", "este",
    "esto",    "estos",  "fue",  "ha",     "han",    "hasta",  "hay",   "la",     "las",     "le",    "les",
    "lo",      "los",    "más",  "me",     "mi",     "mis",    "mucho", "muy",    "ni",      "no",    "nos",
    "o",       "otra",   "otro", "para",   "pero",   "poco",   "por",   "porque", "que",     "qué",   "se",
    "ser",     "si",     "sí",   "sin",    "sobre",  "son",    "su",    "sus",    "también", "tan",   "te",
    "tiene",   "tienen", "todo", "todos",  "tu",     "tus",    "un",    "una",    "uno",     "unos",  "unas",
    "y",       "ya",     "yo",   "puede",  "pueden", "hace",   "hacer", "sea",    "u",       "the",   "of",
    "and"};

// What a word may be a form of.
using Forms = std::vector<std::string>;

// Gives one entry for each word and in the same order, so an index into the forms is also one into
// the words. The search for expressions depends on it.
std::vector<Forms> forms_of(const std::vector<std::string_view>& words)
{
    std::vector<Forms> forms;
    for (const std::string_view word : words)
        forms.push_back(word_forms::singulars(prose::lower_plain_vowels(word)));
    return forms;
}

// Whoever avoids "remedio milagroso" avoids "remedios milagrosos" too.
bool are_one_word(const Forms& one, const Forms& other)
{
    constexpr std::size_t SHORTEST_WITH_GENDER = 5;
    // A word can have several possible singulars, and one that both share is enough.
    return std::ranges::any_of(one, [&](const std::string& form) {
        return std::ranges::any_of(other, [&](const std::string& known) {
            return form == known || word_forms::differ_in_gender(form, known, SHORTEST_WITH_GENDER);
        });
    });
}

// The text with what the signals ask of it again and again.
class Analysis
{
public:
    explicit Analysis(std::string_view text)
        : text(text), phrases(text), words(prose::words(text)), forms(forms_of(words)),
          sentences(prose::sentences(text))
    {
    }

    // The place is in characters, and the excerpt is taken from the same place, so both always
    // belong together.
    StyleMatch match(const prose::Place& place) const
    {
        return {static_cast<std::uint32_t>(place.start), static_cast<std::uint32_t>(place.end),
                phrases.excerpt(place)};
    }

    std::vector<StyleMatch> phrase_matches(const std::vector<std::string>& wanted) const
    {
        std::vector<StyleMatch> matches;
        for (const std::string& phrase : wanted)
            for (const prose::Place& place : phrases.find(phrase))
                matches.push_back(match(place));
        // The matches come grouped by phrase and are put in the order of the text here.
        std::ranges::stable_sort(matches, {}, &StyleMatch::char_start);
        return matches;
    }

    // In every form of their words.
    std::vector<StyleMatch> expression_matches(const std::vector<std::string>& wanted) const
    {
        // Begins with the exact phrases; the loop below adds only those that other forms of the
        // words bring in.
        auto matches = phrase_matches(wanted);
        for (const std::string& expression : wanted) {
            const auto parts = forms_of(prose::words(expression));
            if (parts.empty())
                continue;
            // Each search goes on behind the last hit, so hits of one expression don't overlap. An
            // empty range means that there are no more.
            for (auto rest = std::ranges::search(forms, parts, are_one_word); !rest.empty();
                 rest =
                     std::ranges::search(rest.end(), forms.end(), parts.begin(), parts.end(), are_one_word)) {
                // The position in forms is the index of the word, whose view points into the text.
                // From there the stretch between the first and the last word can be read with its
                // signs.
                const char* const start =
                    words[static_cast<std::size_t>(rest.begin() - forms.begin())].data();
                const std::string_view last = words[static_cast<std::size_t>(rest.end() - forms.begin()) - 1];
                // "Sin duda, alguna mejora" has no "sin duda alguna" in it.
                if (std::string_view(start, last.data()).find_first_of(".,;:?!()") != text.npos)
                    continue;
                // Turns a pointer into the text into a number of characters, by counting what
                // stands before it. In "¿Qué tal", "tal" begins at byte 7 but at character 5, as
                // "¿" and "é" take two bytes each.
                const auto place_of = [&](const char* end) {
                    return text::length(text.substr(0, static_cast<std::size_t>(end - text.data())));
                };
                const StyleMatch found = match({place_of(start), place_of(last.data() + last.size())});
                // The exact phrases are among the hits again, since a word is also a form of
                // itself. Whatever begins where a match already does is left out, or it would
                // weigh twice.
                if (std::ranges::find(matches, found.char_start, &StyleMatch::char_start) == matches.end())
                    matches.push_back(found);
            }
        }
        std::ranges::stable_sort(matches, {}, &StyleMatch::char_start);
        return matches;
    }

    // An empty text has a share of 0 instead of a division by zero.
    double share_of_words(std::size_t count) const
    {
        return static_cast<double>(count) / static_cast<double>(std::max<std::size_t>(words.size(), 1));
    }

    double share_of_sentences(std::size_t count) const
    {
        return static_cast<double>(count) / static_cast<double>(std::max<std::size_t>(sentences.size(), 1));
    }

    // Only a view: the text has to outlive the analysis, and so do the words, which point into it.
    const std::string_view text;
    const prose::PhraseSearch phrases;
    // Has to stay above forms. Members are built in the order in which they are declared, and
    // forms is made from this one.
    const std::vector<std::string_view> words;
    const std::vector<Forms> forms;
    const std::vector<prose::Sentence> sentences;
};

using Signal = std::optional<StyleFinding>;

// Each match weighs the same, up to a limit.
double weight(double each, std::size_t count, double limit)
{
    // With 9 for each and a limit of 40, four matches give 36 and five give 40 instead of 45.
    return std::min(each * static_cast<double>(count), limit);
}

Signal cliches(const Analysis& analysis)
{
    auto matches = analysis.expression_matches(CLICHES);
    if (matches.empty())
        return {};
    return StyleFinding{
        .rule = "CLICHE",
        .label = "Clichés",
        .explanation = "Fórmulas hechas que podrían estar en cualquier texto sobre cualquier tema.",
        .suggestion = "Sustitúyelas por el dato o la idea concreta que querías introducir, o elimínalas.",
        .matches = matches,
        .weight = weight(9, matches.size(), 40)};
}

// At 6 for each match the limit of 25 is reached with the fifth.
Signal hollow_phrases(const Analysis& analysis)
{
    auto matches = analysis.phrase_matches(HOLLOW_PHRASES);
    if (matches.empty())
        return {};
    return StyleFinding{.rule = "HOLLOW",
                        .label = "Frases huecas",
                        .explanation = "Muletillas de transición que no añaden información.",
                        .suggestion = "Prueba a quitarlas: si la frase sigue entendiéndose, sobraban.",
                        .matches = matches,
                        .weight = weight(6, matches.size(), 25)};
}

// Counts the longer words under their plain form, so that a missing accent or a capital doesn't
// split a word in two. Then it keeps those that are frequent both in number and in proportion, and
// that the topic doesn't make unavoidable.
Signal repetitions(const Analysis& analysis, const Topic& topic)
{
    constexpr std::size_t SHORTEST = 5;
    constexpr std::size_t FEWEST = 5;
    constexpr std::size_t SHOWN = 3;
    constexpr std::size_t MOST_MATCHES = 8;

    struct Repeated {
        // As it is written first.
        std::string word;
        std::size_t count = 0;
    };

    std::map<std::string, Repeated> counts;
    // The size in bytes is a quick first test, as no word of five letters has fewer bytes. The
    // length in characters decides afterwards: "está" has five bytes but only four letters.
    for (const std::string_view word : analysis.words)
        if (word.size() >= SHORTEST && word.find_first_of("0123456789") == word.npos)
            if (std::string normal = prose::lower_plain_vowels(word);
                text::length(normal) >= SHORTEST && !STOPWORDS.contains(text::lower(word))) {
                Repeated& entry = counts[std::move(normal)];
                // The first time, the word is kept as written, accents included, to be shown and
                // searched for later.
                if (++entry.count == 1)
                    entry.word = text::lower(word);
            }
    // Five times is the least, and it must be more than 4 % of the words. In a text of 100 words
    // five are enough; in one of 125 they are exactly 4 %, so it takes six.
    std::vector<Repeated> repeated;
    for (const auto& [normal, entry] : counts)
        if (entry.count >= FEWEST && analysis.share_of_words(entry.count) > 0.04 && !topic.has(entry.word))
            repeated.push_back(entry);
    if (repeated.empty())
        return {};
    std::ranges::stable_sort(repeated, std::ranges::greater(), &Repeated::count);

    // Each word adds 6, so three of them reach the limit, which is also how many are named.
    const double total = weight(6, repeated.size(), 18);
    repeated.resize(std::min(repeated.size(), SHOWN));
    std::vector<std::string> named;
    std::vector<StyleMatch> matches;
    for (const auto& [word, count] : repeated) {
        named.push_back(fmt::format("«{}» ({})", word, count));
        // At most eight places are marked for a word, while the explanation gives its full count,
        // so the two numbers can differ.
        auto places = analysis.phrases.find(word);
        places.resize(std::min(places.size(), MOST_MATCHES));
        for (const prose::Place& place : places)
            matches.push_back(analysis.match(place));
    }
    return StyleFinding{
        .rule = "REPETITION",
        .label = "Repeticiones",
        .explanation = fmt::format("Palabras que se repiten mucho para la longitud del texto: {}.",
                                   fmt::join(named, ", ")),
        .suggestion = "Varía con un sinónimo o un pronombre solo si no cambia el significado clínico; un "
                      "término técnico puede repetirse.",
        .matches = std::move(matches),
        .weight = total};
}

// Compares the beginnings of neighbouring sentences and reports runs of three or more. The same
// beginning spread over the text, with others in between, isn't reported.
Signal repeated_openings(const Analysis& analysis)
{
    constexpr std::size_t SHORTEST_RUN = 3;
    constexpr std::size_t SHORTEST_WORD = 5;
    const auto& sentences = analysis.sentences;
    std::vector<std::string> openings;
    for (const prose::Sentence& sentence : sentences) {
        // "Lo primero", "lo segundo": a small word opens many sentences, and only with the next one tells.
        const auto words = prose::words(sentence.text);
        std::string opening = words.empty() ? "" : prose::lower_plain_vowels(words.front());
        // "La miel", "la sal" and "la dieta" are three different openings, although all begin with
        // "la". A sentence of one short word has only that word.
        if (opening.size() < SHORTEST_WORD && words.size() > 1)
            opening += " " + prose::lower_plain_vowels(words[1]);
        // A sentence without words gets an empty opening, so that openings and sentences keep the
        // same index.
        openings.push_back(std::move(opening));
    }
    std::vector<StyleMatch> matches;
    // Each round takes a whole run of equal openings and goes on where it ends, so no sentence is
    // in two runs.
    for (std::size_t start = 0; start < sentences.size();) {
        std::size_t end = start + 1;
        while (end < sentences.size() && openings[end] == openings[start])
            ++end;
        if (end - start >= SHORTEST_RUN && !openings[start].empty())
            for (std::size_t index = start; index < end; ++index) {
                // Only the first word is marked, even where two were compared. There is one for
                // sure, because an empty opening was ruled out just before.
                const auto first = text::split_white_space(sentences[index].text).front();
                const std::size_t from = sentences[index].place.start;
                matches.push_back(analysis.match({from, from + text::length(first)}));
            }
        start = end;
    }
    if (matches.empty())
        return {};
    return StyleFinding{.rule = "REPEATED_OPENING",
                        .label = "Arranques repetidos",
                        .explanation = "Varias oraciones seguidas empiezan con la misma palabra.",
                        .suggestion =
                            "Si es un recurso buscado, déjalo; si no, cambia el orden de alguna frase.",
                        .matches = std::move(matches),
                        .weight = 10};
}

// Expects the sentence in lower case with plain vowels: the phrases here have no accents, so "no
// sólo" is found as "no solo".
bool is_parallel(const std::string& sentence)
{
    // Built on the first call and kept, as it is used for each sentence. The first two parts of
    // the triad may have up to three words each, and of the third only its first letter is looked
    // at: "come fruta, verdura y pan" fits. The literal spaces are written as "[ ]".
    static const Pattern triad(
        R"( \b \p{L}++ (?:[ ]\p{L}++){0,2} ,[ ] \p{L}++ (?:[ ]\p{L}++){0,2}? ,?[ ] [yeou][ ] \p{L} )");
    const auto has = [&](std::string_view words) { return sentence.find(words) != sentence.npos; };
    // The first phrase is enough by itself. "No solo" says little without its "sino", which may
    // stand anywhere in the sentence.
    return has("no se trata solo de") || ((has("no solo") || has("no solamente")) && has("sino")) ||
           triad.occurs_in(sentence);
}

Signal parallelisms(const Analysis& analysis)
{
    std::vector<StyleMatch> matches;
    if (analysis.sentences.size() >= 4)
        for (const prose::Sentence& sentence : analysis.sentences)
            if (is_parallel(prose::lower_plain_vowels(sentence.text)))
                matches.push_back(analysis.match(sentence.place));
    // Two matches are the least, and they must be more than 34 % of the sentences. Two of four are
    // enough; of six it takes three, as two are only 33 %.
    if (matches.size() < 2 || analysis.share_of_sentences(matches.size()) <= 0.34)
        return {};
    return StyleFinding{
        .rule = "PARALLELISM",
        .label = "Exceso de paralelismos",
        .explanation =
            fmt::format("{} de {} oraciones usan tríadas («X, Y y Z») o «no solo… sino». Repetido, "
                        "el patrón suena a plantilla.",
                        matches.size(), analysis.sentences.size()),
        .suggestion = "Deja la enumeración donde aporte y convierte el resto en una afirmación directa.",
        .matches = matches,
        .weight = 16};
}

Signal connectors(const Analysis& analysis)
{
    std::vector<StyleMatch> matches;
    for (const prose::Sentence& sentence : analysis.sentences) {
        // Both sides are brought to the same plain form, so a capital at the beginning or a
        // missing accent doesn't matter.
        const std::string normal = prose::lower_plain_vowels(sentence.text);
        const auto connector = std::ranges::find_if(CONNECTORS, [&](std::string_view candidate) {
            return normal.starts_with(prose::lower_plain_vowels(candidate));
        });
        if (connector != std::end(CONNECTORS))
            matches.push_back(
                analysis.match({sentence.place.start, sentence.place.start + text::length(*connector)}));
    }
    // It takes five sentences, and more than 30 % of them with a connector: two of five are
    // enough, but three of ten are exactly 30 % and aren't.
    if (analysis.sentences.size() < 5 || analysis.share_of_sentences(matches.size()) <= 0.30)
        return {};
    return StyleFinding{
        .rule = "CONNECTORS",
        .label = "Demasiados conectores",
        .explanation = fmt::format("{} de {} oraciones empiezan con un conector («además», «sin embargo»…).",
                                   matches.size(), analysis.sentences.size()),
        .suggestion = "En voz alta suenan a lectura. Quita los que no cambien la relación entre ideas.",
        .matches = matches,
        .weight = 12};
}

Signal uniform_rhythm(const Analysis& analysis)
{
    std::vector<double> lengths;
    // Sentences without words are left out, since a length of 0 would make the rhythm look more
    // varied than it is.
    for (const prose::Sentence& sentence : analysis.sentences)
        if (const auto words = prose::words(sentence.text); !words.empty())
            lengths.push_back(static_cast<double>(words.size()));
    if (lengths.size() < 6)
        return {};
    const auto count = static_cast<double>(lengths.size());
    const double mean = std::accumulate(lengths.begin(), lengths.end(), 0.0) / count;
    double squares = 0;
    for (const double length : lengths)
        squares += (length - mean) * (length - mean);
    // The spread is measured against the mean, so the same limit serves for different lengths.
    // Sentences of 12, 12, 14, 14, 16 and 16 words have a mean of 14 and a deviation of about
    // 1.63, which gives 0.12 and counts as uniform. With a mean below 10 words nothing is
    // reported.
    if (mean < 10 || std::sqrt(squares / count) / mean >= 0.22)
        return {};
    return StyleFinding{
        .rule = "UNIFORM_RHYTHM",
        .label = "Ritmo uniforme",
        .explanation =
            fmt::format("Todas las oraciones tienen una longitud parecida (media de {:.0f} palabras).", mean),
        .suggestion = "Alterna alguna frase corta: al hablar marca el ritmo y ayuda a respirar.",
        .matches = {},
        .weight = 8};
}

Signal dashes(const Analysis& analysis)
{
    constexpr std::size_t MOST_MATCHES = 10;
    std::vector<StyleMatch> matches;
    std::uint32_t count = 0;
    std::uint32_t place = 0;
    // Goes through characters and not bytes, so that place means the same as in the other matches.
    for (const char32_t character : text::to_characters(analysis.text)) {
        // The count goes up with each dash, also beyond the tenth, from which on they are no
        // longer marked.
        if (character == U'—' && ++count <= MOST_MATCHES)
            matches.push_back({place, place + 1, "—"});
        ++place;
    }
    // Four dashes in 200 words are 2 % and count; in 300 words they are 1.3 % and don't.
    if (count < 4 || analysis.share_of_words(count) <= 0.015)
        return {};
    return StyleFinding{.rule = "DASHES",
                        .label = "Muchas rayas",
                        .explanation = fmt::format("Hay {} rayas (—) en un texto corto.", count),
                        .suggestion = "En locución no se oyen: usa comas, paréntesis o dos frases.",
                        .matches = std::move(matches),
                        .weight = 6};
}

// Uses the same search as the clichés, in every form of the words. The third match reaches the
// limit of 30, and an empty list gives no finding.
Signal forbidden(const Analysis& analysis, const std::vector<std::string>& expressions)
{
    auto matches = analysis.expression_matches(expressions);
    if (matches.empty())
        return {};
    return StyleFinding{
        .rule = "FORBIDDEN_EXPRESSION",
        .label = "Expresiones que has marcado como prohibidas",
        .explanation = "Aparecen en tu voz de marca o en tu memoria editorial como expresiones a evitar.",
        .suggestion = "Cámbialas o, si ya no quieres evitarlas, quítalas de tu lista en Perfil.",
        .matches = matches,
        .weight = weight(10, matches.size(), 30)};
}

}

StyleScore analyze_style(std::string_view text, const std::vector<std::string>& forbidden_expressions,
                         const Topic& topic)
{
    // Lives to the end of the function, as all signals take it by reference.
    const Analysis analysis(text);
    StyleScore result{.level = "Sin señales",
                      .disclaimer = "Señala rasgos de estilo que suelen sonar genéricos. No determina si un "
                                    "texto lo ha escrito una persona o una IA."};
    // The order in the array is that of the findings in the result. The elements can be moved
    // from, because the array exists only for this loop.
    for (Signal& signal :
         std::array{cliches(analysis), hollow_phrases(analysis), repetitions(analysis, topic),
                    repeated_openings(analysis), parallelisms(analysis), connectors(analysis),
                    uniform_rhythm(analysis), dashes(analysis), forbidden(analysis, forbidden_expressions)})
        if (signal) {
            // All signals at their limits would add up to 165, so the sum is capped. The weight
            // has to be read before the finding is moved away.
            result.score = std::min(result.score + signal->weight, 100.0);
            result.findings.push_back(std::move(*signal));
        }
    // A single cliché weighs 9 and gives "Algunas señales"; four weigh 36 and give "Muchas
    // señales". A score of exactly 30 is already the higher level.
    if (!result.findings.empty())
        result.level = result.score < 30 ? "Algunas señales" : "Muchas señales";
    return result;
}

}
