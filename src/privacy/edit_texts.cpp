#include "privacy/edit_texts.h"

#include "core/store/record_watch.h"
#include "core/store/store.h"
#include "core/text.h"
#include "domain/timeline/reading.h"
#include "privacy/findings.h"

#include <algorithm>

namespace vellamor::privacy
{

std::string edit_texts(const EditDecisionList& edl)
{
    using timeline::Hidden;
    std::vector<std::pair<std::int64_t, std::string>> texts;
    for (const auto& subtitle : timeline::items<SubtitleItem>(edl, Hidden::INCLUDED))
        texts.emplace_back(subtitle.item.timeline.start_ns, subtitle.content.text);
    for (const auto& citation : timeline::items<CitationItem>(edl, Hidden::INCLUDED))
        texts.emplace_back(citation.item.timeline.start_ns, citation.content.label);
    for (const auto& title : timeline::items<TitleItem>(edl, Hidden::INCLUDED))
        texts.emplace_back(title.item.timeline.start_ns,
                           title.content.text +
                               (title.content.subtitle ? "\n" + *title.content.subtitle : ""));
    std::ranges::sort(texts);
    std::string joined;
    for (const auto& [start_ns, text] : texts)
        joined += (joined.empty() ? "" : "\n") + text;
    return joined;
}

void watch_edit_texts(AppContext& context, const std::shared_ptr<const Scanner>& scanner)
{
    store::watch(context, {.name = "privacy.edit_texts",
                           .kinds = {&store::kind_of<EditDecisionList>()},
                           .look = [scanner](AppContext& context, EntityKind, const std::string& id) {
                               if (const auto edl = store::find<EditDecisionList>(context, id))
                                   scan_text(context, *scanner, {"edl", id, edit_texts(*edl), true});
                           }});
}

}
