/*
 * Finds the pieces that a change to stored records may concern, reviews them again and publishes
 * which approvals have ended. watch_reviews registers the watch, and each batch of changes gets a
 * Look of its own. Its run first turns changes into pieces with a reason, searches once for all
 * changed sources through Citing, and only then reviews piece by piece. What a long run leaves
 * over is kept in a setting that the next run reads first, and evidence_source_meta holds the
 * source versions already dealt with.
 */
#include "evidence/review/watching.h"
#include "core/describe.h"

#include "core/settings.h"
#include "core/store/record_watch.h"
#include "core/time.h"
#include "domain/records/decks.h"
#include "domain/records/events.h"
#include "domain/records/kinds.h"
#include "domain/records/transcripts.h"
#include "evidence/claims/runs.h"
#include "evidence/review/reviewing.h"

#include <spdlog/spdlog.h>

#include <unordered_set>

namespace vellamor::evidence
{

namespace
{

// Those first that say most.
CHOICE(Reason, SCRIPT, EDIT, TRANSCRIPT, DECK_LINK, DECK, SOURCE, INTERESTS, OTHER, ELSEWHERE)

std::string_view sentence_of(Reason reason)
{
    // Has to keep the order of Reason, because a sentence is found by its place: SOURCE is at 5,
    // and so is the sentence on linked sources. A new reason needs its sentence at the same place.
    constexpr std::string_view SENTENCES[] = {
        "Ha cambiado el guion del que depende la pieza.",
        "Ha cambiado el montaje de la pieza.",
        "Ha cambiado la transcripción.",
        "Ha cambiado qué mazos de láminas forman parte de la pieza.",
        "Ha cambiado un mazo de láminas vinculado a la pieza.",
        "Ha cambiado una fuente enlazada (su ficha, sus avisos o el texto disponible).",
        "Ha cambiado lo que declaras sobre tus intereses.",
        "Ha cambiado una dependencia de la pieza.",
        "Se firmó en otro equipo, y en este hay que firmarla de nuevo."};
    return entry_of(SENTENCES, reason);
}

using Ids = std::vector<std::string>;

Ids pieces_by(Queries& database, std::string_view key, const std::string& value)
{
    // key becomes part of the SQL as a column name, so it must be a name written in the code. Only
    // value is bound.
    return database.query<std::string>(
        fmt::format("SELECT id FROM content_pieces WHERE {} = ? AND {}", key, store::shown<ContentPiece>()),
        value);
}

// Without a signature a piece is never more than to be reviewed. One that was signed may be blocked until its
// text is put right.
Ids approved_pieces(Queries& database)
{
    return database.query<std::string>(fmt::format(
        "SELECT id FROM content_pieces WHERE (review_status = 'VERIFICADO' OR status IN ('APPROVED', "
        "'EXPORTED')) AND {}",
        store::shown<ContentPiece>()));
}

// They must go on saying what their original says.
Ids variants_of(Queries& database, const std::string& piece_id)
{
    // Finds direct variants only. A variant of a variant isn't followed from here.
    return database.query<std::string>(
        fmt::format("SELECT id FROM content_pieces JOIN publication_meta ON piece_id = id WHERE "
                    "derived_from_piece_id = ? AND variant_axis IS NOT NULL AND {}",
                    store::shown<ContentPiece>()),
        piece_id);
}

Ids pieces_of_edit(Queries& database, const std::string& edl_id)
{
    return database.query<std::string>("SELECT piece_id FROM edls WHERE id = ?", edl_id);
}

Ids pieces_of_deck(AppContext& context, const std::string& deck_id)
{
    // The source of decks is an optional service. Without it, or for a deck that no piece has, the
    // change concerns nothing.
    const auto decks = context.services.find<DeckSource>();
    const auto piece = decks ? decks->piece_of_deck(deck_id) : std::nullopt;
    return piece ? Ids{*piece} : Ids();
}

// What cites any of some sources: a claim, a passage, a title in the video or a slide. Every stored text is
// read once for all of them, since thousands may change at the same time.
class Citing
{
public:
    Citing(AppContext& context, const std::vector<std::string>& source_ids)
        : context(context), wanted(source_ids.begin(), source_ids.end())
    {
        // A claim counts for its piece if it has one, and only otherwise for its script. The
        // scripts are sorted out below, once it is known which of them have a piece.
        read("claims", "piece_id, script_id", [&](const Row& row) {
            if (row.piece_id)
                pieces.insert(*row.piece_id);
            else if (row.script_id)
                claimed_scripts.insert(*row.script_id);
        });
        const auto add_piece = [&](const Row& row) {
            if (row.piece_id)
                pieces.insert(*row.piece_id);
        };
        // Row needs both owner columns, so a table that lacks one selects NULL under its name.
        read("edls", "piece_id, NULL AS script_id", add_piece);
        read("decks", "piece_id, NULL AS script_id", add_piece);
        // A copy, because claimed_scripts shrinks in the last loop while this set must stay whole.
        // It holds scripts that are cited in through their claims, and then those that cite in
        // their own text.
        std::set<std::string> scripts = claimed_scripts;
        read("scripts", "NULL AS piece_id, id AS script_id",
             [&](const Row& row) { scripts.insert(*row.script_id); });
        for (const Row& piece : context.database.query<Row>(
                 fmt::format("SELECT id, id AS piece_id, script_id, '' AS data FROM content_pieces WHERE "
                             "script_id IS NOT NULL AND {}",
                             store::shown<ContentPiece>()))) {
            // Looks in scripts and not in claimed_scripts: with two pieces of one script, the
            // first has already erased it there, and the second would be missed.
            if (scripts.contains(*piece.script_id))
                pieces.insert(piece.id);
            // Done for every piece with a script, so that only scripts without a piece are left at
            // the end.
            claimed_scripts.erase(*piece.script_id);
        }
    }

