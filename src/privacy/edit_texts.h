#pragma once

#include "core/context.h"
#include "domain/records/edls.h"
#include "privacy/scanner.h"

namespace vellamor::privacy
{

// What an edit writes into its picture, in the order of time.
std::string edit_texts(const EditDecisionList& edl);

// Titles and subtitles leave the computer in the picture. They are searched for personal data whenever an
// edit was saved.
void watch_edit_texts(AppContext& context, const std::shared_ptr<const Scanner>& scanner);

}
