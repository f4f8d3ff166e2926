#include "privacy/diagnostics.h"

#include "core/context_fixture.h"
#include "privacy/component.h"

namespace vellamor::privacy
{

namespace
{

bool holds(std::string_view text, std::string_view part)
{
    return text.find(part) != std::string_view::npos;
}

class DiagnosticsTest : public ContextFixture
{
protected:
    DiagnosticsTest() { register_component(context, router); }

    void add_failed_job(std::string_view kind, std::string_view error)
    {
        context.database.execute(
            "INSERT INTO jobs (id, kind, class, title, state, payload, created_at, error) "
            "VALUES (?, ?, 'LIGHT', 'Exportar «Ana Gil»', 'FAILED', '{}', '', ?)",
            new_id(), kind, error);
    }
};

}

TEST_F(DiagnosticsTest, HoldsCodesAndCountsButNothingOfTheWork)
{
    add_failed_job("media.export", R"({"code": "DISK_FULL", "message": "No cabe Ana Gil.mp4"})");
    add_failed_job("media.ingest", "no JSON");
    add_failed_job("media.other", "[1]");
    const auto report = call<DiagnosticsReport>("privacy.diagnostics");
    EXPECT_TRUE(holds(report.text, "\nmedia.export                 DISK_FULL\n")) << report.text;
    EXPECT_TRUE(holds(report.text, "\nmedia.ingest                 DESCONOCIDO\n")) << report.text;
    EXPECT_TRUE(holds(report.text, "\nmedia.other                  FAILED       1\n")) << report.text;
    EXPECT_TRUE(holds(report.text, "Integridad de la base de datos: correcta\n")) << report.text;
    EXPECT_TRUE(holds(report.text, "Generado: " + report.generated_at + "\n")) << report.text;
    EXPECT_FALSE(holds(report.text, "Ana Gil"));
    EXPECT_EQ(report.redactions, 0) << report.text;
}

TEST_F(DiagnosticsTest, HidesWhoseComputerItIs)
{
    const Scanner scanner(std::make_shared<ResolutionMemory>("salt", std::vector<RememberedDecision>()));
    const std::string home = std::getenv("HOME");
    std::string report = fmt::format("{0}/cache {0} {1}/x 600 123 456", context.paths.root.string(), home);
    EXPECT_EQ(redact_report(context.paths, scanner, report), home.size() > 3 ? 4 : 3);
    EXPECT_TRUE(report.starts_with("<carpeta de datos>/cache <carpeta de datos> ")) << report;
    EXPECT_TRUE(holds(report, "[TELÉFONO]")) << report;
}

TEST_F(DiagnosticsTest, IsSavedBesideTheExports)
{
    std::filesystem::remove(context.paths.exports_dir);
    const std::filesystem::path path = call<std::string>("privacy.diagnostics_save");
    EXPECT_EQ(path.parent_path(), normalize_path(context.paths.exports_dir));
    EXPECT_EQ(path.filename().string().size(), std::string("vellamor-diagnostico-20261231235959.txt").size());
    EXPECT_TRUE(read_file(path).starts_with("Vellamor · informe de diagnóstico\n"));
}

}
