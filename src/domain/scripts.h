#pragma once

#include "core/store/store.h"
#include "domain/records/scripts.h"
#include "domain/services/sentence_evidence.h"

// What holds for a script wherever it comes from: the writing desk, a document, a recording or a proposal.
namespace vellamor::scripts
{

// Repairs what can be repaired and refuses nothing: afterwards there is a title and a scene, and no two
// scenes or blocks have the same id.
void normalize_script(Script& script);

// How many words the author says in a minute.
std::uint16_t speaking_pace(Transaction& transaction);
std::uint16_t speaking_pace(Database& database);
// What a pace may be where time is reckoned with it.
std::uint16_t usable_pace(std::uint16_t pace);

// How long it takes to say so many words with these pauses. Whatever tells a text's duration asks for it when
// it is shown: what is stored with a script was reckoned at the pace of that day.
double speaking_seconds(std::size_t words, std::uint64_t pauses_ms, std::uint16_t pace);

// Durations and number of words. Notes are never spoken.
void estimate_timing(Script& script, std::uint16_t pace);

// All of the above, for whatever was written or changed.
void apply_rules(Transaction& transaction, Script& script);

// What readers would notice when it changes.
struct Wording {
    std::string title;
    std::vector<Scene> scenes;
};
RECORD(Wording, title, scenes)
// Pauses, pronunciations and claims are not among it.
bool same_wording(const Wording& a, const Wording& b);

// Whether a text that was stored then is one that somebody may want to have back.
bool has_stood(std::string_view updated_at);
// The text as it is stored becomes a version, unless the newest one says the same. To be called before it is
// replaced, and when it is signed or leaves.
void keep_text(Transaction& transaction, const std::string& id, std::string_view summary);

// The same text to go on with: its parts have ids of their own, and no claims, which were made about the
// original.
Script copy_of(Script original);

// Stores a new script with its first version, under an id of its own. What else belongs to it goes into the
// same transaction. Sentences that come from another text keep what they rested on there.
Script add(AppContext& context, Transaction& transaction, Script script, std::string_view summary,
           const TextOrigin& origin = {});

}
