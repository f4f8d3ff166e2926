#include "evidence/dossier/document.h"

#include "core/text.h"
#include "core/version.h"
#include "domain/sessions/timeline.h"
#include "domain/wording.h"
#include "evidence/claims/exclusions.h"
#include "evidence/claims/rules.h"
#include "evidence/labels.h"
#include "evidence/references/references.h"
#include "evidence/review/clearance.h"

namespace vellamor::evidence
{

namespace
{

using enum BlockKind;

constexpr std::string_view STATUSES[] = {"NO EVALUADO", "VERIFICADO", "REVISAR", "EVIDENCIA INSUFICIENTE",
                                         "BLOQUEADO"};
constexpr std::string_view LEVELS[] = {"Sin comprobar", "Que existe y los datos de su ficha",
                                       "Título y resumen (no es texto completo)", "Texto completo",
                                       "Revisión editorial humana"};
constexpr std::string_view RELATIONS[] = {"respalda", "respalda parcialmente", "contradice", "contexto"};
constexpr std::string_view PLACES[] = {"título", "resumen", "texto completo"};

class Writer
{
public:
    Writer(Queries& database, const Reviewed& reviewed) : database(database), reviewed(reviewed)
    {
        dossier.leaving.subject = {"dossier", reviewed.content.piece.id};
        for (const Leaving& leaving : leaving_with(database, reviewed.content, reviewed.decks))
            said += leaving::text_to_search(leaving) + "\n";
        for (const DeckText& deck : reviewed.decks)
            said += leaving::text_to_search(deck.leaving) + "\n";
        for (const auto& [id, source] : reviewed.sources)
            sources.push_back(source);
        sources = sort_sources(std::move(sources));
    }

    Dossier write()
    {
        write_heading();
        add(HEADING, "Limitaciones");
        for (const std::string& limitation : reviewed.result.limitations)
            add(BODY, "• " + limitation);
        write_claims();
        write_piece_findings();
        write_references();
        write_interests();
        return std::move(dossier);
    }

private:
    void add(BlockKind kind, std::string_view text)
    {
        dossier.blocks.push_back({kind, text::join(text::split_white_space(text), " ")});
    }

    // Whatever was typed or pasted for it, and so may name anybody.
    const std::string& typed(LeavingPart part, const std::string& text)
    {
        if (!text.empty() && said.find(text) == said.npos)
            dossier.leaving.texts.push_back({.part = part, .text = text});
        return text;
    }

    std::string outcome_of(const ReviewFinding& finding)
    {
        return finding.resolved
                   ? " — resuelto: " + typed(LeavingPart::REASON, finding.resolution_note.value_or(""))
                   : " — PENDIENTE";
    }

    void write_heading()
    {
        const PieceReview& review = reviewed.result;
        add(TITLE, "Dossier de evidencia — " + reviewed.content.piece.title);
        add(NOTE,
            fmt::format("Generado el {} con Vellamor {}. Estado de la pieza: {}.",
                        wording::day(review.generated_at), APP_VERSION, label_of(STATUSES, review.status)));
        const auto& event = reviewed.last_event;
        add(BODY, event && review.human_approved
                      ? fmt::format(
                            "Revisión humana: aprobada por {} el {}. Firma local: {}… (huella del contenido "
                            "{}…).",
                            typed(LeavingPart::NAME, event->reviewer_name), wording::day(event->signed_at),
                            event->signature.substr(0, 16), event->content_hash.substr(0, 12))
                      : "Revisión humana: SIN APROBACIÓN VIGENTE para el contenido actual.");
        add(NOTE,
            "Este dossier documenta comprobaciones automáticas y revisión editorial humana. No sustituye la "
            "revisión por pares, la evaluación clínica ni la revisión legal.");
    }

    void write_claims()
    {
        const std::vector<Claim>& claims = reviewed.result.claims;
        add(HEADING, fmt::format("Afirmaciones ({})", claims.size()));
        if (claims.empty())
            add(BODY, "No se han registrado afirmaciones verificables en esta pieza.");
        for (std::size_t index = 0; index < claims.size(); ++index)
            write_claim(index + 1, claims[index]);
        const auto excluded = excluded_sentences(database, reviewed.content.piece, reviewed.decks);
        if (excluded.empty())
            return;
        add(HEADING, fmt::format("Frases excluidas de la revisión ({})", excluded.size()));
        add(NOTE, "La persona que revisa ha decidido que no afirman nada que haya que respaldar.");
        for (const std::string& sentence : excluded)
            add(BODY, "• " + typed(LeavingPart::PASSAGE, sentence));
    }

