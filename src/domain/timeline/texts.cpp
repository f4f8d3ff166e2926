#include "domain/timeline/texts.h"

#include "domain/timeline/reading.h"

#include <algorithm>

namespace vellamor::timeline
{

std::string texts_in_picture(const EditDecisionList& edl)
{
    std::vector<std::pair<std::int64_t, std::string>> texts;
    for (const auto& subtitle : items<SubtitleItem>(edl, Hidden::INCLUDED))
        texts.emplace_back(subtitle.item.timeline.start_ns, subtitle.content.text);
    for (const auto& citation : items<CitationItem>(edl, Hidden::INCLUDED))
        texts.emplace_back(citation.item.timeline.start_ns, citation.content.label);
    for (const auto& title : items<TitleItem>(edl, Hidden::INCLUDED))
        texts.emplace_back(title.item.timeline.start_ns,
                           title.content.text +
                               (title.content.subtitle ? "\n" + *title.content.subtitle : ""));
    std::ranges::sort(texts);
    std::string joined;
    for (const auto& [start_ns, text] : texts)
        joined += (joined.empty() ? "" : "\n") + text;
    return joined;
}

}
