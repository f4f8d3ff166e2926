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
        {"PMID 34459569.", "PMID 34459569"},
        {"(doi: 10.1000/abc)", "DOI 10.1000/abc"},
        {"https://pubmed.ncbi.nlm.nih.gov/33909607/", "PMID 33909607"},
        {"0", ""},
        {"1234567890", ""},
        {"12 34", ""},
        {"pmc98765", "PMC98765"},
        {"https://openalex.org/w123", "OpenAlex W123"},
        // As they are copied from a browser.
        {"https://doi.org/10.1016/S0140-6736%2820%2930183-5", "DOI 10.1016/s0140-6736(20)30183-5"},
        {"https://pmc.ncbi.nlm.nih.gov/articles/PMC7092803/", "PMC7092803"},
        {"https://www.ncbi.nlm.nih.gov/pmc/articles/PMC7092803/pdf/main.pdf", "PMC7092803"},
        {"www.ncbi.nlm.nih.gov/pubmed/33909607", "PMID 33909607"},
        {"https://pubmed.ncbi.nlm.nih.gov/33909607/?term=sal&page=2", "PMID 33909607"},
        {"https://europepmc.org/article/MED/33909607#impact", "PMID 33909607"},
        {"https://www.thelancet.com/journals/lancet/article/PIIS0140-6736(20)30183-5/fulltext", ""},
        {"https://onlinelibrary.wiley.com/doi/full/10.1002/jcph.1693?af=R", "DOI 10.1002/jcph.1693"},
        {"https://www.nejm.org/doi/pdf/10.1056/NEJMoa2034577", "DOI 10.1056/nejmoa2034577"},
        {"https://www.cochranelibrary.com/cdsr/doi/10.1002/14651858.CD003177.pub5/full/es",
         "DOI 10.1002/14651858.cd003177.pub5"},
        {"https://ejemplo.org/2024/10/sal", ""},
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
