#include "privacy/findings.h"

#include "core/audit.h"
#include "core/json.h"
#include "core/store/store.h"
#include "domain/records/kinds.h"

#include <algorithm>
#include <deque>

namespace vellamor::privacy
{

namespace
{

constexpr std::size_t LONGEST_TEXT = 4 << 20;
constexpr std::int64_t MOST_LISTED = 2000;

// What is kept of a finding beside it: the fingerprint by which the next scan knows it again, and where it
// was seen.
struct FindingMeta {
    std::string finding_id;
    std::string fingerprint;
    std::string subject_type;
    std::string subject_id;
    std::optional<std::string> scan_id;
    std::optional<std::string> format;
    std::optional<std::uint32_t> frame_width;
    std::optional<std::uint32_t> frame_height;
};
RECORD(FindingMeta, finding_id, fingerprint, subject_type, subject_id, scan_id, format, frame_width,
       frame_height)

struct FrameTrackRow {
    std::string finding_id;
    std::int64_t at_ns = 0;
    double x = 0;
    double y = 0;
    double w = 0;
    double h = 0;
};
RECORD(FrameTrackRow, finding_id, at_ns, x, y, w, h)

using FindingsByFingerprint = std::map<std::string, std::deque<PrivacyFinding>>;

bool was_searched_for(const PrivacyFinding& finding, const FindingMeta& meta, const Searched& searched)
{
    if (std::holds_alternative<TextFindings>(searched))
        return std::holds_alternative<TextLocation>(finding.location);
    if (const auto* const pictures = std::get_if<PictureFindings>(&searched)) {
        const auto* const picture = std::get_if<PictureLocation>(&finding.location);
        return picture && std::ranges::find(pictures->unread, picture->path) == pictures->unread.end();
    }
    const auto* const place = std::get_if<FrameLocation>(&finding.location);
    if (const auto* const track = std::get_if<TrackFindings>(&searched))
        return place && place->track_id == track->track_id;
    return place && (!meta.format || meta.format == std::get<ExportFindings>(searched).seen_in.format);
}

std::int64_t position_of(const PrivacyFinding& finding)
{
    const auto* const place = std::get_if<FrameLocation>(&finding.location);
    const auto* const text = std::get_if<TextLocation>(&finding.location);
    return place ? place->range.start_ns : text ? text->char_start : 0;
}

// Those of one fingerprint stand in the order of the text or video, like the scanned ones: data that occurs
// twice must not change places with every scan. The ones that have lost their fingerprint go under the empty
// text.
FindingsByFingerprint kept_findings(Transaction& transaction, const ScanSubject& subject,
                                    const Searched& searched)
{
    std::map<std::string, FindingMeta> metas;
    for (auto& row : transaction.query<FindingMeta>(
             "SELECT * FROM privacy_finding_meta WHERE subject_type = ? AND subject_id = ?", subject.type,
             subject.id))
        metas.emplace(row.finding_id, std::move(row));
    auto findings = store::list_by<PrivacyFinding>(transaction, "subject_id", subject.id);
    std::erase_if(findings, [&](const PrivacyFinding& finding) {
        return finding.subject_type != subject.type ||
               !was_searched_for(finding, metas[finding.id], searched);
    });
    std::ranges::stable_sort(findings, {}, position_of);
    FindingsByFingerprint kept;
    for (PrivacyFinding& finding : findings)
        kept[metas[finding.id].fingerprint].push_back(std::move(finding));
    return kept;
}

bool is_decided(const PrivacyFinding& finding)
{
    return finding.resolution == FindingResolution::DISMISSED_FALSE_POSITIVE ||
           finding.resolution == FindingResolution::ACCEPTED_RISK;
}

// A notice that somebody has settled may have become something critical.
bool is_answered(const PrivacyFinding& found, const PrivacyFinding& known)
{
    if (is_decided(found))
        return found.resolution == known.resolution;
    return is_decided(known) &&
           (found.severity != PrivacySeverity::CRITICAL || known.severity == PrivacySeverity::CRITICAL);
}

// When and why somebody has decided about a datum that was away for a while.
struct Reason {
    std::optional<std::string> note;
    std::string created_at;
};
RECORD(Reason, note, created_at)

void recall_reason(Transaction& transaction, const std::string& fingerprint, PrivacyFinding& finding)
{
    const auto reason = transaction.query_first<Reason>(
        "SELECT note, created_at FROM privacy_memory WHERE " + HOLDS_FOR + " AND resolution = ?", fingerprint,
        finding.subject_type + ":" + finding.subject_id, finding.resolution);
    if (!reason)
        return;
    finding.resolution_note = reason->note;
    finding.resolved_at = reason->created_at;
}

// The new finding of data that was known before. A decision that the scan only remembers lacks its time and
// its reason.
PrivacyFinding renewed(PrivacyFinding found, const PrivacyFinding& known)
{
    found.id = known.id;
    found.created_at = known.created_at;
    if (is_answered(found, known)) {
        found.resolution = known.resolution;
        found.resolved_at = known.resolved_at;
        found.resolution_note = known.resolution_note;
    }
    return found;
}

void keep_meta(Transaction& transaction, const ScannedFinding& scanned, const PrivacyFinding& finding,
               const Searched& searched)
{
    FindingMeta meta{.finding_id = finding.id,
                     .fingerprint = scanned.fingerprint,
                     .subject_type = finding.subject_type,
                     .subject_id = finding.subject_id};
    if (const auto* const exported = std::get_if<ExportFindings>(&searched)) {
        meta.scan_id = exported->seen_in.scan_id;
        meta.format = exported->seen_in.format;
        meta.frame_width = exported->seen_in.frame_width;
        meta.frame_height = exported->seen_in.frame_height;
    }
    transaction.insert_or_update("privacy_finding_meta", meta, "finding_id");
    if (std::holds_alternative<TextFindings>(searched) || std::holds_alternative<PictureFindings>(searched))
        return;
    transaction.execute("DELETE FROM privacy_frame_tracks WHERE finding_id = ?", finding.id);
    for (const auto& [at_ns, rect] : scanned.track)
        transaction.insert("privacy_frame_tracks",
                           FrameTrackRow{finding.id, at_ns, rect.x, rect.y, rect.w, rect.h});
}

}

std::vector<PrivacyFinding> replace_findings(AppContext& context, Transaction& transaction,
                                             const ScanSubject& subject, const Searched& searched,
                                             const std::vector<ScannedFinding>& scanned)
{
    FindingsByFingerprint kept = kept_findings(transaction, subject, searched);
    std::vector<PrivacyFinding> findings;
    for (const ScannedFinding& item : scanned) {
        PrivacyFinding finding = item.finding;
        bool has_changed = true;
        if (auto& known = kept[item.fingerprint]; !known.empty()) {
            finding = renewed(std::move(finding), known.front());
            has_changed = to_json(finding) != to_json(known.front());
            known.pop_front();
        } else if (is_decided(finding)) {
            recall_reason(transaction, item.fingerprint, finding);
        }
        if (has_changed)
            store::save(context, transaction, finding);
        keep_meta(transaction, item, finding, searched);
        findings.push_back(std::move(finding));
    }
    for (const auto& [fingerprint, gone] : kept)
        for (const PrivacyFinding& finding : gone)
            store::remove<PrivacyFinding>(context, transaction, finding.id);
    return findings;
}

TextScanReport scan_text(AppContext& context, const Scanner& scanner, const ScanTextArgs& args)
{
    if (args.text.size() > LONGEST_TEXT)
        throw AppError::invalid_input("El texto es demasiado largo para analizarlo de una vez (máx. 4 MB).");
    const ScanSubject subject{args.subject_type, args.subject_id};
    const std::vector<ScannedFinding> scanned = scanner.find(subject, args.text);
    TextScanReport report = make_report(args.text, scanned);
    if (!args.persist)
        return report;
    context.database.write([&](Transaction& transaction) {
        report.findings = replace_findings(context, transaction, subject, TextFindings{}, scanned);
        report.critical_pending = count_critical_pending(report.findings);
        if (report.critical_pending > 0)
            audit::record(transaction, {.kind = AuditKind::PRIVACY_BLOCKED,
                                        .subject = subject.type + ":" + subject.id,
                                        .detail = {{"critical_pending", report.critical_pending},
                                                   {"findings", report.findings.size()}}});
    });
    return report;
}

std::vector<PrivacyFinding> list_findings(Queries& database, const FindingsArgs& args)
{
    auto findings = args.subject_id ? store::list_by<PrivacyFinding>(database, "subject_id", *args.subject_id)
                                    : store::list_recent<PrivacyFinding>(database, MOST_LISTED);
    std::erase_if(findings, [&](const PrivacyFinding& finding) {
        return (args.subject_type && finding.subject_type != *args.subject_type) ||
               (args.only_pending && finding.resolution != FindingResolution::PENDING);
    });
    std::ranges::stable_sort(findings, [](const PrivacyFinding& one, const PrivacyFinding& other) {
        return std::tie(other.severity, one.created_at) < std::tie(one.severity, other.created_at);
    });
    return findings;
}

void clean_up_findings(AppContext& context)
{
    context.database.write([&](Transaction& transaction) {
        for (const auto& id : transaction.query<std::string>(
                 "SELECT id FROM privacy_findings WHERE subject_type = 'ai_request'"))
            store::remove<PrivacyFinding>(context, transaction, id);
        // Earlier versions of the program left these behind.
        for (const store::Detail& detail : store::kind_of<PrivacyFinding>().details)
            transaction.execute(
                fmt::format("DELETE FROM {} WHERE {} NOT IN (SELECT id FROM privacy_findings)", detail.table,
                            detail.key));
    });
}

}