    std::set<std::string> pieces;
    // Of which no piece is made, so that no review looks at their claims.
    std::set<std::string> claimed_scripts;

    struct Row {
        std::string id;
        std::optional<std::string> piece_id;
        std::optional<std::string> script_id;
        std::string data;
    };

private:
    template <class Use>
    void read(std::string_view table, std::string_view owners, Use use)
    {
        // Goes on after the last id instead of counting an offset, so rows that come or go between
        // two queries don't shift the pages. 250 rows are read as 100, 100 and 50, and the short
        // page ends it. Exactly 200 rows take a third query that returns none.
        constexpr int AT_ONCE = 100;
        const std::string sql = fmt::format("SELECT id, {}, data FROM {} WHERE id > ? ORDER BY id LIMIT {}",
                                            owners, table, AT_ONCE);
        std::string last;
        while (!context.closing.stop_requested()) {
            const auto rows = context.database.query<Row>(sql, last);
            for (const Row& row : rows)
                if (is_cited_in(row.data))
                    use(row);
            if (rows.size() < AT_ONCE)
                return;
            last = rows.back().id;
        }
        // Reached only when the program is closing. A half-read table must not pass for a complete
        // answer, or sources would be marked as dealt with too early.
        throw AppError::cancelled();
    }

    // In a stored text, an id stands between quotation marks.
    bool is_cited_in(std::string_view data) const
    {
        // The quote that ends one stretch also starts the next, so the text between each two
        // neighbouring quotes is tested. In {"id":"s1"} these are id, the colon and s1. Escaped
        // quotes therefore can't put the search out of step.
        for (std::size_t start = data.find('"'); start != data.npos;) {
            const std::size_t end = data.find('"', start + 1);
            if (end == data.npos)
                return false;
            if (wanted.contains(data.substr(start + 1, end - start - 1)))
                return true;
            start = end;
        }
        return false;
    }

