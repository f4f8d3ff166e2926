/*
 * Pins down the exact text of references, verification notes and both exchange formats, character
 * by character. One complete sample source serves the first two tests, which change or remove
 * single fields to show what drops out of the result. The last test builds its own sources and
 * looks only at the keys of the BibTeX entries.
 */
#include "evidence/references/references.h"

#include <gtest/gtest.h>

namespace vellamor::evidence
{

namespace
{

// Fills the fields that the formats print, so that a test only has to name what differs. It
// carries two notices, of which the reference shows only the retraction and the note shows both.
SourceRecord vaccine()
{
    return {.provider = SourceProvider::PUBMED,
            .confirmed_by = {SourceProvider::CROSSREF},
            .title = "Eficacia de la vacuna",
            .authors = {{.family = "Pérez García", .given = "José-Luis"}, {.family = "OMS"}},
            .journal = "Rev Esp Salud",
            .year = 2021,
            .volume = "12",
            .issue = "3",
            .pages = "45-67",
            .doi = "10.1000/xyz1",
            .pmid = "123456",
            .canonical_url = "https://doi.org/10.1000/xyz1",
            .text_availability = TextAvailability::ABSTRACT,
            .notices = {SourceNotice::RETRACTED, SourceNotice::CORRECTED},
            .validation_status = SourceValidationStatus::VALIDATED,
            .last_checked_at = "2025-03-14T09:30:00Z"};
}

template <class Change>
std::string changed(Change&& change)
{
    SourceRecord source = vaccine();
    // Cleared before the change runs, so that a notice in the result can only come from the change
    // itself.
    source.notices.clear();
    change(source);
    return format_vancouver(source);
}

}

TEST(References, AreWrittenForReaders)
{
    EXPECT_EQ(format_vancouver(vaccine()), "Pérez García JL, OMS. Eficacia de la vacuna. Rev Esp Salud. "
                                           "2021;12(3):45-67. doi:10.1000/xyz1. PMID: 123456. [RETRACTADO]");
    EXPECT_EQ(verification_note(vaccine()),
              "Consultado: 14 de marzo de 2025. Proveedor: PubMed; confirmado por Crossref. Validación: "
              "existe, y su ficha concuerda. "
              "Texto disponible: título y resumen. Avisos: RETRACTADO, con corrección publicada.");
    // Seven authors go one over the limit, the title ends in stops, and the address appears
    // because DOI and PMID are both gone.
    EXPECT_EQ(changed([](SourceRecord& source) {
                  source.authors.assign(7, {.family = "Gil"});
                  source.title = "Sal...";
                  source.journal.reset();
                  source.year.reset();
                  source.doi.reset();
                  source.pmid.reset();
              }),
              "Gil, Gil, Gil, Gil, Gil, Gil, et al. Sal. Disponible en: https://doi.org/10.1000/xyz1");
    // Without a volume the issue "3" disappears as well, though it is still set, while the pages
    // move up to the year.
    EXPECT_EQ(
        changed([](SourceRecord& source) {
            source.authors.clear();
            source.volume.reset();
            source.notices = {SourceNotice::PREPRINT};
        }),
        "Eficacia de la vacuna. Rev Esp Salud. 2021:45-67. doi:10.1000/xyz1. PMID: 123456. [preprint (sin "
        "revisión por pares)]");
}

TEST(References, GoToOtherPrograms)
{
    SourceRecord source = vaccine();
    // Holds what each format treats differently: both fold the line break and spaces into one
    // space, but RIS keeps "&", "%" and the braces, while BibTeX escapes the first two and drops
    // the braces.
    source.title = "Sal & {presión}\n  arterial: 5 %";
    EXPECT_EQ(
        to_ris({source}),
        "TY  - JOUR\r\nAU  - Pérez García, José-Luis\r\nAU  - OMS\r\nTI  - Sal & {presión} arterial: 5 %\r\n"
        "JO  - Rev Esp Salud\r\nPY  - 2021\r\nVL  - 12\r\nIS  - 3\r\nSP  - 45-67\r\nDO  - 10.1000/xyz1\r\n"
        "AN  - 123456\r\nUR  - https://doi.org/10.1000/xyz1\r\nY2  - 2025-03-14\r\nN1  - " +
            verification_note(source) + "\r\nER  - \r\n\r\n");
    // Braces in a DOI would upset those around the field, so they are expected as %7D and %7B.
    source.doi = "10.1000/a}b{";
    source.canonical_url = "";
    source.notices = {SourceNotice::PREPRINT};
    EXPECT_EQ(
        to_bibtex({source}),
        "@misc{perezgarcia2021presion,\n  author = {Pérez García, José-Luis and {OMS}},\n"
        "  title = {{Sal \\& presión arterial: 5 \\%}},\n  journal = {Rev Esp Salud},\n  year = {2021},\n"
        "  volume = {12},\n  number = {3},\n  pages = {45-67},\n  doi = {10.1000/a%7Db%7B},\n"
        "  pmid = {123456},\n  urldate = {2025-03-14},\n  note = {" +
            verification_note(source) + "},\n}\n\n");
}

TEST(References, HaveKeysOfTheirOwn)
{
    // Sixty equal sources are more than the alphabet has letters, so the keys must stay distinct
    // beyond "anonrefz".
    std::vector<SourceRecord> sources(60, {.title = "Sal"});
    // As the first repeat of the others would be called.
    sources.push_back({.title = "Refb"});
    const std::string list = to_bibtex(sources);
    std::set<std::string> keys;
    // The first entry has no line break before it, so the search starts at its brace. Later
    // entries are found by "\n@misc{", and a key runs from the brace to the next comma.
    for (std::size_t place = list.find('{'); place != list.npos; place = list.find("\n@misc{", place)) {
        place = list.find('{', place) + 1;
        keys.insert(list.substr(place, list.find(',', place) - place));
    }
    // The set swallows repeats, so its size reaches 61 only if no two keys are equal.
    EXPECT_EQ(keys.size(), sources.size());
    EXPECT_TRUE(keys.contains("anonrefz"));
}

}
