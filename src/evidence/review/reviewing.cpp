/*
 * Reviews a content piece: whether its claims hold, what blocks it, and whether the last signed
 * approval still covers what would leave. gather_material reads and searches the texts first;
 * open_gathered then reads them again inside a transaction and gives nothing if they have changed.
 * review fills the Reviewed that the other steps share: claims, sources, interests, findings,
 * companions, approval, limitations and status. An approval is checked by building fingerprints of
 * the present content, in today's form and in earlier ones, and comparing their hashes with the
 * signed one. decide applies a new event to a reviewed piece, and store_outcome writes the
 * resulting status back, so both come after review.
 */
#include "evidence/review/reviewing.h"

#include "core/hash.h"
#include "core/settings.h"
#include "core/time.h"
#include "domain/pieces.h"
#include "domain/sessions/transcripts.h"
#include "domain/shown_data.h"
#include "domain/wording.h"
#include "evidence/claims/decisions.h"
#include "evidence/claims/exclusions.h"
#include "evidence/claims/judge.h"
#include "evidence/claims/runs.h"
#include "evidence/claims/scopes.h"
#include "evidence/review/fingerprint.h"
#include "evidence/review/piece_findings.h"
#include "evidence/review/signed_speech.h"
#include "evidence/sources/checking.h"

#include <fmt/ranges.h>

namespace vellamor::evidence
{

namespace
{

using enum ReviewStatus;

// A claim that nobody has judged yet is worse than one that is right.
int rank(ReviewStatus status)
{
    // The position in this array is the status's value in the enum, so a change in the order of
    // ReviewStatus needs the same change here. The first two ranks are swapped against that order;
    // the others follow it.
    constexpr int RANKS[] = {1, 0, 2, 3, 4};
    return entry_of(RANKS, status);
}

// On equal rank the first argument is returned, so a loop that folds statuses with this keeps the
// worst one met so far.
ReviewStatus worse(ReviewStatus one, ReviewStatus other)
{
    return rank(other) > rank(one) ? other : one;
}

std::uint32_t count_open(const std::vector<ReviewFinding>& findings, ReviewSeverity severity)
{
    return static_cast<std::uint32_t>(std::ranges::count_if(findings, [&](const ReviewFinding& finding) {
        return !finding.resolved && finding.severity == severity;
    }));
}

// Works from the evidence alone and knows nothing of signatures; with_decision adds those. It
// reads text_blocking, so the companions must have been looked up before this is called.
ReviewStatus judge(const PieceReview& review)
{
    // A piece without claims has nothing that could have been verified, so it starts as
    // NO_EVALUADO. With claims it starts from the best status, and the loop lowers it to that of
    // the worst claim: one REVISAR among verified ones makes the whole REVISAR.
    ReviewStatus status = review.claims.empty() ? NO_EVALUADO : VERIFICADO;
    for (const Claim& claim : review.claims)
        status = worse(status, claim.status);
    // Blocking texts and open blocking findings override whatever the claims say. Findings that
    // merely ask for a review can make the status worse but not better. Resolved ones don't count
    // in either case.
    if (!review.text_blocking.empty() || count_open(review.piece_findings, ReviewSeverity::BLOCKING) > 0)
        return BLOQUEADO;
    return count_open(review.piece_findings, ReviewSeverity::REVIEW) > 0 ? worse(status, REVISAR) : status;
}

// An exclusion lasts until somebody signs another decision.
ReviewStatus with_decision(ReviewStatus evidence, const std::optional<ReviewEvent>& last_event,
                           bool is_approved)
{
    // An approval stands in for claims that don't exist, so NO_EVALUADO becomes VERIFICADO.
    // Anything else passes unchanged: a piece blocked by its evidence stays BLOQUEADO in spite of
    // the signature.
    if (is_approved)
        return evidence == NO_EVALUADO ? VERIFICADO : evidence;
    if (last_event && last_event->decision == ReviewDecision::EXCLUDED)
        return BLOQUEADO;
    // Without a valid approval the evidence alone doesn't make a piece VERIFICADO: it shows as
    // REVISAR until a person signs. Requested changes have the same effect, but a status that is
    // already worse than REVISAR is kept.
    if (evidence == VERIFICADO || (last_event && last_event->decision == ReviewDecision::CHANGES_REQUESTED))
        return worse(evidence, REVISAR);
    return evidence;
}

// What was decided about patients' data is no part of it: they are searched anew each time, and whatever is
// found stops the piece until somebody decides.
std::vector<ReviewFinding> signed_findings(std::vector<ReviewFinding> findings)
{
    // Works on a copy taken by value, so the findings shown to the user keep their notices of
    // personal data.
    std::erase_if(findings, is_personal_data);
    return findings;
}

// What the list of all that leaves has, and nothing else in a signature.
std::vector<std::string> what_else_leaves(const Reviewed& reviewed)
{
    // The set removes duplicates and sorts, so the result doesn't depend on the order in which
    // statements were found. Without that, the same content could give another fingerprint.
    std::set<std::string> more(reviewed.more_statements.begin(), reviewed.more_statements.end());
    // Of the titles, those that repeat the piece's own are skipped, since the piece itself is
    // already part of what is signed.
    if (!reviewed.leaving.empty())
        for (const LeavingText& text : reviewed.leaving.front().texts)
            if (text.part == LeavingPart::TITLE && text.text != reviewed.content.piece.title)
                more.insert(text.text);
    // Comes after the insertions, so that a statement which is signed on its own isn't named a
    // second time here.
    for (const std::string& statement : reviewed.statements)
        more.erase(statement);
    return {more.begin(), more.end()};
}

// What is signed of a piece as it is now, ready to be compared with what was.
class Signable
{
public:
    // Findings and decks are worked out once, here, while the rest is read from the review at each
    // call of with. The review must outlive this object, and its findings must be final before it
    // is built.
    Signable(const Reviewed& reviewed, const std::vector<SignedDeck>& known_decks)
        : reviewed(reviewed), findings(signed_findings(reviewed.result.piece_findings)),
          decks(as_signed(known_decks, reviewed.decks))
    {
    }

