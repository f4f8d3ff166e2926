/*
 * Turns the comparison of an original with its rewriting into a list of warnings, then fits each
 * warning with the sentences that show it. find_changes builds a Findings, whose checks run one
 * after the other and add to one shared list. Later checks read what earlier ones put there, so
 * their order matters. show_sentences works on such a list afterwards: it looks the items and
 * sentences up in both texts again, drops what the variant merely leaves out, and pairs each
 * remaining original sentence with the one most like it.
 */
#include "domain/spanish/rewritings/findings.h"

#include "core/text.h"
#include "domain/spanish/certain_phrases.h"
#include "domain/spanish/claims/drugs.h"
#include "domain/spanish/claims/phrases.h"
#include "domain/spanish/figures/amounts.h"
#include "domain/spanish/prose.h"
#include "domain/spanish/rewritings/changed_figures.h"
#include "domain/spanish/rewritings/ideas.h"
#include "domain/spanish/spoken/pauses.h"
#include "domain/spanish/spoken/phrases.h"
#include "domain/spanish/spoken/spoken_text.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>

namespace vellamor::compared
{

namespace
{

using Items = std::vector<std::string>;
using Phrases = std::span<const std::string_view>;

// Entries that begin with "tod" are also subject to the exemption in check_absolutes, which goes
// by that prefix; a new entry with it would be exempted too.
constexpr std::string_view ABSOLUTES[] = {
    "siempre",          "nunca",      "todos",         "todas",           "garantiza",     "cura",
    "elimina",          "sin riesgo", "demuestra que", "está demostrado", "todo el mundo", "sin riesgos",
    "cualquier persona"};
// Looked up in the original alone. A single hit there is enough for check_absolutes to let pass
// the variant's phrases with "tod".
constexpr std::string_view UNIVERSAL[] = {"todo", "toda", "todos", "todas", "cualquier", "nadie"};

// Gives the phrases in the order of the list, each at most once per entry, however often the text
// has it.
Items phrases_present(std::string_view text, Phrases phrases)
{
    const prose::PhraseSearch search(text);
    Items present;
    for (const std::string_view phrase : phrases)
        if (!search.find(phrase).empty())
            present.emplace_back(phrase);
    return present;
}

// Items are compared as exact strings, so both lists must spell the same thing alike. Order and
// repetitions of the first list are kept.
Items missing_from(const Items& items, const Items& others)
{
    Items missing;
    for (const std::string& item : items)
        if (std::ranges::find(others, item) == others.end())
            missing.push_back(item);
    return missing;
}

// The set orders by characters, not by value: "10 mg" comes before "5 mg". The order of the text
// is lost.
Items sorted_once(const Items& items)
{
    const std::set<std::string> sorted(items.begin(), items.end());
    return {sorted.begin(), sorted.end()};
}

// Drugs of the second text that aren't among those of the first. Both texts go through the same
// lowering first, so capitals don't make a drug new. With the arguments swapped, it tells which
// drugs are missing.
Items new_drugs(std::string_view known, std::string_view text)
{
    const auto drugs = claims::drugs_in(prose::lower_plain_vowels(known));
    Items found;
    for (const std::string& drug : claims::drugs_in(prose::lower_plain_vowels(text)))
        if (!claims::is_among(drug, drugs))
            found.push_back(drug);
    return found;
}

// "A urgencias", "llama al 112", "al hospital".
bool names_urgent_help(std::span<const Sentence> text)
{
    // Unlike calls_for_help, this doesn't look at is_denied or at the word before: any mention is
    // enough. It is therefore the milder test, used for what the variant still says.
    return std::ranges::any_of(ideas_in(text),
                               [](const NamedIdea& named) { return named.idea->name == "urgencias"; });
}

// "Está en el hospital" and "no es una urgencia" send nobody there.
bool calls_for_help(const Sentence& sentence)
{
    constexpr std::string_view SENDING[] = {"a", "al", "la", "una"};
    const auto& words = sentence.words;
    // The test for place 0 must come first, since the later one reads the word before. "Al
    // hospital" counts because of "al"; in "está en el hospital" the word before is "el", which
    // isn't in SENDING. A named word that begins with a digit or with "llam" or "marc" needs no
    // such word before it.
    return std::ranges::any_of(ideas_in({&sentence, 1}), [&](const NamedIdea& named) {
        return named.idea->name == "urgencias" && !named.is_denied &&
               (named.place == 0 || text::is_digit(words[named.place].front()) ||
                spoken::is_one_of(words[named.place - 1], SENDING) ||
                words[named.place].starts_with("llam") || words[named.place].starts_with("marc"));
    });
}

// A sentence without any counterpart counts as missing too, because none_of holds for an empty
// list. The whole sentence text is kept, so that check_calls_and_warnings can subtract it from
// other lists.
Items missing_help(const Comparison& comparison)
{
    Items missing;
    for (const Sentence& sentence : comparison.original.sentences)
        if (calls_for_help(sentence) &&
            std::ranges::none_of(comparison.counterparts(sentence), [](const Sentence* other) {
                return names_urgent_help({other, 1});
            }))
            missing.push_back(sentence.text);
    return missing;
}

// A mere "Llama al 112." says what "Corre al hospital." says.
Items mere_calls_for_help(const ReadText& text)
{
    constexpr std::size_t FEW = 2;
    // These texts are later taken out of WARNING_MISSING, so a short call that was only worded
    // otherwise isn't reported as a lost warning.
    Items calls;
    for (const Sentence& sentence : text.sentences)
        if (sentence.terms.size() <= FEW && names_urgent_help({&sentence, 1}))
            calls.push_back(sentence.text);
    return calls;
}

// A short text about something else needn't say who must not take what it doesn't name.
bool may_be_taken(const Comparison& comparison, const Items& contraindications)
{
    const Text& known = comparison.original.sentences;
    const auto told = claims::drugs_in(prose::lower_plain_vowels(comparison.variant.text));
    // Sentences are taken by reference because their addresses serve to find the one before; Text
    // must therefore keep them side by side in memory. Without contraindications the answer is
    // false.
    return std::ranges::any_of(known, [&](const Sentence& sentence) {
        if (std::ranges::find(contraindications, sentence.text) == contraindications.end())
            return false;
        // "Quita el dolor. No lo tomes si…"
        const std::string before = &sentence == &known.front() ? "" : (&sentence - 1)->text + " ";
        // The sentence before is read along, as the drug may be named there and only meant by "lo"
        // here. If neither names a drug, the contraindication is taken to concern the variant.
        const auto drugs = claims::drugs_in(prose::lower_plain_vowels(before + sentence.text));
        return drugs.empty() ||
               std::ranges::any_of(drugs, [&](const auto& drug) { return claims::is_among(drug, told); });
    });
}

// The limit of 1e5 mg is 100 g: 500 mg lies below it, while 80 kg would be 80,000,000 mg. An
// amount with per_days above 0 counts whatever its unit, even in mg above the limit.
bool is_dose_or_share(const Amount& amount)
{
    // Whoever weighs 80 kilos doesn't take them.
    constexpr double MOST_TAKEN = 1e5;
    return amount.unit == "%" || (amount.unit == "mg" && amount.value < MOST_TAKEN) || amount.unit == "ml" ||
           amount.unit == "UI" || amount.per_days > 0;
}

// Each once, in their order.
Items words_of_all(const Differences& differences)
{
    Items words;
    for (const Difference& difference : differences)
        if (std::ranges::find(words, difference.words) == words.end())
            words.push_back(difference.words);
    return words;
}

// The variant may be null and then gives an empty text; the original is read without a test, so
// each difference must have one. Repetitions stay in, and show_sentences removes them.
std::vector<ComparedSentences> sentences_of(const Differences& differences)
{
    std::vector<ComparedSentences> sentences;
    for (const auto& [words, original, variant] : differences)
        sentences.push_back({original->text, variant ? variant->text : ""});
    return sentences;
}

// Whether a rule that knows more has named something of these sentences.
bool is_told(const Difference& difference, const std::vector<VariantWarning>& warnings)
{
    // Both sentences are read here, so neither pointer may be null. Marks and capitals are taken
    // off on both sides, since items come partly as they stand in the text and partly as bare
    // words.
    const std::string before = claims::lower_without_marks(difference.original->text);
    const std::string now = claims::lower_without_marks(difference.variant->text);
    return std::ranges::any_of(warnings, [&](const VariantWarning& warning) {
        return std::ranges::any_of(warning.items, [&](const std::string& item) {
            const std::string named = claims::lower_without_marks(item);
            return before.find(named) != before.npos || now.find(named) != now.npos;
        });
    });
}

// Goes by the wording and not by the value: "2 g" and "2000 mg" would both stay in the list.
Items texts_of(const std::vector<Amount>& amounts)
{
    Items texts;
    for (const Amount& amount : amounts)
        texts.push_back(amount.text);
    return sorted_once(texts);
}

// The last word, if more must follow it. "www.hospital.es" ends in none.
Items broken_off_behind(std::string_view text)
{
    const auto parts = text::split_white_space(text);
    if (parts.empty() || spoken::ends_sentence(parts.back()))
        return {};
    // A part that holds several words, as an address does, can't be one dangling word, hence the
    // test for exactly one. The result has one item or none.
    const auto words = text::words(parts.back());
    return words.size() == 1 && spoken::leads_on(words[0]) ? Items{std::string(words[0])} : Items();
}

// Asks rule after rule what has changed. Those that only guess are left out where the sentences aren't
// doubted.
class Findings
{
public:
    Findings(const Comparison& comparison, std::string_view title, const Sentences* doubted)
        : comparison(comparison), title(title), doubted(doubted), denials(comparison.lost_denials()),
          denies_nothing(!comparison.variant_denies())
    {
    }

