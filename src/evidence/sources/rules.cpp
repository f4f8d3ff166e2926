#include "evidence/sources/rules.h"

#include "core/id.h"
#include "core/text.h"
#include "core/time.h"
#include "evidence/sources/texts.h"

#include <algorithm>

namespace vellamor::evidence
{

namespace
{

struct Design {
    std::string_view word;
    EvidenceType type;
};

using enum EvidenceType;

// The first word that any publication type holds decides, and then the first that stands in the title.
constexpr Design BY_TYPE[] = {
    {"guideline", GUIDELINE},
    {"meta-analysis", META_ANALYSIS},
    {"systematic review", SYSTEMATIC_REVIEW},
    {"randomized controlled trial", RANDOMIZED_TRIAL},
    {"pragmatic clinical trial", RANDOMIZED_TRIAL},
    {"equivalence trial", RANDOMIZED_TRIAL},
    {"observational study", OBSERVATIONAL},
    {"case reports", CASE_REPORT},
    {"preprint", EvidenceType::PREPRINT},
    {"posted-content", EvidenceType::PREPRINT},
    {"editorial", EDITORIAL},
    {"comment", EDITORIAL},
    {"letter", EDITORIAL},
};
constexpr Design BY_TITLE[] = {
    {"guideline", GUIDELINE},
    {"guía de práctica", GUIDELINE},
    {"meta-analysis", META_ANALYSIS},
    {"metaanalysis", META_ANALYSIS},
    {"metaanálisis", META_ANALYSIS},
    {"systematic review", SYSTEMATIC_REVIEW},
    {"revisión sistemática", SYSTEMATIC_REVIEW},
};
constexpr Design BY_TITLE_OF_STUDIES[] = {
    {"cohort", OBSERVATIONAL},
    {"case-control", OBSERVATIONAL},
    {"cross-sectional", OBSERVATIONAL},
    {"observational", OBSERVATIONAL},
    {"mendelian randomization", OBSERVATIONAL},
    {"registry", OBSERVATIONAL},
    {"case report", CASE_REPORT},
};

bool has(std::string_view text, std::string_view word)
{
    return text.find(word) != text.npos;
}

bool has_any(std::string_view text, std::initializer_list<std::string_view> words)
{
    return std::ranges::any_of(words, [&](std::string_view word) { return has(text, word); });
}

template <std::size_t count>
std::optional<EvidenceType> first_design(const Design (&designs)[count],
                                         const std::vector<std::string>& texts)
{
    for (const auto& [word, type] : designs)
        if (std::ranges::any_of(texts, [&](const std::string& text) { return has(text, word); }))
            return type;
    return std::nullopt;
}

template <class T>
void add_new(std::vector<T>& known, const T& value)
{
    if (std::ranges::find(known, value) == known.end())
        known.push_back(value);
}

}

SourceRecord new_source(SourceProvider provider)
{
    const std::string now = now_rfc3339();
    return {.id = new_id(),
            .provider = provider,
            .text_availability = TextAvailability::METADATA_ONLY,
            .validation_status = SourceValidationStatus::VALIDATED,
            .validation_level = ValidationLevel::EXISTENCE_METADATA,
            .retrieved_at = now,
            .last_checked_at = now};
}

std::optional<std::int32_t> year_at(const Json& work, std::string_view pointer)
{
    const Json* year = member_at(work, pointer);
    if (!year || !year->is_int64() || year->get_int64() < 1000 || year->get_int64() > 9999)
        return std::nullopt;
    return static_cast<std::int32_t>(year->get_int64());
}

EvidenceType classify_evidence_type(const std::vector<std::string>& publication_types, std::string_view title)
{
    std::vector<std::string> types;
    for (const std::string& type : publication_types)
        types.push_back(text::lower(type));
    if (const auto design = first_design(BY_TYPE, types))
        return *design;
    const std::string folded = text::lower(title);
    if (const auto design = first_design(BY_TITLE, {folded}))
        return *design;
    if (has_any(folded, {"randomized", "randomised", "aleatorizado"}) && has_any(folded, {"trial", "ensayo"}))
        return RANDOMIZED_TRIAL;
    if (const auto design = first_design(BY_TITLE_OF_STUDIES, {folded}))
        return *design;
    return std::ranges::any_of(types, [](const std::string& type) { return has(type, "review"); })
               ? NARRATIVE_REVIEW
               : UNKNOWN;
}

void merge_from(SourceRecord& target, const SourceRecord& donor)
{
    const auto fill = [&](auto... members) {
        const auto fill_one = [&](auto member) {
            if (!(target.*member))
                target.*member = donor.*member;
        };
        (fill_one(members), ...);
    };
    fill(&SourceRecord::journal, &SourceRecord::volume, &SourceRecord::issue, &SourceRecord::pages,
         &SourceRecord::doi, &SourceRecord::pmid, &SourceRecord::pmcid, &SourceRecord::openalex_id,
         &SourceRecord::license, &SourceRecord::language, &SourceRecord::year);
    if (target.title.empty())
        target.title = donor.title;
    if (target.authors.empty())
        target.authors = donor.authors;

    const bool is_from_pubmed = donor.provider == SourceProvider::PUBMED;
    if (donor.abstract_text &&
        (!target.abstract_text || (is_from_pubmed && target.provider != SourceProvider::PUBMED)))
        target.abstract_text = donor.abstract_text;
    if (target.abstract_text && target.text_availability == TextAvailability::METADATA_ONLY)
        target.text_availability = TextAvailability::ABSTRACT;

    for (const std::string& type : donor.publication_types)
        if (std::ranges::none_of(target.publication_types, [&](const std::string& known) {
                return text::lower(known) == text::lower(type);
            }))
            target.publication_types.push_back(type);
    if (is_from_pubmed ? donor.evidence_type != UNKNOWN : target.evidence_type == UNKNOWN)
        target.evidence_type = donor.evidence_type;
    for (const SourceNotice notice : donor.notices)
        add_new(target.notices, notice);
    std::ranges::sort(target.notices);
    for (const std::string& funder : donor.funders)
        add_new(target.funders, funder);

    std::vector<SourceProvider> confirming = {donor.provider};
    std::ranges::copy(donor.confirmed_by, std::back_inserter(confirming));
    for (const SourceProvider provider : confirming)
        if (provider != target.provider)
            add_new(target.confirmed_by, provider);
}

bool contradicts(const SourceRecord& one, const SourceRecord& other)
{
    return (one.doi && other.doi && one.doi != other.doi) ||
           (one.pmid && other.pmid && one.pmid != other.pmid);
}

bool shares_identifier(const SourceRecord& one, const SourceRecord& other)
{
    return (one.doi && one.doi == other.doi) || (one.pmid && one.pmid == other.pmid) ||
           (one.openalex_id && one.openalex_id == other.openalex_id);
}

TitleWords words_of_title(std::string_view title)
{
    const auto words = title_words(lower_without_marks(title));
    return {words.begin(), words.end()};
}

float similarity(const TitleWords& one, const TitleWords& other)
{
    if (one.empty() || other.empty())
        return 0;
    const auto common = static_cast<float>(
        std::ranges::count_if(one, [&](const std::string& word) { return other.contains(word); }));
    return common / (static_cast<float>(one.size() + other.size()) - common);
}

float title_similarity(std::string_view one, std::string_view other)
{
    return similarity(words_of_title(one), words_of_title(other));
}

bool is_title_of(std::string_view typed, const SourceRecord& work)
{
    constexpr float LEAST_SIMILARITY = 0.5F;
    return title_similarity(typed, work.title) >= LEAST_SIMILARITY;
}

}
