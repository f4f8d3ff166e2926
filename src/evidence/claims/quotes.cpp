#include "evidence/claims/quotes.h"

#include "core/id.h"
#include "core/text.h"
#include "core/time.h"

namespace vellamor::evidence
{

std::string quotable(std::string_view text)
{
    return text::join(text::split_white_space(text::lower(text)), " ");
}

std::string_view text_at(const SourceTexts& texts, SpanLocation location)
{
    const auto or_nothing = [](const std::optional<std::string>& text) {
        return text ? std::string_view(*text) : std::string_view();
    };
    switch (location) {
    case SpanLocation::TITLE:
        return texts.title;
    case SpanLocation::ABSTRACT:
        return or_nothing(texts.abstract_text);
    case SpanLocation::FULL_TEXT:
        break;
    }
    return or_nothing(texts.fulltext);
}

std::optional<EvidenceSpan> find_quote(const SourceRecord& source, const SourceTexts& texts,
                                       std::string_view quote)
{
    const std::string wanted = quotable(quote);
    for (const SpanLocation location :
         {SpanLocation::ABSTRACT, SpanLocation::FULL_TEXT, SpanLocation::TITLE}) {
        const std::string_view text = text_at(texts, location);
        if (wanted.empty() || quotable(text).find(wanted) == std::string::npos)
            continue;
        EvidenceSpan span = {.id = new_id(),
                             .source_id = source.id,
                             .location = location,
                             .quote = std::string(quote),
                             .char_start = {},
                             .char_end = {},
                             .quote_verified = true,
                             .created_at = now_rfc3339()};
        const std::string lower = text::lower(text);
        if (const std::size_t at = lower.find(text::lower(quote)); at != lower.npos) {
            const std::size_t start = text::length(std::string_view(lower).substr(0, at));
            span.char_start = static_cast<std::uint32_t>(start);
            span.char_end = static_cast<std::uint32_t>(start + text::length(quote));
        }
        return span;
    }
    return std::nullopt;
}

}