    // check_wording must stay last, because it leaves out what the warnings collected so far
    // already name. The list is moved out at the end, so this is to be called once per object.
    std::vector<VariantWarning> find()
    {
        check_figures();
        check_doubts();
        check_lost_denials();
        check_treatment();
        check_contraries();
        check_conditions();
        check_absolutes();
        check_calls_and_warnings();
        check_people_and_steps();
        check_wording();
        return std::move(warnings);
    }

private:
    // Without items there is no warning, so callers needn't test for that. It also means that
    // after a call the last warning may be an older one.
    void warn(std::string_view rule, bool blocking, Items items, std::string_view message)
    {
        if (!items.empty())
            warnings.push_back({std::string(rule), std::string(message), std::move(items), blocking});
    }

    void warn_surely(std::string_view rule, bool blocking, const Differences& differences,
                     std::string_view message)
    {
        warn(rule, blocking, words_of_all(differences), message);
        // The last warning is surely the one just added: words_of_all is empty exactly when the
        // differences are, and warn adds one whenever there are items.
        if (!differences.empty())
            warnings.back().sentences = sentences_of(differences);
    }

    void warn_if_doubted(std::string_view rule, bool blocking, Differences differences,
                         std::string_view message)
    {
        // Null keeps all differences, while an empty list drops them all. Sentences are compared
        // by address, so the doubted ones must point into the original of this same comparison.
        std::erase_if(differences, [&](const Difference& difference) {
            return doubted && std::ranges::find(*doubted, difference.original) == doubted->end();
        });
        warn_surely(rule, blocking, differences, message);
    }

