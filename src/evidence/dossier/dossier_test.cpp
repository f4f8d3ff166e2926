#include "core/process/tools.h"
#include "domain/projects.h"
#include "evidence/dossier/document.h"
#include "evidence/dossier/dossier.h"
#include "evidence/evidence_fixture.h"

#include <zip.h>

namespace vellamor::evidence
{

namespace
{

std::string output_of(const char* program, std::vector<std::string> arguments)
{
    return run_tool({.program = find_tool(program).value(), .arguments = std::move(arguments)}).output;
}

std::string text_of_docx(const std::filesystem::path& file)
{
    zip_t* const archive = zip_open(file.c_str(), ZIP_RDONLY, nullptr);
    zip_file_t* const entry = zip_fopen(archive, "word/document.xml", 0);
    std::string xml(100'000, ' ');
    zip_fread(entry, xml.data(), xml.size());
    zip_fclose(entry);
    zip_discard(archive);
    return xml;
}

}

class DossierTest : public EvidenceFixture
{
protected:
    std::filesystem::path write(const char* name, const std::string& bytes) const
    {
        write_file_atomic(folder.path() / name, bytes);
        return folder.path() / name;
    }
};

TEST_F(DossierTest, PdfShowsEveryLetterAndAllPages)
{
    std::vector<DossierBlock> blocks = {{BlockKind::TITLE, "Šimon Dvořák"},
                                        {BlockKind::BODY, "10⁹/l, CO₂, α ≤ 5 µg " + std::string(300, 'x')}};
    for (int count = 0; count < 80; ++count)
        blocks.push_back({BlockKind::QUOTE, fmt::format("Línea {}", count)});
    const auto file = write("a.pdf", to_pdf(blocks, "Dossier — č", "2026-03-01T09:30:00.25Z"));
    const std::string text = output_of("pdftotext", {"-layout", file, "-"});
    for (const auto* words :
         {"Šimon Dvořák", "10⁹/l, CO₂, α ≤ 5 µg", "Línea 79", "página 1 de 2", "página 2 de 2"})
        EXPECT_NE(text.find(words), std::string::npos) << words << text;
    const std::string about = output_of("pdfinfo", {file});
    EXPECT_NE(about.find("Dossier — č"), std::string::npos) << about;
    EXPECT_NE(about.find("CreationDate"), std::string::npos) << about;
}

TEST_F(DossierTest, NoPageEndsBetweenAClaimAndItsState)
{
    std::vector<DossierBlock> blocks;
    for (int count = 0; count < 50; ++count) {
        blocks.push_back({BlockKind::BODY, "Afirmación"});
        blocks.push_back({BlockKind::NOTE, "Estado"});
    }
    const auto file = write("b.pdf", to_pdf(blocks, "Dossier", "2026-03-01T09:30:00Z"));
    const std::string text = output_of("pdftotext", {file, "-"});
    const std::string first_page = text.substr(0, text.find('\f'));
    EXPECT_LT(first_page.rfind("Afirmación"), first_page.rfind("Estado")) << first_page;
}

TEST_F(DossierTest, WordFileHoldsWhatXmlAllows)
{
    const auto file = write("a.docx", to_docx({{BlockKind::BODY, "Uno & <dos>\x01\u0085\uFFFF \"tres\""}}));
    EXPECT_NE(text_of_docx(file).find(">Uno &amp; &lt;dos&gt; \"tres\"<"), std::string::npos);
}

TEST_F(DossierTest, LiesBesideTheDocumentsOfTheProject)
{
    const Project project = projects::default_project(context);
    store::save(context, ContentPiece{.id = "0123456789", .project_id = project.id, .title = "Sal:\nmenos"});
    const DossierExportArgs args = {"0123456789",
                                    {DossierFormat::DOCX, DossierFormat::DOCX, DossierFormat::RIS}};
    const auto made = call<DossierExportResult>("evidence.dossier_export", to_json(args));
    EXPECT_EQ(made.dir, project.root_dir + "/documentos/Dossier Sal- menos [23456789]");
    ASSERT_EQ(made.files.size(), 2);
    EXPECT_NE(text_of_docx(made.files[0].path).find(">Dossier de evidencia — Sal: menos<"),
              std::string::npos);

    // Its drive is unplugged.
    std::filesystem::remove_all(project.root_dir);
    EXPECT_EQ(failure_of([&] { call("evidence.dossier_export", to_json(args)); }).code, ErrorCode::NOT_FOUND);
    EXPECT_FALSE(std::filesystem::exists(project.root_dir));
}

TEST_F(DossierTest, TellsTheClaimsOfTheTextAsItStands)
{
    const std::string project = projects::default_project(context).id;
    store::save(context, ContentPiece{.id = "p", .project_id = project, .title = "Sal", .script_id = "g"});
    const auto text_for = [&](const std::string& claim) {
        store::save(context, Script{.id = "g",
                                    .project_id = project,
                                    .scenes = {{.id = "e", .blocks = {{.id = "b", .text = claim}}}}});
        const auto made =
            call<DossierExportResult>("evidence.dossier_export", R"({"piece_id":"p","formats":["DOCX"]})");
        return text_of_docx(made.files.at(0).path);
    };
    const std::string old_claim = "La sal sube la tensión un 5 %.";
    EXPECT_NE(text_for(old_claim).find(old_claim), std::string::npos);
    EXPECT_EQ(text_for("Caminar reduce la tensión un 7 %.").find(old_claim), std::string::npos);

    // A quotation counts as checked while its source has it.
    const std::string quote = "Subió un 5 %";
    SourceRecord source = {.id = "f", .title = "Sal", .abstract_text = quote + " con más sal."};
    text_for(old_claim);
    store::save(context, source);
    store::save(
        context,
        EvidenceSpan{.id = "x", .source_id = "f", .location = SpanLocation::ABSTRACT, .quote = quote});
    Claim claim = store::list_by<Claim>(context, "script_id", "g").at(0);
    claim.links = {{.source_id = "f", .evidence_span_id = "x"}};
    store::save(context, claim);
    EXPECT_NE(text_for(old_claim).find("literal comprobado"), std::string::npos);
    source.abstract_text = "No subió.";
    store::save(context, source);
    EXPECT_EQ(text_for(old_claim).find("literal comprobado"), std::string::npos);
}

}
