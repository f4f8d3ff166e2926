/*
 * Checks the sources linked to a claim and sorts out which of them may support it. check_links
 * looks up the source of each link and hands it to checks of its existence, its notices and the
 * quoted passage, which add findings to the shared Examination. Along the way it fills
 * examination.supporting and examination.readable. The rules on meaning work from the readable
 * list, so they have to run afterwards. A claim left without support is reported last, once the
 * whole list of links has been seen.
 */
#include "evidence/claims/examination.h"

#include "core/text.h"

#include <algorithm>

namespace vellamor::evidence
{

namespace
{

using enum ReviewSeverity;

// PENDING and UNREACHABLE pass, so a source that couldn't be checked yet still supports its claim,
// while check_existence asks somebody to look at it. Notices such as a retraction play no part
// here.
bool is_real(const SourceRecord& source)
{
    return source.validation_status != SourceValidationStatus::NOT_FOUND &&
           source.validation_status != SourceValidationStatus::MISMATCH;
}

std::string with_note(std::string message, const KnownSource& source)
{
    // A note made of blanks alone counts as none, so the message doesn't end in a stray blank.
    if (const auto note = text::trim(source.validation_note); !note.empty())
        message.append(" ").append(note);
    return message;
}

void check_existence(Examination& examination, const KnownSource& source)
{
    const std::string& title = source.record.title;
    // There is no default, so a compiler that warns of unhandled enumerators points here when a
    // status is added.
    switch (source.record.validation_status) {
    case SourceValidationStatus::NOT_FOUND:
        examination.report(
            "SOURCE_NOT_FOUND", BLOCKING,
            with_note(fmt::format("La referencia «{}» no existe en ningún proveedor oficial.", title),
                      source),
            "Corrige el identificador o sustituye la referencia.", &source);
        break;
    case SourceValidationStatus::MISMATCH:
        examination.report(
            "SOURCE_ID_MISMATCH", BLOCKING,
            with_note(fmt::format("El identificador declarado no corresponde a «{}».", title), source),
            "Comprueba el DOI/PMID: apunta a otro artículo.", &source);
        break;
    case SourceValidationStatus::PENDING:
    case SourceValidationStatus::UNREACHABLE:
        examination.report(
            "SOURCE_UNVERIFIED", REVIEW,
            source.record.provider == SourceProvider::MANUAL
                ? fmt::format(
                      "«{}» es una referencia manual que no se ha podido comprobar contra un proveedor.",
                      title)
                : fmt::format("«{}» todavía no se ha podido validar.", title),
            "Añade su DOI o PMID, o confirma tú la referencia dejando constancia.", &source);
        break;
    case SourceValidationStatus::VALIDATED:
        break;
    }
}

void check_notices(Examination& examination, const KnownSource& source, bool is_backing)
{
    using enum SourceNotice;
    const std::string& title = source.record.title;
    const auto has = [&](SourceNotice notice) {
        return std::ranges::find(source.record.notices, notice) != source.record.notices.end();
    };
    // A retracted source blocks only when the claim leans on it. Linked as contradicting evidence,
    // for example, it gets a mere INFO.
    if (has(RETRACTED) || has(WITHDRAWN))
        examination.report("RETRACTED_SOURCE", is_backing ? BLOCKING : INFO,
                           fmt::format("«{}» está retractado o retirado.", title),
                           "No puede respaldar una afirmación. Sustituye la fuente o retira la afirmación.",
                           &source);
    // The notices below matter only for a source that has to carry the claim.
    if (!is_backing)
        return;
    if (has(EXPRESSION_OF_CONCERN))
        examination.report("EXPRESSION_OF_CONCERN", REVIEW,
                           fmt::format("«{}» tiene una expresión de preocupación editorial.", title),
                           "Valora si la fuente sigue siendo adecuada.", &source);
    if (has(CORRECTED))
        examination.report("CORRECTED_SOURCE", INFO,
                           fmt::format("«{}» tiene una corrección publicada.", title),
                           "Comprueba que la corrección no afecta al dato que citas.", &source);
    if (has(PREPRINT))
        examination.report(
            "PREPRINT_SOURCE", REVIEW,
            fmt::format("«{}» es un preprint: no ha pasado revisión por pares.{}", title,
                        has(HAS_PUBLISHED_VERSION) ? " Existe una versión publicada: cítala." : ""),
            "Dilo en la pieza o usa una fuente revisada.", &source);
}

void check_span(Examination& examination, const KnownSource& source, const ClaimLink& link)
{
    const auto& spans = examination.evidence.spans;
    const auto span = spans.find(link.evidence_span_id.value_or(""));
    // A span id that isn't found raises nothing. Only a known span whose quote the source doesn't
    // contain at that location is reported, whatever the relation of the link.
    if (span != spans.end() && !source.contains(span->second.location, span->second.quote))
        examination.report(
            QUOTE_NOT_IN_SOURCE, BLOCKING,
            "El extracto enlazado ya no aparece literalmente en el texto disponible de la fuente.",
            "Selecciona de nuevo el extracto en el texto real de la fuente.", &source);
}

}

// Shared with the rules on meaning, which read the chosen passages of backing links alone.
bool backs(const ClaimLink& link)
{
    return link.relation == EvidenceRelation::SUPPORTS ||
           link.relation == EvidenceRelation::PARTIALLY_SUPPORTS;
}

void check_links(Examination& examination)
{
    for (const ClaimLink& link : examination.claim.links) {
        const auto found = examination.evidence.sources.find(link.source_id);
        if (found == examination.evidence.sources.end()) {
            examination.report("SOURCE_NOT_FOUND", BLOCKING,
                               "La fuente enlazada ya no existe en la biblioteca.",
                               "Vuelve a enlazar una fuente real o retira la afirmación.");
            // report was given no source to take the id from, so it is set on the newest finding.
            // Nothing may be reported in between, or the id would land on the wrong one.
            examination.findings.back().source_id = link.source_id;
            continue;
        }
        const KnownSource& source = found->second;
        check_existence(examination, source);
        check_notices(examination, source, backs(link));
        if (link.relation == EvidenceRelation::CONTRADICTS)
            examination.report("CONTRADICTING_SOURCE", REVIEW,
                               fmt::format("«{}» está enlazada como evidencia que contradice la afirmación.",
                                           source.record.title),
                               "Presenta la discrepancia o matiza la afirmación.", &source);
        check_span(examination, source, link);
        // Both lists hold pointers into evidence.sources, so its elements must stay in place while
        // the lists are in use. Two links to one source add it twice. A factual claim whose single
        // SUPPORTS link leads to a MISMATCH source adds nothing here, so it gets NO_EVIDENCE
        // besides SOURCE_ID_MISMATCH.
        if (backs(link) && is_real(source.record)) {
            examination.supporting.push_back(&source);
            if (source.has_text)
                examination.readable.push_back(&source);
        }
    }
    // To call it an opinion now would only hide what has happened.
    if (examination.supporting.empty() &&
        (examination.claim.kind == ClaimKind::FACTUAL ||
         examination.claim.kind == ClaimKind::RECOMMENDATION || examination.evidence.has_lost_its_source))
        examination.report(NO_EVIDENCE, REVIEW, "Esta afirmación no tiene ninguna fuente que la respalde.",
                           "Enlaza una fuente real (DOI/PMID) o preséntala como opinión.");
}

}
