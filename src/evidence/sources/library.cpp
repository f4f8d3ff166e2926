#include "evidence/sources/library.h"

#include "core/audit.h"
#include "core/store/store.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/records/kinds.h"
#include "evidence/sources/checking.h"
#include "evidence/sources/rules.h"

#include <algorithm>

namespace vellamor::evidence
{

namespace
{

struct Validation {
    SourceProvider provider{};
    std::vector<SourceProvider> confirmed_by;
    SourceValidationStatus status{};
    std::uint32_t version = 0;
    std::vector<SourceNotice> notices;
};
RECORD(Validation, provider, confirmed_by, status, version, notices)

bool exists(const SourceRecord& source)
{
    return source.validation_status != SourceValidationStatus::NOT_FOUND &&
           source.validation_status != SourceValidationStatus::MISMATCH;
}

// A service that has told of the work and doesn't know it now has taken nothing back by that, least of all a
// retraction.
bool is_anybody_silent(const SourceRecord& stored, const SourceRecord& found)
{
    std::vector<SourceProvider> told = stored.confirmed_by;
    told.push_back(stored.provider);
    return std::ranges::any_of(told, [&](SourceProvider provider) {
        return provider != SourceProvider::ORCID && provider != found.provider &&
               std::ranges::find(found.confirmed_by, provider) == found.confirmed_by.end();
    });
}

// A source as the services tell of it now. Its version rises only with what matters to those who rely on it:
// who has answered this time, and in which words he calls a journal, does not.
class Renewal
{
public:
    Renewal(const SourceRecord& stored, const SourceRecord& found, const Keeping& keeping)
        : stored(stored), found(found), told(keeping.told.empty() ? std::vector{found} : keeping.told),
          is_anybody_missing(!keeping.is_complete || is_anybody_silent(stored, found))
    {
    }

    SourceRecord run()
    {
        if (stored.provider == SourceProvider::MANUAL)
            confirm();
        else
            complete();
        if (stored.text_availability == TextAvailability::FULL_TEXT)
            source.text_availability = TextAvailability::FULL_TEXT;
        has_changed |= source.notices != stored.notices || exists(source) != exists(stored);
        source.version = stored.version + (has_changed ? 1 : 0);
        return std::move(source);
    }

private:
    // What was typed by hand is no word of a service.
    void confirm()
    {
        source = found;
        source.id = stored.id;
        source.retrieved_at = stored.retrieved_at;
        std::ranges::sort(source.notices);
        has_changed = source.title != stored.title || (stored.year && source.year != stored.year) ||
                      (!stored.authors.empty() && source.authors != stored.authors);
    }

    // A record keeps the words of the service from which it came. Others fill in what is empty.
    void complete()
    {
        source = stored;
        if (const auto own = std::ranges::find(told, stored.provider, &SourceRecord::provider);
            own != told.end())
            take_words_of(*own);
        merge_from(source, found);
        take_design();
        source.abstract_text = abstract_text();
        if (!is_anybody_missing)
            source.notices = found.notices;
        std::ranges::sort(source.notices);
        source.validation_status = found.validation_status;
        source.validation_level = std::max(source.validation_level, found.validation_level);
    }

    void take_words_of(const SourceRecord& own)
    {
        const auto take = [&](auto... members) {
            bool is_other = false;
            const auto take_one = [&](auto member) {
                if (own.*member != std::decay_t<decltype(own.*member)>() && own.*member != source.*member) {
                    source.*member = own.*member;
                    is_other = true;
                }
            };
            (take_one(members), ...);
            return is_other;
        };
        has_changed = take(&SourceRecord::title, &SourceRecord::authors, &SourceRecord::year,
                           &SourceRecord::doi, &SourceRecord::pmid);
        has_changed |= own.abstract_text && !stored.abstract_text;
        take(&SourceRecord::journal, &SourceRecord::volume, &SourceRecord::issue, &SourceRecord::pages,
             &SourceRecord::canonical_url, &SourceRecord::license, &SourceRecord::language);
    }

    // What kind of study it is, the services may find out later: PubMed reads each article.
    void take_design()
    {
        if (!is_anybody_missing && !found.publication_types.empty())
            source.publication_types = found.publication_types;
        else if (!stored.publication_types.empty())
            source.publication_types = stored.publication_types;
        const bool is_read =
            std::ranges::find(told, SourceProvider::PUBMED, &SourceRecord::provider) != told.end();
        if ((is_read || !is_anybody_missing) && found.evidence_type != EvidenceType::UNKNOWN)
            source.evidence_type = found.evidence_type;
    }

    // The best one was taken, whoever told it. It has changed when nobody tells it any more.
    std::optional<std::string> abstract_text()
    {
        if (!stored.abstract_text)
            return found.abstract_text;
        const bool is_told =
            std::ranges::find(told, stored.abstract_text, &SourceRecord::abstract_text) != told.end();
        if (is_told || is_anybody_missing || !found.abstract_text)
            return stored.abstract_text;
        has_changed = true;
        return found.abstract_text;
    }

