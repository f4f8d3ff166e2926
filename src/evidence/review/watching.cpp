#include "evidence/review/watching.h"
#include "core/describe.h"

#include "core/store/record_watch.h"
#include "core/time.h"
#include "domain/records/decks.h"
#include "domain/records/events.h"
#include "domain/records/kinds.h"
#include "domain/records/transcripts.h"
#include "evidence/claims/runs.h"
#include "evidence/review/reviewing.h"

#include <spdlog/spdlog.h>

namespace vellamor::evidence
{

namespace
{

// Those first that say most.
CHOICE(Reason, SCRIPT, EDIT, TRANSCRIPT, DECK_LINK, DECK, SOURCE, INTERESTS, OTHER)

std::string_view sentence_of(Reason reason)
{
    constexpr std::string_view SENTENCES[] = {
        "Ha cambiado el guion del que depende la pieza.",
        "Ha cambiado el montaje de la pieza.",
        "Ha cambiado la transcripción.",
        "Ha cambiado qué mazos de láminas forman parte de la pieza.",
        "Ha cambiado un mazo de láminas vinculado a la pieza.",
        "Ha cambiado una fuente enlazada (metadatos, avisos o texto disponible).",
        "Ha cambiado lo que declaras sobre tus intereses.",
        "Ha cambiado una dependencia de la pieza."};
    return entry_of(SENTENCES, reason);
}

using Ids = std::vector<std::string>;

Ids pieces_by(Queries& database, std::string_view key, const std::string& value)
{
    return database.query<std::string>(fmt::format("SELECT id FROM content_pieces WHERE {} = ?", key), value);
}

// Without a signature a piece is never more than to be reviewed.
Ids approved_pieces(Queries& database)
{
    return database.query<std::string>("SELECT id FROM content_pieces WHERE data ->> 'review_status' = ?",
                                       to_text(ReviewStatus::VERIFICADO));
}

Ids pieces_of_edit(Queries& database, const std::string& edl_id)
{
    return database.query<std::string>("SELECT piece_id FROM edls WHERE id = ?", edl_id);
}

Ids pieces_of_deck(AppContext& context, const std::string& deck_id)
{
    const auto decks = context.services.find<DeckSource>();
    const auto piece = decks ? decks->piece_of_deck(deck_id) : std::nullopt;
    return piece ? Ids{*piece} : Ids();
}

// Whatever of it does so: a claim, a passage, a title in the video or a slide.
Ids pieces_citing(Queries& database, const std::string& source_id)
{
    return database.query<std::string>(
        "SELECT piece_id FROM claims WHERE piece_id IS NOT NULL AND instr(data, ?1) "
        "UNION SELECT piece_id FROM edls WHERE instr(data, ?1) "
        "UNION SELECT piece_id FROM decks WHERE piece_id IS NOT NULL AND instr(data, ?1) "
        "UNION SELECT id FROM content_pieces WHERE script_id IN "
        "(SELECT id FROM scripts WHERE instr(data, ?1) "
        "UNION SELECT script_id FROM claims WHERE script_id IS NOT NULL AND instr(data, ?1))",
        source_id);
}

// In a claim, whose confirmation may have ended.
Ids scripts_alone_citing(Queries& database, const std::string& source_id)
{
    return database.query<std::string>(
        "SELECT DISTINCT script_id FROM claims WHERE piece_id IS NULL AND script_id IS NOT NULL AND "
        "instr(data, ?) AND script_id NOT IN "
        "(SELECT script_id FROM content_pieces WHERE script_id IS NOT NULL)",
        source_id);
}

Ids pieces_with_finding(AppContext& context, const std::string& finding_id)
{
    const auto finding = store::find<PrivacyFinding>(context, finding_id);
    if (!finding)
        return {};
    const std::string& subject = finding->subject_id;
    Ids ids =
        finding->subject_type == "deck" ? pieces_of_deck(context, subject) : pieces_of_edit(context, subject);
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
        for (const auto& [kind, id] : changes)
            guard(fmt::format("{} {}", to_text(kind), id), [&] { note(kind, id); });
        std::map<Reason, Ids> ended;
        for (const auto& [piece, reason] : pieces)
            guard("piece " + piece, [&] {
                if (has_ended(piece))
                    ended[reason].push_back(piece);
            });
        for (const auto& [reason, ids] : ended)
            publish(context.events, ReviewInvalidated{ids, std::string(sentence_of(reason))});
        if (!has_failed)
            remember_sources();
    }

private:
    // Of many pieces one may be gone by now, or fail. The others are looked at all the same.
    void guard(const std::string& subject, const std::function<void()>& work)
    {
        try {
            work();
        } catch (const std::exception& failure) {
            const AppError error = to_app_error(failure);
            if (error.code == ErrorCode::NOT_FOUND)
                return;
            has_failed = true;
            if (!context.closing.stop_requested())
                spdlog::warn("no se pudo reevaluar tras un cambio de dependencia: {}: {}", subject,
                             error.text());
        }
    }

