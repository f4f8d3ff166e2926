#include "evidence/evidence_fixture.h"
#include "evidence/services/crossref.h"
#include "evidence/services/markup.h"
#include "evidence/services/openalex.h"
#include "evidence/services/pubmed.h"
#include "evidence/services/requests.h"

namespace vellamor::evidence
{

namespace
{

using enum SourceNotice;
using enum SourceProvider;
using Texts = std::vector<std::string>;

class RequestsTest : public ContextFixture
{
protected:
    std::optional<std::string> ask(const TestServer& server, SourceProvider service = CROSSREF)
    {
        return requests.ask({service, server.url("/a?b=c")}, requests.patience({}),
                            [](const std::string& answer) {
                                if (answer == "rubbish")
                                    throw unreadable_answer("Crossref", "");
                                return answer;
                            });
    }

    Requests requests{context};
};

}

TEST(Markup, LosesNoFigure)
{
    const std::pair<std::string, std::string> cases[] = {
        {"10<sup>9</sup>/L, 10<sup>−3</sup>", "10⁹/L, 10⁻³"},
        {"the 2<sup>nd</sup> CO<sub>2</sub> <i>in vivo</i>", "the 2nd CO2 in vivo"},
        {"<jats:title>Fondo</jats:title><jats:p>p <0,05 y n> 3</jats:p>", "Fondo p <0,05 y n> 3"},
        {"a < b, c <d", "a < b, c <d"},
        {"Tom &amp; Ann &amp;lt;", "Tom & Ann &lt;"},
        {"&lt;b&gt;Sal&lt;/b&gt; y 10&lt;sup&gt;9&lt;/sup&gt;, p &lt;0,05", "Sal y 10⁹, p <0,05"},
        {"<p></p>", ""},
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(without_markup(text), expected);
}

TEST(PubMed, ArticlesAreReadWithAllThatConcernsThem)
{
    const auto articles = pubmed::read_articles(
        R"(<?xml version="1.0"?><!DOCTYPE PubmedArticleSet PUBLIC "-//NLM//DTD" "https://dtd.nlm.nih.gov/x.dtd">)"
        R"(<PubmedArticleSet><PubmedArticle><MedlineCitation><PMID>7</PMID><Article><Journal><JournalIssue>)"
        R"(<Volume>1</Volume><PubDate><MedlineDate>2019 Dec-2020 Jan</MedlineDate></PubDate></JournalIssue>)"
        R"(<Title>Revista</Title></Journal><ArticleTitle>&lt;i&gt;Sal&lt;/i&gt; <i>y</i> <b>agua</b>: 10<sup>9</sup>/L...</ArticleTitle>)"
        R"(<ELocationID EIdType="doi">10.1000/A</ELocationID><Abstract><AbstractText Label="FONDO">Uno.)"
        R"(</AbstractText><AbstractText>Dos.</AbstractText></Abstract><AuthorList><Author><LastName>Ruiz</LastName>)"
        R"(<ForeName>Ana</ForeName><Identifier Source="ORCID">https://orcid.org/0000-0002-1825-0097</Identifier>)"
        R"(</Author><Author><CollectiveName>Grupo</CollectiveName></Author></AuthorList><PublicationTypeList>)"
        R"(<PublicationType>PREPRINT</PublicationType></PublicationTypeList></Article><CommentsCorrectionsList>)"
        R"(<CommentsCorrections RefType="UpdateIn"/><CommentsCorrections RefType="RetractionIn"/>)"
        R"(</CommentsCorrectionsList></MedlineCitation><PubmedData><ArticleIdList><ArticleId IdType="pmc">PMC5)"
        R"(</ArticleId></ArticleIdList></PubmedData></PubmedArticle><PubmedBookArticle/></PubmedArticleSet>)");
    ASSERT_EQ(articles.size(), 1);
    const SourceRecord& article = articles[0];
    EXPECT_EQ(article.title, "Sal y agua: 10⁹/L");
    EXPECT_EQ(article.abstract_text, "FONDO: Uno.\nDos.");
    EXPECT_EQ(article.year, 2019);
    EXPECT_EQ(article.doi, "10.1000/a");
    EXPECT_EQ(article.pmcid, "PMC5");
    EXPECT_EQ(article.journal, "Revista");
    EXPECT_EQ(to_json(article.authors), R"([{"family":"Ruiz","given":"Ana","orcid":"0000-0002-1825-0097"},)"
                                        R"({"family":"Grupo","given":null,"orcid":null}])");
    EXPECT_EQ(article.notices, (std::vector{RETRACTED, SourceNotice::PREPRINT, HAS_PUBLISHED_VERSION}));
    EXPECT_EQ(article.evidence_type, EvidenceType::PREPRINT);
    EXPECT_THROW(pubmed::read_articles("<PubmedArticleSet><Pub"), AppError);
    EXPECT_THROW(pubmed::read_articles("<eFetchResult><ERROR>Busy</ERROR></eFetchResult>"), AppError);
}

TEST(PubMed, SaysWhatItHasMadeOfAQuery)
{
    const pubmed::Found found = pubmed::read_search(
        R"({"esearchresult":{"count":"12","idlist":["1",2,"3"],"querytranslation":"","errorlist":)"
        R"({"phrasesnotfound":["a"," ","b"],"fieldsnotfound":[]},"warninglist":{"outputmessages":)"
        R"(["No items found.","x","y"]}}})");
    EXPECT_EQ(found.ids, (Texts{"1", "3"}));
    EXPECT_EQ(found.total, 12);
    EXPECT_EQ(found.translation, std::nullopt);
    EXPECT_EQ(found.warnings, (Texts{"PubMed no reconoce «a», «b» y lo ha descartado de la consulta.",
                                     "PubMed ha ignorado partes sueltas de la consulta: x y."}));
    EXPECT_THROW(pubmed::read_search("{}"), AppError);
}

TEST(Crossref, WorksAreReadWithTheirNotices)
{
    const SourceRecord work = crossref::read_work(
        R"({"message":{"DOI":"10.1000/X","type":"posted-content","title":["Sal &amp; <i>agua</i>"],"subtitle":)"
        R"(["Un ensayo"],"author":[{"name":"Grupo"},{"family":"","name":"no"}],"issued":{"date-parts":[[null]]},)"
        R"("relation":{"is-preprint-of":[{"id":"10.1000/y"}]},"updated-by":[{"type":"Partial-Retraction"},)"
        R"({"type":"erratum"},{"type":"correction"},{"type":"new_edition"}]}})");
    EXPECT_EQ(work.doi, "10.1000/x");
    EXPECT_EQ(work.title, "Sal & agua: Un ensayo");
    EXPECT_EQ(work.authors.size(), 1);
    EXPECT_EQ(work.year, std::nullopt);
    EXPECT_EQ(work.notices,
              (std::vector{RETRACTED, CORRECTED, SourceNotice::PREPRINT, HAS_PUBLISHED_VERSION}));
    EXPECT_THROW(crossref::read_work(R"({"message":{}})"), AppError);
}

TEST(OpenAlex, WorksAreReadWithTheirAbstract)
{
    const SourceRecord work = openalex::read_work(
        R"({"id":"https://openalex.org/W5","doi":null,"title":null,"display_name":"Sal","type":"article","publication_year":99999999999,)"
        R"("ids":{"pmid":"https://pubmed.ncbi.nlm.nih.gov/7","pmcid":"https://x/pmc/articles/12"},)"
        R"("abstract_inverted_index":{"sube":[1],"La":[0,2]},"is_retracted":true,)"
        R"("biblio":{"first_page":"100","last_page":"100"},"authorships":[{"author":{"display_name":"Ana M Ruiz"}}]})");
    EXPECT_EQ(work.abstract_text, "La sube La");
    EXPECT_EQ(work.pmcid, "PMC12");
    EXPECT_EQ(work.year, std::nullopt);
    EXPECT_EQ(work.pages, "100");
    EXPECT_EQ(work.authors[0].given, "Ana M");
    EXPECT_EQ(work.canonical_url, "https://openalex.org/W5");
    EXPECT_EQ(work.notices, std::vector{RETRACTED});
}

TEST_F(RequestsTest, AnAnswerIsKeptOnceItCouldBeRead)
{
    const TestServer server({{.headers = {{"ETag", "\"a\""}}, .body = "rubbish"},
                             {.headers = {{"ETag", "\"b\""}}, .body = "good"},
                             {.status = 304},
                             {.status = 404}});
    EXPECT_THROW(ask(server), AppError);
    EXPECT_EQ(ask(server), "good");
    EXPECT_EQ(ask(server), "good");
    EXPECT_EQ(ask(server), std::nullopt);
    EXPECT_EQ(ask(server), std::nullopt);
    const auto asked = server.requests();
    EXPECT_FALSE(asked[1].headers.contains("if-none-match"));
    EXPECT_EQ(asked[2].headers.at("if-none-match"), "\"b\"");
    EXPECT_EQ(asked[4].headers.at("if-none-match"), "\"b\"");
}

TEST_F(RequestsTest, OldAnswersAreForgotten)
{
    const TestServer server({{.headers = {{"ETag", "\"a\""}}, .body = "good"}});
    ask(server);
    context.database.execute("INSERT INTO evidence_http_cache (url, etag, status, body, fetched_at) VALUES "
                             "('old', 'a', 200, '', '2020-01-01T00:00:00Z')");
    forget_old_answers(context);
    EXPECT_EQ(context.database.query<std::string>("SELECT url FROM evidence_http_cache"),
              Texts{server.url("/a?b=c")});
}

TEST_F(RequestsTest, RefusalsAreToldApart)
{
    const std::tuple<int, std::string, ErrorCode> cases[] = {
        {403, "RATE LIMIT exceeded", ErrorCode::RATE_LIMITED},
        {403, "", ErrorCode::PROVIDER_ERROR},
        {304, "", ErrorCode::PROVIDER_ERROR},
        {400, "", ErrorCode::PROVIDER_ERROR},
    };
    for (const auto& [status, body, code] : cases) {
        const TestServer server({{.status = status, .body = body}});
        EXPECT_EQ(failure_of([&] { ask(server); }).code, code) << status;
    }
    // PubMed has no other way to say that it knows none of the numbers.
    const TestServer server({{.status = 400, .body = "ID list is empty! Possibly it has no correct IDs."}});
    EXPECT_EQ(ask(server, PUBMED), std::nullopt);
}

TEST_F(RequestsTest, AKeyTravelsAndIsKeptNowhereElse)
{
    const TestServer server({{.headers = {{"ETag", "\"a\""}}, .body = "good"}});
    EXPECT_TRUE(requests.set_key("openalex", " s3cret key "));
    ask(server, OPENALEX);
    ask(server, CROSSREF);
    EXPECT_EQ(server.requests()[0].target, "/a?b=c&api_key=s3cret+key");
    EXPECT_EQ(server.requests()[1].target, "/a?b=c");
    EXPECT_EQ(context.database.query<std::string>("SELECT url FROM evidence_http_cache"),
              Texts{server.url("/a?b=c")});
    EXPECT_FALSE(requests.set_key("openalex", " "));
    EXPECT_EQ(failure_of([&] { requests.set_key("crossref", "x"); }).message, "Proveedor no admitido.");
}

}
