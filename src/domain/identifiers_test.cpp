#include "domain/identifiers.h"

#include <gtest/gtest.h>

namespace vellamor::identifiers
{

TEST(Identifiers, AreReadHoweverTheyAreTyped)
{
    const std::tuple<std::string, std::string> cases[] = {
        {" https://doi.org/10.1000/ABC ", "DOI 10.1000/abc"},
        {"DOI: 10.1016/S0140-6736(20)30183-5).", "DOI 10.1016/s0140-6736(20)30183-5"},
        {"http://dx.doi.org/10.1000/a?b#c%d", "DOI 10.1000/a?b#c%d"},
        // These would ask for another address.
        {"10.1000/../../x", ""},
        {"10.1000/a/./b", ""},
        {"10.1000/a b", ""},
        {"10.100/a", ""},
        {"10.1000/", ""},
        {"pmid:00123", "PMID 123"},
        {"https://pubmed.ncbi.nlm.nih.gov/33909607/", "PMID 33909607"},
        {"0", ""},
        {"1234567890", ""},
        {"12 34", ""},
        {"pmc98765", "PMC98765"},
        {"https://openalex.org/w123", "OpenAlex W123"},
        {"hola", ""},
        {"", ""},
    };
    for (const auto& [typed, label] : cases) {
        const auto identifier = normalize_identifier(typed);
        EXPECT_EQ(identifier ? identifier->label() : "", label) << typed;
    }
}

TEST(Identifiers, OfPeopleAreChecked)
{
    const std::tuple<std::string, std::string> cases[] = {
        {" https://orcid.org/0000-0002-1825-0097", "0000-0002-1825-0097"},
        {"000000021694233x", "0000-0002-1694-233X"},
        {"0000-0002-1825-0098", ""},
        {"0000-0002-1825-009", ""},
        {"0000-0002-1825-00971", ""},
        {"0000-0002-1825-009ñ", ""},
    };
    for (const auto& [typed, orcid] : cases)
        EXPECT_EQ(normalize_orcid(typed).value_or(""), orcid) << typed;
}

}