    ChangedFigures changed_figures() const
    {
        // Figures of the title count as known, so a variant that repeats one of them hasn't
        // invented it.
        auto amounts = comparison.original.amounts;
        std::ranges::move(read_amounts(title), std::back_inserter(amounts));
        ChangedFigures figures = compare_figures(amounts, comparison.variant.amounts);
        // The condition also does work: a pair that can't belong together is split before it is
        // erased. If 2 and 5 were paired and refused, 2 goes to the missing figures and 5 to the
        // added ones.
        std::erase_if(figures.changed, [&](const auto& pair) {
            const auto& [before, now] = pair;
            if (comparison.may_have_become(before, now))
                return false;
            figures.missing.push_back(before);
            figures.added.push_back(now);
            return true;
        });
        // These pairs are added after the sifting and so aren't put to may_have_become.
        for (const auto& moved : {comparison.moved_amounts(), comparison.amounts_changed_in_place()})
            figures.changed.insert(figures.changed.end(), moved.begin(), moved.end());
        // What is told as changed isn't told as missing as well. All missing amounts with the same
        // text go, not just one of them.
        for (const auto& [before, now] : figures.changed)
            std::erase_if(figures.missing, [&](const Amount& amount) { return amount.text == before.text; });
        return figures;
    }

    void check_figures()
    {
        const ChangedFigures figures = changed_figures();
        // The arrow with its blanks is the mark at which show_sentences splits an item into old
        // and new; it must stay the same as BECAME there.
        Items changed;
        for (const auto& [before, now] : figures.changed)
            changed.push_back(fmt::format("{} → {}", before.text, now.text));
        // A number of people or days may only be told otherwise; a share or a dose that nobody gave is new.
        for (const Amount& amount : figures.added)
            if (is_dose_or_share(amount))
                changed.push_back(amount.text);
        warn("NUMBER_ADDED", true, sorted_once(changed),
             "La adaptación contiene cifras que no están en el original. Una adaptación no puede introducir "
             "datos nuevos.");
        warn("NUMBER_MISSING", false, texts_of(figures.missing),
             "Faltan cifras del original. Comprueba que el mensaje no cambia al omitirlas.");
    }

