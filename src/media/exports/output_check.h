#pragma once

#include "domain/records/exports.h"

#include <filesystem>
#include <stop_token>

namespace vellamor::media
{

// Decodes the whole file and says what it holds, and whether that is what the settings and the list ask for.
ExportValidation check_output(const std::filesystem::path& file, const ExportSettings& settings,
                              const EditDecisionList& edl, const std::stop_token& stop);

// What the decoding of a file tells of its picture and sound, line by line.
class DecodeLog
{
public:
    void read(std::string_view line);

    std::vector<TimeRange> black;
    std::optional<double> true_peak;

private:
    bool peak_follows = false;
};

// Context cards may be dark. What they leave of a black stretch counts from 0.4 seconds on, as the stretches
// themselves do.
std::vector<TimeRange> without_context_cards(const std::vector<TimeRange>& black,
                                             const EditDecisionList& edl);

// Whether a player can begin before it has the whole file.
bool is_faststart(const std::filesystem::path& file);

}
