#pragma once

#include "core/context.h"
#include "domain/services/text_scanner.h"

namespace vellamor::privacy
{

// Titles and subtitles leave the computer in the picture. They are searched for personal data whenever an
// edit was saved.
void watch_edit_texts(AppContext& context, const std::shared_ptr<TextScanner>& scanner);

}
