/*
 * Stores, finds and forgets the phrases, terms and decisions of the editorial memory, in the table
 * editorial_memory. Manual saving and learning both go through store_item, which checks the input,
 * looks for an entry with the same meaning and either renews it or creates one. The on/off switch
 * is a separate setting: it governs learning here and is left to the callers of
 * remembered_phrases, while manual saving works regardless. Changes are announced as events, so
 * that listeners can reload.
 */
#include "editorial/memory/memory.h"

#include "core/id.h"
#include "core/records/events.h"
#include "core/settings.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/feedback.h"
#include "domain/records/kinds.h"
#include "domain/services/text_scanner.h"
#include "domain/spanish/prose.h"

#include <fmt/format.h>
#include <spdlog/spdlog.h>

#include <algorithm>

namespace vellamor::editorial
{

namespace
{

constexpr const char* SWITCH = "editorial.memory_enabled";
// Both limits count characters. learn cuts its texts to them, whereas store_item refuses what is
// longer.
constexpr std::size_t LONGEST_KEY = 300;
constexpr std::size_t LONGEST_VALUE = 600;

// Just the two columns that the search for a duplicate needs; the full row is read only for the
// match.
struct KnownKey {
    std::string id;
    std::string key;
};
RECORD(KnownKey, id, key)

void announce(AppContext& context, const std::string& id)
{
    // The id isn't always that of an entry: switching sends "state" and emptying sends "reset".
    publish(context.events, EntityChanged{EntityKind::EDITORIAL_MEMORY, id});
}

// An empty line becomes NULL, the one value that the queries take for "applies to every line".
std::optional<std::string> none_if_empty(const std::optional<std::string>& text)
{
    return text && !text->empty() ? text : std::nullopt;
}

// No days, or 0, means that the entry doesn't expire. Anything above the maximum is cut to it:
// 5000 becomes 3650.
std::optional<std::string> expiry_after(const std::optional<std::uint32_t>& days)
{
    constexpr std::uint32_t MOST = 3650;
    if (days.value_or(0) == 0)
        return std::nullopt;
    return to_rfc3339(std::chrono::system_clock::now() + std::chrono::days(std::min(*days, MOST)));
}

// Finds the entry that an input refers to: by its id if it has one, otherwise by kind, line and
// key.
std::optional<EditorialMemoryItem> find_same(Transaction& transaction, const EditorialMemoryInput& input,
                                             const std::optional<std::string>& line_id, std::string_view key)
{
    const auto find = [&](const std::string& id) {
        return transaction.query_first<EditorialMemoryItem>("SELECT * FROM editorial_memory WHERE id = ?",
                                                            id);
    };
    // A given id decides alone, even if the key has changed. If no row has it, store_item creates
    // an entry under a fresh id, not under the one given.
    if (input.id)
        return find(*input.id);
    // Keys are compared here and not in SQL, because both sides must first lose capitals and
    // accented vowels: "Fibrilación" and "fibrilacion" are one entry. IS, unlike =, also matches
    // NULL with NULL, which finds the entries without a line.
    const std::string normal = prose::lower_plain_vowels(key);
    for (const KnownKey& known : transaction.query<KnownKey>(
             "SELECT id, key FROM editorial_memory WHERE kind = ? AND line_id IS ?", input.kind, line_id))
        if (prose::lower_plain_vowels(known.key) == normal)
            return find(known.id);
    return std::nullopt;
}

EditorialMemoryItem store_item(AppContext& context, Transaction& transaction,
                               const EditorialMemoryInput& input, EditorialMemoryOrigin origin)
{
    const std::string_view key = text::trim(input.key);
    if (key.empty())
        throw AppError::invalid_input("El elemento de memoria necesita un texto.");
    // The key is measured after trimming, the value before it.
    if (text::length(key) > LONGEST_KEY || text::length(input.value) > LONGEST_VALUE)
        throw AppError::invalid_input(
            "El texto es demasiado largo para la memoria editorial (máx. 300 caracteres).");

    const auto line_id = none_if_empty(input.line_id);
    const std::string now = now_rfc3339();
    const auto same = find_same(transaction, input, line_id, key);
    // An entry that is already there keeps its id, origin and creation date; the origin passed in
    // applies to new ones only.
    EditorialMemoryItem item =
        same.value_or(EditorialMemoryItem{.id = new_id(), .origin = origin, .created_at = now});
    // Only a repetition recognised by its key counts as a hit; an edit by id doesn't.
    if (same && !input.id)
        ++item.hits;
    item.kind = input.kind;
    item.line_id = line_id;
    item.key = key;
    item.value = text::trim(input.value);
    item.note = text::trim(input.note);
    // The expiry is set anew on each save, so saving without days removes an earlier one.
    item.expires_at = expiry_after(input.expires_in_days);
    item.updated_at = now;
    transaction.insert_or_update("editorial_memory", item);
    // Announced only after the commit, so that whoever reloads on the event finds the stored row.
    // The id is copied because the item is gone by then, and the context must outlive the
    // transaction.
    transaction.after_commit([&context, id = item.id] { announce(context, id); });
    return item;
}

// A text that nobody could search counts as one that holds something.
bool may_name_a_patient(AppContext& context, const EditorialMemoryFeedbackArgs& args)
{
    const auto scanner = context.services.find<TextScanner>();
    if (!scanner)
        return true;
    try {
        // Blank lines keep the three texts apart, so that the end of one and the start of the next
        // don't read as one passage.
        const std::string all =
            fmt::format("{}\n\n{}\n\n{}", args.before, args.after, args.reason.value_or(""));
        return scanner->scan({"editorial_memory", ""}, all).critical_pending > 0;
    } catch (const std::exception& failure) {
        spdlog::warn("una decisión no se ha podido analizar y no se recuerda: {}", failure.what());
        return true;
    }
}

}

bool is_memory_on(Queries& database)
{
    try {
        return settings::get_or_default(database, SWITCH, true);
    } catch (const std::exception&) {
        // A damaged setting is no reason to forget what the author has taught the program.
        return true;
    }
}

bool switch_memory(AppContext& context, bool is_on)
{
    // Only the setting changes; the stored entries stay and take part again once it is switched
    // on.
    settings::set(context.database, SWITCH, is_on);
    announce(context, "state");
    return is_on;
}

EditorialMemoryState memory_state(AppContext& context)
{
    EditorialMemoryState state{
        .enabled = is_memory_on(context.database),
        .items = context.database.query<EditorialMemoryItem>(
            "SELECT * FROM editorial_memory ORDER BY kind, updated_at DESC, id"),
        .explanation =
            "Esta memoria es tuya y puedes verla entera. Sirve para señalar expresiones que evitas, "
            "reconocer tus términos y recordar qué cambios aceptas o rechazas. No modifica textos por "
            "su cuenta y puedes editarla, vaciarla o desactivarla cuando quieras."};
    const std::string now = now_rfc3339();
    // Expired entries are still listed, just counted apart. The dates are compared as text, which
    // holds as long as both sides are written in the same layout and time zone.
    state.expired =
        static_cast<std::uint32_t>(std::ranges::count_if(state.items, [&](const EditorialMemoryItem& item) {
            return item.expires_at && *item.expires_at < now;
        }));
    return state;
}

RememberedPhrases remembered_phrases(Queries& database, const std::optional<std::string>& line_id)
{
    // With no line given, line_id = NULL is never true, so only the entries valid for every line
    // remain. An entry that expires at this very moment still counts, in keeping with the strict <
    // in memory_state.
    const auto of = [&](EditorialMemoryKind kind) {
        return database.query<std::string>(
            "SELECT key FROM editorial_memory WHERE kind = ? AND (line_id IS NULL OR line_id = ?) "
            "AND (expires_at IS NULL OR expires_at >= ?) ORDER BY updated_at DESC, id",
            kind, line_id, now_rfc3339());
    };
    return {.forbidden = of(EditorialMemoryKind::FORBIDDEN_PHRASE), .terms = of(EditorialMemoryKind::TERM)};
}

EditorialMemoryItem save_memory(AppContext& context, const EditorialMemoryInput& input)
{
    // The search for a duplicate and the write share one transaction, so no other write can come
    // between them.
    return context.database.write([&](Transaction& transaction) {
        return store_item(context, transaction, input, EditorialMemoryOrigin::MANUAL);
    });
}

void forget(AppContext& context, const std::string& id)
{
    // The event goes out even if no row had this id.
    context.database.execute("DELETE FROM editorial_memory WHERE id = ?", id);
    announce(context, id);
}

std::int64_t forget_all(AppContext& context, bool only_learned)
{
    // With only_learned the second condition is false and only the learned rows go; without it NOT
    // ? is true for every row, and manual entries go too.
    const std::int64_t forgotten = context.database.execute(
        "DELETE FROM editorial_memory WHERE origin = 'LEARNED' OR NOT ?", only_learned);
    announce(context, "reset");
    return forgotten;
}

// Records a decision on a proposal as feedback and, if allowed, also remembers it for 180 days.
std::optional<EditorialMemoryItem> learn(AppContext& context, const EditorialMemoryFeedbackArgs& args)
{
    constexpr std::uint32_t DAYS = 180;
    const std::string type(text::trim(args.subject_type));
    // Cut to the limit so that store_item doesn't reject a long passage; the replacement is cut
    // likewise further down.
    const std::string key(text::first_characters(text::trim(args.before), LONGEST_KEY));
    // The decision counts all the same, without any of the texts.
    const bool is_harmless = !may_name_a_patient(context, args);
    const std::string reason(text::trim(is_harmless ? args.reason.value_or("") : ""));
    // An empty key has to be caught here: store_item would throw, and the feedback written in the
    // same transaction would be lost with it.
    const bool is_learned = !key.empty() && is_harmless && is_memory_on(context.database);
    return context.database.write([&](Transaction& transaction) -> std::optional<EditorialMemoryItem> {
        // Recorded in any case, even with the memory off; the reason is present only if the scan
        // raised nothing.
        record_feedback(transaction,
                        {.subject_type = type,
                         .subject_id = args.subject_id.value_or(""),
                         .signal = args.accepted ? FeedbackSignal::ACCEPTED : FeedbackSignal::REJECTED,
                         .line_id = none_if_empty(args.line_id),
                         .reason = reason.empty() ? std::nullopt : std::optional(reason),
                         .features = {"module=editorial", "type=" + type}});
        if (!is_learned)
            return std::nullopt;
        std::string note = fmt::format("Aprendido de una propuesta de tipo «{}»", type);
        if (args.reason)
            note += fmt::format(": {}", reason);
        // Accepted and rejected are different kinds, so opposite decisions on the same passage
        // make two entries. The same decision again finds its earlier entry, adds a hit and starts
        // the 180 days afresh.
        return store_item(
            context, transaction,
            {.id = {},
             .kind =
                 args.accepted ? EditorialMemoryKind::ACCEPTED_CHANGE : EditorialMemoryKind::REJECTED_CHANGE,
             .line_id = args.line_id,
             .key = key,
             .value = std::string(text::first_characters(text::trim(args.after), LONGEST_VALUE)),
             .note = std::move(note),
             .expires_in_days = DAYS},
            EditorialMemoryOrigin::LEARNED);
    });
}

}
