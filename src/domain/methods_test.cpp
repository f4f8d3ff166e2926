#include "domain/methods.h"

#include "core/methods.h"

#include "core/audit.h"
#include "core/context_fixture.h"
#include "core/settings.h"
#include "domain/records/assets.h"
#include "domain/records/kinds.h"

namespace vellamor
{

namespace
{

class MethodsTest : public ContextFixture
{
protected:
    MethodsTest()
    {
        register_core(context, router);
        register_domain(context, router);
    }

    // The result, or the code of the failure and its detail.
    std::string call(AppContext& context, std::string_view method, std::string_view args = "{}")
    {
        try {
            return router.dispatch(context, method, parse_json(args));
        } catch (const AppError& error) {
            return fmt::format("{} {}", to_text(error.code), error.detail.value_or(""));
        }
    }

    std::string call(std::string_view method, std::string_view args = "{}")
    {
        return call(context, method, args);
    }

    std::vector<std::string> ids(std::string_view method, std::string_view args = "{}")
    {
        const Json rows = parse_json(call(method, args));
        std::vector<std::string> ids;
        for (const Json& row : rows.as_array())
            ids.emplace_back(row.at("id").as_string());
        return ids;
    }

    Router router;
};

using Ids = std::vector<std::string>;

}

TEST_F(MethodsTest, AssetsAreListedByWhatTheyAre)
{
    for (const auto& [id, kind] :
         {std::pair("a", AssetKind::VIDEO), {"c", AssetKind::VIDEO}, {"b", AssetKind::IMAGE}})
        context.database.insert("assets", Asset{.id = id, .kind = kind, .path = "/x", .created_at = "2026"});

    EXPECT_EQ(ids("store.assets"), (Ids{"c", "b", "a"}));
    EXPECT_EQ(ids("store.assets", R"({"limit": -5})"), Ids{"c"});
    EXPECT_EQ(ids("store.assets", R"({"key": "kind", "value": "VIDEO"})"), (Ids{"c", "a"}));
    EXPECT_EQ(ids("store.assets", R"({"key": "kind", "value": "VIDEO", "limit": 1})"), Ids{"c"});
    EXPECT_EQ(ids("store.assets", R"({"key": "title"})").size(), 3);
    EXPECT_EQ(call("store.assets", R"({"key": "title", "value": "x"})"),
              "INTERNAL clave no indexada en assets: title");
    EXPECT_EQ(call("store.asset", R"({"id": "d"})"), "NOT_FOUND ");
}

TEST_F(MethodsTest, AuditLogIsReadByKind)
{
    const auto granted = audit::record(context, {.kind = AuditKind::CONSENT_GRANTED}).id;
    const auto blocked = audit::record(context, {.kind = AuditKind::EGRESS_BLOCKED}).id;
    context.database.execute("UPDATE audit_events SET detail = 'damaged', at = '2026' WHERE id = ?", blocked);

    EXPECT_EQ(ids("audit.list", R"({"limit": 0})"), Ids{granted});
    EXPECT_EQ(ids("audit.list", R"({"kind": "EGRESS_BLOCKED"})"), Ids{blocked});
    EXPECT_TRUE(parse_json(call("audit.list")).at(1).at("detail").is_null());
    EXPECT_TRUE(
        call("audit.list", R"({"kind": "egress_blocked"})").starts_with("INVALID_INPUT audit.list: "));
}

TEST_F(MethodsTest, IdentityIsStoredWithoutBlanksAround)
{
    const auto stored = [&](std::string_view args) {
        const Json identity = parse_json(call("identity.update", args));
        EXPECT_EQ(identity, parse_json(call("identity.get")));
        return std::pair(identity.at("display_name"), identity.at("orcid_id"));
    };
    EXPECT_EQ(stored(R"({"display_name": " Ana ", "orcid_id": " 0000 "})"),
              std::pair(Json("Ana"), Json("0000")));
    EXPECT_EQ(stored(R"({"display_name": " ", "orcid_id": " "})"), std::pair(Json(""), Json()));
}

TEST_F(MethodsTest, TypedFoldersAreAuthorizedInTheDevelopmentServerOnly)
{
    const TemporaryFolder other;
    const auto typed = [](const std::filesystem::path& folder) {
        return to_json(std::map<std::string, std::string>{{"dir", folder}});
    };
    EXPECT_EQ(call("paths.authorize_dir", typed(other.path())), "UNSUPPORTED ");

    const AppContext::Options options = {.data_dir = folder.path() / "dev", .dev_mode = true};
    Ids folders;
    {
        AppContext server(options);
        EXPECT_EQ(call(server, "paths.authorize_dir", typed("/no/such")), "INVALID_INPUT ");
        EXPECT_EQ(call(server, "paths.authorize_dir", typed(".")), "INVALID_INPUT ");

        std::vector<std::jthread> callers;
        for (int index = 0; index < 16; ++index) {
            folders.push_back(other.path() / std::to_string(index / 2));
            std::filesystem::create_directory(folders.back());
            callers.emplace_back(
                [&, args = typed(folders.back())] { call(server, "paths.authorize_dir", args); });
        }
    }
    AppContext server(options);
    EXPECT_EQ(settings::get<Ids>(server, "core.authorized_roots")->size(), 8);
    for (const std::string& folder : folders)
        EXPECT_NO_THROW(server.folders.authorize_path(folder + "/clip.mp4"));
}

}
