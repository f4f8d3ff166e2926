#include "privacy/scanner.h"

#include <algorithm>

namespace vellamor::privacy
{

namespace
{

struct Replacement {
    Span span;
    std::string_view placeholder;
};

std::string_view placeholder_of(PrivacyCategory category)
{
    using enum PrivacyCategory;
    switch (category) {
    case NIF_NIE:
        return "[DNI/NIE]";
    case PHONE:
        return "[TELÉFONO]";
    case EMAIL:
        return "[CORREO]";
    case ADDRESS:
        return "[DIRECCIÓN]";
    case PERSON_NAME:
        return "[NOMBRE]";
    case AGE_OR_DATE:
        return "[FECHA O EDAD]";
    case MEDICAL_RECORD_NUMBER:
        return "[Nº DE HISTORIA]";
    case HOSPITAL_ID:
        return "[ID HOSPITALARIO]";
    case HEALTH_CARD_NUMBER:
        return "[TARJETA SANITARIA]";
    case COMBINATION:
        return "[DATO IDENTIFICATIVO]";
    case OTHER:
        return "[DATO PERSONAL]";
    }
}

}

bool needs_attention(const PrivacyFinding& finding)
{
    if (finding.resolution == FindingResolution::DISMISSED_FALSE_POSITIVE ||
        finding.resolution == FindingResolution::ACCEPTED_RISK)
        return false;
    return finding.severity != PrivacySeverity::LOW || finding.category == PrivacyCategory::COMBINATION;
}

std::string redact_text(std::string_view text, const std::vector<ScannedFinding>& scanned)
{
    std::vector<Replacement> replacements;
    for (const ScannedFinding& item : scanned)
        if (needs_attention(item.finding))
            for (const Span& span : item.spans)
                replacements.push_back({span, placeholder_of(item.finding.category)});
    std::ranges::stable_sort(replacements, [](const Replacement& first, const Replacement& second) {
        return first.span.start != second.span.start ? first.span.start < second.span.start
                                                     : first.span.end > second.span.end;
    });

    std::string redacted;
    std::size_t position = 0;
    for (const auto& [span, placeholder] : replacements) {
        if (span.start >= position) {
            redacted += text.substr(position, span.start - position);
            redacted += placeholder;
        }
        // One that began inside another may reach further: the rest of it goes too.
        position = std::max(position, span.end);
    }
    redacted += text.substr(position);
    return redacted;
}

}