    void add(Reason reason, const Ids& ids)
    {
        for (const std::string& id : ids) {
            const auto [known, is_new] = pieces.emplace(id, reason);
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
            add(Reason::DECK_LINK, {id});
            break;
        case EntityKind::DECK:
            add(Reason::DECK, pieces_of_deck(context, id));
            break;
        case EntityKind::SOURCE:
            note_source(id);
            break;
        case EntityKind::CONFLICT:
            // It may concern any of them, also when it is gone.
            add(Reason::INTERESTS, approved_pieces(context));
            break;
        default:
            add(Reason::OTHER, pieces_with_finding(context, id));
        }
    }

    // The review of a piece brings the claims of its script up to date as well.
    void note_script(const std::string& id)
    {
        const Ids ids = pieces_by(context, "script_id", id);
        add(Reason::SCRIPT, ids);
        if (ids.empty())
            update_claims_alone(id);
    }

    // Of a script that no piece has, whose review would do it.
    void update_claims_alone(const std::string& script_id)
    {
        context.database.write([&](Transaction& transaction) {
            // Until somebody looks for claims in it, nobody wants any.
            if (!claims_of_script(transaction, script_id).empty() &&
                store::find<Script>(transaction, script_id))
                update_claims(context, transaction, script_id);
        });
    }

    void note_source(const std::string& id)
    {
        if (const auto version = context.database.query_first<std::uint32_t>(
                "SELECT data ->> 'version' FROM sources WHERE id = ?", id)) {
            // It was only checked again.
            if (context.database.query_first<int>(
                    "SELECT 1 FROM evidence_source_meta WHERE source_id = ? AND reviewed_version = ?", id,
                    *version))
                return;
            sources.emplace(id, *version);
            // It has just come, and nothing cites what isn't there. A long list of references would otherwise
            // have all pieces searched for each of its works.
            if (context.database.query_first<int>(
                    "SELECT 1 FROM sources WHERE id = ? AND created_at = updated_at", id))
                return;
        }
        add(Reason::SOURCE, pieces_citing(context, id));
        for (const std::string& script : scripts_alone_citing(context, id))
            update_claims_alone(script);
    }

    void remember_sources()
    {
        for (const auto& [source, version] : sources)
            context.database.execute(
                "INSERT INTO evidence_source_meta (source_id, reviewed_version, updated_at) "
                "SELECT id, ?2, ?3 FROM sources WHERE id = ?1 "
                "ON CONFLICT (source_id) DO UPDATE SET reviewed_version = excluded.reviewed_version",
                source, version, now_rfc3339());
    }

    // Says so once for each approval, whoever was the first to find out.
    bool has_ended(const std::string& piece_id)
    {
        return with_review(
            keys, piece_id, ClaimsWork::BRING_UP_TO_DATE,
            [](Transaction& transaction, const Reviewed& reviewed) {
                const auto& event = reviewed.last_event;
                if (!event || event->decision != ReviewDecision::APPROVED)
                    return false;
                const bool has_ended = !reviewed.result.human_approved;
                const auto changed = transaction.execute(
                    "UPDATE review_events SET is_end_told = ?1 WHERE id = ?2 AND is_end_told <> ?1",
                    has_ended, event->id);
                return has_ended && changed > 0;
            });
    }

    const SigningKeys& keys;
    AppContext& context;
    const std::vector<EntityChanged>& changes;
    std::map<std::string, Reason> pieces;
    std::map<std::string, std::uint32_t> sources;
    bool has_failed = false;
};

}

void watch_reviews(AppContext& context)
{
    // Nobody wants to be asked for his keychain with every word that he writes.
    const auto keys = std::make_shared<SigningKeys>(context, std::chrono::minutes(5));
    store::watch(context, {.name = "evidence.reviews",
                           .kinds = {&store::kind_of<ConflictDisclosure>(), &store::kind_of<Deck>(),
                                     &store::kind_of<EditDecisionList>(), &store::kind_of<PrivacyFinding>(),
                                     &store::kind_of<Script>(), &store::kind_of<SourceRecord>(),
                                     &store::kind_of<TimecodedTranscript>()},
                           .look_at_all =
                               [keys](AppContext&, const std::vector<EntityChanged>& changes) {
                                   Look(*keys, changes).run();
                               },
                           .announced = {EntityKind::DECK_LINK},
                           .is_for_changes_only = true});
}

}
