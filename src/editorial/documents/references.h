#pragma once

#include "core/store/store.h"
#include "domain/records/claims.h"
#include "domain/records/scripts.h"
#include "domain/records/sources.h"

namespace vellamor::editorial
{

// A source in one line: "Ruiz et al. Gripe en mayores. Rev Ejemplo. 2021. doi:10.1000/x1".
// One that would be longer leaves out its title, and then its journal. 0 is no limit.
std::string format_reference(const SourceRecord& source, std::size_t longest = 0);
// How long one may be in a post of its own, under the list's heading.
std::size_t reference_room(std::size_t limit);

// Those that the blocks name, in the order in which they are first named. What is no longer in the library is
// left out.
std::vector<SourceRecord> cited_sources(Queries& database, const Script& script);

// What the claims of a block rest on counts as if the block cited it, except for the references that are
// printed: those are the author's own choice.
Script with_linked_sources(Queries& database, Script script);

// What a sentence of a block rests on, as somebody has confirmed. Empty while nobody has.
std::vector<std::string> confirmed_sources(const std::vector<Claim>& claims, const ScriptBlock& block,
                                           std::string_view sentence);
// Whether somebody has confirmed all that it claims, or signed a piece that is made from it.
bool is_reviewed(Queries& database, const Script& script);

// A sentence that rests on a work which was retracted or taken back.
struct LostSupport {
    std::string sentence;
    std::string source_title;
};
RECORD(LostSupport, sentence, source_title)

// Of a paragraph that cites such a work and in which nothing is claimed yet, its beginning.
std::vector<LostSupport> lost_support(Queries& database, const Script& script);

}
