#include "core/base64.h"
#include "core/context_fixture.h"
#include "core/store/store.h"
#include "domain/profiles.h"
#include "domain/projects.h"
#include "domain/records/ideas.h"
#include "domain/records/lines.h"
#include "domain/records/scripts.h"
#include "editorial/profile/author.h"
#include "editorial/profile/lines.h"
#include "editorial/profile/logo.h"
#include "editorial/profile/methods.h"

#include <fmt/format.h>

namespace vellamor::editorial
{

class Profile : public ContextFixture
{
protected:
    Profile() { register_profile_methods(router); }

    BrandProfile stored() { return profiles::current(context); }

    void change(const std::function<void(BrandProfile&)>& change)
    {
        context.database.write(
            [&](Transaction& transaction) { profiles::update(context, transaction, change); });
    }

    AppError refusal(std::string_view method, std::string_view arguments)
    {
        return failure_of([&] { call(method, arguments); });
    }
};

TEST_F(Profile, SavingKeepsWhatOthersHaveStoredMeanwhile)
{
    change([](BrandProfile& profile) { profile.focus_areas = {{.id = "a", .label = "Diabetes"}}; });
    const BrandProfile before = stored();
    change([](BrandProfile& profile) {
        profile.visual.primary_color = "#112233";
        profile.specialty = "Otra";
        profile.focus_areas.push_back({.id = "b", .label = "Asma"});
        profile.onboarding_completed_at = "2026-01-01T00:00:00Z";
    });
    BrandProfile mine = before;
    mine.full_name = "Ana Ruiz";
    mine.specialty = "Cardiología";
    const auto saved = save_profile(context, {.profile = mine, .before = before});
    EXPECT_EQ(saved.full_name, "Ana Ruiz");
    EXPECT_EQ(saved.specialty, "Cardiología");
    EXPECT_EQ(saved.visual.primary_color, "#112233");
    EXPECT_EQ(saved.focus_areas.size(), 2);
    EXPECT_TRUE(saved.onboarding_completed_at);
    // Who doesn't tell what he has read means all of it, except what isn't his to change.
    const auto replaced = save_profile(context, {.profile = before, .before = {}});
    EXPECT_EQ(replaced.visual.primary_color, before.visual.primary_color);
    EXPECT_EQ(replaced.focus_areas.size(), 2);
}

TEST_F(Profile, TakesFromOrcidWhatWasChosenAndNothingTwice)
{
    change([](BrandProfile& profile) {
        profile.full_name = "Ana";
        profile.affiliations = {{.organization = "Hospital Clínico", .role = "Médica", .start_year = 2010}};
    });
    ApplyOrcidArgs args = {.import_ = {.orcid_id = " 0000-0002-1825-0097 ",
                                       .full_name = " Ana Ruiz ",
                                       .affiliations = {{.organization = "hospital clinico",
                                                         .role = "medica",
                                                         .department = "Otro",
                                                         .start_year = 2010},
                                                        {.organization = " "},
                                                        {.organization = "Universidad"},
                                                        {.organization = "Universidad"}}},
                           .apply_affiliations = true};
    const OrcidApplyResult result = apply_orcid(context, args);
    EXPECT_EQ(result.affiliations_added, 1);
    EXPECT_EQ(result.profile.full_name, "Ana");
    ASSERT_EQ(result.profile.affiliations.size(), 2);
    EXPECT_EQ(result.profile.affiliations[0].origin, DataOrigin::MANUAL);
    EXPECT_EQ(result.profile.affiliations[1].origin, DataOrigin::ORCID);
    EXPECT_EQ(projects::current_identity(context).orcid_id, "0000-0002-1825-0097");

    args.apply_name = true;
    EXPECT_EQ(apply_orcid(context, args).profile.full_name, "Ana Ruiz");
    for (const char* wrong :
         {"0000-0002-1825-0098", "0000000218250097", "https://orcid.org/0000-0002-1825-0097"}) {
        args.import_.orcid_id = wrong;
        EXPECT_EQ(failure_of([&] { apply_orcid(context, args); }).code, ErrorCode::INVALID_INPUT) << wrong;
    }
}

TEST_F(Profile, TwoLinesHaveNoNameInCommon)
{
    const auto line = call<EditorialLine>(
        "editorial.line_save",
        R"({"name": " Hipertensión arterial ", "audience": "PATIENTS", "cadence_days": 500,
            "keywords": [" Tensión ", "tension", "", "presión"],
            "evidence_types": ["GUIDELINE", "GUIDELINE", "PREPRINT", "GUIDELINE"]})");
    EXPECT_EQ(line.name, "Hipertensión arterial");
    EXPECT_EQ(line.cadence_days, 365);
    EXPECT_EQ(line.keywords, (std::vector<std::string>{"Tensión", "presión"}));
    EXPECT_EQ(line.evidence_types.size(), 3);
    EXPECT_EQ(
        refusal("editorial.line_save", R"({"name": "hipertension arterial", "audience": "PRESS"})").message,
        "Ya existe una línea editorial con ese nombre.");
    EXPECT_EQ(refusal("editorial.line_save", R"({"name": " ", "audience": "PRESS"})").message,
              "La línea editorial necesita un nombre.");
    const auto renamed = call<EditorialLine>(
        "editorial.line_save",
        fmt::format(R"({{"id": "{}", "name": "HIPERTENSIÓN ARTERIAL", "audience": "PRESS"}})", line.id));
    EXPECT_EQ(renamed.id, line.id);
    EXPECT_EQ(renamed.created_at, line.created_at);
    EXPECT_TRUE(renamed.keywords.empty());
    EXPECT_EQ(store::list_all<EditorialLine>(context).size(), 1);
}

