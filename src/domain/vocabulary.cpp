#include "domain/vocabulary.h"

#include "core/id.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/records/kinds.h"

#include <set>

namespace vellamor
{

namespace
{

constexpr std::size_t MOST_ENTRIES = 500;
constexpr std::size_t LONGEST_ENTRY = 80;

CHOICE(EntryKind, TERM, REPLACEMENT)

struct Entry {
    std::string id;
    EntryKind kind{};
    std::string term;
    std::optional<std::string> replacement;
    std::string created_at;
};
RECORD(Entry, id, kind, term, replacement, created_at)

std::string clean(std::string_view text)
{
    return text::join(text::split_white_space(text), " ");
}

bool fits(std::string_view text)
{
    return !text.empty() && text::length(text) <= LONGEST_ENTRY;
}

std::vector<Entry> to_entries(const Vocabulary& wanted)
{
    const std::string now = now_rfc3339();
    std::vector<Entry> entries;
    std::set<std::string> known;
    for (const std::string& wanted_term : wanted.terms)
        if (std::string term = clean(wanted_term); fits(term) && known.insert(text::lower(term)).second)
            entries.push_back({new_id(), EntryKind::TERM, std::move(term), {}, now});
    known.clear();
    for (const auto& [wanted_from, wanted_to] : wanted.replacements) {
        std::string from = clean(wanted_from);
        std::string to = clean(wanted_to);
        if (fits(from) && fits(to) && from.find(' ') == from.npos && known.insert(text::lower(from)).second)
            entries.push_back({new_id(), EntryKind::REPLACEMENT, std::move(from), std::move(to), now});
    }
    return entries;
}

}

Vocabulary load_vocabulary(Queries& database)
{
    Vocabulary vocabulary;
    for (Entry& entry : database.query<Entry>("SELECT * FROM analysis_vocabulary ORDER BY rowid")) {
        if (entry.kind == EntryKind::TERM)
            vocabulary.terms.push_back(std::move(entry.term));
        else
            vocabulary.replacements.push_back({std::move(entry.term), entry.replacement.value_or("")});
    }
    return vocabulary;
}

Vocabulary save_vocabulary(AppContext& context, const Vocabulary& wanted)
{
    if (std::max(wanted.terms.size(), wanted.replacements.size()) > MOST_ENTRIES)
        throw AppError::invalid_input("El vocabulario admite como máximo 500 términos y 500 correcciones.");
    return context.database.write([&](Transaction& transaction) {
        transaction.execute("DELETE FROM analysis_vocabulary");
        for (const Entry& entry : to_entries(wanted))
            transaction.insert("analysis_vocabulary", entry);
        transaction.after_commit(
            [&context] { entity_changed(context.events, EntityKind::VOCABULARY, "analysis"); });
        return load_vocabulary(transaction);
    });
}

}
