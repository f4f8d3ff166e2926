/*
 * Decides whether a context card may be proposed. check_card tests the shape of the texts, then
 * origin_of looks for a statement, from the transcript or a linked source, that the card repeats
 * without new figures, opposite terms, changed certainty or new advice. Only then is the card
 * given its time, at a sentence start or along spoken words. A failed rule leaves by a thrown
 * Refusal, and the card is noted in the review after the last check, so a refused one doesn't
 * count against later ones. The statements are gathered by the first card and reused.
 */
#include "core/text.h"
#include "domain/spanish/spoken/phrases.h"
#include "domain/spanish/spoken/spoken_text.h"
#include "domain/spanish/variant_check.h"
#include "domain/time_ranges.h"
#include "media/assistant/reviewing.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>

namespace vellamor::media
{

namespace
{

// Lower case and without accents, because phrase_in looks for them in folded text: "debería" in a
// card is found as "deberia".
constexpr std::string_view RECOMMENDATIONS[] = {
    "debe",     "debes",       "deben",      "deberia",      "deberias",    "deberian",
    "hay que",  "conviene",    "recomienda", "recomendamos", "recomendado", "recomendable",
    "aconseja", "aconsejable", "toma",       "tomar",        "evita",       "evitar",
    "deja de",  "suspende",    "suspender",  "no tomes",     "es mejor",    "lo mejor es"};

// Long enough to say something.
std::vector<std::string> statements_in(std::string_view text)
{
    std::vector<std::string> found;
    while (!text.empty()) {
        // Without a final mark find_first_of gives npos, and the min turns that into the rest of
        // the text. In "Sí. Tomó 2 mg al día" the first part is too short and the second is kept.
        const std::size_t end = std::min(text.find_first_of(".;?!"), text.size() - 1) + 1;
        if (const std::string_view statement = text::trim(text.substr(0, end)); text::length(statement) > 12)
            found.emplace_back(statement);
        text.remove_prefix(end);
    }
    return found;
}

Statements statements_of(const KnownPiece& piece)
{
    std::vector<Statement> all;
    for (const PieceSentence& sentence : piece.sentences)
        all.push_back({"transcripción", sentence.text});
    // Sources must stand behind the transcript: origins_of walks from the end to try them first.
    for (const LinkedSource& linked : piece.sources) {
        all.push_back({linked.label, linked.source.title});
        auto quoted = linked.quotes;
        quoted.push_back(linked.source.abstract_text.value_or(""));
        for (const std::string& text : quoted)
            for (std::string& statement : statements_in(text))
                all.push_back({linked.label, std::move(statement)});
    }
    std::vector<Amount> amounts;
    // Filled only when all is complete: adding to it could move the strings and leave these views
    // dangling. The order is the same, so the share at index 3 belongs to all[3].
    std::vector<std::string_view> texts;
    for (const Statement& statement : all) {
        texts.push_back(statement.text);
        std::ranges::move(read_amounts(statement.text), std::back_inserter(amounts));
    }
    // Built before all is moved out, as its input views those strings.
    spoken::SaidTexts said(texts);
    return {std::move(all), std::move(amounts), std::move(said)};
}

// What is written in a card, and the part of it that its origin must say.
struct CardText {
    std::string whole;
    std::string told;
};

// The folded word as the text writes it.
std::string as_written(const std::string& folded, std::string_view text)
{
    // A word folded to "deberia" comes back as "debería", so the user reads it with its accents.
    for (const std::string_view word : text::words(text))
        if (spoken::plain_letters(word) == folded)
            return text::lower(word);
    return folded;
}

void check_terms(const CardText& card, const Statement& origin)
{
    const auto said = spoken::plain_words(origin.text);
    const auto told = spoken::plain_words(card.whole);
    // Only words that one text has and the other lacks are compared, so a card may use either of
    // two opposites when its origin has both.
    for (const std::string& word : missing(told, said))
        for (const std::string& contrary : missing(said, told))
            if (spoken::are_opposites(word, contrary))
                throw Refusal{"CARD_OPPOSITE_TERM",
                              fmt::format("La tarjeta dice «{}» donde la frase de origen dice «{}»: {}.",
                                          as_written(word, card.whole), as_written(contrary, origin.text),
                                          quote(origin.text))};
}

// Whether the card still says what the sentence says that it comes from.
void check_against(const CardText& card, const Statement& origin)
{
    const auto from = [&] { return fmt::format("Frase de origen: {}.", quote(origin.text)); };
    // Figures are checked in told alone, since a title may take its own from another sentence;
    // check_title_figures sees to those.
    for (const VariantWarning& warning : check_variant(origin.text, card.told).warnings)
        if (warning.rule == "NUMBER_ADDED")
            throw Refusal{"CARD_NEW_FIGURE", fmt::format("{} {}", warning.message, from())};
    if (const auto numbers = numbers_missing(card.told, origin.text); !numbers.empty())
        throw Refusal{"CARD_NEW_FIGURE", fmt::format("La tarjeta dice «{}» y su frase de origen no. {}",
                                                     numbers.front(), from())};
    check_terms(card, origin);
    // A card may leave things out, but not tell them otherwise.
    constexpr std::string_view TOLERATED[] = {"NUMBER_ADDED", "NUMBER_MISSING", "DRUG_MISSING",
                                              "WARNING_MISSING"};
    // This time the title counts too. NUMBER_ADDED has to be tolerated here, or a title's figure
    // from another sentence would be refused.
    for (const VariantWarning& warning : check_variant(origin.text, card.whole).warnings)
        if (!spoken::is_one_of(warning.rule, TOLERATED))
            throw Refusal{"CARD_CHANGES_CERTAINTY", fmt::format("{} {}", warning.message, from())};
    // Looks one way only: for a negation that the card adds, in title or body.
    if (!spoken::contains_phrase(spoken::plain_sentence(origin.text), spoken::NEGATIONS) &&
        spoken::contains_phrase(spoken::plain_sentence(card.whole), spoken::NEGATIONS))
        throw Refusal{
            "CARD_CHANGES_CERTAINTY",
            fmt::format("La tarjeta niega algo que la frase de origen no niega: {}.", quote(origin.text))};
    // Passes only if the origin has the very same phrase; another one from the table won't do.
    if (const auto advice = phrase_in(card.whole, RECOMMENDATIONS);
        advice && !phrase_in(origin.text, {&*advice, 1}))
        throw Refusal{"CARD_NEW_RECOMMENDATION",
                      fmt::format("La tarjeta introduce una recomendación («{}») que la frase de origen no "
                                  "hace: {}.",
                                  *advice, quote(origin.text))};
}

// Those that say most of the text, the last first: sources come after what is said.
std::vector<const Statement*> origins_of(const Statements& statements, std::string_view text)
{
    constexpr double ENOUGH = 0.6;
    const auto shares = statements.said.shares(text);
    const double most = shares.empty() ? 0 : std::ranges::max(shares);
    std::vector<const Statement*> origins;
    // With shares of 0.5, 0.9 and 0.9 the third and then the second are returned; with a best of
    // 0.55 none is. Comparing with == works because most is one of these same values.
    for (std::size_t index = shares.size(); index-- > 0;)
        if (most >= ENOUGH && shares[index] == most)
            origins.push_back(&statements.all[index]);
    return origins;
}

// A title may have its figures from another sentence than the body, but not from one that says something
// else.
void check_title_figures(const Statements& statements, const std::string& title, const Statement& origin)
{
    const auto figures = unsupported_figures(title, origin.text);
    const auto has_them = [&](const Statement* other) {
        // Holds when the other statement leaves none of the figures unsupported, so a single one
        // must have them all. If the figure is 20 % and the other says it, nothing is taken out
        // and the lists are equal.
        return missing(figures, unsupported_figures(title, other->text)) == figures;
    };
    if (!figures.empty() && std::ranges::none_of(origins_of(statements, title), has_them))
        throw Refusal{
            "CARD_NEW_FIGURE",
            fmt::format(
                "La cifra «{}» del título no se dice de lo que cuenta la tarjeta. Frase de origen: {}.",
                figures.front(), quote(origin.text))};
}

// The result refers into review.statements, which must not be replaced while it is in use.
const Statement& origin_of(Reviewing& review, const std::string& title, const std::string& body)
{
    if (!review.statements)
        review.statements = statements_of(review.piece);
    const Statements& statements = *review.statements;
    // Without a body the title is all the card tells, so it takes the body's place in told.
    const CardText card = {body.empty() ? title : fmt::format("{}. {}", title, body),
                           body.empty() ? title : body};
    // Asks only whether the figures occur anywhere. Whether they belong to the right statement is
    // checked once the origins are known.
    if (const auto figures = unsupported_figures(card.whole, statements.amounts); !figures.empty())
        throw Refusal{"CARD_NEW_FIGURE", fmt::format("La tarjeta introduce cifras que no están ni en la "
                                                     "transcripción ni en las fuentes vinculadas: {}.",
                                                     fmt::join(figures, ", "))};
    auto telling = spoken::plain_words(card.whole);
    std::erase_if(telling, spoken::is_stop_word);
    auto unsaid = statements.said.unsaid_words(card.whole);
    for (std::string& word : unsaid)
        word = as_written(word, card.whole);
    // A whole division: fewer than 8 telling words allow no unsaid word, 8 to 15 allow one, 16
    // allow two.
    if (unsaid.size() > telling.size() / 8)
        throw Refusal{"CARD_NOT_GROUNDED", fmt::format("La tarjeta usa términos que no aparecen en la "
                                                       "transcripción ni en las fuentes: {}.",
                                                       fmt::join(unsaid, ", "))};
    const auto origins = origins_of(statements, card.told);
    if (origins.empty())
        throw Refusal{"CARD_NOT_GROUNDED", "El texto de la tarjeta no procede de ninguna frase concreta de "
                                           "la transcripción ni de una fuente vinculada."};
    // Equally good origins are tried in turn, and one that passes is enough. If none does, the
    // user gets the refusal of the first one tried.
    std::optional<Refusal> first;
    for (const Statement* origin : origins) {
        try {
            check_against(card, *origin);
            check_title_figures(statements, title, *origin);
            return *origin;
        } catch (const Refusal& refusal) {
            // Another sentence with the same words may say just this.
            if (!first)
                first = refusal;
        }
    }
    // There was at least one origin and each was refused, so first is set.
    throw *first;
}

}

AssistantProposal check_card(Reviewing& review, const Operation& operation)
{
    // Cut well above the limits below, so that a title of 70 characters is refused and not
    // silently shortened to 60.
    const std::string title = clean(operation.title, 200);
    const std::string body = clean(operation.body, 400);
    if (text::length(title) < 3 || text::length(title) > 60 || text::length(body) > 160)
        throw Refusal{"INVALID_PARAMS",
                      "Una tarjeta necesita un título de 3 a 60 caracteres y un cuerpo de hasta 160."};
    const std::string variant = operation.variant.value_or("SIDE");
    if (variant != "FULL" && variant != "SIDE")
        throw Refusal{"INVALID_PARAMS",
                      fmt::format("«{}» no es una variante de tarjeta.", clean(variant, 40))};
    const Statement& origin = origin_of(review, title, body);

    Span span;
    const bool is_full = variant == "FULL";
    if (is_full) {
        const TimeRange wanted = range_of(review.duration, operation, Length::MAY_BE_NOTHING);
        const Anchor start = sentence_start_of(review, operation);
        // The piece ends with its last picture.
        if (start.piece_ns == review.duration)
            throw Refusal{"TIME_OUT_OF_RANGE",
                          "Una tarjeta a pantalla completa va entre dos frases: al final de "
                          "la pieza no se vería."};
        // The length asked for is kept within limits: a point gives 2.5 s, and 10 s gives 6 s. The
        // session range is a single point, as the card covers nothing of the recording.
        const std::int64_t length = std::clamp(ranges::length(wanted), 2'500 * MILLISECOND, 6 * SECOND);
        span = {{start.piece_ns, start.piece_ns + length}, {start.session_ns, start.session_ns}};
    } else {
        span = words_of(review, operation);
        if (ranges::length(span.piece) < 2 * SECOND)
            throw Refusal{"INVALID_PARAMS", "Una tarjeta debe verse al menos 2 segundos."};
        // A side card from 10 to 21 s ends at 18 s. Its end in the session is found again, or it
        // would still belong to the longer span.
        if (ranges::length(span.piece) > 8 * SECOND) {
            span.piece.end_ns = span.piece.start_ns + 8 * SECOND;
            span.session = in_recording(review, span.piece, span.session.start_ns);
        }
    }
    const std::int64_t start = span.piece.start_ns;
    // Measured from start to start, before and after, once the start has moved to its anchor.
    // Cards of the timeline and those accepted earlier count alike; exactly 20 s apart is enough.
    if (std::ranges::any_of(review.cards,
                            [&](std::int64_t card) { return std::abs(card - start) < 20 * SECOND; }))
        throw Refusal{"CARD_DENSITY", "Ya hay una tarjeta a menos de 20 segundos de esta."};

    review.cards.push_back(start);
    return propose(operation, span,
                   fmt::format("Tarjeta {} en {}: «{}»", is_full ? "a pantalla completa" : "lateral",
                               clock(start), title),
                   ContextCardParams{title, body,
                                     is_full ? ContextCardVariant::FULL : ContextCardVariant::SIDE,
                                     ranges::length(span.piece), origin.text, std::string(origin.origin)});
}

}
