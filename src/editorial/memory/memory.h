#pragma once

#include "core/context.h"

namespace vellamor::editorial
{

CHOICE(EditorialMemoryKind, PREFERRED_PHRASE, FORBIDDEN_PHRASE, TERM, ACCEPTED_CHANGE, REJECTED_CHANGE,
       LENGTH, AUDIENCE, MONTAGE, TOPIC)
// Written by the author, or concluded from what he decided.
CHOICE(EditorialMemoryOrigin, MANUAL, LEARNED)

// Something that the author wants to be remembered, for one editorial line or for all. What has expired stays
// in sight, but no longer applies.
struct EditorialMemoryItem {
    std::string id;
    EditorialMemoryKind kind{};
    std::optional<std::string> line_id;
    std::string key;
    std::string value;
    std::string note;
    EditorialMemoryOrigin origin{};
    std::uint32_t hits = 1;
    std::optional<std::string> expires_at;
    std::string created_at;
    std::string updated_at;
};
RECORD(EditorialMemoryItem, id, kind, line_id, key, value, note, origin, hits, expires_at, created_at,
       updated_at)

struct EditorialMemoryState {
    bool enabled = true;
    std::vector<EditorialMemoryItem> items;
    std::uint32_t expired = 0;
    std::string explanation;
};
RECORD(EditorialMemoryState, enabled, items, expired, explanation)

struct EditorialMemoryInput {
    std::optional<std::string> id;
    EditorialMemoryKind kind{};
    std::optional<std::string> line_id;
    std::string key;
    std::string value;
    std::string note;
    std::optional<std::uint32_t> expires_in_days;
};
RECORD(EditorialMemoryInput, id, kind, line_id, key, DEFAULTED(value), DEFAULTED(note), expires_in_days)

// What the author thought of a proposal: the text that it was about, and the one that took its place.
struct EditorialMemoryFeedbackArgs {
    bool accepted = false;
    std::string subject_type;
    std::optional<std::string> subject_id;
    std::string before;
    std::string after;
    std::optional<std::string> line_id;
    std::optional<std::string> reason;
};
RECORD(EditorialMemoryFeedbackArgs, accepted, subject_type, subject_id, before, DEFAULTED(after), line_id,
       reason)

// What the analysis of a text looks for besides the author's voice.
struct RememberedPhrases {
    std::vector<std::string> forbidden;
    std::vector<std::string> terms;
};

// Switched off, it keeps what it has, but neither applies nor learns anything.
bool is_memory_on(Queries& database);
bool switch_memory(AppContext& context, bool is_on);

EditorialMemoryState memory_state(AppContext& context);
RememberedPhrases remembered_phrases(Queries& database, const std::optional<std::string>& line_id);

// Without an id, an item of the same kind and line is the same one if its words are, whatever their accents
// and capitals.
EditorialMemoryItem save_memory(AppContext& context, const EditorialMemoryInput& input);

void forget(AppContext& context, const std::string& id);
// Says how many items there were.
std::int64_t forget_all(AppContext& context, bool only_learned);

// Counts the decision, and remembers it for half a year. No text that may tell who a patient is is learned.
std::optional<EditorialMemoryItem> learn(AppContext& context, const EditorialMemoryFeedbackArgs& args);

}