    void check_doubts()
    {
        warn_if_doubted("HEDGE_LOST", false, comparison.lost_doubts(),
                        "El original expresa incertidumbre y la adaptación no. Simplificar no es afirmar con "
                        "más certeza.");
    }

    // Where the variant denies other things, it says the contrary of these: see check_contraries.
    void check_lost_denials()
    {
        // The same denials are told either here or in check_contraries, never in both:
        // denies_nothing decides which.
        if (!denies_nothing)
            return;
        warn_if_doubted("NEGATION_LOST", true, denials,
                        "El original contiene negaciones y la adaptación ninguna: revisa que no se haya "
                        "invertido el sentido.");
        // Nothing may have been added, so the rule of the last warning is checked first. The words
        // give way to a count for the whole original, not just for the doubted sentences; the
        // sentences already stored with the warning remain.
        if (!warnings.empty() && warnings.back().rule == "NEGATION_LOST")
            warnings.back().items = {fmt::format("{} en el original", comparison.denials_in_original())};
    }

    void check_treatment()
    {
        const std::string_view original = comparison.original.text;
        const std::string_view variant = comparison.variant.text;
        warn("DRUG_ADDED", false, new_drugs(original, variant),
             "La adaptación nombra un medicamento que el original no nombra.");
        // Same question with the texts swapped: drugs of the original that the variant doesn't
        // have.
        warn("DRUG_MISSING", false, new_drugs(variant, original),
             "La adaptación no nombra un medicamento del original. Comprueba que se entienda de cuál se "
             "habla.");
        warn("ADVICE_ADDED", false, comparison.added_advice(),
             "La adaptación aconseja algo sobre el tratamiento que el original no aconseja.");
    }

    void check_contraries()
    {
        Differences contraries = comparison.contraries();
        if (!denies_nothing)
            std::ranges::copy(denials, std::back_inserter(contraries));
        warn_if_doubted("CONTRARY_ADDED", true, std::move(contraries),
                        "La adaptación dice lo contrario que el original.");
    }

    void check_conditions()
    {
        warn_if_doubted(
            "CONDITION_LOST", false, comparison.lost_limits(),
            "El original acota a quién o cuándo aplica y la adaptación no conserva ninguna condición.");
    }

    void check_absolutes()
    {
        const std::string_view original = comparison.original.text;
        // One use in the original clears that phrase for the whole variant, but not a different
        // one: "siempre" doesn't clear "nunca".
        Items absolutes = missing_from(certain_phrases(comparison.variant.text, ABSOLUTES),
                                       phrases_present(original, ABSOLUTES));
        // Who speaks of the whole family speaks of all at home.
        if (!phrases_present(original, UNIVERSAL).empty())
            std::erase_if(absolutes, [](const std::string& phrase) { return phrase.starts_with("tod"); });
        warn("ABSOLUTE_ADDED", false, std::move(absolutes),
             "La adaptación añade términos absolutos que el original no usa.");
    }

    void check_calls_and_warnings()
    {
        const Items help = missing_help(comparison);
        // Blocks only if the variant isn't much shorter. With an original of 1000 bytes, 799 count
        // as shortened (3995 < 4000), while 800 don't.
        warn("HELP_LOST", !comparison.is_shortened(), help,
             "El original dice cuándo pedir ayuda urgente y la adaptación no.");
        // Even a shortened text is blocked here if it may concern the drug in question, or if the
        // contraindication names none.
        const Items contraindications = comparison.missing_contraindications();
        warn("CONTRAINDICATION_LOST",
             !comparison.is_shortened() || may_be_taken(comparison, contraindications), contraindications,
             "El original dice quién no debe hacerlo y la adaptación no.");
        // Sentences that the two rules above have told are subtracted, so that none is reported
        // twice. This works because the lists hold whole sentences, letter for letter.
        warn("WARNING_MISSING", false,
             missing_from(missing_from(missing_from(comparison.missing_warnings(), contraindications), help),
                          mere_calls_for_help(comparison.original)),
             "Un aviso del original no se reconoce en la adaptación. Comprueba que lo dice o que se puede "
             "omitir.");
    }

