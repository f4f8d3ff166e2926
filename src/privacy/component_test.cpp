#include "privacy/component.h"

#include "core/settings.h"
#include "core/temporary_folder.h"
#include "domain/projects.h"
#include "domain/services/text_scanner.h"
#include "privacy/resolution_memory.h"

#include <gtest/gtest.h>

namespace vellamor::privacy
{

TEST(PrivacyComponent, DecisionsOutliveTheProgram)
{
    const TemporaryFolder folder;
    const AppContext::Options options = {.data_dir = folder.path() / "data"};
    const auto scan = [](AppContext& context) {
        Router router;
        register_component(context, router);
        return context.services.find<TextScanner>()->scan({"script", "1"}, "600 123 456").findings.at(0);
    };
    {
        AppContext context(options);
        EXPECT_EQ(scan(context).resolution, FindingResolution::PENDING);
        const ResolutionMemory memory(settings::get<std::string>(context, "privacy.fingerprint_salt").value(),
                                      {});
        context.database.execute("INSERT INTO privacy_memory (fingerprint, scope, resolution, created_at) "
                                 "VALUES (?, 'GLOBAL', 'DISMISSED_FALSE_POSITIVE', '')",
                                 memory.fingerprint(PrivacyCategory::PHONE, "600123456"));
    }
    AppContext context(options);
    EXPECT_EQ(scan(context).resolution, FindingResolution::DISMISSED_FALSE_POSITIVE);
}

TEST(PrivacyComponent, OwnNameIsNoFinding)
{
    const TemporaryFolder folder;
    AppContext context({.data_dir = folder.path() / "data"});
    Router router;
    register_component(context, router);
    const auto count = [&](std::string_view text) {
        return context.services.find<TextScanner>()->scan({"script", "1"}, text).findings.size();
    };
    const std::string text = "Ayer vino a la consulta Zoe Gil Mora con dolor de espalda.";
    EXPECT_EQ(count(text), 1);
    projects::update_identity(context, "Zoe Gil Mora", {});
    EXPECT_EQ(count(text), 0);
    EXPECT_EQ(count("Vino la señora Mora."), 1);

    // The name that the brand shows may be another than that of the profile.
    EXPECT_EQ(count("Lucía\nPediatría"), 1);
    context.database.execute("INSERT INTO brand_kits (identity_id, revision, data, created_at, updated_at) "
                             "VALUES ('1', 1, '{\"public_name\": \"Lucía\"}', '', '')");
    EXPECT_EQ(count("Lucía\nPediatría"), 0);
    EXPECT_EQ(count("Ayer murió Lucía."), 1);
}

}
