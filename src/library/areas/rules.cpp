#include "library/areas/rules.h"

#include "core/error.h"
#include "core/text.h"
#include "domain/calendar_date.h"
#include "domain/strategies.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::library
{

namespace
{

using enum StrategyPurpose;

constexpr std::uint32_t ARTICLE_DAYS = 90;
constexpr std::uint32_t GUIDELINE_DAYS = 730;
constexpr std::string_view GUIDELINE_WINDOW = "los últimos 2 años";

constexpr std::string_view STUDY_TYPES =
    R"(("Randomized Controlled Trial"[Publication Type] OR "Meta-Analysis"[Publication Type] OR )"
    R"("Systematic Review"[Publication Type]))";
constexpr std::string_view GUIDELINE_WORDS = "guideline|guidelines|consensus|recommendations";

// «a», «b» o «c»
std::string any_of(const std::vector<std::string>& items)
{
    std::string list;
    for (std::size_t index = 0; index < items.size(); ++index)
        list += fmt::format("{}«{}»",
                            index == 0                 ? ""
                            : index + 1 < items.size() ? ", "
                                                       : " o ",
                            items[index]);
    return list;
}

// The heading as titles have it: "Rheumatoid Arthritis" for "Arthritis, Rheumatoid".
std::string as_in_titles(const MeshTerm& term, const std::vector<MeshDescriptor>& descriptors)
{
    const auto has_comma = [](std::string_view name) { return name.find(',') != name.npos; };
    if (!has_comma(term.name))
        return term.name;
    if (const auto known = std::ranges::find(descriptors, term.ui, &MeshDescriptor::ui);
        known != descriptors.end())
        if (const auto entry = std::ranges::find_if_not(known->entry_terms, has_comma);
            entry != known->entry_terms.end())
            return *entry;
    std::vector<std::string_view> parts = text::split(term.name, ',');
    std::ranges::reverse(parts);
    std::ranges::transform(parts, parts.begin(), text::trim);
    return text::join(parts, " ");
}

// What an area is looked for by, in the words of each service.
struct Topic {
    Topic(const FocusArea& area, const std::vector<MeshDescriptor>& descriptors);

    bool is_empty() const { return clauses.empty(); }

    std::string pubmed() const
    {
        return clauses.size() == 1 ? clauses.front() : fmt::format("({})", fmt::join(clauses, " OR "));
    }

    std::vector<std::string> clauses;
    std::vector<std::string> openalex_terms;
    std::string description;
    std::string note;
    bool is_broad = false;
};

Topic::Topic(const FocusArea& area, const std::vector<MeshDescriptor>& descriptors)
{
    for (const MeshTerm& term : area.mesh_terms)
        if (const std::string name = strategies::sanitize_term(term.name); !name.empty())
            clauses.push_back(fmt::format("\"{}\"[MeSH Major Topic]", name));
    const bool has_headings = !clauses.empty();

    std::vector<std::string> words;
    const auto add_word = [&](std::string_view typed) {
        std::string word = strategies::sanitize_term(typed);
        const auto is_known = [lower = text::lower(word)](const std::string& known) {
            return text::lower(known) == lower;
        };
        if (!word.empty() && std::ranges::none_of(words, is_known))
            words.push_back(std::move(word));
    };
    std::ranges::for_each(area.keywords, add_word);
    const bool has_keywords = !words.empty();
    if (!has_headings && !has_keywords)
        add_word(area.label);
    for (const std::string& word : words)
        clauses.push_back(fmt::format("\"{}\"[Title/Abstract]", word));

    std::vector<std::string> terms;
    for (const MeshTerm& term : area.mesh_terms)
        terms.push_back(as_in_titles(term, descriptors));
    terms.insert(terms.end(), words.begin(), words.end());
    openalex_terms = strategies::clean_openalex_terms(terms);

    if (has_headings) {
        std::vector<std::string> headings;
        for (const MeshTerm& term : area.mesh_terms)
            headings.push_back(fmt::format("«{}» ({})", term.name, term.ui));
        description = fmt::format("cuyo tema principal es {} según el tesauro MeSH de la NLM (incluye sus "
                                  "términos más específicos; para excluirlos, cambia el campo a [MeSH Major "
                                  "Topic:noexp])",
                                  fmt::join(headings, " o "));
    }
    if (!words.empty())
        description += fmt::format("{}que mencionan {} en el título o el resumen", has_headings ? ", o " : "",
                                   any_of(words));
    if (!has_headings)
        note = has_keywords
                   ? " Sin descriptor MeSH solo se encuentran los artículos que usen exactamente esas "
                     "palabras."
                   : " Todavía no hay descriptor MeSH confirmado: se busca el nombre del área tal cual, y "
                     "PubMed indexa sobre todo en inglés.";
    is_broad = has_headings && area.kind == FocusAreaKind::SPECIALTY;
}

RuleStrategy pubmed_articles(const Topic& topic)
{
    return {
        .provider = "pubmed",
        .purpose = ARTICLES,
        .query = fmt::format("{}{}{} AND \"last {} days\"[edat]", topic.pubmed(),
                             topic.is_broad ? " AND " : "", topic.is_broad ? STUDY_TYPES : "", ARTICLE_DAYS),
        .explanation =
            fmt::format("Artículos {}, incorporados a PubMed en los últimos {} días.{}{} Los más recientes "
                        "primero.",
                        topic.description, ARTICLE_DAYS,
                        topic.is_broad ? " Como es un área amplia, se limita a ensayos aleatorizados, "
                                         "metaanálisis y revisiones sistemáticas."
                                       : "",
                        topic.note),
        .recency_days = ARTICLE_DAYS,
    };
}

RuleStrategy pubmed_guidelines(const Topic& topic)
{
    return {
        .provider = "pubmed",
        .purpose = GUIDELINES,
        .query = fmt::format("{} AND {} AND \"last {} days\"[edat]", topic.pubmed(), GUIDELINE_TYPES,
                             GUIDELINE_DAYS),
        .explanation =
            fmt::format("Guías de práctica clínica y documentos de consenso (tipos de publicación «Practice "
                        "Guideline», «Guideline» y «Consensus Statement») {}, incorporados a PubMed en {}.{}",
                        topic.description, GUIDELINE_WINDOW, topic.note),
        .recency_days = GUIDELINE_DAYS,
    };
}

std::string openalex_query(const Topic& topic, std::string_view further_filter)
{
    return fmt::format("filter=title.search:{},{}type:article|review,from_publication_date:{{desde}},"
                       "to_publication_date:{{hasta}}&sort=publication_date:desc",
                       strategies::join_openalex_terms(topic.openalex_terms), further_filter);
}

RuleStrategy openalex_articles(const Topic& topic)
{
    return {
        .provider = "openalex",
        .purpose = ARTICLES,
        .query = openalex_query(topic, ""),
        .explanation = fmt::format(
            "OpenAlex no usa MeSH: busca {} en el título de artículos y revisiones publicados en los últimos "
            "{} días. Las fechas {{desde}} y {{hasta}} se calculan al ejecutar. Sin clave propia, OpenAlex "
            "reparte una cuota diaria entre todos los usuarios de tu red y puede responder «cuota agotada».",
            any_of(topic.openalex_terms), ARTICLE_DAYS),
        .recency_days = ARTICLE_DAYS,
    };
}

RuleStrategy openalex_guidelines(const Topic& topic)
{
    return {
        .provider = "openalex",
        .purpose = GUIDELINES,
        .query = openalex_query(topic, fmt::format("title.search:{},", GUIDELINE_WORDS)),
        .explanation =
            fmt::format("OpenAlex no distingue las guías como tipo de documento: se aproxima con títulos que "
                        "contienen {} y además «guideline», «guidelines», «consensus» o «recommendations», "
                        "publicados en {}. Puede traer artículos que solo hablan de guías.",
                        any_of(topic.openalex_terms), GUIDELINE_WINDOW),
        .recency_days = GUIDELINE_DAYS,
    };
}

}

bool RuleStrategy::is_for(const SearchStrategy& strategy) const
{
    return provider == strategy.provider && purpose == strategy.purpose;
}

bool RuleStrategy::is_same_search(const SearchStrategy& strategy) const
{
    return is_for(strategy) && query == strategy.query && recency_days == strategy.recency_days;
}

std::vector<RuleStrategy> rule_strategies(const FocusArea& area,
                                          const std::vector<MeshDescriptor>& descriptors)
{
    const Topic topic(area, descriptors);
    std::vector<RuleStrategy> built;
    if (!topic.is_empty()) {
        built.push_back(pubmed_articles(topic));
        if (area.include_guidelines)
            built.push_back(pubmed_guidelines(topic));
    }
    if (!topic.openalex_terms.empty()) {
        built.push_back(openalex_articles(topic));
        if (area.include_guidelines)
            built.push_back(openalex_guidelines(topic));
    }
    return built;
}

std::string resolve_query(const SearchStrategy& strategy, std::chrono::sys_days today)
{
    if (strategy.provider == "openalex")
        return strategies::fill_openalex_dates(strategy.query,
                                               format_date(today - std::chrono::days(strategy.recency_days)),
                                               format_date(today));
    if (strategy.provider != "pubmed")
        throw AppError::invalid_input(fmt::format("Proveedor no admitido: {}.", strategy.provider));
    strategies::validate_query(strategy.query);
    return std::string(text::trim(strategy.query));
}

}
