/*
 * Looks through a reviewed piece for what stands in the way of signing it: open personal data,
 * declared interests to be shown, and cited sources that are missing, wrong or retracted. Search
 * collects these findings and finally lays the stored decisions over them, matched by finding id.
 * decide_piece_finding writes those decisions and, for personal data, also notes which data they
 * were about, so that a later review can tell what is new. Blocking findings take no decision;
 * their cause has to be put right.
 */
#include "evidence/review/piece_findings.h"

#include "core/day.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/interests.h"
#include "domain/projects.h"
#include "domain/shown_data.h"
#include "domain/wording.h"

namespace vellamor::evidence
{

namespace
{

// These codes begin the ids under which decisions are stored and signatures are made, so renaming
// one would cut findings off from both.
constexpr std::string_view PERSONAL_DATA = "PERSONAL_DATA";
constexpr std::string_view PERSONAL_DATA_REVIEW = "PERSONAL_DATA_REVIEW";
constexpr std::string_view COI_DISCLOSURE_REQUIRED = "COI_DISCLOSURE_REQUIRED";
constexpr std::string_view SPONSORED_CONTENT = "SPONSORED_CONTENT";
constexpr std::string_view SOURCE_NOT_FOUND = "SOURCE_NOT_FOUND";
constexpr std::string_view RETRACTED_SOURCE = "RETRACTED_SOURCE";

// finding_key holds the id of a ReviewFinding, such as "COI_DISCLOSURE_REQUIRED:i1".
struct Decision {
    std::string finding_key;
    bool resolved = false;
    std::optional<std::string> resolution_note;
    // Of patients' data, what it was about, by their fingerprints. Earlier decisions were about all that had
    // been found by then.
    std::optional<std::vector<std::string>> settled;
    std::string updated_at;
};
RECORD(Decision, finding_key, resolved, resolution_note, settled, updated_at)

std::vector<Decision> decisions_on(Queries& database, const std::string& piece_id)
{
    return database.query<Decision>("SELECT finding_key, resolved, resolution_note, settled, updated_at FROM "
                                    "evidence_piece_findings WHERE piece_id = ?",
                                    piece_id);
}

// The exported videos are a matter of the clearance, and the dossier asks for itself.
bool is_open(const PrivacyFinding& finding, std::optional<ShownData>& shown)
{
    // The first case that fits decides. A finding in a frame never gets as far as its stored
    // resolution: the edit list tells whether it is covered, and without one it isn't open.
    if (finding.subject_type == "export" || finding.subject_type == "dossier")
        return false;
    // Nobody has to say of Isaac Newton that he is no patient.
    if (finding.rule == "NAME_PUBLIC")
        return false;
    // A title may name a colleague, and so may a speaker.
    if ((finding.subject_type == "piece" || finding.subject_type == SPEECH) &&
        finding.severity != PrivacySeverity::CRITICAL)
        return false;
    // What was seen in a recording may be covered in one piece and not in the next.
    if (std::holds_alternative<FrameLocation>(finding.location))
        return shown && shown->is_open(finding);
    return finding.resolution == FindingResolution::PENDING;
}

// Critical data are merely counted, since no note can settle them. Notices are kept whole, to be
// compared with an earlier decision.
struct PersonalData {
    unsigned critical = 0;
    std::vector<PrivacyFinding> notices;
};

// That nobody has decided about one by one.
PersonalData open_data(Queries& database, const PieceContent& content)
{
    const ContentPiece& piece = content.piece;
    // Made once for the whole piece, and left empty when there is no edit list.
    std::optional<ShownData> shown;
    if (content.edl)
        shown.emplace(database, *content.edl);
    PersonalData data;
    // Findings hang on the piece, its script, its recording or its edit list, whichever of them it
    // has. Decks aren't among them; look_at_decks reports those.
    for (const auto& subject : {std::optional(piece.id), piece.script_id, piece.session_id, piece.edl_id}) {
        if (!subject)
            continue;
        for (PrivacyFinding& finding : store::list_by<PrivacyFinding>(database, "subject_id", *subject)) {
            if (!is_open(finding, shown))
                continue;
            if (finding.severity == PrivacySeverity::CRITICAL)
                ++data.critical;
            else
                data.notices.push_back(std::move(finding));
        }
    }
    return data;
}

// The same datum has the same one wherever it is found.
std::string fingerprint_of(Queries& database, const PrivacyFinding& finding)
{
    // Without a stored fingerprint the finding's own id is used, which matches nothing but that
    // finding.
    const auto known = database.query_first<std::string>(
        "SELECT fingerprint FROM privacy_finding_meta WHERE finding_id = ? AND fingerprint <> ''",
        finding.id);
    return known.value_or(finding.id);
}

// A reason that was given for one patient says nothing of the next. What is found only now in what hasn't
// changed since then was there to be read.
bool was_decided(Queries& database, const PieceContent& content, const Decision& decision,
                 const PrivacyFinding& finding)
{
    // The time of the content in which the datum stands: the script's for a finding there,
    // otherwise the edit list's, and the finding's own if there is neither.
    const bool is_in_script = content.script && finding.subject_id == content.script->id;
    const std::string changed_at = is_in_script  ? content.script->updated_at
                                   : content.edl ? content.edl->updated_at
                                                 : finding.created_at;
    // Times are compared as text, which follows their order as long as they share one format and
    // offset. With a script of 09:00 and a decision of 10:00, a datum found at 12:00 counts as
    // decided.
    if (changed_at <= decision.updated_at)
        return true;
    // The content has changed since. If "a" was settled, "a" still is, but "b" is new. Decisions
    // without a list go by when the datum was found.
    return decision.settled ? std::ranges::find(*decision.settled, fingerprint_of(database, finding)) !=
                                  decision.settled->end()
                            : finding.created_at <= decision.updated_at;
}

// Made for a single run: it refers to the transaction and the reviewed content, which have to
// outlive it, and run() moves the findings out.
class Search
{
public:
    Search(Transaction& database, const ReviewedContent& reviewed)
        : database(database), reviewed(reviewed), decisions(decisions_on(database, reviewed.content.piece.id))
    {
    }