    void check_people_and_steps()
    {
        warn("PEOPLE_CHANGED", false, comparison.changed_people(),
             "La adaptación habla de otras personas. Comprueba que vale para ellas.");
        warn("STEPS_SWAPPED", false, comparison.swapped_steps(),
             "En el original esto va primero y en la adaptación, después.");
        // Goes past the filter for doubted sentences, unlike the rules for doubts, denials and
        // conditions.
        warn_surely("LIMIT_TURNED", true, comparison.turned_limits(),
                    "Lo que en el original es lo mínimo es en la adaptación lo máximo, o al revés.");
        warn("DECIDER_MISSING", false, comparison.missing_deciders(),
             "El original dice qué profesional lo decide y la adaptación no.");
    }

    void check_wording()
    {
        warn("TEXT_BROKEN_OFF", false, broken_off_behind(comparison.variant.text),
             "La adaptación se corta a mitad de una frase.");
        Differences exchanged = comparison.exchanged_words();
        // A changed word isn't told again if an earlier warning names something that stands in
        // either sentence.
        std::erase_if(exchanged, [&](const Difference& difference) { return is_told(difference, warnings); });
        warn_surely("WORD_CHANGED", false, exchanged,
                    "En una frase que por lo demás es la misma ha cambiado una palabra. Comprueba que dice "
                    "lo mismo.");
    }

