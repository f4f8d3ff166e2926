/*
 * Finds sentences that a text took from its script and that the script has since lost or reworded.
 * It compares three lists of sentences: the text's own, the script's now, and the script's at the
 * time the text was made or its changes were last accepted. The last comes from a stored state,
 * written by remember_script, or else from the script's history. Accepting the changes replaces
 * that state with the script of now, which leaves nothing to report.
 */
#include "editorial/publications/script_changes.h"

#include "core/json.h"
#include "core/store/history.h"
#include "core/store/store.h"
#include "core/text.h"
#include "domain/records/events.h"
#include "domain/records/kinds.h"
#include "domain/script_text.h"
#include "domain/spanish/claims/phrases.h"
#include "domain/spanish/prose.h"
#include "editorial/publications/storage.h"

#include <algorithm>
#include <set>

namespace vellamor::editorial
{

namespace
{

// The text is what gets shown, the key decides whether two sentences are the same, and the words
// measure how alike two different ones are. " Uno   DOS " gives the text "Uno   DOS", the key "uno
// dos" and two words, so case and spacing don't count as a change.
struct Sentence {
    std::string text;
    std::string key;
    std::set<std::string> words;
};

Sentence read_sentence(std::string_view text)
{
    Sentence sentence = {.text = std::string(text::trim(text))};
    const std::string folded = claims::lower_without_marks(sentence.text);
    const auto words = text::split_white_space(folded);
    sentence.key = text::join(words, " ");
    sentence.words.insert(words.begin(), words.end());
    return sentence;
}

std::vector<Sentence> read_sentences(const Script& script)
{
    std::vector<Sentence> sentences;
    for (const auto& [text, scene, block] : scripts::passages(script))
        for (const std::string_view sentence : prose::statements(text))
            sentences.push_back(read_sentence(sentence));
    return sentences;
}

// Texts of earlier versions have no state of their own, but their scripts have versions from that time.
std::vector<Sentence> sentences_then(Queries& database, const StoredPublication& publication,
                                     const std::string& script_id)
{
    std::vector<Sentence> sentences;
    if (const auto kept = database.query_first<std::string>(
            "SELECT sentences FROM publication_script_states WHERE piece_id = ?", publication.piece.id)) {
        for (const std::string& sentence : from_json<std::vector<std::string>>(*kept))
            sentences.push_back(read_sentence(sentence));
        return sentences;
    }
    const std::string_view type = to_text(EntityKind::SCRIPT);
    // Takes the first entry that isn't later than the text's own creation. Without one the list
    // stays empty, and changes_of then reports nothing, as it needs a sentence to have been in the
    // script then.
    for (const store::HistoryEntry& entry : store::history(database, type, script_id))
        if (entry.created_at <= publication.meta.created_at)
            return read_sentences(store::history_version<Script>(database, type, script_id, entry.version));
    return sentences;
}

bool has(const std::vector<Sentence>& sentences, const std::string& key)
{
    return std::ranges::find(sentences, key, &Sentence::key) != sentences.end();
}

// Of what is new in the script, the sentence that has most of its words.
std::string successor(const Sentence& gone, const std::vector<Sentence>& then,
                      const std::vector<Sentence>& now)
{
    constexpr double LEAST_SHARED = 0.4;
    double most = LEAST_SHARED;
    std::string found;
    for (const Sentence& sentence : now) {
        // A sentence the script already had can't be the replacement, however similar it is.
        if (has(then, sentence.key))
            continue;
        const auto shared = std::ranges::count_if(
            gone.words, [&](const std::string& word) { return sentence.words.contains(word); });
        // Dividing by the larger set keeps a long sentence from winning just because it contains
        // many words. With 5 words gone and 10 in the candidate, 4 shared give 0.4 and are just
        // enough, while 3 give 0.3 and are not.
        const double share = static_cast<double>(shared) /
                             static_cast<double>(std::max(gone.words.size(), sentence.words.size()));
        // On a tie the later sentence wins. Where none reaches the least share, the result stays
        // empty.
        if (share >= most) {
            most = share;
            found = sentence.text;
        }
    }
    return found;
}

ScriptChanges changes_of(Queries& database, const std::string& piece_id)
{
    const auto publication = find_publication(database, piece_id);
    const PublicationMeta meta = publication ? publication->meta : PublicationMeta();
    const auto script = meta.origin_kind == PublicationOriginKind::SCRIPT && meta.origin_id
                            ? store::find<Script>(database, *meta.origin_id)
                            : std::nullopt;
    if (!script)
        return {};
    ScriptChanges changes = {.script_id = script->id, .script_title = script->title, .sentences = {}};
    const auto now = read_sentences(*script);
    const auto then = sentences_then(database, *publication, script->id);
    // The script must have had the sentence then and lack it now. What the author wrote himself
    // fails the first test, and what the script still says fails the second. Sentences the author
    // has already removed from the text don't come up at all.
    for (const Sentence& held : read_sentences(publication->script))
        if (has(then, held.key) && !has(now, held.key))
            changes.sentences.push_back({held.text, successor(held, then, now)});
    return changes;
}

}

// Stores the sentences as text and not as keys, so that the keys are worked out afresh on each
// reading and stay comparable if the folding changes.
void remember_script(Transaction& transaction, const std::string& piece_id, const Script& script)
{
    std::vector<std::string> sentences;
    for (Sentence& sentence : read_sentences(script))
        sentences.push_back(std::move(sentence.text));
    transaction.execute(
        "INSERT OR REPLACE INTO publication_script_states (piece_id, sentences) VALUES (?, ?)", piece_id,
        to_json(sentences));
}

ScriptChanges script_changes(AppContext& context, const PublicationIdArg& args)
{
    return changes_of(context, args.piece_id);
}

std::vector<std::string> texts_behind_scripts(AppContext& context)
{
    std::vector<std::string> behind;
    // The query is a cheap first choice: scripts saved after the text was made. changes_of
    // decides, since a script may have been saved without losing a sentence. Accepted texts still
    // pass the query, as their created_at stays, but are dropped there.
    for (const std::string& id : context.database.query<std::string>(fmt::format(
             "SELECT piece_id FROM publication_meta JOIN scripts ON scripts.id = origin_id WHERE origin_kind "
             "= "
             "'SCRIPT' AND scripts.updated_at > publication_meta.created_at AND piece_id IN (SELECT id FROM "
             "content_pieces WHERE {})",
             store::shown<ContentPiece>())))
        if (!changes_of(context, id).sentences.empty())
            behind.push_back(id);
    return behind;
}

ScriptChanges accept_script_changes(AppContext& context, const PublicationIdArg& args)
{
    return context.database.write([&](Transaction& transaction) {
        const auto meta = find_meta(transaction, args.piece_id).value_or(PublicationMeta());
        // If the script is gone there is nothing to remember, and the result below is empty.
        if (const auto script = store::find<Script>(transaction, meta.origin_id.value_or("")))
            remember_script(transaction, args.piece_id, *script);
        // The event waits for the commit, so whoever reacts to it reads the new state. The id is
        // copied because the function runs later.
        transaction.after_commit([&events = context.events, id = args.piece_id] {
            entity_changed(events, EntityKind::PIECE, id);
        });
        return changes_of(transaction, args.piece_id);
    });
}

}