    std::vector<ReviewFinding> run()
    {
        // Decisions are recalled last, because they apply to findings that are already there, and
        // because the search for personal data may first strike one of them.
        look_at_decks();
        look_for_personal_data();
        look_for_interests();
        look_at_sources();
        recall_decisions();
        return std::move(findings);
    }

private:
    // The id is the code alone or "code:subject", and decisions are found by it. The reference
    // that is returned holds only until the next finding is added, so callers finish with it at
    // once.
    ReviewFinding& add(std::string_view code, const std::string& subject, ReviewSeverity severity,
                       std::string message, std::string suggestion)
    {
        ReviewFinding finding{.id = subject.empty() ? std::string(code) : fmt::format("{}:{}", code, subject),
                              .rule = std::string(code),
                              .severity = severity,
                              .message = std::move(message)};
        finding.suggestion = std::move(suggestion);
        finding.detector = "rules";
        return findings.emplace_back(std::move(finding));
    }

    void look_at_decks()
    {
        // "DECK:" in the id keeps each deck's finding apart from that of the piece, which is the
        // bare code.
        for (const DeckText& deck : reviewed.decks)
            if (deck.critical_pending.value_or(0) > 0)
                add(PERSONAL_DATA, "DECK:" + deck.deck_id, ReviewSeverity::BLOCKING,
                    fmt::format("El mazo de láminas «{}» tiene {} sin revisar.", deck.title,
                                wording::critical_data(*deck.critical_pending)),
                    "Ábrelo en Láminas y pulsa «Exportar», donde aparecen: corrige el texto o di que no es "
                    "un dato personal.");
    }

    void look_for_personal_data()
    {
        auto [critical, notices] = open_data(database, reviewed.content);
        // An earlier decision about notices is looked at before anything is reported, since it may
        // cover only some of them.
        if (const Decision* const decision = decision_on(PERSONAL_DATA_REVIEW);
            decision && decision->resolved) {
            const auto is_new = [&](const PrivacyFinding& notice) {
                return !was_decided(database, reviewed.content, *decision, notice);
            };
            // If nothing is new, the finding is still added with all its notices and
            // recall_decisions marks it as resolved. If something is, only the new ones are
            // counted: three settled and one new give a message about one.
            if (std::ranges::any_of(notices, is_new)) {
                std::erase_if(notices, std::not_fn(is_new));
                // Struck from the copy in memory only, so that recall_decisions doesn't resolve
                // the new notice; the stored row stays. This has to come after the notices are
                // thinned out, as is_new still reads the decision.
                decisions.erase(decisions.begin() + (decision - decisions.data()));
            }
        }
        if (critical > 0)
            add(PERSONAL_DATA, "", ReviewSeverity::BLOCKING,
                fmt::format("Hay {} sin revisar en esta pieza.", wording::critical_data(critical)),
                "Revísalos en el panel de privacidad: redáctalos, enmascáralos o descártalos como falsos "
                "positivos.");
        // One finding stands for all notices, so one decision settles them together.
        if (!notices.empty())
            add(PERSONAL_DATA_REVIEW, "", ReviewSeverity::REVIEW,
                fmt::format("Hay {}.",
                            wording::count(notices.size(), "posible dato personal pendiente de revisar",
                                           "posibles datos personales pendientes de revisar")),
                "Revísalos en el panel de privacidad.");
    }

