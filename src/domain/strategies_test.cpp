#include "domain/strategies.h"

#include "core/error.h"

#include <gtest/gtest.h>

namespace vellamor::strategies
{

template <class Check>
static std::string fault_of(Check check, const std::string& query)
{
    try {
        check(query);
        return "";
    } catch (const AppError& fault) {
        return fault.message;
    }
}

TEST(Strategies, SayWhatIsWrongWithAPubMedQuery)
{
    std::string long_query;
    for (int count = 0; count < 4000; ++count)
        long_query += "ñ";
    const std::pair<std::string, std::string> cases[] = {
        {"  (gripe AND \"a (b\")\r\n", ""},
        {"uno\tdos\ntres", ""},
        {long_query, ""},
        {long_query + "\"", "La consulta supera los 4.000 caracteres."},
        {" \n", "La consulta está vacía."},
        {"uno\rdos", "La consulta contiene caracteres de control."},
        {"\"a\" \"(", "Hay unas comillas sin cerrar."},
        {"a) OR (b", "Hay un paréntesis de cierre de más."},
        {"((a)", "Hay un paréntesis sin cerrar."},
    };
    for (const auto& [query, fault] : cases)
        EXPECT_EQ(fault_of(validate_query, query), fault) << query;
}

TEST(Strategies, SayWhatIsWrongWithAnOpenAlexQuery)
{
    const std::pair<std::string, std::string> cases[] = {
        {"??search=a=b&&", ""},
        {"?", "La consulta está vacía."},
        {"search=a&\tsort=b", "La consulta contiene saltos de línea o caracteres de control."},
        {"search=a& b &", "Falta «=» en « b »."},
        {"page=", "El parámetro «page» está vacío."},
        {"Search=a", "OpenAlex: el parámetro «Search» no se admite aquí (solo search, filter y sort)."},
        {"search=a&search=b", "El parámetro «search» está repetido."},
        {"sort=a", "La consulta necesita «filter=» o «search=»."},
    };
    for (const auto& [query, fault] : cases)
        EXPECT_EQ(fault_of(parse_openalex_query, query), fault) << query;
}

TEST(Strategies, AskOpenAlexForWorks)
{
    EXPECT_EQ(fill_openalex_dates(" ?filter=from:{desde},to:{hasta},x:{desde} ", "2026-01-01", "2026-03-31"),
              "filter=from:2026-01-01,to:2026-03-31,x:2026-01-01");
    const std::string url = openalex_works_url("http://x", "sort=a:desc&search=gripe en niños", 80);
    EXPECT_TRUE(url.starts_with(
        "http://x/works?per-page=50&search=gripe+en+ni%C3%B1os&sort=a%3Adesc&select=id,doi,title,"))
        << url;
}

TEST(Strategies, CleanTheirTerms)
{
    EXPECT_EQ(sanitize_term("«\"Gripe\"  (A)»[ti]\x01x"), "Gripe A ti x");
    EXPECT_EQ(sanitize_term("( )"), "");
    EXPECT_EQ(join_openalex_terms(clean_openalex_terms({"Heart failure", "heart  FAILURE", "a|b", " "})),
              "\"Heart failure\"|\"a b\"");
}

TEST(Strategies, KeepOneWindowOfTime)
{
    const std::pair<std::string, std::string> cases[] = {
        {" gripe ", "(gripe) AND \"last 90 days\"[edat]"},
        {"a AND \"LAST 030 DAYS\"[DP] ", "a AND \"last 90 days\"[edat] "},
        // A phrase that begins like one doesn't hide the real one.
        {"\"last menstrual period\" AND \"last 30 days\"[date - entry]",
         "\"last menstrual period\" AND \"last 90 days\"[edat]"},
        {"\"last 30 days\"[ti]", "(\"last 30 days\"[ti]) AND \"last 90 days\"[edat]"},
        {"\"last 99999999999 days\"[dp]", "(\"last 99999999999 days\"[dp]) AND \"last 90 days\"[edat]"},
    };
    for (const auto& [query, expected] : cases)
        EXPECT_EQ(with_recency_days(query, 90), expected);
    EXPECT_EQ(with_recency_days("a", 0), "(a) AND \"last 1 days\"[edat]");
    EXPECT_EQ(with_recency_days("a", 5000), "(a) AND \"last 3650 days\"[edat]");
    EXPECT_EQ(parse_recency_days("\"last 0 days\"[dp]")->days, 0);
}

}
