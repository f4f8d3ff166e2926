#pragma once

#include "domain/records/exports.h"
#include "domain/services/export_hooks.h"

namespace vellamor::media
{

// What a reader gets beside the video: its text, chapters, references and conflicts of interest. There are no
// references where nobody can tell them.
std::string companion_text(const EditDecisionList& edl, const ExportSettings& settings,
                           const ExportClearance& clearance,
                           const std::optional<CompanionReferences>& references, bool is_draft);
// As it would leave now. Nothing for a piece without an edit.
std::optional<std::string> companion_text(AppContext& context, const std::string& piece_id);

}