    void look_for_interests()
    {
        // An interest gives one finding or the other, never both. Only an unsponsored one can be
        // resolved by the text of a publication.
        for (const ConflictDisclosure& interest : reviewed.interests) {
            std::string suggestion =
                fmt::format("Confirma que la declaración se muestra en la pieza: «{}».", interest.statement);
            if (interest.sponsored_content)
                add(SPONSORED_CONTENT, interest.id, ReviewSeverity::REVIEW,
                    fmt::format("Esta pieza trata un tema con relación patrocinada declarada ({}). Debe "
                                "identificarse como contenido patrocinado.",
                                interest.entity),
                    std::move(suggestion));
            else
                add_interest(interest, std::move(suggestion));
        }
    }

    void add_interest(const ConflictDisclosure& interest, std::string suggestion)
    {
        // Full stops at the end of the name are cut, as the sentence brings its own: "Dolorex
        // S.A." becomes "Dolorex S.A" and is printed with a single one.
        ReviewFinding& finding = add(
            COI_DISCLOSURE_REQUIRED, interest.id, ReviewSeverity::REVIEW,
            fmt::format("Esta pieza trata un tema sobre el que tienes un conflicto de intereses declarado "
                        "con {}.",
                        interest.entity.substr(0, interest.entity.find_last_not_of('.') + 1)),
            std::move(suggestion));
        if (!is_stated_by_text(interest))
            return;
        finding.message += " La publicación lleva la declaración en su texto.";
        finding.resolved = true;
    }

    // Where somebody has only to read it, nobody needs to be asked whether it is there.
    bool is_stated_by_text(const ConflictDisclosure& interest) const
    {
        const auto& [piece, script, edl] = reviewed.content;
        // There has to be a script, and the publication must be set to include the statement.
        if (!script || !database
                            .query_first<int>("SELECT 1 FROM publication_meta WHERE piece_id = ? AND "
                                              "include_coi",
                                              piece.id)
                            .has_value())
            return false;
        // The interest has to hold on the day of publication, so one that ends before the
        // scheduled day isn't taken as stated. Without a valid day, today counts.
        const auto day = piece.scheduled_for && is_day(*piece.scheduled_for) ? *piece.scheduled_for : today();
        // The words are searched in the same forms as in the review, because the outcome resolves
        // a finding and so enters the signature. Notes don't count, as readers don't get them.
        return interest.identity_id == projects::current_identity(database).id &&
               interests::is_in_period(interest, day) &&
               !interests_stated_with({interest}, piece.title + "\n" + text_without_notes(*script),
                                      reviewed.interest_forms)
                    .empty();
    }

    // Those linked to a claim are judged with it.
    void look_at_sources()
    {
        std::set<std::string> linked;
        for (const Claim& claim : reviewed.claims)
            for (const ClaimLink& link : claim.links)
                linked.insert(link.source_id);
        for (const std::string& id : reviewed.source_ids)
            if (!linked.contains(id))
                look_at_source(id);
    }

    void look_at_source(const std::string& id)
    {
        // The sources were read beforehand, so an id that is absent from the map is one whose
        // record wasn't found.
        const auto found = reviewed.sources.find(id);
        if (found == reviewed.sources.end()) {
            add(SOURCE_NOT_FOUND, id, ReviewSeverity::BLOCKING,
                "La pieza cita una fuente que ya no existe en la biblioteca.",
                "Quita la cita o vuelve a importar la fuente.")
                .source_id = id;
            return;
        }
        const SourceRecord& source = found->second;
        if (source.validation_status == SourceValidationStatus::NOT_FOUND ||
            source.validation_status == SourceValidationStatus::MISMATCH)
            add(SOURCE_NOT_FOUND, id, ReviewSeverity::BLOCKING,
                fmt::format("La referencia citada «{}» no se corresponde con ningún registro real.",
                            source.title),
                "Corrige o elimina la referencia.")
                .source_id = id;
        // Apart from the check above, so a source that is both mismatched and retracted gets two
        // findings.
        if (std::ranges::any_of(source.notices, [](SourceNotice notice) {
                return notice == SourceNotice::RETRACTED || notice == SourceNotice::WITHDRAWN;
            }))
            add(RETRACTED_SOURCE, id, ReviewSeverity::BLOCKING,
                fmt::format("La pieza cita «{}», que está retractado o retirado.", source.title),
                "Elimina la cita o explica expresamente la retractación.")
                .source_id = id;
    }