    // Claims are a parameter because a signature may have been made over other claims than
    // today's: is_signed_as passes first the current ones and then the first ones of the piece.
    SignedContent with(const std::vector<Claim>& claims) const
    {
        return {.piece = reviewed.content.piece,
                .script = reviewed.content.script,
                .edl = reviewed.content.edl,
                .claims = claims,
                .piece_findings = findings,
                .decks = decks,
                .statements = reviewed.statements,
                .has_no_references = reviewed.without_references_since.has_value(),
                .more = what_else_leaves(reviewed)};
    }

    // Earlier signatures name the notice of a patient's datum that somebody had decided about, whether it is
    // still found or not.
    void add_decided_notice() { findings.insert(findings.begin(), decided_notice()); }

private:
    const Reviewed& reviewed;
    std::vector<ReviewFinding> findings;
    std::vector<SignedDeck> decks;
};

using Sources = std::map<std::string, SourceRecord>;

bool has_kept_its_sources(const ReviewEvent& event, const Sources& sources)
{
    // The sizes are compared because the search below goes through the signed sources alone.
    // Signed A and B against A, B and C now would pass it, but 2 is not 3. A source that is gone
    // or has another version fails the search.
    return event.source_versions.size() == sources.size() &&
           std::ranges::all_of(event.source_versions, [&](const SourceVersionRef& signed_source) {
               const auto source = sources.find(signed_source.source_id);
               return source != sources.end() && source->second.version == signed_source.version;
           });
}

Sources stored_sources(Queries& database, const std::set<std::string>& ids)
{
    // An id without a stored record is left out silently, so the map may be smaller than the set
    // of ids.
    Sources sources;
    for (const std::string& id : ids)
        if (auto source = store::find<SourceRecord>(database, id))
            sources.emplace(id, *std::move(source));
    return sources;
}

// Signatures that don't cover the declared interests hold as long as those are older.
bool are_interests_older(const ReviewEvent& event, const Reviewed& reviewed)
{
    // Times are compared as they are stored. An interest updated at the very moment of signing
    // still counts as older.
    return std::ranges::none_of(reviewed.interests, [&](const ConflictDisclosure& interest) {
        return interest.updated_at > event.signed_at;
    });
}

// The same for references that stay here.
bool are_references_as_before(const ReviewEvent& event, const Reviewed& reviewed)
{
    // No value means that the references do leave with the text, and then there is nothing to
    // compare. Here an equal time doesn't count as older, unlike with interests.
    return !reviewed.without_references_since || *reviewed.without_references_since < event.signed_at;
}

bool is_as_before(const ReviewEvent& event, const Reviewed& reviewed)
{
    return are_interests_older(event, reviewed) && are_references_as_before(event, reviewed);
}

// Tries the forms of fingerprint one after another. The stored event has a hash and not the
// content, so the one way to know what it covered is to build each candidate from today's content
// and hash it.
bool is_signed_as(Queries& database, const ReviewEvent& event, const Reviewed& reviewed,
                  const Signable& signable)
{
    const auto is = [&](const std::string& fingerprint) { return event.content_hash == sha256(fingerprint); };
    const SignedContent content = signable.with(reviewed.result.claims);
    if (has_kept_its_sources(event, reviewed.sources)) {
        // These two are accepted on the hash alone. The forms tried next need is_as_before as
        // well, because a change in interests or references has to be found by its time there.
        if (is(content_fingerprint(content)) || is(fingerprint_with_interests(content)))
            return true;
        if (is(fingerprint_of_text(content)) || is(first_fingerprint(content)))
            return is_as_before(event, reviewed);
    }
    // Last resort: the claims that the piece had at first. They may cite other sources than
    // today's, so the sources are collected again for them before their versions are compared. The
    // hash is checked earlier in the chain, which spares that reading when it doesn't match.
    const auto first_claims = first_claims_of_piece(database, reviewed.content.piece);
    return first_claims && is(first_fingerprint(signable.with(*first_claims))) &&
           is_as_before(event, reviewed) &&
           has_kept_its_sources(
               event,
               stored_sources(database, sources_of_piece(reviewed.content, *first_claims, reviewed.decks)));
}

// As it is now, or as it was signed before signatures covered what they do today.
bool is_what_was_signed(Queries& database, const ReviewEvent& event, const Reviewed& reviewed)
{
    // Tries everything twice, without and with the notice of a decided datum. The notice stays in
    // signable once added, so the order of the two attempts matters.
    Signable signable(reviewed, signed_decks(database, event));
    if (is_signed_as(database, event, reviewed, signable))
        return true;
    signable.add_decided_notice();
    return is_signed_as(database, event, reviewed, signable);
}

// The last approval doesn't hold any more.
std::string why_it_ended(const ReviewEvent& event, const Reviewed& reviewed)
{
    // Goes from the most specific reason to the most general, and the first that applies is given.
    // The texts begin in lower case because check_approval puts them after a colon.
    std::vector<std::string> added;
    for (const auto& [id, source] : reviewed.sources)
        if (std::ranges::find(event.source_versions, id, &SourceVersionRef::source_id) ==
            event.source_versions.end())
            added.push_back(fmt::format("«{}»", source.title));
    if (!added.empty())
        return fmt::format("la pieza cita ahora algo que la firma no cubre: {}.", fmt::join(added, ", "));
    if (!are_interests_older(event, reviewed))
        return "ha cambiado desde entonces lo que declaras sobre tus intereses.";
    if (!are_references_as_before(event, reviewed))
        return "las referencias ya no acompañan al texto.";
    // Covers what the tests above can't tell apart: edited text, other claims, or a cited source
    // that was removed or has a new version.
    return "el contenido o sus fuentes han cambiado desde entonces.";
}

std::vector<std::string> changes_of_decks(Queries& database, const ReviewEvent& event,
                                          const std::vector<DeckText>& decks)
{
    // Compares in both directions: first today's decks with the signed ones, for those that are
    // new or changed, then the signed ones with today's, for those that are gone. An empty result
    // means that the approval ended for another reason.
    const auto known_decks = signed_decks(database, event);
    std::vector<std::string> changes;
    for (const DeckText& deck : decks) {
        const auto known = std::ranges::find(known_decks, deck.deck_id, &SignedDeck::deck_id);
        if (known == known_decks.end())
            changes.push_back(
                fmt::format("La firma no cubre el mazo de láminas «{}», vinculado a la pieza.", deck.title));
        else if (!known->is(deck))
            changes.push_back(
                fmt::format("El mazo de láminas «{}» ha cambiado desde la firma (revisión firmada {}, "
                            "actual {}).",
                            deck.title, known->revision, deck.revision));
    }
    for (const SignedDeck& known : known_decks)
        if (std::ranges::find(decks, known.deck_id, &DeckText::deck_id) == decks.end())
            changes.push_back(
                fmt::format("El mazo de láminas «{}», que la firma cubría, ya no forma parte de la "
                            "pieza (desvinculado, archivado o eliminado).",
                            known.title));
    return changes;
}

// Says whether the last approval still holds, or why it doesn't.
bool check_approval(Queries& database, const ReviewMaterial& material, Reviewed& reviewed)
{
    // Runs on the final state of the review, after claims may have been searched again, and so
    // repeats the comparison with the signature. It also leaves the reason in the limitations,
    // ahead of those that add_limitations appends.
    const auto& event = reviewed.last_event;
    if (!event || event->decision != ReviewDecision::APPROVED)
        return false;
    std::vector<std::string>& limitations = reviewed.result.limitations;
    // Checked before the content: a signature that doesn't verify with the keys of this computer
    // says nothing about it, so there is no point in explaining what has changed.
    if (!material.is_signature_valid) {
        reviewed.is_signed_elsewhere = true;
        limitations.emplace_back(
            "La última aprobación se firmó en otro equipo, y en este hay que firmarla de nuevo.");
        return false;
    }
    if (is_what_was_signed(database, *event, reviewed))
        return true;
    // Changed decks are the more useful explanation, since the user can go and look at them.
    // why_it_ended is asked when there are none.
    reviewed.deck_notices = changes_of_decks(database, *event, reviewed.decks);
    limitations.push_back(
        reviewed.deck_notices.empty()
            ? "La aprobación anterior ya no es válida: " + why_it_ended(*event, reviewed)
            : fmt::format("La aprobación anterior ya no es válida: {} Revisa las láminas y vuelve a firmar.",
                          fmt::join(reviewed.deck_notices, " ")));
    return false;
}

// Unless a correction of what is heard has made it claim something else.
bool may_be_approved(Queries& database, const ReviewMaterial& material, const Reviewed& reviewed)
{
    // A first, necessary condition; is_signed decides later. In review this runs before
    // read_claims, when the result has no claims yet, which is why they are listed from the store.
    const auto& event = reviewed.last_event;
    if (!event || event->decision != ReviewDecision::APPROVED || !material.is_signature_valid)
        return false;
    const ContentPiece& piece = reviewed.content.piece;
    return SignedSpeech(database, *event, piece)
        .holds_for(reviewed.leaving, store::list_by<Claim>(database, "piece_id", piece.id));
}

// Those of its decks leave with it too, whatever it says itself.
std::vector<std::string> statements_beside(const Reviewed& reviewed,
                                           const std::vector<ConflictDisclosure>& declared)
{
    auto statements = coi_statements(interests_stated_with(declared, reviewed.text, reviewed.interest_forms));
    for (const DeckText& deck : reviewed.decks)
        for (const LeavingText& text : deck.leaving.texts)
            if (text.part == LeavingPart::INTEREST)
                statements.push_back(text.text);
    return statements;
}

// Takes over what is claimed, with all that follows from it.
void read_claims(Transaction& transaction, Reviewed& reviewed, std::vector<Claim> claims)
{
    PieceReview& result = reviewed.result;
    result.claims = std::move(claims);
    const auto source_ids = sources_of_piece(reviewed.content, result.claims, reviewed.decks);
    reviewed.sources = stored_sources(transaction, source_ids);
    // Filled from the records that were found, not from source_ids. Ids without a record still
    // reach find_in_piece through source_ids.
    result.source_ids.clear();
    for (const auto& [id, source] : reviewed.sources)
        result.source_ids.push_back(id);
    const auto declared = declared_interests(transaction);
    reviewed.text = text_of_piece(transaction, reviewed.content, reviewed.decks);
    reviewed.interests = interests_in(declared, reviewed.text, reviewed.interest_forms);
    reviewed.statements = coi_statements(reviewed.interests);
    reviewed.more_statements = statements_beside(reviewed, declared);
    // A piece without sources has no references that could be left out. Otherwise a row is found
    // just when references are switched off, and its time tells since when.
    if (!reviewed.sources.empty())
        reviewed.without_references_since = transaction.query_first<std::string>(
            "SELECT updated_at FROM publication_meta WHERE piece_id = ? AND NOT include_references",
            reviewed.content.piece.id);
    result.piece_findings = find_in_piece(transaction, {.content = reviewed.content,
                                                        .decks = reviewed.decks,
                                                        .claims = result.claims,
                                                        .sources = reviewed.sources,
                                                        .source_ids = source_ids,
                                                        .interests = reviewed.interests,
                                                        .interest_forms = reviewed.interest_forms});
    // Has to be last, because the fingerprint takes in the interests, statements and findings set
    // above. No signed decks are passed: this is the hash of the piece as it is now, not measured
    // against an earlier signature.
    reviewed.content_hash = sha256(content_fingerprint(Signable(reviewed, {}).with(result.claims)));
}

// Interests were found in fewer forms of their words at first. What is found only now and had been declared
// by then leaves a signature as it is.
bool is_signed_with_earlier_interests(Transaction& transaction, Reviewed& reviewed)
{
    // Needs a last event; review calls this way only after may_be_approved has found one.
    const ReviewEvent& event = *reviewed.last_event;
    if (!are_interests_older(event, reviewed))
        return false;
    // The attempt is made on a copy, so that a failure leaves the review with today's interests.
    // On success the copy replaces it whole, and check_approval later compares the same content
    // that matched here.
    Reviewed before = reviewed;
    before.interest_forms = InterestForms::EARLIER;
    read_claims(transaction, before, reviewed.result.claims);
    if (!is_what_was_signed(transaction, event, before))
        return false;
    reviewed = std::move(before);
    return true;
}

bool is_signed(Transaction& transaction, Reviewed& reviewed)
{
    // The second attempt reads the text and finds everything again, so it is made only when the
    // first fails.
    return is_what_was_signed(transaction, *reviewed.last_event, reviewed) ||
           is_signed_with_earlier_interests(transaction, reviewed);
}

// Earlier versions looked for claims again in films that were signed already, when only they themselves had
// changed the transcript. What they found and nobody has worked on since goes again.
bool is_signed_without_later_claims(AppContext& context, Transaction& transaction, Reviewed& reviewed)
{
    const ReviewEvent& event = *reviewed.last_event;
    // Without this setting the limit is an empty text. No time comes before that, so no claim
    // counts as later and the function ends with false.
    const auto until = settings::get<std::string>(transaction, "evidence.needless_claims_until");
    std::vector<Claim> claims = reviewed.result.claims;
    std::vector<std::string> later;
    std::erase_if(claims, [&](const Claim& claim) {
        // A claim goes only if it belongs to a stretch of the recording, was made after the
        // signature and before the limit, and nobody has worked on it. Signed at noon with the
        // limit at three, one made at one o'clock is dropped, but one made at four stays.
        const bool is_later = claim.media_time_range && claim.created_at > event.signed_at &&
                              claim.created_at < until.value_or("") && !has_work(transaction, claim);
        if (is_later)
            later.push_back(claim.id);
        return is_later;
    });
    // With nothing left out, the content would be the same that is_signed has already refused.
    if (later.empty())
        return false;
    Reviewed before = reviewed;
    read_claims(transaction, before, std::move(claims));
    if (!is_signed(transaction, before))
        return false;
    // Claims are removed from the store only once the signature is known to hold without them. Had
    // it not matched, they would still be needed for the review that follows.
    for (const std::string& id : later)
        store::remove<Claim>(context, transaction, id);
    reviewed = std::move(before);
    return true;
}

// Somebody has added some of their text: all of it, or a paragraph. Those of which a claim was checked
// against that text were read.
std::set<std::string> sources_read(AppContext& context, Transaction& transaction, const Reviewed& reviewed)
{
    const auto has_added_text = [&](const ClaimLink& link) {
        // A link may name a source whose record isn't stored; it counts as having no added text.
        const auto source = reviewed.sources.find(link.source_id);
        return source != reviewed.sources.end() &&
               source->second.text_availability == TextAvailability::FULL_TEXT;
    };
    std::set<std::string> read;
    std::optional<Judge> judge;
    for (const Claim& claim : reviewed.result.claims) {
        if (std::ranges::none_of(claim.links, has_added_text))
            continue;
        // The judge is made at the first claim that needs it, so a piece without any full text
        // does without one.
        if (!judge)
            judge.emplace(context, transaction);
        if (judge->level_without_confirmation(claim) == ValidationLevel::FULL_TEXT)
            for (const ClaimLink& link : claim.links)
                read.insert(link.source_id);
    }
    return read;
}

void add_limitations(AppContext& context, Transaction& database, Reviewed& reviewed)
{
    std::vector<std::string>& limitations = reviewed.result.limitations;
    const auto count = [&](const auto& applies) { return std::ranges::count_if(reviewed.sources, applies); };
    // Says nothing for zero and picks the singular or the plural otherwise. The number's type is
    // left open because a container's size and the result of count_if differ in sign.
    const auto add = [&](auto number, std::string_view one, std::string_view several) {
        if (number > 0)
            limitations.push_back(wording::count(number, one, several));
    };
    // Their words stay here: the limitations leave with the piece.
    add(excluded_sentences(database, reviewed.content.piece, reviewed.decks).size(),
        "frase excluida de la revisión: nadie la ha comprobado.",
        "frases excluidas de la revisión: nadie las ha comprobado.");
    // Sources with metadata only are left out of the first count and have their own below, so no
    // source is in both. Of five sources, two with metadata only and one read in full, the first
    // notice counts two and the second two.
    const auto read = sources_read(context, database, reviewed);
    add(count([&](const auto& source) {
            return source.second.text_availability != TextAvailability::METADATA_ONLY &&
                   !read.contains(source.first);
        }),
        "fuente comprobada solo con título y resumen: la lectura completa no se ha realizado.",
        "fuentes comprobadas solo con título y resumen: la lectura completa no se ha realizado.");
    add(count([](const auto& source) {
            return source.second.text_availability == TextAvailability::METADATA_ONLY;
        }),
        "fuente de la que solo hay autores, título y revista: su contenido no se ha podido comprobar.",
        "fuentes de las que solo hay autores, título y revista: su contenido no se ha podido comprobar.");
    add(count([](const auto& source) {
            return source.second.provider == SourceProvider::MANUAL && !was_checked(source.second);
        }),
        "referencia escrita a mano, que ningún servicio bibliográfico ha confirmado.",
        "referencias escritas a mano, que ningún servicio bibliográfico ha confirmado.");
    add(count([](const auto& source) {
            return was_checked(source.second) && source.second.last_checked_at.empty();
        }),
        "fuente de la que no se sabe si está retractada: PubMed o Crossref no ha respondido.",
        "fuentes de las que no se sabe si están retractadas: PubMed o Crossref no ha respondido.");
    // The oldest check is the one reported, as the notice speaks for all sources: if one was
    // checked on Monday and another on Thursday, it says Monday. Those with no time of checking
    // have been counted above.
    std::string oldest;
    for (const auto& [id, source] : reviewed.sources)
        if (was_checked(source) && !source.last_checked_at.empty() &&
            (oldest.empty() || source.last_checked_at < oldest))
            oldest = source.last_checked_at;
    if (!oldest.empty())
        limitations.push_back(
            fmt::format("Fuentes comprobadas por última vez el {}. Sin conexión no se detectan "
                        "retractaciones posteriores.",
                        wording::day(oldest)));
    for (const DeckText& deck : reviewed.decks)
        if (deck.unread_pictures > 0)
            limitations.push_back(fmt::format(
                "En el mazo de láminas «{}» hay {} en busca de datos personales: revísalas tú.", deck.title,
                wording::count(deck.unread_pictures, "imagen que nadie ha leído",
                               "imágenes que nadie ha leído")));
    // No value here means that the deck wasn't analysed, which is not the same as an analysis that
    // found nothing.
    for (const DeckText& deck : reviewed.decks)
        if (!deck.critical_pending)
            limitations.push_back(
                fmt::format("El texto del mazo de láminas «{}» no se ha analizado en busca de datos "
                            "personales: el detector de privacidad no está disponible.",
                            deck.title));
    const ContentPiece& piece = reviewed.content.piece;
    if (is_unheard(database, piece))
        limitations.emplace_back("La grabación no está transcrita: nadie ha buscado en lo que se oye ni "
                                 "afirmaciones ni datos personales.");
    // The video gets one notice or the other, never silence: even when every track was searched,
    // something may have been missed.
    if (reviewed.content.edl && pieces::is_video(piece.kind))
        limitations.emplace_back(
            unsearched_tracks(database, *reviewed.content.edl).empty()
                ? "En la imagen de la grabación puede haber datos personales que se vean un momento o que no "
                  "se "
                  "hayan sabido leer: mira el vídeo entero."
                : "Nadie ha buscado datos personales en toda la imagen de la grabación: hazlo en «Datos», en "
                  "Montaje, o mira el vídeo entero.");
    limitations.emplace_back(
        "La detección de afirmaciones es automática y puede omitir frases: revisa el texto "
        "completo de la pieza.");
    limitations.emplace_back(
        "Este informe no sustituye la revisión por pares, la evaluación clínica ni la revisión legal.");
}

// In the form that all ids have.
std::string id_of(const Reviewed& reviewed)
{
    // The id is derived, not random: the same content with the same versions of its sources gives
    // the same id, and a new version of one source gives another.
    std::string reviewed_text = reviewed.content_hash;
    for (const auto& [id, source] : reviewed.sources)
        reviewed_text += fmt::format(" {} {}", id, source.version);
    const std::string digits = sha256(reviewed_text);
    const std::string_view part = digits;
    // Uses 30 digits of the hash, with a fixed 8 at the start of the third and fourth groups.
    // Digits 0123456789abcdef0123456789abcd become 01234567-89ab-8cde-8f01-23456789abcd.
    return fmt::format("{}-{}-8{}-8{}-{}", part.substr(0, 8), part.substr(8, 4), part.substr(12, 3),
                       part.substr(15, 3), part.substr(18, 12));
}

std::vector<std::string> deck_revisions(Queries& database, const std::string& piece_id)
{
    // The order by id makes two of these lists comparable as they are. Archiving or unlinking a
    // deck shows as a difference too, because its entry disappears.
    return database.query<std::string>(
        "SELECT id || ' ' || revision FROM decks WHERE piece_id = ? AND archived = 0 ORDER BY id", piece_id);
}

}

std::optional<ReviewEvent> latest_event(Queries& database, const std::string& piece_id)
{
    // Events signed at the same time are told apart by their id, so repeated calls agree on which
    // is the latest. A piece without events gives no value.
    const auto events = store::list_by<ReviewEvent>(database, "piece_id", piece_id);
    const auto latest = std::ranges::max_element(
        events, {}, [](const ReviewEvent& event) { return std::tie(event.signed_at, event.id); });
    return latest == events.end() ? std::nullopt : std::optional(*latest);
}

ReviewMaterial gather_material(const SigningKeys& keys, const std::string& piece_id)
{
    // Revisions and the last event are read before the decks' texts. If a deck changes in between,
    // the older revision is what stays here, and open_gathered notices the difference.
    AppContext& context = keys.context;
    ReviewMaterial material = {.leaving = {},
                               .deck_revisions = deck_revisions(context, piece_id),
                               .last_event = latest_event(context, piece_id)};
    material.decks = decks_of_piece(context, piece_id);
    {
        // Of two reviews at once, the one that has read the later text also keeps later what it found in it.
        static WriterQueue searches;
        // The turn is taken before the content is read and kept until the searches end. Reading
        // first and waiting afterwards would let a review with older text store its findings last.
        const WriterQueue::Turn turn(searches);
        material.leaving = leaving_with(context, read_content(context, piece_id),
                                        material.decks.value_or(std::vector<DeckText>()));
        // Without a scanner the search is skipped and the review goes on with what is known.
        if (const auto scanner = context.services.find<TextScanner>())
            for (const Leaving& leaving : material.leaving)
                leaving::search(*scanner, leaving);
    }
    // The keys are asked about approvals only. For any other decision this is false, which means
    // that there is no approval to verify, not that a signature is wrong.
    material.is_signature_valid = material.last_event &&
                                  material.last_event->decision == ReviewDecision::APPROVED &&
                                  keys.have_signed(*material.last_event);
    return material;
}

std::optional<Reviewed> open_gathered(Transaction& transaction, const std::string& piece_id,
                                      const ReviewMaterial& material)
{
    // Reads the content and the last event afresh, since both may have changed while the search
    // ran outside this transaction. The decks come from the material, and their revisions are
    // compared below.
    Reviewed reviewed = {.content = read_content(transaction, piece_id),
                         .decks = material.decks.value_or(std::vector<DeckText>()),
                         .leaving = material.leaving,
                         .last_event = latest_event(transaction, piece_id)};
    // A missing event becomes an empty name, so having none before and none now counts as the
    // same.
    const auto name = [](const auto& event) { return event ? event->id : ""; };
    const bool is_same =
        std::ranges::equal(leaving_with(transaction, reviewed.content, reviewed.decks), material.leaving, {},
                           leaving::text_to_search, leaving::text_to_search) &&
        deck_revisions(transaction, piece_id) == material.deck_revisions &&
        name(reviewed.last_event) == name(material.last_event);
    // No value tells the caller that the material is out of date and has to be gathered again;
    // reviewing with it would judge texts that weren't the ones searched.
    return is_same ? std::optional(std::move(reviewed)) : std::nullopt;
}

void review(AppContext& context, Transaction& transaction, const ReviewMaterial& material, ClaimsWork work,
            Reviewed& reviewed)
{
    const ContentPiece& piece = reviewed.content.piece;
    PieceReview& result = reviewed.result;
    result.piece_id = piece.id;
    result.generated_at = now_rfc3339();
    // Claims are read in one of three ways. Without permission to search, the stored ones are
    // judged as they are. With it, a piece that may still be approved is first judged the same
    // way, to compare it with its signature. Everything else goes straight to update_claims.
    const bool may_search = work == ClaimsWork::BRING_UP_TO_DATE;
    const bool may_hold = may_be_approved(transaction, material, reviewed);
    if (!may_search || may_hold)
        read_claims(transaction, reviewed, judge_claims(context, transaction, piece));
    // What was signed stays as it is, even if more claims would be found in it today.
    const bool holds = may_hold && (is_signed(transaction, reviewed) ||
                                    is_signed_without_later_claims(context, transaction, reviewed));
    // When the signature didn't hold, this replaces what was read above. The decks are passed as
    // the optional they are, so that update_claims can tell missing decks from a piece that has
    // none.
    if (may_search && !holds)
        read_claims(transaction, reviewed, update_claims(context, transaction, piece, material.decks));
    // Waits until here because the id depends on the content hash and the sources, which the last
    // read_claims has settled.
    result.id = id_of(reviewed);
    const auto count = [&](ReviewSeverity severity) {
        std::uint32_t open = count_open(result.piece_findings, severity);
        for (const Claim& claim : result.claims)
            open += count_open(claim.findings, severity);
        return open;
    };
    // Counts open blocking findings of the piece and its claims, without the blocking texts. Two
    // findings and one text give a blocking_count of 3, but open stays 2, and that is the number
    // which human_approved looks at.
    const std::uint32_t open = count(ReviewSeverity::BLOCKING);
    reviewed.companions = companions_of_piece(context, transaction, reviewed.content, result.claims,
                                              reviewed.decks, reviewed.leaving);
    // Must be set before judge is called below: a single blocking text makes the evidence
    // BLOQUEADO, even under an approval that still holds.
    result.text_blocking = reviewed.companions.blocking;
    result.blocking_count = open + static_cast<std::uint32_t>(result.text_blocking.size());
    result.review_count = count(ReviewSeverity::REVIEW);
    if (reviewed.last_event) {
        result.last_review_event_id = reviewed.last_event->id;
        result.is_excluded = reviewed.last_event->decision == ReviewDecision::EXCLUDED;
    }
    reviewed.is_as_approved = check_approval(transaction, material, reviewed);
    result.human_approved = reviewed.is_as_approved && open == 0;
    add_limitations(context, transaction, reviewed);
    reviewed.evidence_status = judge(result);
    result.status = with_decision(reviewed.evidence_status, reviewed.last_event, result.human_approved);
}

void decide(Reviewed& reviewed, const ReviewEvent& event)
{
    // Applies the event without judging again: the evidence status is the one that review left, so
    // review must have run on this same content. Nothing is saved here.
    PieceReview& result = reviewed.result;
    reviewed.last_event = event;
    result.last_review_event_id = event.id;
    reviewed.is_as_approved = result.human_approved = event.decision == ReviewDecision::APPROVED;
    result.is_excluded = event.decision == ReviewDecision::EXCLUDED;
    result.status = with_decision(reviewed.evidence_status, reviewed.last_event, result.human_approved);
    ContentPiece& piece = reviewed.content.piece;
    // An exported or archived piece keeps its place in the workflow when it is approved again; any
    // other moves on to APPROVED.
    if (result.human_approved && piece.status != WorkflowStatus::EXPORTED &&
        piece.status != WorkflowStatus::ARCHIVED)
        piece.status = WorkflowStatus::APPROVED;
}

void store_outcome(AppContext& context, Transaction& transaction, Reviewed& reviewed)
{
    ContentPiece& piece = reviewed.content.piece;
    // Read afresh from the store because decide may already have changed the status of the piece
    // in memory. Compared with itself, the piece would seem unchanged and wouldn't be saved.
    const auto stored = store::get<ContentPiece>(transaction, piece.id);
    piece.review_status = reviewed.result.status;
    // As it would come back from the archive.
    ContentPiece shown = piece;
    // Restores a copy, to learn which status an archived piece would return to. If that is
    // APPROVED and the approval no longer holds, it is ended on the piece itself, which stays
    // archived meanwhile.
    pieces::restore(shown);
    if (shown.status == WorkflowStatus::APPROVED && !reviewed.is_as_approved)
        pieces::end_approval(piece);
    // Saves only if something differs, so that reviewing an unchanged piece again doesn't write
    // it.
    if (piece.review_status != stored.review_status || piece.status != stored.status ||
        piece.tags != stored.tags)
        store::save(context, transaction, piece);
}

Reviewed review_now(const SigningKeys& keys, const std::string& piece_id, ClaimsWork work)
{
    // The lambda returns the review by value, so the caller gets a copy of its own.
    return with_review(keys, piece_id, work, [](Transaction&, const Reviewed& reviewed) { return reviewed; });
}

}