    AppContext& context;
    // Views into the source_ids that the constructor was given, which have to outlive this object.
    const std::unordered_set<std::string_view> wanted;
};
RECORD(Citing::Row, id, piece_id, script_id, data)

Ids pieces_with_finding(AppContext& context, const std::string& finding_id)
{
    const auto finding = store::find<PrivacyFinding>(context, finding_id);
    if (!finding)
        return {};
    const std::string& subject = finding->subject_id;
    Ids ids =
        finding->subject_type == "deck" ? pieces_of_deck(context, subject) : pieces_of_edit(context, subject);
    // Apart from decks, the type of the subject isn't examined. Its id is tried as edit, piece,
    // script and session, and where it is none of them the query returns no rows.
    for (const std::string_view key : {"id", "script_id", "session_id"})
        std::ranges::move(pieces_by(context, key, subject), std::back_inserter(ids));
    return ids;
}

class Look
{
public:
    Look(const SigningKeys& keys, const std::vector<EntityChanged>& changes)
        : keys(keys), context(keys.context), changes(changes)
    {
    }

    void run()
    {
        // Pieces left by an earlier run are added first. If a change concerns one of them too, add
        // keeps the stronger reason.
        const auto unfinished = settings::get_or_default(context, UNFINISHED, std::map<std::string, Json>());
        const bool has_unfinished = !unfinished.empty();
        for (const auto& [piece, reason] : unfinished)
            add(reason_from(reason), {piece});
        for (const auto& [kind, id] : changes)
            if (!context.closing.stop_requested())
                guard(fmt::format("{} {}", to_text(kind), id), [&] { note(kind, id); });
        // Waits until all changes are noted, so that the stored texts are searched once for all
        // sources and not once for each.
        if (!changed_sources.empty())
            guard("fuentes", [&] { note_citing(); });
        // Nothing has been stored by this run yet, so an earlier unfinished list stays as it was.
        if (context.closing.stop_requested())
            return;
        // Many pieces take their time, in which the program may end: it goes on with those that are left.
        const bool is_long = pieces.size() > FEW && !has_failed;
        // Starts at 21 pieces. The list is stored before the sources are marked: from then on it
        // alone tells the next run what to review, as a marked source isn't searched for again.
        // After a failure the list may lack pieces, so neither is done here.
        if (is_long) {
            remember_unfinished();
            remember_sources();
        }
        review_pieces(is_long);
        // A short run that took over an old list must write it as well, or pieces that are done
        // would come back.
        if (is_long || has_unfinished)
            remember_unfinished();
        if (!has_failed)
            remember_sources();
    }

private:
    // By its name. Earlier versions stored its place among them.
    static Reason reason_from(const Json& stored)
    {
        // A name is turned into its place, so that both forms are checked alike. An unknown name
        // gives the number of names, anything that is neither string nor integer gives -1, and
        // both end as OTHER.
        const auto names = description<Reason>.choices();
        const auto known =
            stored.is_string()
                ? std::ranges::find(names, std::string_view(stored.get_string())) - names.begin()
                : (stored.is_int64() ? stored.get_int64() : -1);
        return known >= 0 && known < std::ssize(names) ? static_cast<Reason>(known) : Reason::OTHER;
    }

    static inline const std::string UNFINISHED = "evidence.reviews.unfinished";
    // These are soon looked at again.
    static constexpr std::size_t FEW = 20;

    void review_pieces(bool is_long)
    {
        std::map<Reason, Ids> ended;
        std::size_t count = 0;
        for (auto piece = pieces.begin(); piece != pieces.end() && !context.closing.stop_requested();) {
            // A piece that is gone counts as done. One that fails stays in pieces and so gets into
            // the next unfinished list.
            const bool is_done = guard("piece " + piece->first, [&] {
                if (!store::find<ContentPiece>(context, piece->first))
                    return;
                if (const auto reason = why_it_ended(piece->first, piece->second))
                    ended[*reason].push_back(piece->first);
            });
            piece = is_done ? pieces.erase(piece) : std::next(piece);
            // With 45 pieces the list is stored after 20 and 40, and once more by run at the end.
            // If the program dies in between, only the pieces since the last time are reviewed
            // twice.
            if (is_long && ++count % FEW == 0)
                remember_unfinished();
        }
        // A stop counts as a failure, which keeps run from marking the sources of a short run as
        // dealt with.
        has_failed |= context.closing.stop_requested();
        // Published also after a stop or a failure: why_it_ended has already marked these
        // approvals as told, so a later run wouldn't name them again. Pieces with the same reason
        // share one message.
        for (const auto& [reason, ids] : ended)
            publish(context.events, ReviewInvalidated{ids, std::string(sentence_of(reason))});
    }

