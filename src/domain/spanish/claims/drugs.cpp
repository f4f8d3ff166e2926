/*
 * Finds the drugs that a text names, and compares them across languages and classes. drugs_in
 * respells each word so that Spanish and English agree, looks for a known ending and cuts off what
 * follows it; names of whole classes add just the ending. is_among relies on that form, in which a
 * class is the end of its members' names.
 */
#include "domain/spanish/claims/drugs.h"

#include "core/text.h"

#include <boost/algorithm/string/replace.hpp>

#include <algorithm>

namespace vellamor::claims
{

std::string spelled_alike(std::string_view folded_word)
{
    // They are applied in this order, each to what the one before has left. "azithromycin" becomes
    // "azitromycin" and then "azitromicin". Doubled letters come late, so that "ck", which "k"
    // turns into "cc", also ends as "c".
    constexpr std::pair<std::string_view, std::string_view> SPELLINGS[] = {
        {"ph", "f"}, {"th", "t"}, {"y", "i"},  {"qu", "c"}, {"k", "c"},  {"ss", "s"}, {"ll", "l"},
        {"mm", "m"}, {"nn", "n"}, {"tt", "t"}, {"pp", "p"}, {"cc", "c"}, {"ff", "f"}, {"rrh", "rr"},
    };
    std::string word(folded_word);
    for (const auto& [written, sound] : SPELLINGS)
        boost::replace_all(word, written, sound);
    return word;
}

// What may follow a name: "estatinas", but neither "tomaban" nor "fumaba".
static bool is_one_of_several(std::string_view ending, std::string_view rest)
{
    // With the other endings allowed, "fumaba" would be "mab" and an "a". Names such as
    // "rituximab" end right there.
    if (ending == "mab")
        return rest.empty();
    constexpr std::string_view ENDINGS[] = {"", "a", "o", "e", "s", "as", "os", "es"};
    return std::ranges::find(ENDINGS, rest) != std::end(ENDINGS);
}

std::set<std::string> drugs_in(std::string_view folded_text)
{
    // How the international names end in both languages, once they are spelled alike.
    constexpr std::string_view ENDINGS[] = {
        "statin",  "pril",     "sartan",   "prazol",   "olol",     "dipin",    "gliptin",   "gliflozin",
        "glutid",  "cilin",    "micin",    "floxacin", "ciclin",   "azepam",   "zolam",     "oxetin",
        "profen",  "coxib",    "parin",    "xaban",    "dronat",   "ocain",    "ciclovir",  "conazol",
        "triptan", "meterol",  "butamol",  "setron",   "tadin",    "etformin", "proxen",    "dnison",
        "rtison",  "solon",    "tiazid",   "lucast",   "gatran",   "grel",     "mab",       "tinib",
        "peridol", "azapin",   "talopram", "tralin",   "acetamol", "aminofen", "colchicin", "melatonin",
        "aspirin", "warfarin", "digoxin",  "levodopa", "insulin",  "codein",   "gabalin",   "gabapentin",
        "pramid",  "morfin",   "fentanil", "tramadol"};
    // In bytes of the folded word. It keeps out short everyday words before their endings are
    // looked at.
    constexpr std::size_t SHORTEST = 6;
    std::set<std::string> drugs;
    for (const std::string_view word : text::words(folded_text)) {
        // "inquilino"
        if (word.size() < SHORTEST || word.find("quilin") != word.npos)
            continue;
        // "inquilino" had to be caught before this, since it is respelled as "incilino" and would
        // then pass for a "cilin" with an "o".
        const std::string sound = spelled_alike(word);
        // The first ending in the list that fits decides, and a word gives one drug at most. The
        // last place of an ending in the word is the one that counts.
        for (const std::string_view ending : ENDINGS)
            if (const std::size_t at = sound.rfind(ending);
                at != sound.npos && is_one_of_several(ending, sound.substr(at + ending.size()))) {
                const std::string name = sound.substr(0, at + ending.size());
                // The name ends with the ending, so "amoxicilina" and "amoxicillin" both give
                // "amoxicilin". "acetaminophen" has become "acetaminofen" by now and is the same
                // drug as "paracetamol".
                drugs.insert(name == "acetaminofen" ? "paracetamol" : name);
                break;
            }
    }
    constexpr std::pair<std::string_view, std::string_view> CLASSES[] = {{"proton pump inhibitor", "prazol"},
                                                                         {"bomba de protones", "prazol"},
                                                                         {"ace inhibitor", "pril"},
                                                                         {"angiotensin receptor", "sartan"},
                                                                         {"beta blocker", "olol"},
                                                                         {"beta-blocker", "olol"},
                                                                         {"betabloquea", "olol"},
                                                                         {"benzodiazepin", "azepam"},
                                                                         {"sglt2", "gliflozin"},
                                                                         {"dpp-4", "gliptin"}};
    // These are looked for in the whole text, as many have several words. "beta blocker" adds
    // "olol", which is_among then finds at the end of "atenolol".
    for (const auto& [name, ending] : CLASSES)
        if (folded_text.find(name) != folded_text.npos)
            drugs.emplace(ending);
    return drugs;
}

bool is_among(const std::string& drug, const std::set<std::string>& drugs)
{
    // "estatinas" and "atorvastatin"
    const std::string_view name = drug.starts_with("est") ? std::string_view(drug).substr(1) : drug;
    // It works both ways, for a class among drugs and for a drug among classes: "prazol" and
    // "omeprazol" match whichever is asked about. "heparin" needs its own rule, because
    // "enoxaparin" ends in "parin" but not in "heparin".
    return std::ranges::any_of(drugs, [&](std::string_view known) {
        // Those of low weight are heparins too.
        return (name == "heparin" && known.ends_with("parin")) || known.ends_with(name) ||
               name.ends_with(known);
    });
}

}