TEST_F(Profile, ALineSavedInTwoWindowsKeepsTheChangesOfBoth)
{
    const auto line = call<EditorialLine>("editorial.line_save", R"({"name": "Sal", "audience": "PRESS"})");
    const auto save = [&](std::string_view members) {
        return call<EditorialLine>(
            "editorial.line_save",
            fmt::format(R"({{"id": "{}", "updated_at": "{}", {}}})", line.id, line.updated_at, members));
    };
    save(R"("name": "Sal", "audience": "PATIENTS")");
    const auto both = save(R"("name": "Sal y agua", "audience": "PRESS")");
    EXPECT_EQ(both.name, "Sal y agua");
    EXPECT_EQ(both.audience, Audience::PATIENTS);
}

TEST_F(Profile, LineThatIsUsedIsArchivedInsteadOfDeleted)
{
    const auto add = [&](std::string_view name) {
        return call<EditorialLine>("editorial.line_save",
                                   fmt::format(R"({{"name": "{}", "audience": "PRESS"}})", name))
            .id;
    };
    const auto deletion = [&](const std::string& id) { return delete_line(context, {id}); };
    const std::string of_script = add("Guion");
    store::save(context, Script{.id = "s", .line_id = of_script, .status = ScriptStatus::ARCHIVED});
    const LineDeleteResult archived = deletion(of_script);
    EXPECT_TRUE(archived.archived);
    EXPECT_EQ(archived.in_use_by, 1);
    EXPECT_TRUE(store::get<EditorialLine>(context, of_script).archived);

    const std::string of_series = add("Serie");
    context.database.execute("INSERT INTO series (id, line_id, name, description, created_at) "
                             "VALUES ('x', ?, 'Lunes', '', '2026')",
                             of_series);
    EXPECT_TRUE(deletion(of_series).archived);
    EXPECT_EQ(context.database.query<std::string>("SELECT id FROM series").size(), 1);

    // It comes back from the trash with its line.
    const std::string of_trashed = add("Proyecto");
    const Project project =
        projects::create(context, {.name = "Sal", .description = "", .line_id = of_trashed, .series_id = {}});
    context.database.execute("UPDATE projects SET deleted_at = '2026' WHERE id = ?", project.id);
    EXPECT_TRUE(deletion(of_trashed).archived);

    const std::string unused = add("Sola");
    store::save(context, Idea{.id = "i", .line_id = unused});
    EXPECT_TRUE(deletion(unused).deleted);
    EXPECT_EQ(store::get<Idea>(context, "i").line_id, std::nullopt);
    EXPECT_EQ(failure_of([&] { deletion(unused); }).code, ErrorCode::NOT_FOUND);
}

