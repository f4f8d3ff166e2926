#include "domain/services/bibliography.h"

#include "evidence/evidence_fixture.h"

namespace vellamor::evidence
{

using BibliographyTest = EvidenceFixture;

TEST_F(BibliographyTest, WhatIsAskedAgainAndAgainBringsTheNewest)
{
    constexpr int ARTICLES = 30;
    constexpr std::uint32_t MOST = 20;
    for (int number = 1; number <= ARTICLES; ++number)
        literature.add({.title = fmt::format("Asthma {}", number), .pmid = std::to_string(number)});
    const auto bibliography = context.services.find<Bibliography>();
    const auto answer = bibliography->ask(SourceProvider::PUBMED, R"("asthma"[Title/Abstract])", MOST);
    EXPECT_EQ(answer.total, ARTICLES);
    ASSERT_EQ(answer.works.size(), MOST);
    EXPECT_EQ(answer.works[0].title, "Asthma 30");

    const WorkSearch feed = {.query = "asthma", .wants_newest = true};
    EXPECT_EQ(bibliography->search(SourceProvider::PUBMED, feed)[0].title, "Asthma 30");
}

}
