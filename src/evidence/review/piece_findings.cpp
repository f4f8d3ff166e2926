#include "evidence/review/piece_findings.h"

#include "core/day.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/interests.h"
#include "domain/projects.h"
#include "domain/timeline/findings.h"
#include "domain/wording.h"
#include "evidence/review/interests.h"

namespace vellamor::evidence
{

namespace
{

constexpr std::string_view PERSONAL_DATA = "PERSONAL_DATA";
constexpr std::string_view PERSONAL_DATA_REVIEW = "PERSONAL_DATA_REVIEW";
constexpr std::string_view COI_DISCLOSURE_REQUIRED = "COI_DISCLOSURE_REQUIRED";
constexpr std::string_view SPONSORED_CONTENT = "SPONSORED_CONTENT";
constexpr std::string_view SOURCE_NOT_FOUND = "SOURCE_NOT_FOUND";
constexpr std::string_view RETRACTED_SOURCE = "RETRACTED_SOURCE";

struct Decision {
    std::string finding_key;
    bool resolved = false;
    std::optional<std::string> resolution_note;
};
RECORD(Decision, finding_key, resolved, resolution_note)

// What was seen in a recording may be masked in one piece and not in the next, so that nothing said of it
// there settles it here but that it is no patient's, or may stay.
bool is_shown(const PrivacyFinding& finding, const FrameLocation& seen,
              const std::optional<EditDecisionList>& edl)
{
    return edl && finding.resolution != FindingResolution::DISMISSED_FALSE_POSITIVE &&
           finding.resolution != FindingResolution::ACCEPTED_RISK &&
           std::ranges::any_of(timeline::uses_of(*edl, seen), [&](const TimeRange& use) {
               return !timeline::is_masked(*edl, finding.id, use);
           });
}

// The exported videos are a matter of the clearance, and the dossier asks for itself.
bool is_open(const PrivacyFinding& finding, const PieceContent& content)
{
    if (finding.subject_type == "export" || finding.subject_type == "dossier")
        return false;
    // Nobody has to say of Isaac Newton that he is no patient.
    if (finding.rule == "NAME_PUBLIC")
        return false;
    // A title may name a colleague, and so may a speaker.
    if ((finding.subject_type == "piece" || finding.subject_type == SPEECH) &&
        finding.severity != PrivacySeverity::CRITICAL)
        return false;
    if (const auto* const seen = std::get_if<FrameLocation>(&finding.location))
        return is_shown(finding, *seen, content.edl);
    return finding.resolution == FindingResolution::PENDING;
}

class Search
{
public:
    Search(Transaction& database, const ReviewedContent& reviewed) : database(database), reviewed(reviewed) {}

    std::vector<ReviewFinding> run()
    {
        look_at_decks();
        look_for_personal_data();
        look_for_interests();
        look_at_sources();
        recall_decisions();
        return std::move(findings);
    }

private:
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
        const ContentPiece& piece = reviewed.content.piece;
        unsigned critical = 0;
        unsigned others = 0;
        for (const auto& subject :
             {std::optional(piece.id), piece.script_id, piece.session_id, piece.edl_id}) {
            if (!subject)
                continue;
            for (const PrivacyFinding& finding :
                 store::list_by<PrivacyFinding>(database, "subject_id", *subject))
                if (is_open(finding, reviewed.content))
                    ++(finding.severity == PrivacySeverity::CRITICAL ? critical : others);
        }
        if (critical > 0)
            add(PERSONAL_DATA, "", ReviewSeverity::BLOCKING,
                fmt::format("Hay {} sin revisar en esta pieza.", wording::critical_data(critical)),
                "Revísalos en el panel de privacidad: redáctalos, enmascáralos o descártalos como falsos "
                "positivos.");
        if (others > 0)
            add(PERSONAL_DATA_REVIEW, "", ReviewSeverity::REVIEW,
                fmt::format("Hay {}.", wording::count(others, "posible dato personal pendiente de revisar",
                                                      "posibles datos personales pendientes de revisar")),
                "Revísalos en el panel de privacidad.");
    }

    void look_for_interests()
    {
        if (reviewed.interests.empty())
            return;
        const InterestSearch search(reviewed.text);
        for (const ConflictDisclosure& interest : reviewed.interests) {
            if (!search.concerns(interest))
                continue;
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
        if (!script || !database
                            .query_first<int>("SELECT 1 FROM publication_meta WHERE piece_id = ? AND "
                                              "include_coi",
                                              piece.id)
                            .has_value())
            return false;
        const auto day = piece.scheduled_for && is_day(*piece.scheduled_for) ? *piece.scheduled_for : today();
        const prose::PhraseSearch text(piece.title + "\n" + text_without_notes(*script));
        return interest.identity_id == projects::current_identity(database).id &&
               interests::is_in_period(interest, day) && !interests::named_terms(interest, text).empty();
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
        const auto decisions = database.query<Decision>(
            "SELECT finding_key, resolved, resolution_note FROM evidence_piece_findings WHERE piece_id = ?",
            reviewed.content.piece.id);
        for (ReviewFinding& finding : findings) {
            const auto decision = std::ranges::find(decisions, finding.id, &Decision::finding_key);
            if (finding.severity == ReviewSeverity::BLOCKING || decision == decisions.end())
                continue;
            finding.resolved = decision->resolved;
            finding.resolution_note = decision->resolution_note;
        }
    }

    Transaction& database;
    const ReviewedContent& reviewed;
    std::vector<ReviewFinding> findings;
};

bool has_to_be_put_right(std::string_view finding_id)
{
    return !finding_id.starts_with(PERSONAL_DATA_REVIEW) &&
           (finding_id.starts_with(PERSONAL_DATA) || finding_id.starts_with(SOURCE_NOT_FOUND) ||
            finding_id.starts_with(RETRACTED_SOURCE));
}

}

std::vector<ReviewFinding> find_in_piece(Transaction& transaction, const ReviewedContent& reviewed)
{
    return Search(transaction, reviewed).run();
}

bool is_personal_data(const ReviewFinding& finding)
{
    return finding.rule == PERSONAL_DATA || finding.rule == PERSONAL_DATA_REVIEW;
}

ReviewFinding decided_notice()
{
    return {.id = std::string(PERSONAL_DATA_REVIEW), .resolved = true};
}

void decide_piece_finding(Transaction& transaction, const std::string& piece_id,
                          const std::string& finding_id, bool is_resolved, std::string_view note)
{
    constexpr std::size_t SHORTEST_NOTE = 8;
    const std::string_view reason = text::trim(note);
    if (is_resolved && has_to_be_put_right(finding_id))
        throw AppError(ErrorCode::REVIEW_REQUIRED, "Este hallazgo no se puede descartar con una nota.")
            .with_recovery("Corrige el contenido o resuelve los hallazgos en su panel.");
    if (is_resolved && text::length(reason) < SHORTEST_NOTE)
        throw AppError::invalid_input("Explica brevemente por qué lo das por resuelto (queda registrado).");
    transaction.execute(
        "INSERT INTO evidence_piece_findings (piece_id, finding_key, resolved, resolution_note, updated_at) "
        "VALUES "
        "(?, ?, ?, ?, ?) ON CONFLICT (piece_id, finding_key) DO UPDATE SET resolved = excluded.resolved, "
        "resolution_note = excluded.resolution_note, updated_at = excluded.updated_at",
        piece_id, finding_id, is_resolved, is_resolved ? std::optional(std::string(reason)) : std::nullopt,
        now_rfc3339());
}

}
