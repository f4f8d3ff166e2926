#pragma once

#include "domain/records/frame.h"

#include <algorithm>

namespace vellamor
{

CHOICE(PrivacyCategory, NIF_NIE, PHONE, EMAIL, ADDRESS, PERSON_NAME, AGE_OR_DATE, MEDICAL_RECORD_NUMBER,
       HOSPITAL_ID, HEALTH_CARD_NUMBER, COMBINATION, OTHER)
CHOICE(PrivacySeverity, LOW, MEDIUM, CRITICAL)
CHOICE(FindingResolution, PENDING, DISMISSED_FALSE_POSITIVE, REDACTED, ACCEPTED_RISK)

// Both count code points from the start of the scanned text; the end is exclusive.
struct TextLocation {
    std::uint32_t char_start = 0;
    std::uint32_t char_end = 0;
};
RECORD(TextLocation, char_start, char_end)

struct FrameLocation {
    TimeRange range;
    NormRect rect;
    std::string track_id;
};
RECORD(FrameLocation, range, rect, track_id)

// Where it stood in one picture of a video.
struct FrameTrackPoint {
    std::int64_t at_ns = 0;
    NormRect rect;
};
RECORD(FrameTrackPoint, at_ns, rect)

struct TranscriptLocation {
    TimeRange range;
};
RECORD(TranscriptLocation, range)

// In a picture that stands still, such as that of a slide.
struct PictureLocation {
    std::string path;
    NormRect rect;
};
RECORD(PictureLocation, path, rect)

VARIANT(FindingLocation, "type", (TEXT, TextLocation), (FRAME, FrameLocation),
        (TRANSCRIPT, TranscriptLocation), (PICTURE, PictureLocation))

struct PrivacyFinding {
    std::string id;
    std::string subject_type;
    std::string subject_id;
    PrivacyCategory category{};
    PrivacySeverity severity{};
    FindingLocation location;
    std::string excerpt_masked;
    std::string detector;
    std::string rule;
    double confidence = 0;
    FindingResolution resolution{};
    std::optional<std::string> resolved_at;
    std::optional<std::string> resolution_note;
    std::string created_at;
};
RECORD(PrivacyFinding, id, subject_type, subject_id, category, severity, location, excerpt_masked, detector,
       rule, confidence, resolution, resolved_at, resolution_note, created_at)
DOCUMENT(PrivacyFinding)

// What every gate and report counts.
inline bool is_critical_pending(const PrivacyFinding& finding)
{
    return finding.severity == PrivacySeverity::CRITICAL && finding.resolution == FindingResolution::PENDING;
}

inline std::uint32_t count_critical_pending(const std::vector<PrivacyFinding>& findings)
{
    return static_cast<std::uint32_t>(std::ranges::count_if(findings, is_critical_pending));
}

struct TextScanReport {
    std::vector<PrivacyFinding> findings;
    std::uint32_t critical_pending = 0;
    std::string redacted_text;
    std::string disclaimer;
};
RECORD(TextScanReport, findings, critical_pending, redacted_text, disclaimer)

struct StorageEntry {
    std::string id;
    std::string label;
    std::string path;
    std::int64_t size_bytes = 0;
    std::int64_t files = 0;
    bool clearable = false;
};
RECORD(StorageEntry, id, label, path, size_bytes, files, clearable)

struct StorageReport {
    std::string data_dir;
    std::vector<StorageEntry> entries;
    std::int64_t free_bytes = 0;
    std::string encryption_note;
};
RECORD(StorageReport, data_dir, entries, free_bytes, encryption_note)

struct CacheClearResult {
    std::int64_t freed_bytes = 0;
    std::int64_t files_removed = 0;
    // Recordings of which nothing else is left than what lies there.
    std::vector<std::string> kept;
};
RECORD(CacheClearResult, freed_bytes, files_removed, kept)

struct DiagnosticsReport {
    std::string text;
    std::uint32_t redactions = 0;
    std::string generated_at;
};
RECORD(DiagnosticsReport, text, redactions, generated_at)

}