    const Comparison& comparison;
    const std::string_view title;
    // Null means that no selection was made, which differs from an empty one: see warn_if_doubted.
    const Sentences* const doubted;
    // Must be declared after comparison, from which it is computed, since members are initialised
    // in the order of their declaration.
    const Differences denials;
    const bool denies_nothing;
    std::vector<VariantWarning> warnings;
};

}

// The pointers in doubted must belong to the original's sentences in this comparison; null lets
// the guessing rules speak of every sentence.
std::vector<VariantWarning> find_changes(const Comparison& comparison, std::string_view title,
                                         const Sentences* doubted)
{
    return Findings(comparison, title, doubted).find();
}

namespace
{

// A null sentence means that nothing was found. Otherwise words holds the item in the wording to
// be shown.
struct Place {
    const Sentence* sentence = nullptr;
    std::string words;
};

// An item is a whole sentence or a figure as it stands there, or words without their marks, of which the last
// may lack its end: "en ninos", "azitromicin".
Place find_item(const Sentences& sentences, const std::string& item)
{
    // An item that equals its own words joined by blanks is sought word by word. Others, such as
    // "Llama al 112." with its stop, are sought as they stand, letter for letter.
    const auto asked = words_of(item);
    if (asked.empty() || text::join({asked.begin(), asked.end()}, " ") != item) {
        const auto found = std::ranges::find_if(sentences, [&](const Sentence* sentence) {
            return sentence->text.find(item) != std::string::npos;
        });
        return found == sentences.end() ? Place() : Place{*found, item};
    }
    // All sentences are first searched for whole words, and only then for a cut-off last one. So
    // an exact match in a later sentence wins over a mere beginning in an earlier one.
    for (const bool may_lack_end : {false, true})
        for (const Sentence* sentence : sentences) {
            // The address tells whether the wanted word is the last one, which is why it must be
            // taken by reference; an equal word earlier in the item still has to match in full.
            const auto found = std::ranges::search(
                sentence->words, asked, [&](const std::string& word, const std::string& wanted) {
                    return word == wanted ||
                           (may_lack_end && &wanted == &asked.back() && word.starts_with(wanted));
                });
            if (found.empty())
                continue;
            // The sentence's own words lack their marks, so the wording is cut from its text at
            // the same positions: "en ninos" becomes "en niños". Both ways of splitting must give
            // the same number of words, or the cut would be shifted.
            const auto words = text::words(sentence->text);
            const auto first = words.begin() + (found.begin() - sentence->words.begin());
            const std::string_view last = first[std::ssize(found) - 1];
            return {sentence, text::lower({first->data(), last.data() + last.size()})};
        }
    return {};
}

const Sentence* find_text(const Sentences& sentences, std::string_view text)
{
    const auto found = std::ranges::find(sentences, text, &Sentence::text);
    return found == sentences.end() ? nullptr : *found;
}

// A question tells nothing without what follows it: "¿Tienes asma? No lo tomes."
std::string in_exchange(const Sentence* sentence, const Text& text)
{
    if (!sentence)
        return "";
    const Sentence* last = sentence;
    // Goes back over the questions before, then forward to the first sentence that doesn't ask.
    // From "¿Tienes asma?" as well as from "No lo tomes." this gives both. The sentence must be an
    // element of text itself, since its neighbours are reached by address; the ends stop both
    // loops.
    while (sentence != &text.front() && (sentence - 1)->asks)
        --sentence;
    while (last->asks && last != &text.back())
        ++last;
    Sentences exchange;
    for (; sentence <= last; ++sentence)
        exchange.push_back(sentence);
    return joined(exchange);
}

}

// Works on the list in place: rewrites items, replaces stored sentences, and removes warnings that
// have nothing left to show. The comparison must be of the same texts, since sentences are found
// again by their wording.
void show_sentences(std::vector<VariantWarning>& warnings, const Comparison& comparison)
{
    constexpr std::size_t MOST = 3;
    constexpr std::string_view BECAME = " → ";
    const Sentences known = all_of(comparison.original.sentences);
    const Sentences told = all_of(comparison.variant.sentences);
    for (VariantWarning& warning : warnings) {
        std::vector<std::pair<const Sentence*, const Sentence*>> pairs;
        // Blocking warnings are never dropped for this reason, nor is anything whose sentence
        // wasn't found in the original.
        const auto is_left_out = [&](const Sentence* sentence) {
            return !warning.blocking && sentence && comparison.leaves_out(*sentence);
        };
        for (const auto& [original, variant] : warning.sentences)
            if (const Sentence* old = find_text(known, original); !is_left_out(old))
                pairs.emplace_back(old, find_text(told, variant));
        // Without stored sentences, each item is judged by itself and stays if the variant has it.
        // With them, the items stand or fall together: they go when no pair is left.
        if (warning.sentences.empty())
            std::erase_if(warning.items, [&](const std::string& item) {
                return !find_item(told, item).sentence && is_left_out(find_item(known, item).sentence);
            });
        else if (pairs.empty())
            warning.items.clear();
        for (std::string& item : warning.items) {
            const std::size_t arrow = item.find(BECAME);
            const Place old = find_item(known, item.substr(0, arrow));
            // In "5 mg → 10 mg" the first half is sought in the original and the second in the
            // variant. An item without an arrow is sought in the variant only if the original
            // doesn't have it.
            const Place now = arrow != item.npos ? find_item(told, item.substr(arrow + BECAME.size()))
                              : old.sentence     ? Place()
                                                 : find_item(told, item);
            if (warning.sentences.empty())
                pairs.emplace_back(old.sentence, now.sentence);
            // Items with an arrow keep their form; others take on the wording of the text in which
            // they were found.
            if (arrow == item.npos && (old.sentence || now.sentence))
                item = old.sentence ? old.words : now.words;
        }
        // Can be emptied now, because the pairs point to the sentences of the comparison and not
        // to these copies.
        warning.sentences.clear();
        for (auto [old, same] : pairs) {
            // Something found only in the variant, such as an added drug, is shown beside the
            // original sentence most like it. If there is none, the pair is passed over, but the
            // item stays.
            if (!old && same)
                old = most_like(*same, known);
            if (!old)
                continue;
            // Sought among the counterparts alone, so that no unrelated sentence is shown. If this
            // gives null, in_exchange leaves the variant's side empty.
            if (!same)
                same = most_like(*old, comparison.counterparts(*old));
            ComparedSentences shown = {in_exchange(old, comparison.original.sentences),
                                       in_exchange(same, comparison.variant.sentences)};
            // An item that is the whole sentence grows into the question and answer around it.
            // This must wait until here, since the lookup above needs the bare sentence.
            std::ranges::replace(warning.items, old->text, shown.original);
            // Neighbouring sentences can lead to the same exchange, which is then shown once. At
            // most three pairs are kept, except for MEANING_CHANGED.
            if ((warning.sentences.size() < MOST || warning.rule == "MEANING_CHANGED") &&
                std::ranges::find(warning.sentences, shown) == warning.sentences.end())
                warning.sentences.push_back(std::move(shown));
        }
    }
    // Items may have been emptied above. MEANING_CHANGED is kept without any, as it may rest on
    // its sentences alone.
    std::erase_if(warnings, [](const VariantWarning& warning) {
        return warning.items.empty() && warning.rule != "MEANING_CHANGED";
    });
}

}