    const SourceRecord& stored;
    const SourceRecord& found;
    const std::vector<SourceRecord> told;
    const bool is_anybody_missing;
    SourceRecord source;
    bool has_changed = false;
};

void save_checked(AppContext& context, Transaction& transaction, SourceRecord& source,
                  const std::string& checked_at = now_rfc3339())
{
    source.last_checked_at = checked_at;
    store::save(context, transaction, source);
    audit::record(transaction, {.kind = AuditKind::SOURCE_VALIDATED,
                                .subject = "source:" + source.id,
                                .detail = parse_json(to_json(Validation{.provider = source.provider,
                                                                        .confirmed_by = source.confirmed_by,
                                                                        .status = source.validation_status,
                                                                        .version = source.version,
                                                                        .notices = source.notices}))});
}

// References that were typed with a number of the work, and that no service has confirmed yet. One that names
// another article is none of it.
void add_declared(Queries& database, const SourceRecord& work, std::vector<SourceRecord>& works)
{
    for (const auto& number : {work.doi, work.pmid, work.pmcid, work.openalex_id}) {
        if (!number)
            continue;
        for (const std::string& id : database.query<std::string>(
                 "SELECT source_id FROM evidence_source_meta WHERE declared_identifier = ?", *number)) {
            auto declared = store::find<SourceRecord>(database, id);
            if (declared && declared->provider == SourceProvider::MANUAL &&
                declared->validation_status != SourceValidationStatus::MISMATCH &&
                (work.title.empty() || is_title_of(declared->title, work)))
                works.push_back(*std::move(declared));
        }
    }
}

// With the source that was asked about at the beginning.
std::vector<SourceRecord> works_to_renew(Queries& database, const SourceRecord& work,
                                         const std::optional<std::string>& source_id)
{
    auto works = stored_works(database, work);
    if (source_id) {
        std::erase_if(works, [&](const SourceRecord& other) { return other.id == *source_id; });
        works.insert(works.begin(), store::get<SourceRecord>(database, *source_id));
    }
    return works;
}

// What a service sends as a title may be a whole book, and each list of sources would hold it.
SourceRecord of_sensible_length(SourceRecord found)
{
    constexpr std::size_t LONGEST_TITLE = 1'000;
    constexpr std::size_t LONGEST_ABSTRACT = 50'000;
    const auto shorten = [](std::string& text, std::size_t most) {
        if (text.size() > most)
            text = std::string(text::first_characters(text, most));
    };
    shorten(found.title, LONGEST_TITLE);
    if (found.abstract_text)
        shorten(*found.abstract_text, LONGEST_ABSTRACT);
    return found;
}

}

std::vector<SourceRecord> stored_works(Queries& database, const SourceRecord& work)
{
    std::vector<SourceRecord> works;
    for (const auto& [key, value] :
         {std::pair("doi", work.doi), {"pmid", work.pmid}, {"openalex_id", work.openalex_id}}) {
        if (!value)
            continue;
        for (SourceRecord& source : store::list_by<SourceRecord>(database, key, *value))
            if (!contradicts(source, work) &&
                std::ranges::find(works, source.id, &SourceRecord::id) == works.end())
                works.push_back(std::move(source));
    }
    add_declared(database, work, works);
    return works;
}

std::optional<SourceRecord> stored_work(Queries& database, const SourceRecord& work)
{
    auto works = stored_works(database, work);
    return works.empty() ? std::nullopt : std::optional(std::move(works.front()));
}

std::int64_t count_claims(Queries& database, const std::string& source_id)
{
    return database
        .query_first<std::int64_t>("SELECT count(*) FROM claims WHERE EXISTS (SELECT 1 FROM json_each(data, "
                                   "'$.links') WHERE value ->> '$.source_id' = ?)",
                                   source_id)
        .value_or(0);
}

SourceRecord keep(AppContext& context, Transaction& transaction, const SourceRecord& sent, Keeping keeping)
{
    const SourceRecord found = of_sensible_length(sent);
    for (SourceRecord& told : keeping.told)
        told = of_sensible_length(std::move(told));
    auto works = works_to_renew(transaction, found, keeping.source_id);
    if (works.empty()) {
        works.push_back(found);
        std::ranges::sort(works[0].notices);
        save_checked(context, transaction, works[0], keeping.is_notice_unknown ? "" : now_rfc3339());
        return works[0];
    }
    for (SourceRecord& source : works) {
        if (source.provider == SourceProvider::MANUAL)
            transaction.execute(
                "UPDATE evidence_source_meta SET declared_identifier = NULL, validation_note = NULL, "
                "resolved_title = ?, updated_at = ? WHERE source_id = ?",
                found.title, now_rfc3339(), source.id);
        // What somebody has typed has a date too.
        const std::string last_checked_at = was_checked(source) ? source.last_checked_at : "";
        source = Renewal(source, found, keeping).run();
        save_checked(context, transaction, source,
                     keeping.is_notice_unknown ? last_checked_at : now_rfc3339());
    }
    return works[0];
}

SourceRecord keep_as_unknown(AppContext& context, Transaction& transaction, const std::string& id)
{
    auto works = works_to_renew(transaction, store::get<SourceRecord>(transaction, id), id);
    for (SourceRecord& source : works) {
        source.version += exists(source) ? 1 : 0;
        source.validation_status = SourceValidationStatus::NOT_FOUND;
        save_checked(context, transaction, source);
    }
    return works[0];
}

}
