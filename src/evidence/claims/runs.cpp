/*
 * Brings the stored claims of a script or piece in line with what its text, recording and slides
 * say now. Sentences become statements, which are matched to known claims by sentence key; a match
 * is updated, a new sentence may get a claim, and what is left over is joined, flagged or removed.
 * A Run does this within one transaction and keeps what its steps share, so the script has to come
 * before the recording, and the slides come last. Each claim that is kept passes through the
 * judge. The same search also serves to count what would be new, without storing it.
 */
#include "evidence/claims/runs.h"

#include "core/id.h"
#include "core/store/store.h"
#include "core/time.h"
#include "domain/pieces.h"
#include "domain/services/sentence_evidence.h"
#include "evidence/claims/decisions.h"
#include "evidence/claims/exclusions.h"
#include "evidence/claims/judge.h"
#include "evidence/claims/new_claim.h"
#include "evidence/claims/original_evidence.h"
#include "evidence/claims/readings.h"
#include "evidence/claims/sentences.h"
#include "evidence/claims/statements.h"
#include "evidence/guardian/watches.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::evidence
{

namespace
{

// By the keys of their sentences.
using KnownClaims = std::multimap<std::string, Claim>;

// A multimap, because several claims may have the same words and none of them may get lost here.
// The key is worked out before emplace moves the claim, as std::move itself moves nothing.
KnownClaims with_keys(std::vector<Claim> claims)
{
    KnownClaims known;
    for (Claim& claim : claims)
        known.emplace(sentence_key(claim.text), std::move(claim));
    return known;
}

// What is said in one place, and what was claimed there until now.
struct Origin {
    std::vector<Statement> statements;
    // Shrinks while update runs: a claim that finds its sentence is taken out, so what remains at
    // the end has lost its sentence.
    KnownClaims known;
    // Keeps a sentence from getting a new claim. A claim that already has these very words is
    // still taken.
    ExcludedSentences excluded;
    // Says to whom a new claim belongs, and what it rests on from the beginning.
    std::function<void(Claim& claim, const Statement& statement)> begin;
    // Of a claim whose sentence is no longer there.
    std::string_view gone;
    // Both texts are views, so they have to outlive the update. They are copied into the finding
    // when one is made.
    std::string_view advice;
    // A sentence of which a word was changed keeps its claim, whose evidence is to be looked at again.
    bool follows_words = false;
};

constexpr std::string_view GONE_FROM_SCRIPT = "Esta frase ya no aparece tal cual en el guion.";
constexpr std::string_view SCRIPT_ADVICE =
    "Revisa la frase nueva del guion y vuelve a enlazar la evidencia, o elimina esta afirmación.";

constexpr std::string_view GONE_FROM_FILM = "Esta frase ya no aparece tal cual en la pieza.";
constexpr std::string_view FILM_ADVICE =
    "Revisa la frase nueva de la pieza y vuelve a enlazar la evidencia, o elimina esta afirmación.";

// One search for all claims of a script or a piece.
class Run
{
public:
    // The unfound claims are read once, before anything is matched. take removes from this set
    // what it finds, so later steps see what is still unfound.
    Run(AppContext& context, Transaction& transaction)
        : context(context), transaction(transaction), judge(context, transaction),
          unfound(unfound_claims(transaction))
    {
    }

    // For a script that was just made from another text.
    void begin_script(const Script& script, OriginalEvidence evidence)
    {
        // Has to be set before the update, which looks here for the evidence of each new claim.
        original = std::move(evidence);
        update_script(script);
    }

    void update_piece(const ContentPiece& piece, const std::optional<std::vector<DeckText>>& decks)
    {
        // Read first, since own_claims leaves out the claims that have a place on a slide, and
        // rank compares the places.
        for (DeckPlace& place :
             transaction.query<DeckPlace>("SELECT * FROM evidence_deck_claims WHERE piece_id = ?", piece.id))
            deck_places.emplace(place.claim_id, std::move(place));
        // Without a script, script_statements and script_claims stay empty, and the recording has
        // no written claims to take evidence from.
        if (const auto script =
                piece.script_id ? store::find<Script>(transaction, *piece.script_id) : std::nullopt)
            update_script(*script);
        // Needs what update_script left in the members. The slides follow because they look up in
        // the database what was claimed elsewhere, and this step may still change that.
        update_recording(piece);
        update_decks(piece, decks);
    }

    void update_script(const Script& script)
    {
        // Kept in a member, as the recording and the film's written text are compared with it
        // later.
        script_statements = written_statements(script);
        script_claims = update({.statements = script_statements,
                                .known = with_keys(claims_of_script(transaction, script.id)),
                                .excluded = {transaction, {script.id}},
                                .begin =
                                    [&](Claim& claim, const Statement& statement) {
                                        // When the original knew the sentence, the sources cited
                                        // by the section are marked as settled without being
                                        // linked. link_cited runs afterwards and skips settled
                                        // ones, so they don't come in by that way.
                                        claim.script_id = script.id;
                                        // Of all that its section cites, this alone backs it.
                                        if (take_links(claim, original.find(claim.text)))
                                            settle_links(claim, statement.source_ids);
                                    },
                                .gone = GONE_FROM_SCRIPT,
                                .advice = SCRIPT_ADVICE,
                                .follows_words = pieces::is_publication(script.kind)});
    }

private:
    // The piece's own claims: those of its recording, and what somebody has added to the piece itself.
    void update_recording(const ContentPiece& piece)
    {
        KnownClaims spoken;
        KnownClaims written;
        KnownClaims own = own_claims(piece);
        // Sentences whose recorded claims hold somebody's work. They are handed over, so that
        // reading the recording can take them into account.
        std::set<std::string> worked_on;
        for (const auto& [key, claim] : own)
            if (claim.media_time_range && has_work(transaction, claim))
                worked_on.insert(key);
        const auto statements = spoken_statements(transaction, piece, worked_on);
        for (auto& [key, claim] : own) {
            // A text may have been made from a recording, but it says what it says.
            if (claim.media_time_range && !pieces::is_video(piece.kind))
                continue;
            // A claim that was added without a time counts as spoken once its sentence is heard.
            // It then goes through the recording's update, where put gives it the time range.
            const bool is_spoken =
                claim.media_time_range ||
                (statements && std::ranges::find(*statements, key, &Statement::key) != statements->end());
            (is_spoken ? spoken : written).emplace(key, std::move(claim));
        }
        if (statements) {
            // exclude_as_written completes this in place, so it has to run before update takes the
            // set over.
            ExcludedSentences excluded = excluded_by(piece);
            exclude_as_written(excluded, script_statements, *statements);
            update({.statements = *statements,
                    .known = std::move(spoken),
                    .excluded = std::move(excluded),
                    .begin =
                        [&](Claim& claim, const Statement&) {
                            claim.piece_id = piece.id;
                            take_evidence(claim, *piece.session_id);
                        },
                    .gone = "Esta frase ya no se oye en la pieza.",
                    .advice = FILM_ADVICE});
        } else {
            // Without statements nobody can tell whether a sentence is gone, so these claims are
            // judged and neither flagged nor removed.
            judge_only(spoken);
        }

        update_written(piece, std::move(written), statements ? *statements : script_statements);
    }

    // What stands in the film's picture only, and what somebody has added to the piece.
    void update_written(const ContentPiece& piece, KnownClaims written, const std::vector<Statement>& said)
    {
        // Sentences of the script come in with their text and sources only, and without a block,
        // so put leaves the claim's own block as it is.
        std::vector<Statement> statements;
        // Views into the keys of script_statements, said and in_film, none of which changes while
        // this is in use. They mustn't point into statements, which grows and may move its
        // strings.
        std::set<std::string_view> seen;
        // The script's claims are its own, so nothing new is made here.
        for (const Statement& statement : script_statements)
            if (written.contains(statement.key) && seen.insert(statement.key).second)
                statements.emplace_back(statement.text).source_ids = statement.source_ids;
        // What is said is marked as seen before the film's text is read, so a caption that repeats
        // a spoken sentence gets no second claim.
        for (const Statement& statement : said)
            seen.insert(statement.key);
        const auto in_film = written_in_film(transaction, piece);
        for (const Statement& statement : in_film)
            if (seen.insert(statement.key).second)
                statements.push_back(statement);
        update({.statements = std::move(statements),
                .known = std::move(written),
                .excluded = excluded_by(piece),
                .begin =
                    [&](Claim& claim, const Statement&) {
                        // Reached for sentences from the film only: one from the script was let in
                        // because a claim for it exists, so take finds that.
                        claim.piece_id = piece.id;
                        if (piece.session_id)
                            take_evidence(claim, *piece.session_id);
                    },
                .gone = in_film.empty() ? GONE_FROM_SCRIPT : GONE_FROM_FILM,
                .advice = in_film.empty() ? SCRIPT_ADVICE : FILM_ADVICE});
    }

    void update_decks(const ContentPiece& piece, const std::optional<std::vector<DeckText>>& decks)
    {
        // Claims for the slides to match: those with a place on a slide, and the piece's own that
        // no run has found yet, since a slide may be where their sentence stands.
        KnownClaims shown;
        std::set<std::string> elsewhere;
        OriginalEvidence said_elsewhere;
        for (auto& [key, claim] : with_keys(claims_of_piece(transaction, piece)))
            if (deck_places.contains(claim.id) || (claim.piece_id && unfound.contains(claim.id)))
                shown.emplace(key, std::move(claim));
            else if (std::ranges::none_of(claim.findings, is_text_change)) {
                // A claim flagged as gone doesn't get here. Its sentence no longer stands
                // elsewhere, so a slide that says it may have its own claim.
                said_elsewhere.add(claim);
                elsewhere.insert(key);
            }
        // No answer about the slides differs from an empty list: here the claims are only judged,
        // while with an empty list they would count as gone.
        if (!decks) {
            judge_only(shown);
            return;
        }
        // What two slides say, or a slide and the script, is claimed once.
        std::vector<Statement> statements;
        // The first slide with a sentence wins. If the script says it too, it is left out, unless
        // a slide claim for it already exists.
        for (Statement& statement : shown_statements(piece.id, *decks))
            if (std::ranges::find(statements, statement.key, &Statement::key) == statements.end() &&
                (shown.contains(statement.key) || !elsewhere.contains(statement.key)))
                statements.push_back(std::move(statement));
        update({.statements = std::move(statements),
                .known = std::move(shown),
                .excluded = excluded_by(piece),
                .begin =
                    [&](Claim& claim, const Statement&) {
                        claim.piece_id = piece.id;
                        take_links(claim, said_elsewhere.find(claim.text));
                    },
                .gone = "Esta frase ya no aparece tal cual en el mazo de láminas vinculado.",
                .advice =
                    "Revisa la frase nueva de la lámina y vuelve a enlazar la evidencia, o elimina esta "
                    "afirmación."});
    }

    // Matches the statements in their order, then deals with the claims that are left. If a script
    // says one sentence twice and has one claim for it, the first statement takes that claim and
    // the second may get a new one. The result holds leftovers that were kept as well.
    std::vector<Claim> update(Origin origin)
    {
        // The page takes what was made later for the sentences that are new
        // (ui/src/features/claims/Wording.tsx).
        std::vector<std::string> ids_of_gone(origin.known.size());
        // One id for each known claim, made before any new claim has its own. At most one is used
        // up per leftover, and there are no more leftovers than known claims, so back() always has
        // something to give.
        std::ranges::generate(ids_of_gone, new_id);
        std::vector<Claim> claims;
        for (const Statement& statement : origin.statements) {
            std::optional<Claim> claim = take(origin.known, statement);
            // Tried after the exact match only, so a claim whose words still stand isn't given to
            // a similar sentence.
            if (!claim && origin.follows_words)
                claim = take_reworded(origin, statement);
            // Taken before put changes anything, so the judge can compare the claim with its
            // earlier state.
            const std::string stored = claim ? to_json(*claim) : "";
            if (!claim) {
                const auto kind =
                    origin.excluded.contains(statement.key) ? std::nullopt : kind_of(statement.text);
                if (!kind)
                    continue;
                claim = new_claim(statement.text, *kind);
                // Before put, because what begin links or settles decides which cited sources put
                // still adds.
                origin.begin(*claim, statement);
            }
            put(*claim, statement);
            judge.settle(*claim, stored);
            claims.push_back(*std::move(claim));
        }
        for (auto& [key, left] : origin.known) {
            // Also finds leftovers kept earlier in this loop. Two claims with the same lost
            // sentence, both with work in them, thus become one.
            const auto same =
                std::ranges::find(claims, key, [](const Claim& claim) { return sentence_key(claim.text); });
            // A leftover without work isn't joined, as it has nothing to hand over. keep_left_over
            // removes it, unless no run has found it yet.
            if (same != claims.end() && has_work(transaction, left)) {
                join(*same, left);
                continue;
            }
            if (auto claim = keep_left_over(std::move(left), origin, ids_of_gone.back()))
                claims.push_back(*std::move(claim));
            ids_of_gone.pop_back();
        }
        return claims;
    }

    // Of several claims with the same words, the one to which somebody gave evidence comes first, and then
    // the one that stood here before.
    std::optional<Claim> take(KnownClaims& known, const Statement& statement)
    {
        const auto [same, end] = known.equal_range(statement.key);
        if (same == end)
            return std::nullopt;
        auto best = same;
        // The strict comparison keeps the earlier claim when two rank the same.
        for (auto other = std::next(same); other != end; ++other)
            if (rank(best->second, statement) < rank(other->second, statement))
                best = other;
        Claim claim = std::move(best->second);
        known.erase(best);
        // Noted in the database too, so that later runs treat the claim as one whose sentence was
        // seen, and flag or remove it once that is gone.
        if (unfound.erase(claim.id) > 0)
            set_found(transaction, claim.id);
        return claim;
    }

    // Of the claims whose sentences are gone, the one that said the same with another word.
    std::optional<Claim> take_reworded(Origin& origin, const Statement& statement)
    {
        if (origin.excluded.contains(statement.key) || !kind_of(statement.text))
            return std::nullopt;
        const ComparedSentence now(statement.text);
        // Passes over claims whose exact words are still among the statements, even further down.
        // Otherwise a similar sentence could take a claim before its own sentence gets its turn.
        const auto before = std::ranges::find_if(origin.known, [&](const auto& known) {
            return std::ranges::find(origin.statements, known.first, &Statement::key) ==
                       origin.statements.end() &&
                   now.is_reworded(ComparedSentence(known.second.text));
        });
        if (before == origin.known.end())
            return std::nullopt;
        Claim claim = std::move(before->second);
        origin.known.erase(before);
        // The text and what is derived from it change, while links and the rest stay. The judge
        // then sees old evidence under new words.
        claim.text = statement.text;
        claim.structure = extract_structure(statement.text);
        return claim;
    }

    // Two sentences have become one, and what backed either of them backs that.
    void join(Claim& claim, const Claim& other)
    {
        const std::string stored = to_json(claim);
        // Read before the other claim is removed below, as it is looked up by that claim's id.
        const auto settled = settled_links(transaction, other.id);
        for (const ClaimLink& link : other.links) {
            // For a source that both have, the link of the claim that stays wins.
            if (std::ranges::find(claim.links, link.source_id, &ClaimLink::source_id) != claim.links.end())
                continue;
            claim.links.push_back(link);
            if (settled.contains(link.source_id))
                settle_link(transaction, claim.id, link.source_id);
        }
        store::remove<Claim>(context, transaction, other.id);
        judge.settle(claim, stored);
    }

    // Pairs compare by their first value, then by their second. So (true, false), work but another
    // place, beats (false, true), the same place without work.
    std::pair<bool, bool> rank(const Claim& claim, const Statement& statement)
    {
        const auto place = deck_places.find(claim.id);
        // The kind of statement decides what a place is: the same deck, even on another slide, the
        // same start in the recording, or the same block of the script.
        const bool stood_here =
            statement.deck_place
                ? place != deck_places.end() && place->second.deck_id == statement.deck_place->deck_id
            : statement.media_time_range ? claim.media_time_range && claim.media_time_range->start_ns ==
                                                                         statement.media_time_range->start_ns
                                         : claim.script_block_id == statement.script_block_id;
        return {has_work(transaction, claim), stood_here};
    }

    void put(Claim& claim, const Statement& statement)
    {
        // Written only where the statement has a value, so a statement without a block or a time
        // doesn't wipe out the place that is known.
        if (statement.script_block_id)
            claim.script_block_id = statement.script_block_id;
        if (statement.media_time_range) {
            claim.session_id = statement.session_id;
            claim.media_time_range = statement.media_time_range;
        }
        // The sentence stands here again, so a finding that says it is gone no longer holds.
        std::erase_if(claim.findings, is_text_change);
        link_cited(claim, statement);
        if (statement.deck_place)
            remember_place(claim, *statement.deck_place);
    }

    void link_cited(Claim& claim, const Statement& statement)
    {
        // Read when the first source without a link turns up, and so not at all for claims that
        // already have every source their statement cites.
        std::optional<std::set<std::string>> settled;
        for (const std::string& id : statement.source_ids) {
            if (std::ranges::find(claim.links, id, &ClaimLink::source_id) != claim.links.end())
                continue;
            if (!settled)
                settled = settled_links(transaction, claim.id);
            // A settled source without a link stays out. If A is linked and B is settled but not
            // linked, a section citing both adds nothing.
            const KnownSource* const source = settled->contains(id) ? nullptr : judge.source(id);
            if (!source)
                continue;
            claim.links.push_back({.source_id = id,
                                   .evidence_span_id = {},
                                   .relation = statement.cited_as,
                                   .source_version = source->record.version});
            // Settled at once, so that if somebody takes the link away, the next run doesn't bring
            // it back.
            settle_link(transaction, claim.id, id);
            ensure_source_watch(context, transaction, source->record);
        }
    }

    void settle_links(const Claim& claim, const std::vector<std::string>& source_ids)
    {
        for (const std::string& id : source_ids)
            settle_link(transaction, claim.id, id);
    }

    // Says whether the sentence was known.
    bool take_links(Claim& claim, const OriginalEvidence::Entry* known)
    {
        if (!known)
            return false;
        claim.kind = known->kind.value_or(claim.kind);
        // A link whose source the judge doesn't know is dropped. The others get the version the
        // source has now, in place of the one they were made with.
        for (ClaimLink link : known->links)
            if (const KnownSource* const source = judge.source(link.source_id)) {
                link.source_version = source->record.version;
                claim.links.push_back(std::move(link));
                // The id comes from the record, as link was moved from in the line above.
                settle_link(transaction, claim.id, source->record.id);
                ensure_source_watch(context, transaction, source->record);
            }
        // A retracted study is no less lost to a sentence in another text.
        for (const std::string& id : known->removed)
            remove_link(transaction, claim.id, id);
        return true;
    }

    // Of the claim of the script that says the same, or else of what was claimed in the same recording
    // before.
    void take_evidence(Claim& claim, const std::string& session_id)
    {
        // Built once per run and in the order of script_claims, since the index of one is used for
        // the other below.
        if (script_sentences.empty())
            for (const Claim& written : script_claims)
                script_sentences.emplace_back(written.text);
        const ComparedSentence said(claim.text);
        const Claim* likest = nullptr;
        // A likeness of 0 is no match, and of equal ones the first in the script stays.
        float most = 0;
        for (std::size_t index = 0; index < script_claims.size(); ++index)
            if (const float likeness = said.likeness(script_sentences[index]); likeness > most) {
                most = likeness;
                likest = &script_claims[index];
            }
        if (!likest) {
            // Loaded once and then reused, which works because a run deals with one piece and thus
            // with one session.
            if (!recorded)
                recorded.emplace().add_recording(transaction, session_id);
            take_links(claim, recorded->find(claim.text));
            return;
        }
        // Takes the script's reference as well as its links, so the spoken claim also belongs to
        // the script and block where the same is written.
        claim.kind = likest->kind;
        claim.script_id = likest->script_id;
        claim.script_block_id = likest->script_block_id;
        claim.links = likest->links;
        for (const ClaimLink& link : claim.links)
            settle_link(transaction, claim.id, link.source_id);
    }

    // Goes with its sentence unless it holds somebody's work, or no run has ever seen its sentence.
    std::optional<Claim> keep_left_over(Claim claim, const Origin& origin, const std::string& id)
    {
        const std::string stored = to_json(claim);
        // A claim no run has found yet is judged and kept without a finding: nothing shows that
        // its sentence was ever there to be lost.
        if (!unfound.contains(claim.id)) {
            if (!has_work(transaction, claim)) {
                store::remove<Claim>(context, transaction, claim.id);
                return std::nullopt;
            }
            // A claim may stay left over for many runs, and this keeps it from getting the same
            // finding each time.
            if (std::ranges::none_of(claim.findings, is_text_change))
                claim.findings.push_back({.id = id,
                                          .rule = std::string(TEXT_CHANGED),
                                          .severity = ReviewSeverity::REVIEW,
                                          .message = std::string(origin.gone),
                                          .claim_id = claim.id,
                                          .source_id = {},
                                          .sentence = claim.text,
                                          .suggestion = std::string(origin.advice),
                                          .detector = "rules",
                                          .resolved = false,
                                          .resolution_note = {}});
        }
        judge.settle(claim, stored);
        return claim;
    }

    void judge_only(KnownClaims& claims)
    {
        // The JSON is made before settle is entered, so it shows the claim as it was before
        // judging.
        for (auto& [key, claim] : claims)
            judge.settle(claim, to_json(claim));
    }

    void remember_place(const Claim& claim, DeckPlace place)
    {
        // Creates an empty entry for a claim that had no place. It is filled below, along with the
        // row in the database.
        DeckPlace& known = deck_places[claim.id];
        if (known.is_at(place))
            return;
        place.claim_id = claim.id;
        place.updated_at = now_rfc3339();
        // One row per claim: a sentence that has moved to another slide overwrites its old place.
        transaction.insert_or_update("evidence_deck_claims", place, "claim_id");
        known = std::move(place);
    }

    KnownClaims own_claims(const ContentPiece& piece)
    {
        auto claims = store::list_by<Claim>(transaction, "piece_id", piece.id);
        // Claims with a place on a slide are left to update_decks. Otherwise the recording's
        // update would find no sentence for them and call them gone.
        std::erase_if(claims, [&](const Claim& claim) { return deck_places.contains(claim.id); });
        return with_keys(std::move(claims));
    }

    ExcludedSentences excluded_by(const ContentPiece& piece)
    {
        // What was excluded in the script counts for its piece as well.
        return {transaction, {piece.id, piece.script_id.value_or("")}};
    }

    AppContext& context;
    Transaction& transaction;
    // Shared by all steps, so the script, the recording and the slides are judged by one and the
    // same.
    Judge judge;
    std::set<std::string> unfound;
    std::map<std::string, DeckPlace> deck_places;
    std::vector<Statement> script_statements;
    // What the script claims, for a recording that says the same.
    std::vector<Claim> script_claims;
    std::vector<ComparedSentence> script_sentences;
    // Of the text from which the script was made, and of the recording.
    OriginalEvidence original;
    std::optional<OriginalEvidence> recorded;
};

class TakenOver final : public SentenceEvidence
{
public:
    explicit TakenOver(AppContext& context) : context(context) {}

    // The exclusions go first, because the run reads those of the new script and would otherwise
    // make claims for sentences somebody had ruled out. Evidence from an older script and from a
    // recording is gathered in one place, and a run starts only if it holds links.
    void take_over(Transaction& transaction, const TextOrigin& origin, const Script& script) override
    {
        if (origin.script_id)
            take_over_exclusions(transaction, *origin.script_id, script.id);
        OriginalEvidence original;
        if (origin.script_id)
            original.add_script(transaction, *origin.script_id);
        if (origin.session_id)
            original.add_recording(transaction, *origin.session_id);
        // Otherwise nobody wants claims yet.
        if (original.has_links())
            Run(context, transaction).begin_script(script, std::move(original));
    }

private:
    AppContext& context;
};

}

void offer_sentence_evidence(AppContext& context)
{
    context.services.provide<SentenceEvidence>(std::make_shared<TakenOver>(context));
}

// Empty when nothing offers slides, which is not the same as a piece without any. In the first
// case the slide claims are left standing.
std::optional<std::vector<DeckText>> decks_of_piece(AppContext& context, const std::string& piece_id)
{
    const auto decks = context.services.find<DeckSource>();
    return decks ? std::optional(decks->decks_of_piece(piece_id)) : std::nullopt;
}

std::vector<Claim> update_claims(AppContext& context, Transaction& transaction, const ContentPiece& piece,
                                 const std::optional<std::vector<DeckText>>& decks)
{
    Run(context, transaction).update_piece(piece, decks);
    // Read again from the database, since the run spreads over several updates and each of them
    // knows only its own claims.
    return claims_of_piece(transaction, piece);
}

std::vector<Claim> update_claims(AppContext& context, Transaction& transaction, const std::string& script_id)
{
    Run(context, transaction).update_script(store::get<Script>(transaction, script_id));
    return claims_of_script(transaction, script_id);
}

// Judges the claims as they stand, without looking for their sentences. None is made, flagged as
// gone or removed here.
std::vector<Claim> judge_claims(AppContext& context, Transaction& transaction, const ContentPiece& piece)
{
    Judge judge(context, transaction);
    auto claims = claims_of_piece(transaction, piece);
    for (Claim& claim : claims)
        judge.settle(claim, to_json(claim));
    return claims;
}

// The piece goes first when both are given. Without a piece there has to be a script id.
static std::vector<Claim> search(AppContext& context, Transaction& transaction, const ClaimScopeArgs& args,
                                 const std::optional<std::vector<DeckText>>& decks)
{
    return args.piece_id ? update_claims(context, transaction, find_piece(transaction, *args.piece_id), decks)
                         : update_claims(context, transaction, *args.script_id);
}

std::vector<Claim> extract_claims(AppContext& context, const ClaimScopeArgs& args)
{
    if (!args.piece_id && !args.script_id)
        throw AppError::invalid_input("Indica el guion o la pieza.");
    // Asked for before the write begins, so the slides aren't fetched while the transaction is
    // open.
    const auto decks = args.piece_id ? decks_of_piece(context, *args.piece_id) : std::nullopt;
    return context.database.write(
        [&](Transaction& transaction) { return search(context, transaction, args, decks); });
}

// Among those in which claims of the script or piece count.
static bool has_approved_piece(Queries& database, const ClaimScopeArgs& args)
{
    const auto piece = args.piece_id ? std::optional(find_piece(database, *args.piece_id)) : std::nullopt;
    auto pieces = store::list_by<ContentPiece>(database, "script_id",
                                               (piece ? piece->script_id : args.script_id).value_or(""));
    // Added by itself, as a piece without a script isn't found through one. Being in the list
    // twice doesn't matter to the search.
    if (piece)
        pieces.push_back(*piece);
    return std::ranges::find(pieces, ReviewStatus::VERIFICADO, &ContentPiece::review_status) != pieces.end();
}

// Runs the real search and then undoes it, so the count can't differ from what extract_claims
// would make. With no approved piece it answers at once and searches nothing.
ClaimsToFind claims_to_find(AppContext& context, const ClaimScopeArgs& args)
{
    struct NothingStored {
    };

    ClaimsToFind found;
    if (!has_approved_piece(context, args))
        return found;
    const auto decks = args.piece_id ? decks_of_piece(context, *args.piece_id) : std::nullopt;
    try {
        context.database.write([&](Transaction& transaction) {
            // The ids from before the search. What comes back with another id is a claim the
            // search has just made.
            std::set<std::string> known;
            for (const Claim& claim : list_claims(transaction, args))
                known.insert(claim.id);
            for (const Claim& claim : search(context, transaction, args, decks)) {
                if (known.contains(claim.id))
                    continue;
                ++found.count;
                // A piece is named once, however many new claims fall on it, while count goes up
                // with each claim.
                for (ClaimPlace& place : places_of_claim(transaction, claim))
                    if (place.is_approved && std::ranges::find(found.approved, place.piece.id,
                                                               &PieceName::id) == found.approved.end())
                        found.approved.push_back(std::move(place.piece));
            }
            // Thrown on every way through, so the write never ends normally and its changes aren't
            // kept. The result survives because found lives outside the lambda.
            throw NothingStored();
        });
    } catch (const NothingStored&) {
    }
    return found;
}

}
