#include "privacy/scanner.h"

#include "core/hash.h"
#include "core/id.h"
#include "core/text.h"
#include "core/time.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::privacy
{

namespace
{

constexpr std::string_view DISCLAIMER =
    "El análisis es local y automático: puede pasar por alto datos personales o marcar texto que no lo es. "
    "No garantiza el anonimato; revisa siempre el contenido antes de compartirlo.";

std::string mask_word(std::string_view word)
{
    std::u32string characters = text::to_characters(word);
    const std::size_t length = characters.size();
    const std::size_t first = length < 4 ? 0 : length < 7 ? 1 : 2;
    const std::size_t last = length < 7 ? 0 : 2;
    const std::size_t hidden = length - first - last;
    characters.replace(first, hidden, std::min<std::size_t>(hidden, 8), U'•');
    return text::from_characters(characters);
}

std::string masked_parts(std::string_view text, const std::vector<Span>& parts)
{
    std::vector<std::string> masked;
    for (const Span& part : parts)
        masked.push_back(mask_excerpt(part.of(text)));
    return fmt::format("{} datos combinados: {}", parts.size(), fmt::join(masked, " · "));
}

}

std::string mask_excerpt(std::string_view text)
{
    std::vector<std::string> masked;
    for (const std::string_view word : text::split_white_space(text)) {
        if (masked.size() == 6)
            break;
        masked.push_back(mask_word(word));
    }
    return fmt::format("{}", fmt::join(masked, " "));
}

ScannedFinding Scanner::finding_of(const ScanSubject& subject, std::string_view text,
                                   const DetectorMatch& match, FindingLocation location) const
{
    const std::string_view data = match.span.of(text);
    const std::string fingerprint = memory->fingerprint(match.rule->category, data);
    const FindingResolution resolution = memory->recall(subject, fingerprint, match.severity());
    const std::string now = now_rfc3339();
    return {.finding = {.id = new_id(),
                        .subject_type = subject.type,
                        .subject_id = subject.id,
                        .category = match.rule->category,
                        .severity = match.severity(),
                        .location = std::move(location),
                        .excerpt_masked =
                            match.parts.empty() ? mask_excerpt(data) : masked_parts(text, match.parts),
                        .detector = std::string(match.rule->detector),
                        .rule = std::string(match.rule->name),
                        .confidence = match.rule->confidence,
                        .resolution = resolution,
                        .resolved_at =
                            resolution == FindingResolution::PENDING ? std::nullopt : std::optional(now),
                        .created_at = now},
            .fingerprint = fingerprint,
            .spans = match.parts.empty() ? std::vector{match.span} : match.parts};
}

std::vector<DetectorMatch> Scanner::matches(std::string_view text) const
{
    const auto names = own_names ? own_names() : std::vector<std::string>();
    std::vector<DetectorMatch> matches;
    for (std::size_t start = text.find_first_not_of(TEXT_SEPARATOR); start < text.size();) {
        const std::size_t end = std::min(text.find(TEXT_SEPARATOR, start), text.size());
        const auto move = [&](const Span& span) { return Span{span.start + start, span.end + start}; };
        for (DetectorMatch& match : detect(text.substr(start, end - start), names)) {
            match.span = move(match.span);
            std::ranges::transform(match.parts, match.parts.begin(), move);
            matches.push_back(std::move(match));
        }
        start = text.find_first_not_of(TEXT_SEPARATOR, end);
    }
    return matches;
}

std::vector<ScannedFinding> Scanner::find(const ScanSubject& subject, std::string_view text) const
{
    const auto found = matches(text);
    std::vector<ScannedFinding> scanned;
    scanned.reserve(found.size());
    std::size_t position = 0;
    std::uint32_t characters = 0;
    for (const DetectorMatch& match : found) {
        // Matches come in the order of the text, so that each stretch is counted once.
        characters += text::length(text.substr(position, match.span.start - position));
        position = match.span.start;
        const auto length = static_cast<std::uint32_t>(text::length(match.span.of(text)));
        scanned.push_back(finding_of(subject, text, match, TextLocation{characters, characters + length}));
    }
    return scanned;
}

TextScanReport Scanner::scan(const ScanSubject& subject, std::string_view text) const
{
    return make_report(text, find(subject, text));
}

std::string Scanner::fingerprint(std::string_view text) const
{
    Sha256 hash;
    if (own_names)
        for (const std::string& name : own_names())
            hash.add(name + TEXT_SEPARATOR);
    hash.add(text);
    return hash.digest();
}

TextScanReport make_report(std::string_view text, const std::vector<ScannedFinding>& scanned)
{
    TextScanReport report{.redacted_text = redact_text(text, scanned), .disclaimer = std::string(DISCLAIMER)};
    report.findings.reserve(scanned.size());
    for (const ScannedFinding& item : scanned)
        report.findings.push_back(item.finding);
    report.critical_pending = count_critical_pending(report.findings);
    return report;
}

}
