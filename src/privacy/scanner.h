#pragma once

#include "privacy/detector/detector.h"
#include "privacy/resolution_memory.h"

namespace vellamor::privacy
{

struct ScannedFinding {
    PrivacyFinding finding;
    std::string fingerprint;
    // What redaction replaces in the scanned text.
    std::vector<Span> spans;
    // Of what was seen in pictures, in the order of time.
    std::vector<FrameTrackPoint> track;
};

// Makes findings of what the detector recognises, with the decisions remembered from earlier scans.
class Scanner
{
public:
    // Asked anew for every scan: what the people who work with the program are called.
    using OwnNames = std::function<std::vector<std::string>()>;

    explicit Scanner(std::shared_ptr<ResolutionMemory> memory, OwnNames own_names = {})
        : memory(std::move(memory)), own_names(std::move(own_names))
    {
    }

    TextScanReport scan(const ScanSubject& subject, std::string_view text) const;
    // Another one for whatever may be judged otherwise.
    std::string fingerprint(std::string_view text) const;

    std::vector<DetectorMatch> matches(std::string_view text) const;
    std::vector<ScannedFinding> find(const ScanSubject& subject, std::string_view text) const;
    // For text that was read from somewhere else, such as a frame.
    ScannedFinding finding_of(const ScanSubject& subject, std::string_view text, const DetectorMatch& match,
                              FindingLocation location) const;

private:
    const std::shared_ptr<ResolutionMemory> memory;
    const OwnNames own_names;
};

// What is told of a scan.
TextScanReport make_report(std::string_view text, const std::vector<ScannedFinding>& scanned);

// Enough of each word to recognise the data by, never the whole.
std::string mask_excerpt(std::string_view text);

// Whether it may tell who somebody is, and the user hasn't said that it can stay.
bool needs_attention(const PrivacyFinding& finding);

// The text with a placeholder for everything that needs attention still.
std::string redact_text(std::string_view text, const std::vector<ScannedFinding>& scanned);

}