    void remember_unfinished()
    {
        if (pieces.empty())
            settings::remove(context, UNFINISHED);
        else
            settings::set(context, UNFINISHED, pieces);
    }

    void note_citing()
    {
        // Throws when the program is closing. The guard around this call then records the failure,
        // and the sources stay unmarked.
        const Citing citing(context, changed_sources);
        add(Reason::SOURCE, {citing.pieces.begin(), citing.pieces.end()});
        for (const std::string& script : citing.claimed_scripts)
            if (!context.closing.stop_requested())
                update_claims_alone(script);
    }

    // Of many pieces one may be gone by now, or fail. The others are looked at all the same. Says whether the
    // work is done.
    bool guard(const std::string& subject, const std::function<void()>& work)
    {
        try {
            work();
            return true;
        } catch (const std::exception& failure) {
            const AppError error = to_app_error(failure);
            // Something that is gone needs no more work, so this doesn't keep the sources from
            // being marked.
            if (error.code == ErrorCode::NOT_FOUND)
                return true;
            has_failed = true;
            if (!context.closing.stop_requested())
                spdlog::warn("no se pudo reevaluar tras un cambio de dependencia: {}: {}", subject,
                             error.text());
            return false;
        }
    }

    void add(Reason reason, const Ids& ids)
    {
        for (const std::string& id : ids) {
            const auto [known, is_new] = pieces.emplace(id, reason);
            // The reason that stands first in Reason wins, whatever order the changes come in: a
            // piece noted as OTHER and then as SCRIPT ends as SCRIPT.
            known->second = std::min(known->second, reason);
        }
    }

    void note(EntityKind kind, const std::string& id)
    {
        switch (kind) {
        case EntityKind::SCRIPT:
            note_script(id);
            break;
        case EntityKind::EDL:
            add(Reason::EDIT, pieces_of_edit(context, id));
            break;
        case EntityKind::TRANSCRIPT:
            if (const auto transcript = store::find<TimecodedTranscript>(context, id))
                add(Reason::TRANSCRIPT, pieces_by(context, "session_id", transcript->session_id));
            break;
        case EntityKind::DECK_LINK:
            // For this kind the id is taken as that of the piece itself, without a query.
            add(Reason::DECK_LINK, {id});
            break;
        case EntityKind::REVIEW_EVENT:
            add(Reason::OTHER,
                context.database.query<std::string>("SELECT piece_id FROM review_events WHERE id = ?", id));
            break;
        case EntityKind::DECK:
            add(Reason::DECK, pieces_of_deck(context, id));
            break;
        case EntityKind::SOURCE:
            note_source(id);
            break;
        case EntityKind::CONFLICT:
            // It may concern any of them, also when it is gone. So may whatever has changed beside a piece
            // that comes back from the trash, where nobody looked at it.
            add(id == "restore" ? Reason::OTHER : Reason::INTERESTS, approved_pieces(context));
            break;
        default:
            // Of the kinds that watch_reviews asks for, only privacy findings get here. A kind
            // added there needs a case of its own, or its id is looked up as a finding.
            add(Reason::OTHER, pieces_with_finding(context, id));
        }
    }

    // The review of a piece brings the claims of its script up to date as well.
    void note_script(const std::string& id)
    {
        const Ids ids = pieces_by(context, "script_id", id);
        add(Reason::SCRIPT, ids);
        for (const std::string& piece : ids)
            add(Reason::OTHER, variants_of(context, piece));
        if (ids.empty())
            update_claims_alone(id);
    }

    // Of a script that no piece has, whose review would do it.
    void update_claims_alone(const std::string& script_id)
    {
        // Check and update share one transaction, so the script can't lose its claims or disappear
        // between them.
        context.database.write([&](Transaction& transaction) {
            // Until somebody looks for claims in it, nobody wants any.
            if (!claims_of_script(transaction, script_id).empty() &&
                store::find<Script>(transaction, script_id))
                update_claims(context, transaction, script_id);
        });
    }

