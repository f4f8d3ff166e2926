/*
 * Tells everyday words from medical ones, by word lists and by the shape of the word. is_familiar
 * brings a word to small letters, the singular and an ending in "o", and looks it up in a set made
 * from the lists in the same way. is_technical_term first asks whether the word looks like an
 * acronym, a Greek or Latin formation or a drug, and then lets is_familiar overrule that. The set
 * is built on the first look-up and kept from then on.
 */
#include "domain/spanish/familiar/familiar.h"

#include "core/text.h"
#include "core/word_lists.h"
#include "domain/spanish/claims/drugs.h"
#include "domain/spanish/prose.h"
#include "domain/spanish/word_forms.h"

#include <algorithm>
#include <unordered_set>
#include <vector>

namespace vellamor::familiar
{

std::span<const WordListFile> word_list_files();

namespace
{

// Words of medicine and pharmacy are made of Greek and Latin parts, which hardly any other word has. All are
// written without accents and in the singular, and with "o" where it may be "a" too.
constexpr std::string_view ENDINGS[] = {
    // Diseases and complaints
    "itis", "osis", "iasis", "stasis", "sepsis", "algia", "cefalea", "disnea", "apnea", "emia", "emico",
    "patia", "patico", "penia", "uria", "rragia", "norrea", "borrea", "menorrea", "megalia", "plejia",
    "paresia", "plasia", "trofia", "lepsia", "filaxia", "noma", "mioma", "linfoma", "sarcoma", "hematoma",
    "neumotorax", "sistole",
    // What is done about them
    "ectomia", "stomia", "plastia", "scopia", "scopico", "cardiograma", "cefalograma", "hemograma",
    "rometria", "sitometria", "diometria", "lisis", "laxis",
    // What is in a body and in a box
    "globina", "atinina", "ritina", "aminasa", "lipasa", "milasa", "fosfatasa", "ocito", "glicerido",
    "lipido", "coagulante", "agregante", "histaminico", "biotico", "psicotico", "convulsivo", "convulsivante",
    "hipertensivo", "emetico", "piretico", "algesico", "fungico", "trexato", "tiroxina", "oxicam", "nidazol",
    "mazol", "bendazol", "azina", "apina", "tidina", "lidona", "lactona", "semida"};
// Compared with the start of a word, as stems: "anticoag" covers "anticoagulado" and
// "anticoagulante" alike.
constexpr std::string_view BEGINNINGS[] = {
    "aleatoriz", "angio",    "anticoag", "antiem",   "antihip", "antihis",  "arterios", "ateros",   "broncod",
    "broncoes",  "cardio",   "cohorte",  "comorb",   "dermato", "diastol",  "endocar",  "endomet",  "epitel",
    "etiolog",   "farmaco",  "fibrin",   "fisiop",   "gastro",  "glucem",   "glicem",   "hemat",    "hemod",
    "hepato",    "hiper",    "hipo",     "iatro",    "idiopat", "inmuno",   "intersti", "isquem",   "leuco",
    "linfo",     "lipidem",  "lipoprot", "metaanal", "miocard", "nefro",    "neuro",    "nosoc",    "osteo",
    "patolog",   "polifarm", "polimed",  "prevalen", "liposol", "hidrosol", "septic",   "sistolic", "subcut",
    "trombo",    "vasocon",  "vasodil"};

// "Cardiólogo" and "neurología" say what they are by their ends, and are on every door of a hospital.
bool is_profession(std::string_view word)
{
    constexpr std::string_view ENDS[] = {"ologo", "ologa", "iatra", "cirujano", "cirujana"};
    // "patologia" and "etiologia" end like the names of specialities but are left to be judged by
    // their form; "neurologia" is ruled out.
    return std::ranges::any_of(ENDS, [&](std::string_view end) { return word.ends_with(end); }) ||
           (word.ends_with("ologia") && !word.starts_with("patolog") && !word.starts_with("etiolog"));
}

std::string masculine(std::string word)
{
    // The result needn't be a real word: "semana" becomes "semano". It is found all the same,
    // since the lists go through the same change, which also makes "casa" and "caso" one.
    if (word.ends_with('a'))
        word.back() = 'o';
    return word;
}

bool has_scientific_form(const std::string& folded)
{
    constexpr std::size_t SHORTEST = 6;
    constexpr std::size_t SHORTEST_DRUG = 8;
    const auto is_one = [](const std::string& word) {
        if (word.size() < SHORTEST || is_profession(word))
            return false;
        // Both forms are tried: "hipertensiva" fits only as "hipertensivo", while "neuralgia" fits
        // "algia" only before its last letter is changed.
        return std::ranges::any_of(ENDINGS,
                                   [&](std::string_view ending) {
                                       return word.ends_with(ending) || masculine(word).ends_with(ending);
                                   }) ||
               std::ranges::any_of(BEGINNINGS, [&](std::string_view beginning) {
                   // A stem of six letters isn't enough alone: "cardio" doesn't have the form,
                   // "cardiovascular" does.
                   return word.size() > SHORTEST && word.starts_with(beginning);
               });
    };
    // A word may have several possible singulars. One that names a profession rules the word out,
    // even if another looks scientific or the word holds a drug; otherwise one that fits is
    // enough.
    const auto forms = word_forms::singulars(folded);
    return std::ranges::none_of(forms, is_profession) &&
           (std::ranges::any_of(forms, is_one) ||
            (folded.size() >= SHORTEST_DRUG && !claims::drugs_in(folded).empty()));
}

bool is_in_lists(const std::string& form)
{
    // Built once, on the first call, with each possible singular of each listed word. The form
    // asked for must have gone through lower_plain_vowels, singulars and masculine too, or it may
    // not be found.
    static const auto known = [] {
        std::unordered_set<std::string> words;
        for (const WordListFile& file : word_list_files())
            for (const std::string_view word : text::split_white_space(file.words))
                for (std::string& singular : word_forms::singulars(prose::lower_plain_vowels(word)))
                    words.insert(masculine(std::move(singular)));
        return words;
    }();
    return known.contains(form);
}

// "EPOC", "HbA1c" and "H1N1", but neither "A2" nor "24h".
bool is_acronym(std::string_view word)
{
    constexpr std::size_t LONGEST = 6;
    const std::u32string characters = text::to_characters(word);
    const auto letters = std::ranges::count_if(characters, text::is_letter);
    const auto capitals = std::ranges::count_if(characters, text::is_upper_case);
    // "HbA1c" has 4 letters among 5 characters and 2 capitals, so it passes by the second rule;
    // without a digit or another sign, all letters have to be capitals. As two letters are asked
    // for first, front() isn't reached with an empty word.
    return letters >= 2 && characters.size() <= LONGEST && text::is_upper_case(characters.front()) &&
           (capitals == letters || (capitals >= 2 && letters < std::ssize(characters)));
}

}

bool is_familiar(std::string_view word)
{
    return std::ranges::any_of(word_forms::singulars(prose::lower_plain_vowels(word)),
                               [](const std::string& form) { return is_in_lists(masculine(form)); });
}

bool is_technical_term(std::string_view word)
{
    // The acronym is sought in the word as written, since folding would take its capitals. The
    // lists have the last word: what they hold is no technical term, even with a scientific
    // ending.
    return (is_acronym(word) || has_scientific_form(prose::lower_plain_vowels(word))) && !is_familiar(word);
}

}
