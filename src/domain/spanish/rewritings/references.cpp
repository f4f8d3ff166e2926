/*
 * Finds in a rewritten text the identifiers, authors and institutions it cites that the original
 * doesn't mention, by running a fixed list of patterns over it and looking up what each captured
 * in the original.
 */
#include "domain/spanish/rewritings/references.h"

#include "core/pattern.h"
#include "domain/spanish/claims/phrases.h"

#include <algorithm>

namespace vellamor::compared
{

std::vector<std::string> new_references(std::string_view original, std::string_view variant)
{
    // The group of each is what the original would have to name too.
    static const Pattern references[] = {
        Pattern(R"(\b (10\.\d{4,9}/ [^\s,;)\]»"]+))"), Pattern(R"(\b PMID :?+ [ ]?+ (\d+))"),
        Pattern(R"(\b (\p{Lu}[\p{L}'-]+) [ ] (?: et[ ]al | y[ ]cols | y[ ]colaboradores ) \b)"),
        // "(García y Pérez, 2021)"
        Pattern(
            R"(\( (\p{Lu}[\p{L}'-]++) (?: (?: , | [ ][ye] | [ ]& ) [ ] \p{Lu}[\p{L}'-]++ )*+ ,?+ [ ] (?:19|20)\d\d[a-z]? \))"),
        // "Un estudio de la Universidad de Harvard", "ensayos publicados en The Lancet"
        Pattern(
            R"(\b (?i: estudios? | ensayos? | investigaci(?:ón|ones) | investigador(?:es)? | metaanálisis | revisi(?:ón|ones) | informes? )
            (?: [ ] (?!de[ ]|del[ ]|en[ ]|por[ ]) \p{Ll}++ ){0,2}+ [ ] (?: de | del | en | por ) [ ] (?: (?: la | el | las | los ) [ ] )?+
            (?: (?i: universidad | revista | instituto | hospital | clínica ) [ ] (?: (?: del? | la ) [ ] )*+ )?+ (\p{Lu}[\p{L}'-]+))")};
    // Folded once, since each match is looked up in it. Both sides have to be folded alike.
    const std::string known = claims::lower_without_marks(original);
    std::vector<std::string> found;
    for (const Pattern& reference : references)
        for (const Match& match : reference.find_all(variant)) {
            // Only the group is looked up, as plain text anywhere in the original, but the whole
            // match is reported: if the original has "Pérez", "Pérez et al." is nothing new.
            if (known.find(claims::lower_without_marks(match[1].of(variant))) == known.npos)
                found.emplace_back(match.front().of(variant));
        }
    return found;
}

}
