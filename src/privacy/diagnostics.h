#pragma once

#include "core/context.h"
#include "domain/records/privacy.h"
#include "privacy/scanner.h"

// What somebody who helps needs to know of an installation. It leaves the computer only when the user sends
// it, so it holds versions, counts and codes, and nothing of anybody's work.
namespace vellamor::privacy
{

DiagnosticsReport diagnostics(AppContext& context, const Scanner& scanner);

// Writes a new report beside the exports and returns its path.
std::string save_diagnostics(AppContext& context, const Scanner& scanner);

// Hides the folders that tell whose computer it is, and all personal data, in what the program hasn't written
// itself. Returns how many places that were.
std::uint32_t redact_report(const DataPaths& paths, const Scanner& scanner, std::string& report);

}
