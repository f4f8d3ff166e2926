#pragma once

#include "core/context.h"
#include "domain/records/sources.h"

// Sources as references: for readers, and for the programs that manage them.
namespace vellamor::evidence
{

CHOICE(ReferenceFormat, RIS, BIBTEX, VANCOUVER)

// By the first author, year and title. Every list has this order.
std::vector<SourceRecord> sort_sources(std::vector<SourceRecord> sources);

// "Pérez García J, Smith AB. Eficacia de la vacuna. Rev Esp Salud. 2021;12(3):45-67. doi:10.1000/xyz1."
std::string format_vancouver(const SourceRecord& source);
// How and when it was checked, in one sentence.
std::string verification_note(const SourceRecord& source);

std::string to_ris(const std::vector<SourceRecord>& sources);
std::string to_bibtex(const std::vector<SourceRecord>& sources);
// A numbered line for each.
std::string to_vancouver(const std::vector<SourceRecord>& sources);

struct ReferencesExportArgs {
    std::vector<std::string> source_ids;
    ReferenceFormat format{};
};
RECORD(ReferencesExportArgs, source_ids, format)

struct ReferencesExportResult {
    std::string text;
    std::uint32_t count = 0;
    // Those that are no longer in the library.
    std::vector<std::string> missing;
    // Those that somebody has typed and that may name a patient. Until he decides, there is no text.
    std::vector<std::string> undecided;
};
RECORD(ReferencesExportResult, text, count, missing, undecided)

ReferencesExportResult export_references(AppContext& context, const ReferencesExportArgs& args);

}