    void note_source(const std::string& id)
    {
        // A source that is gone has no version. It skips the checks and is searched for, as texts
        // may still cite it.
        if (const auto version = context.database.query_first<std::uint32_t>(
                "SELECT data ->> 'version' FROM sources WHERE id = ?", id)) {
            // It was only checked again.
            if (context.database.query_first<int>(
                    "SELECT 1 FROM evidence_source_meta WHERE source_id = ? AND reviewed_version = ?", id,
                    *version))
                return;
            // Noted before the check for new sources, so that their version is marked too, though
            // no piece is searched for them. If version 3 was dealt with and the source is at 4,
            // it is noted with 4 and searched for.
            sources.emplace(id, *version);
            // It has just come, and nothing cites what isn't there. A long list of references would otherwise
            // have all pieces searched for each of its works.
            if (context.database.query_first<int>(
                    "SELECT 1 FROM sources WHERE id = ? AND created_at = updated_at", id))
                return;
        }
        changed_sources.push_back(id);
    }

    void remember_sources()
    {
        // Stores the version that was read when the change was noted. If the source has changed
        // again since, the newer version still differs and is looked at next time. A source
        // deleted meanwhile selects no row, so none is inserted.
        for (const auto& [source, version] : sources)
            context.database.execute(
                "INSERT INTO evidence_source_meta (source_id, reviewed_version, updated_at) "
                "SELECT id, ?2, ?3 FROM sources WHERE id = ?1 "
                "ON CONFLICT (source_id) DO UPDATE SET reviewed_version = excluded.reviewed_version",
                source, version, now_rfc3339());
    }

    // Says so once for each approval, whoever was the first to find out.
    std::optional<Reason> why_it_ended(const std::string& piece_id, Reason changed)
    {
        return with_review(
            keys, piece_id, ClaimsWork::BRING_UP_TO_DATE,
            [&](Transaction& transaction, const Reviewed& reviewed) -> std::optional<Reason> {
                const auto& event = reviewed.last_event;
                if (!event || event->decision != ReviewDecision::APPROVED)
                    return std::nullopt;
                const bool has_ended = !reviewed.is_as_approved;
                // Writes only where the flag differs, so told is 0 if this end was told before.
                // When the approval holds again the flag is taken back, and a later end is told
                // anew.
                const auto told = transaction.execute(
                    "UPDATE review_events SET is_end_told = ?1 WHERE id = ?2 AND is_end_told <> ?1",
                    has_ended, event->id);
                if (!has_ended || told == 0)
                    return std::nullopt;
                // A signature from another computer takes precedence over what changed, whichever
                // change led to this piece.
                return reviewed.is_signed_elsewhere ? Reason::ELSEWHERE : changed;
            });
    }

    const SigningKeys& keys;
    AppContext& context;
    const std::vector<EntityChanged>& changes;
    // What is still to be reviewed, with the strongest reason known so far. It shrinks as pieces
    // are done, and what it holds is what remember_unfinished stores.
    std::map<std::string, Reason> pieces;
    std::map<std::string, std::uint32_t> sources;
    Ids changed_sources;
    bool has_failed = false;
};

}

void watch_reviews(AppContext& context)
{
    // Nobody wants to be asked for his keychain with every word that he writes.
    const auto keys = std::make_shared<SigningKeys>(context, std::chrono::minutes(5));
    // The callback shares ownership of keys, so that one object serves all later batches and the
    // key needn't be asked for with each of them. A Look lives only for its batch and just refers
    // to keys and changes.
    store::watch(context, {.name = "evidence.reviews",
                           .kinds = {&store::kind_of<ConflictDisclosure>(), &store::kind_of<Deck>(),
                                     &store::kind_of<EditDecisionList>(), &store::kind_of<PrivacyFinding>(),
                                     &store::kind_of<Script>(), &store::kind_of<SourceRecord>(),
                                     &store::kind_of<TimecodedTranscript>()},
                           .look_at_all =
                               [keys](AppContext&, const std::vector<EntityChanged>& changes) {
                                   Look(*keys, changes).run();
                               },
                           .announced = {EntityKind::DECK_LINK, EntityKind::REVIEW_EVENT},
                           .is_for_changes_only = true});
}

}