    void recall_decisions()
    {
        for (ReviewFinding& finding : findings) {
            const Decision* const decision = decision_on(finding.id);
            // Blocking findings are passed over even if a row exists for them, so a stored
            // decision can't lift a block.
            if (finding.severity == ReviewSeverity::BLOCKING || !decision)
                continue;
            // Overrides what the search had set: a stored refusal reopens an interest that
            // add_interest had resolved because the text states it.
            finding.resolved = decision->resolved;
            finding.resolution_note = decision->resolution_note;
        }
    }

    // The pointer leads into decisions and no longer holds once one of them is erased.
    const Decision* decision_on(std::string_view finding_id) const
    {
        const auto decision = std::ranges::find(decisions, finding_id, &Decision::finding_key);
        return decision == decisions.end() ? nullptr : &*decision;
    }

    Transaction& database;
    const ReviewedContent& reviewed;
    std::vector<Decision> decisions;
    std::vector<ReviewFinding> findings;
};

bool has_to_be_put_right(std::string_view finding_id)
{
    // PERSONAL_DATA is also the beginning of PERSONAL_DATA_REVIEW, so that one is ruled out first:
    // "PERSONAL_DATA:DECK:d1" has to be put right, "PERSONAL_DATA_REVIEW" may be settled with a
    // note.
    return !finding_id.starts_with(PERSONAL_DATA_REVIEW) &&
           (finding_id.starts_with(PERSONAL_DATA) || finding_id.starts_with(SOURCE_NOT_FOUND) ||
            finding_id.starts_with(RETRACTED_SOURCE));
}

}

std::vector<ReviewFinding> find_in_piece(Transaction& transaction, const ReviewedContent& reviewed)
{
    return Search(transaction, reviewed).run();
}

// Goes by the rule and not the id, so findings about decks are included.
bool is_personal_data(const ReviewFinding& finding)
{
    return finding.rule == PERSONAL_DATA || finding.rule == PERSONAL_DATA_REVIEW;
}

// Has the id and state of a settled notice, the two members that first_fingerprint writes, so its
// row equals that of the real one.
ReviewFinding decided_notice()
{
    return {.id = std::string(PERSONAL_DATA_REVIEW), .resolved = true};
}

void decide_piece_finding(Transaction& transaction, const std::string& piece_id,
                          const std::string& finding_id, bool is_resolved, std::string_view note)
{
    constexpr std::size_t SHORTEST_NOTE = 8;
    // Blanks don't help to reach the minimum: "  visto  " counts as five characters and is
    // refused.
    const std::string_view reason = text::trim(note);
    if (is_resolved && has_to_be_put_right(finding_id))
        throw AppError(ErrorCode::REVIEW_REQUIRED, "Este hallazgo no se puede descartar con una nota.")
            .with_recovery("Corrige el contenido o resuelve los hallazgos en su panel.");
    if (is_resolved && text::length(reason) < SHORTEST_NOTE)
        throw AppError::invalid_input("Explica brevemente por qué lo das por resuelto (queda registrado).");
    // An empty list and none differ: with an empty one nothing had been settled, while without one
    // was_decided goes by the time of finding.
    std::optional<std::vector<std::string>> settled;
    if (is_resolved && finding_id == PERSONAL_DATA_REVIEW) {
        settled.emplace();
        // Reads the piece as it is now and notes every open notice, so the decision covers what
        // stands there at this moment.
        for (const PrivacyFinding& notice :
             open_data(transaction, read_content(transaction, piece_id)).notices)
            settled->push_back(fingerprint_of(transaction, notice));
    }
    // Reopening writes a row too, unresolved and with neither note nor list, and doesn't delete
    // the earlier one to get there.
    transaction.execute(
        "INSERT OR REPLACE INTO evidence_piece_findings (piece_id, finding_key, resolved, resolution_note, "
        "settled, updated_at) VALUES (?, ?, ?, ?, ?, ?)",
        piece_id, finding_id, is_resolved, is_resolved ? std::optional(std::string(reason)) : std::nullopt,
        settled, now_rfc3339());
}

}
