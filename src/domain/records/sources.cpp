#include "domain/records/sources.h"

#include "core/store/document_kind.h"
#include "domain/records/kinds.h"

#include <algorithm>

namespace vellamor
{

bool is_withdrawn(const SourceRecord& source)
{
    return std::ranges::any_of(source.notices, [](SourceNotice notice) {
        return notice == SourceNotice::RETRACTED || notice == SourceNotice::WITHDRAWN;
    });
}

const store::DocumentKind& document_kind(const SourceRecord*)
{
    static const store::DocumentKind kind = store::describe<SourceRecord>({
        .table = "sources",
        .entity = EntityKind::SOURCE,
        .plural = "sources",
        .keys = {"doi", "pmid", "openalex_id", "evidence_type", "notices"},
        .called = "fuente",
        .details = {{"evidence_source_meta", "source_id"}},
        .index_entry =
            [](const SourceRecord& source) {
                std::vector<std::string_view> names;
                for (const Author& author : source.authors)
                    names.push_back(author.family);
                return projects::IndexEntry{
                    .title = source.title,
                    .body = fmt::format("{} {} {} {} {}", fmt::join(names, " "), source.journal.value_or(""),
                                        source.doi.value_or(""), source.pmid.value_or(""),
                                        source.abstract_text.value_or("")),
                    .project_id = {}};
            },
    });
    return kind;
}

}
