#pragma once

#include "core/context.h"
#include "core/file_batches.h"
#include "domain/records/sources.h"
#include "slides/exports/clearance.h"

namespace vellamor::slides
{

CHOICE(ExportFormat, PNG, PDF, PPTX, MANIFEST)

struct DeckExportFile {
    std::string id;
    std::string deck_id;
    std::string batch_id;
    std::uint32_t deck_revision = 0;
    ExportFormat format{};
    std::string file_name;
    std::string path;
    std::uint64_t size_bytes = 0;
    std::string sha256;
    std::string created_at;
    // Whether it is still there.
    bool present = false;
};
RECORD(DeckExportFile, id, deck_id, batch_id, deck_revision, format, file_name, path, size_bytes, sha256,
       created_at, present)

CHOICE(PreflightOutcome, OK, WARNING, ERROR, NOT_AVAILABLE)

struct PreflightCheckSummary {
    std::string id;
    std::string label;
    PreflightOutcome outcome{};
    std::uint32_t count = 0;
};
RECORD(PreflightCheckSummary, id, label, outcome, count)

// What the page found in the slides before it drew them.
struct PreflightSummary {
    std::uint32_t errors = 0;
    std::uint32_t warnings = 0;
    bool acknowledged = false;
    std::vector<PreflightCheckSummary> checks;
};
RECORD(PreflightSummary, errors, warnings, acknowledged, checks)

struct ManifestSource {
    std::string id;
    std::string title;
    std::optional<std::string> doi;
    std::optional<std::string> pmid;
    SourceValidationStatus validation_status{};
    std::vector<SourceNotice> notices;
    std::string last_checked_at;
};
RECORD(ManifestSource, id, title, doi, pmid, validation_status, notices, last_checked_at)

// Lies beside the files, for whoever publishes them.
struct ExportManifest {
    std::uint32_t schema_version = 1;
    std::string app_version;
    std::string deck_id;
    std::string deck_title;
    std::uint32_t deck_revision = 0;
    std::string project_id;
    std::string batch_id;
    SlideFormat format;
    std::uint32_t slide_count = 0;
    std::vector<DeckExportFile> files;
    std::vector<ManifestSource> sources;
    std::vector<std::string> missing_source_ids;
    PreflightSummary preflight;
    bool privacy_checked = false;
    std::string privacy_note;
    std::string review_note;
    bool draft = false;
    std::optional<PieceReviewInfo> review;
    std::string generated_at;
};
RECORD(ExportManifest, schema_version, app_version, deck_id, deck_title, deck_revision, project_id, batch_id,
       format, slide_count, files, sources, missing_source_ids, preflight, privacy_checked, privacy_note,
       review_note, draft, review, generated_at)

struct PrivacyCheck {
    bool is_done = false;
    std::string note;
};

// What one revision of a deck leaves as.
struct DeckExport {
    Deck deck;
    BatchFolder folder;
    PrivacyCheck privacy;
    ExportDecision decision;
};

std::uint32_t count_visible(const Deck& deck);

ExportManifest manifest_of(AppContext& context, const DeckExport& batch, std::vector<DeckExportFile> files,
                           const PreflightSummary& preflight);

}