TEST_F(Profile, StatementFollowsTheRelationshipUntilItIsTheAuthorsOwn)
{
    const auto save = [&](std::string_view id, std::string_view entity, std::string_view statement) {
        return call<ConflictDisclosure>(
            "editorial.conflict_save",
            fmt::format(R"({{"id": {}, "entity": "{}", "relationship": "asesoría", "statement": "{}"}})", id,
                        entity, statement));
    };
    const ConflictDisclosure first = save("null", " Acme ", "  ");
    EXPECT_EQ(first.statement, "Declaro relación con Acme: asesoría.");
    const std::string id = fmt::format("\"{}\"", first.id);
    EXPECT_EQ(save(id, "Acme Pharma", first.statement).statement,
              "Declaro relación con Acme Pharma: asesoría.");
    EXPECT_EQ(save(id, "Otra", "Cobré de Acme.").statement, "Cobré de Acme.");
    EXPECT_EQ(save(id, "Otra más", "Cobré de Acme.").statement, "Cobré de Acme.");
}

TEST_F(Profile, DisclosureNeedsARelationshipAndAPeriodThatCanBe)
{
    const auto message = [&](std::string_view rest) {
        return refusal("editorial.conflict_save",
                       fmt::format(R"({{"entity": "Acme", "relationship": "asesoría", {}}})", rest))
            .message;
    };
    EXPECT_EQ(message(R"("period_start": "2024-1-01")"),
              "Las fechas del periodo deben tener el formato AAAA-MM-DD.");
    EXPECT_EQ(message(R"("period_start": "2024-02-01", "period_end": "2024-01-31")"),
              "El fin del periodo es anterior al inicio.");
    EXPECT_EQ(message(R"("period_start": "", "period_end": "  ")"), "");
    EXPECT_EQ(refusal("editorial.conflict_save", R"({"entity": "Acme", "relationship": " "})").message,
              "Indica la entidad y el tipo de relación (honorarios, asesoría, financiación…).");
}

TEST_F(Profile, LogoIsKeptWithItsLicense)
{
    const auto import = [&](std::string_view content, std::string_view license = " Propio ") {
        return call<LogoRef>(
            "editorial.logo_import",
            fmt::format(R"({{"file_name": "a/b.svg", "content_b64": "{}", "license": "{}"}})", content,
                        license));
    };
    constexpr std::string_view PNG = "iVBORw==";
    EXPECT_EQ(to_json(current_logo(context)), "null");
    const LogoRef first = import(PNG);
    const LogoRef second = import("/9j/");
    EXPECT_TRUE(first.path.ends_with(first.asset_id + ".png"));
    EXPECT_TRUE(std::filesystem::exists(first.path));
    EXPECT_EQ(to_json(current_logo(context)), to_json(second));
    const auto licenses = stored().visual.asset_licenses;
    ASSERT_EQ(licenses.size(), 2);
    EXPECT_EQ(licenses[1].resource, "Logotipo (a-b.svg)");
    EXPECT_EQ(licenses[1].license, "Propio");

    EXPECT_EQ(failure_of([&] { import(PNG, " "); }).message,
              "Indica la licencia o la titularidad del logotipo (por ejemplo «Propio»).");
    EXPECT_EQ(failure_of([&] { import("AAAA"); }).message,
              "El archivo no es una imagen PNG, JPEG, WebP o SVG.");
    std::filesystem::remove(second.path);
    EXPECT_EQ(to_json(current_logo(context)), "null");
}

TEST_F(Profile, LogoThatCantBeStoredLeavesNoFile)
{
    // A profile that can't be read.
    change([](BrandProfile&) {});
    context.database.execute("UPDATE brand_profiles SET data = '{}'");
    EXPECT_EQ(failure_of([&] {
                  import_logo(context, {.file_name = "a", .content_b64 = "iVBORw==", .license = "Propio"});
              }).code,
              ErrorCode::INTEGRITY);
    EXPECT_TRUE(std::filesystem::is_empty(context.paths.root / "marca"));
}

}
