#include "core/text.h"
#include "domain/identifiers.h"
#include "evidence/services/markup.h"
#include "evidence/services/pubmed.h"
#include "evidence/sources/rules.h"

#include <pugixml.hpp>

#include <algorithm>

namespace vellamor::evidence::pubmed
{

namespace
{

class TextWalker final : public pugi::xml_tree_walker
{
public:
    std::string text;

private:
    bool for_each(pugi::xml_node& node) override
    {
        if (node.type() == pugi::node_pcdata || node.type() == pugi::node_cdata)
            text += is_raised(node) ? raised(node.value()) : node.value();
        return true;
    }

    static bool is_raised(pugi::xml_node node) { return node.parent().name() == std::string_view("sup"); }
};

std::string text_of(pugi::xml_node node)
{
    TextWalker walker;
    node.traverse(walker);
    return on_one_line(walker.text);
}

std::optional<std::string> optional_text(std::string text)
{
    return text.empty() ? std::nullopt : std::optional(std::move(text));
}

// The first element of that name at any depth.
pugi::xml_node inside(pugi::xml_node node, std::string_view name)
{
    return node.find_node([&](pugi::xml_node candidate) { return candidate.name() == name; });
}

std::optional<std::string> text_inside(pugi::xml_node node, std::string_view name)
{
    return optional_text(text_of(inside(node, name)));
}

bool has(pugi::xml_node node, const char* attribute, std::string_view value)
{
    return node.attribute(attribute).value() == value;
}

std::optional<std::string> abstract_of(pugi::xml_node article)
{
    std::vector<std::string> sections;
    for (const pugi::xml_node section : article.child("Abstract").children("AbstractText")) {
        const std::string_view label = section.attribute("Label").value();
        std::string text = text_of(section);
        if (!label.empty())
            text = fmt::format("{}: {}", label, text);
        if (!text.empty())
            sections.push_back(std::move(text));
    }
    return optional_text(fmt::format("{}", fmt::join(sections, "\n")));
}

std::vector<Author> authors_of(pugi::xml_node article)
{
    std::vector<Author> authors;
    for (const pugi::xml_node person : article.child("AuthorList").children("Author")) {
        const pugi::xml_node name =
            person.child("LastName") ? person.child("LastName") : person.child("CollectiveName");
        Author author = {.family = text_of(name), .given = optional_text(text_of(person.child("ForeName")))};
        if (author.family.empty())
            continue;
        if (const auto id = person.find_child_by_attribute("Identifier", "Source", "ORCID"))
            author.orcid = identifiers::normalize_orcid(text_of(id));
        authors.push_back(std::move(author));
    }
    return authors;
}

std::optional<std::int32_t> year_of(pugi::xml_node article)
{
    const pugi::xml_node date = article.child("Journal").child("JournalIssue").child("PubDate");
    const std::string text =
        text_inside(date, "Year").value_or(text_inside(date, "MedlineDate").value_or("").substr(0, 4));
    const auto year = text::to_number<std::int32_t>(text);
    return year ? year
                : text::to_number<std::int32_t>(
                      text_inside(inside(article, "ArticleDate"), "Year").value_or(""));
}

void read_identifiers(pugi::xml_node entry, pugi::xml_node article, SourceRecord& source)
{
    if (const auto id = article.find_child_by_attribute("ELocationID", "EIdType", "doi"))
        source.doi = identifiers::normalize_doi(text_of(id));
    for (const pugi::xml_node id : entry.child("PubmedData").child("ArticleIdList").children("ArticleId")) {
        if (has(id, "IdType", "doi") && !source.doi)
            source.doi = identifiers::normalize_doi(text_of(id));
        else if (has(id, "IdType", "pmc"))
            source.pmcid = optional_text(text_of(id));
    }
}

std::vector<SourceNotice> notices_of(pugi::xml_node citation, const std::vector<std::string>& types)
{
    constexpr std::pair<std::string_view, SourceNotice> BY_COMMENT[] = {
        {"RetractionIn", SourceNotice::RETRACTED},
        {"ExpressionOfConcernIn", SourceNotice::EXPRESSION_OF_CONCERN},
        {"ErratumIn", SourceNotice::CORRECTED},
        {"CorrectedandRepublishedIn", SourceNotice::CORRECTED},
        {"UpdateIn", SourceNotice::HAS_PUBLISHED_VERSION},
    };
    std::vector<SourceNotice> notices;
    const auto add = [&](SourceNotice notice) {
        if (std::ranges::find(notices, notice) == notices.end())
            notices.push_back(notice);
    };
    for (const std::string& type : types) {
        const std::string folded = text::lower(type);
        if (folded == "retracted publication")
            add(SourceNotice::RETRACTED);
        if (folded == "preprint")
            add(SourceNotice::PREPRINT);
    }
    const bool is_preprint = std::ranges::find(notices, SourceNotice::PREPRINT) != notices.end();
    for (const pugi::xml_node comment :
         citation.child("CommentsCorrectionsList").children("CommentsCorrections"))
        for (const auto& [type, notice] : BY_COMMENT)
            // Other articles are updated too, and remain what they are.
            if (has(comment, "RefType", type) &&
                (is_preprint || notice != SourceNotice::HAS_PUBLISHED_VERSION))
                add(notice);
    std::ranges::sort(notices);
    return notices;
}

std::optional<SourceRecord> read_article(pugi::xml_node entry)
{
    const pugi::xml_node citation = entry.child("MedlineCitation");
    const pugi::xml_node article = citation.child("Article");
    const std::string pmid = text_of(citation.child("PMID"));
    if (!article || pmid.empty())
        return std::nullopt;

    SourceRecord source = new_source(SourceProvider::PUBMED);
    source.pmid = pmid;
    source.canonical_url = identifiers::pmid_address(pmid);
    // Some publishers write their tags as text.
    source.title = without_markup(text_of(article.child("ArticleTitle")));
    source.title.erase(source.title.find_last_not_of('.') + 1);
    source.authors = authors_of(article);
    const pugi::xml_node journal = article.child("Journal");
    source.journal = text_inside(journal, "ISOAbbreviation");
    if (!source.journal)
        source.journal = text_inside(journal, "Title");
    source.volume = text_inside(journal.child("JournalIssue"), "Volume");
    source.issue = text_inside(journal.child("JournalIssue"), "Issue");
    source.year = year_of(article);
    source.pages = text_inside(article, "MedlinePgn");
    source.language = optional_text(text_of(article.child("Language")));
    read_identifiers(entry, article, source);
    source.abstract_text = abstract_of(article);
    if (source.abstract_text)
        source.text_availability = TextAvailability::ABSTRACT;
    for (const pugi::xml_node type : article.child("PublicationTypeList").children("PublicationType"))
        source.publication_types.push_back(text_of(type));
    for (const pugi::xml_node grant : article.child("GrantList").children("Grant")) {
        const auto agency = text_inside(grant, "Agency");
        if (agency && std::ranges::find(source.funders, *agency) == source.funders.end())
            source.funders.push_back(*agency);
    }
    source.notices = notices_of(citation, source.publication_types);
    source.evidence_type = classify_evidence_type(source.publication_types, source.title);
    return source;
}

}

std::vector<SourceRecord> read_articles(const std::string& answer)
{
    pugi::xml_document document;
    // Blanks between two words in italics are part of the text.
    const auto result = document.load_buffer(
        answer.data(), answer.size(), pugi::parse_default | pugi::parse_ws_pcdata, pugi::encoding_utf8);
    if (!result)
        throw unreadable_answer("PubMed", result.description());
    const pugi::xml_node set = document.child("PubmedArticleSet");
    if (!set)
        throw unreadable_answer("PubMed", text_inside(document, "ERROR").value_or("falta PubmedArticleSet"));
    std::vector<SourceRecord> articles;
    for (const pugi::xml_node entry : set.children("PubmedArticle"))
        if (auto article = read_article(entry))
            articles.push_back(*std::move(article));
    return articles;
}

}