    void write_claim(std::size_t number, const Claim& claim)
    {
        add(BODY, fmt::format("{}. {}", number, typed(LeavingPart::PASSAGE, claim.text)));
        // Whoever has confirmed an opinion has said that it is his own, not that it is true.
        std::string state =
            claim.kind == ClaimKind::OPINION
                ? fmt::format("Opinión, no un hecho comprobado{}",
                              claim.links.empty() ? " · Sin fuentes" : "")
                : fmt::format("Estado: {} · Nivel de comprobación: {}", label_of(STATUSES, claim.status),
                              label_of(LEVELS, claim.validation_level));
        if (const auto& time = claim.media_time_range)
            state += fmt::format(" · Vídeo: {}–{}", sessions::clock_text(time->start_ns),
                                 sessions::clock_text(time->end_ns));
        add(NOTE, state);
        for (const ClaimLink& link : claim.links)
            write_link(claim, link);
        for (const ReviewFinding& finding : claim.findings)
            if (finding.severity != ReviewSeverity::INFO)
                add(NOTE, fmt::format("Hallazgo: {}{}", finding.message, outcome_of(finding)));
    }

    void write_link(const Claim& claim, const ClaimLink& link)
    {
        const bool is_gone = std::ranges::any_of(claim.findings, [&](const ReviewFinding& finding) {
            return finding.rule == QUOTE_NOT_IN_SOURCE && finding.source_id == link.source_id;
        });
        const auto source = std::ranges::find(sources, link.source_id, &SourceRecord::id);
        add(NOTE, fmt::format("Evidencia {}: {}.",
                              source == sources.end() ? "[fuente no disponible]"
                                                      : fmt::format("[{}]", source - sources.begin() + 1),
                              label_of(RELATIONS, link.relation)));
        if (!link.evidence_span_id)
            return;
        if (const auto span = store::find<EvidenceSpan>(database, *link.evidence_span_id))
            add(QUOTE,
                fmt::format("«{}» ({}, {})",
                            span->location == SpanLocation::FULL_TEXT ? typed(LeavingPart::QUOTE, span->quote)
                                                                      : span->quote,
                            label_of(PLACES, span->location),
                            is_gone ? "donde ya no aparece literalmente" : "extracto literal comprobado"));
    }

    void write_piece_findings()
    {
        if (reviewed.result.piece_findings.empty())
            return;
        add(HEADING, "Hallazgos de la pieza");
        for (const ReviewFinding& finding : reviewed.result.piece_findings)
            add(BODY, fmt::format("• {}{}", finding.message, outcome_of(finding)));
    }

    void write_references()
    {
        add(HEADING, fmt::format("Referencias ({})", sources.size()));
        for (std::size_t index = 0; index < sources.size(); ++index) {
            add(BODY, fmt::format("[{}] {}", index + 1, format_vancouver(sources[index])));
            add(NOTE, fmt::format("{} {}", sources[index].canonical_url, verification_note(sources[index])));
        }
    }

    void write_interests()
    {
        add(HEADING, "Conflictos de intereses");
        auto statements = companions_of(reviewed).coi_statements;
        // Slides may state more than the text is about.
        for (const DeckText& deck : reviewed.decks)
            for (const LeavingText& text : deck.leaving.texts)
                if (text.part == LeavingPart::INTEREST &&
                    std::ranges::find(statements, text.text) == statements.end())
                    statements.push_back(text.text);
        if (statements.empty())
            add(BODY,
                "No hay declaraciones de conflicto de intereses aplicables registradas para esta pieza.");
        for (const std::string& statement : statements)
            add(BODY, "• " + statement);
    }

    Queries& database;
    const Reviewed& reviewed;
    std::vector<SourceRecord> sources;
    // All that the piece says itself, where it is searched.
    std::string said;
    Dossier dossier;
};

}

Dossier write_dossier(Queries& database, const Reviewed& reviewed)
{
    return Writer(database, reviewed).write();
}

bool leads_to_next(const std::vector<DossierBlock>& blocks, std::size_t index)
{
    const BlockKind kind = blocks[index].kind;
    return index + 1 < blocks.size() && (kind == HEADING || (kind == BODY && blocks[index + 1].kind == NOTE));
}

}
