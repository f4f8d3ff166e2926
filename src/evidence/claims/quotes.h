#pragma once

#include "domain/records/claims.h"
#include "evidence/sources/texts.h"

namespace vellamor::evidence
{

// As quotes are compared: capitals and white space don't matter.
std::string quotable(std::string_view text);

// Empty where the source has no such text.
std::string_view text_at(const SourceTexts& texts, SpanLocation location);

// The passage in the source, as it is kept with a link. Nothing when it doesn't stand there.
std::optional<EvidenceSpan> find_quote(const SourceRecord& source, const SourceTexts& texts,
                                       std::string_view quote);

}
