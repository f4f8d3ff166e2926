#include "core/store/migrations.h"

#include "core/error.h"
#include "core/temporary_folder.h"

#include <gtest/gtest.h>

namespace vellamor
{

namespace
{

class MigrationsTest : public testing::Test
{
protected:
    std::vector<std::string> ledger()
    {
        return database.query<std::string>(
            "SELECT version || ' ' || description || ' ' || installed_on || ' ' || execution_time || ' ' || "
            "length(checksum) || ' ' || success FROM schema_migrations ORDER BY version");
    }

    std::vector<int> versions()
    {
        return database.query<int>("SELECT version FROM schema_migrations ORDER BY version");
    }

    std::string failure(std::span<const Migration> set = migrations())
    {
        try {
            migrate(database, set);
        } catch (const AppError& error) {
            EXPECT_EQ(error.text(),
                      "Database: No se han podido aplicar las migraciones de la base de datos.");
            return error.detail.value();
        }
        return "";
    }

    const TemporaryFolder folder;
    Database database{folder.path() / "a.sqlite"};
};

}

TEST_F(MigrationsTest, EachIsAppliedOnce)
{
    migrate(database);
    EXPECT_TRUE(std::ranges::equal(versions(), migrations(), {}, {}, &Migration::version));
    const auto first = ledger();
    EXPECT_TRUE(first[1].starts_with("2 shared documents 2")) << first[1];
    EXPECT_TRUE(first[1].ends_with(" 48 1")) << first[1];
    migrate(database);
    EXPECT_EQ(ledger(), first);
}

TEST_F(MigrationsTest, ADatabaseThatDoesNotFitIsLeftAlone)
{
    migrate(database, migrations().first(2));
    const std::pair<std::string, std::string> cases[] = {
        {"UPDATE schema_migrations SET success = 0 WHERE version = 2", "migración 2: quedó a medias"},
        {"INSERT INTO schema_migrations VALUES (9999, '', '', 1, '', 0)",
         "migración 9999: la base de datos es de una versión posterior del programa"},
        {"UPDATE schema_migrations SET checksum = X'00' WHERE version = 1",
         "migración 1: ha cambiado después de aplicarse"},
    };
    database.execute("CREATE TABLE kept AS SELECT * FROM schema_migrations");
    for (const auto& [damage, detail] : cases) {
        database.execute(damage);
        const auto before = ledger();
        EXPECT_EQ(failure(), detail);
        EXPECT_EQ(ledger(), before);
        database.execute("DELETE FROM schema_migrations");
        database.execute("INSERT INTO schema_migrations SELECT * FROM kept");
    }
    EXPECT_EQ(failure(), "");
}

TEST_F(MigrationsTest, AFailedOneLeavesNothingAndIsTriedAgain)
{
    Migration set[] = {{1, "a", "CREATE TABLE a (x)"},
                       {2, "b", "CREATE TABLE b (x); INSERT INTO c VALUES (1)"}};
    EXPECT_EQ(failure(set), "migración 2: no such table: c");
    EXPECT_EQ(versions(), std::vector{1});
    set[1].sql = "CREATE TABLE b (x)";
    migrate(database, set);
    EXPECT_EQ(versions(), (std::vector{1, 2}));
}

TEST_F(MigrationsTest, ATableCanBeMadeAnewWithoutLosingWhatRefersToIt)
{
    constexpr std::string_view REBUILD =
        "CREATE TABLE new (id TEXT PRIMARY KEY, name TEXT); INSERT INTO new (id) SELECT id FROM parent; "
        "DROP TABLE parent; ALTER TABLE new RENAME TO parent";
    const Migration set[] = {
        {1, "a",
         "CREATE TABLE parent (id TEXT PRIMARY KEY); CREATE TABLE child (id TEXT REFERENCES parent ON DELETE "
         "CASCADE); INSERT INTO parent VALUES ('p'); INSERT INTO child VALUES ('p')"},
        {2, "b", REBUILD},
        {3, "c", "DELETE FROM parent"},
    };
    EXPECT_EQ(failure(set), "migración 3: deja referencias rotas en child");
    EXPECT_EQ(versions(), (std::vector{1, 2}));
    EXPECT_EQ(database.query<std::string>("SELECT id FROM child JOIN parent USING (id)"),
              std::vector<std::string>{"p"});
    // Whoever comes afterwards is held to them as before.
    EXPECT_ANY_THROW(database.execute("INSERT INTO child VALUES ('q')"));
}

TEST_F(MigrationsTest, DecksMadeFromAPublicationAreLinkedToItsPiece)
{
    const auto* const link = std::ranges::find(migrations(), 71, &Migration::version).operator->();
    migrate(database, migrations().first(link - migrations().data()));
    database.execute("INSERT INTO identities VALUES ('i', '', NULL, '', '')");
    database.execute("INSERT INTO projects (id, identity_id, name, root_dir, created_at, updated_at) VALUES "
                     "('p', 'i', '', '', '', '')");
    for (const auto* id : {"linked", "loose"})
        database.execute(
            "INSERT INTO decks (id, project_id, title, kind, data, created_at, updated_at) VALUES "
            "(?, 'p', '', 'CAROUSEL', '{\"a\":1}', '', '')",
            id);
    database.execute("INSERT INTO publication_meta (piece_id, script_id, platform, deck_id, created_at, "
                     "updated_at) VALUES ('piece', 's', 'x', 'linked', '', '')");
    migrate(database);
    EXPECT_EQ(database.query<std::string>("SELECT COALESCE(piece_id, '-') || data FROM decks ORDER BY id"),
              (std::vector<std::string>{R"(piece{"a":1,"piece_id":"piece"})", R"(-{"a":1})"}));
}

TEST_F(MigrationsTest, WhatWasReplacedBeforeAnUpdateIsStillFound)
{
    const auto* const order = std::ranges::find(migrations(), 490, &Migration::version).operator->();
    migrate(database, migrations().first(order - migrations().data()));
    for (const auto* data : {R"({"revision":7})", "damaged"}) {
        database.execute("INSERT INTO edls VALUES (?1, 'p', 's', ?1, 'c', 'u')", data);
        database.execute("INSERT INTO replaced_states VALUES ('edl', ?1, 'u', ?1, 'r')", data);
    }
    database.execute("INSERT INTO replaced_states VALUES ('script', 's', 'u', '{\"revision\":7}', 'r')");
    migrate(database);
    EXPECT_EQ(database.query<std::string>("SELECT revision || created_at || data FROM edls ORDER BY id"),
              (std::vector<std::string>{"1cdamaged", R"(7c{"revision":7})"}));
    EXPECT_EQ(database.query<std::string>(
                  "SELECT stamp || replaced_at || snapshot FROM replaced_states ORDER BY entity_id"),
              (std::vector<std::string>{"urdamaged", R"(ur{"revision":7})", R"(7r{"revision":7})"}));
}

TEST_F(MigrationsTest, WhatWasSaidOfANoticeSilencesNothingCriticalAnyMore)
{
    const auto* const settled = std::ranges::find(migrations(), 550, &Migration::version).operator->();
    migrate(database, migrations().first(settled - migrations().data()));
    // A notice, then something critical, each with what the same decision settled elsewhere.
    for (const auto& [severity, at, audited_at] :
         {std::tuple("MEDIUM", "10", "11"), std::tuple("CRITICAL", "12", "13")}) {
        database.execute(
            "INSERT INTO privacy_memory VALUES (?1, 'GLOBAL', 'DISMISSED_FALSE_POSITIVE', NULL, ?2)",
            severity, at);
        database.execute(
            "INSERT INTO audit_events (id, schema_version, kind, at, detail) VALUES (?1, 1, "
            "'USER_APPROVED', ?2, json_object('action', 'privacy_finding_resolved', 'severity', ?1))",
            severity, audited_at);
        database.execute(
            "INSERT INTO privacy_findings VALUES (?1, 'script', 's', 'DISMISSED_FALSE_POSITIVE', "
            "'{\"severity\":\"CRITICAL\",\"resolution\":\"DISMISSED_FALSE_POSITIVE\"}', '', '')",
            severity);
        database.execute(
            "INSERT INTO privacy_finding_meta (finding_id, fingerprint, subject_type, subject_id) "
            "VALUES (?1, ?1, 'script', 's')",
            severity);
    }
    migrate(database);
    EXPECT_EQ(
        database.query<std::string>("SELECT fingerprint || scope FROM privacy_memory ORDER BY created_at"),
        (std::vector<std::string>{"MEDIUMNOTICES", "CRITICALGLOBAL"}));
    EXPECT_EQ(database.query<std::string>("SELECT id FROM privacy_findings WHERE resolution = 'PENDING' AND "
                                          "data ->> 'resolution' = 'PENDING'"),
              std::vector<std::string>{"MEDIUM"});
}

}
