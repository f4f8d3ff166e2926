#include "core/context_fixture.h"
#include "core/hash.h"
#include "core/settings.h"
#include "core/store/store.h"
#include "core/text.h"
#include "core/unfinished_folder.h"
#include "domain/projects.h"
#include "domain/records/scripts.h"
#include "domain/records/sessions.h"
#include "library/component.h"
#include "library/copies/checking.h"
#include "library/copies/fetching.h"
#include "library/copies/making.h"
#include "library/copies/restoring.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace vellamor::library
{

namespace
{

// A program with its data folder.
struct Program {
    Program() { register_component(context, router); }

    Json call(std::string_view method, const std::string& arguments = "{}")
    {
        return parse_json(router.dispatch(context, method, parse_json(arguments)));
    }

    const TemporaryFolder folder;
    AppContext context{{.data_dir = folder.path() / "datos", .secrets = std::make_shared<MemoryStore>()}};
    Router router;
};

class CopiesTest : public testing::Test
{
protected:
    // A project with a recording in its folder, and one that was made elsewhere.
    std::string fill()
    {
        old.context.folders.add_authorized_root(elsewhere.path());
        const std::string id =
            projects::create(old.context, {.name = "Sal", .description = "", .line_id = {}, .series_id = {}})
                .id;
        const std::filesystem::path root = projects::get(old.context, id).root_dir;
        write_file_atomic(root / "originales" / "a" / "film", "film");
        write_file_atomic(root / "originales" / ".trabajo" / "medio", "half");
        write_file_atomic(elsewhere.path() / "b" / "film", "other film");
        store::save(old.context, RecordingSession{.id = "a",
                                                  .project_id = id,
                                                  .title = "Amapola",
                                                  .root_dir = root / "originales" / "a"});
        store::save(old.context,
                    RecordingSession{
                        .id = "b", .project_id = id, .title = "Lejos", .root_dir = elsewhere.path() / "b"});
        write_file_atomic(old.context.paths.root / "marca" / "logo.svg", "logo");
        old.context.database.execute(
            "INSERT INTO brand_logos (id, origin, format, path, sha256, width, height, license, "
            "created_at) VALUES ('l', '', '', ?, '', 1, 1, '', '')",
            (old.context.paths.root / "marca" / "logo.svg").string());
        return id;
    }

    BackupRestoreResult restore(Program& program, const std::string& dir)
    {
        program.context.folders.add_authorized_root(dir);
        return restore_copy(program.context, {.dir = dir, .restore_media = true, .confirm = " RESTAURAR "},
                            {});
    }

    template <class Function>
    static ErrorCode refusal_of(Function&& function)
    {
        try {
            function();
        } catch (...) {
            return current_app_error().code;
        }
        return ErrorCode::INTERNAL;
    }

    const TemporaryFolder elsewhere;
    Program old;
};

}

TEST_F(CopiesTest, AFullCopyBringsTheLibraryToAnotherComputer)
{
    const std::string id = fill();
    // It can only be deleted for good from the trash, and must be in the copy that is made before.
    old.call("library.project_delete", fmt::format(R"({{"id":"{}","confirm_name":"Sal"}})", id));
    const BackupSummary copy = make_copy(old.context, {.dest_dir = {}, .include_media = true}, "copia", {});
    EXPECT_EQ(copy.files, 4);
    EXPECT_TRUE(copy.missing.empty());
    struct stat status = {};
    ASSERT_EQ(stat(copy.dir.c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0700);
    EXPECT_EQ(old.call("library.backups").as_array().size(), 1);
    EXPECT_EQ(old.call("library.backup_verify", to_json(Json{{"dir", copy.dir}})).at("passed"), true);

    std::filesystem::remove_all(elsewhere.path() / "b");
    Program other;
    settings::set(other.context.database, "egress.offline_mode", true);
    other.context.database.execute(
        "INSERT INTO consent_decisions (id, scope, task, provider, destination_host, granted, decided_at) "
        "VALUES ('mine', '', '', '', '', 0, '')");
    const BackupRestoreResult result = restore(other, copy.dir);
    EXPECT_EQ(result.media_files_copied, 3);
    EXPECT_TRUE(result.media_conflicts.empty());
    EXPECT_TRUE(result.broken.empty());

    other.call("library.project_undelete", fmt::format(R"({{"id":"{}"}})", id));
    const std::filesystem::path root = projects::get(other.context, id).root_dir;
    EXPECT_EQ(root.parent_path(), other.context.paths.projects_dir);
    for (const auto& [session, contents] :
         std::map<std::string, std::string>{{"a", "film"}, {"b", "other film"}}) {
        const std::filesystem::path folder = store::get<RecordingSession>(other.context, session).root_dir;
        EXPECT_EQ(folder, root / "originales" / session);
        EXPECT_EQ(read_file(folder / "film"), contents);
    }
    EXPECT_FALSE(std::filesystem::exists(root / "originales" / ".trabajo"));
    EXPECT_EQ(read_file(*other.context.database.query_first<std::string>("SELECT path FROM brand_logos")),
              "logo");
    // What belongs to this computer has stayed.
    EXPECT_EQ(settings::get<bool>(other.context, "egress.offline_mode"), true);
    EXPECT_TRUE(other.context.database.query_first<std::string>("SELECT id FROM consent_decisions"));

    // Once more, it finds its files where it has put them.
    EXPECT_EQ(restore(other, copy.dir).media_files_copied, 0);
    other.call("library.project_undelete", fmt::format(R"({{"id":"{}"}})", id));
    EXPECT_EQ(projects::get(other.context, id).root_dir, root.string());

    // Texts are found once, also after they are saved again.
    store::update<RecordingSession>(other.context, "a",
                                    [](RecordingSession& session) { session.duration_ns = 1; });
    EXPECT_EQ(projects::search(other.context, {.query = "amapola"}).size(), 1);
}

TEST_F(CopiesTest, ACopyBringsTheWorkAndNoHabits)
{
    fill();
    settings::set(old.context, "privacy.fingerprint_salt", std::string("salt"));
    settings::set(old.context, "library.novelties.auto_refresh", false);
    settings::set(old.context, "egress.relay_address", std::string("https://relay.example.org"));
    settings::set(old.context, "ui.plato.config", 1);
    settings::set(old.context, "transcription.mode", std::string("local"));
    const BackupSummary copy = make_copy(old.context, {}, "copia", {});
    Program other;
    settings::set(other.context, "ui.plato.config", 2);
    const BackupRestoreResult result = restore(other, copy.dir);
    EXPECT_EQ(settings::get<std::string>(other.context, "privacy.fingerprint_salt"), "salt");
    EXPECT_EQ(settings::get<int>(other.context, "ui.plato.config"), 2);
    EXPECT_FALSE(settings::get<bool>(other.context, "library.novelties.auto_refresh"));
    EXPECT_FALSE(settings::get<std::string>(other.context, "egress.relay_address"));
    // Nobody has said yet that speech may leave this computer.
    EXPECT_EQ(settings::get<std::string>(other.context, "transcription.mode"), "local");
    EXPECT_EQ(result.other_settings.size(), 2);
}

TEST_F(CopiesTest, AHostileCopyGetsNowhere)
{
    const std::string id = fill();
    const TemporaryFolder home;
    const auto change = [&](const std::filesystem::path& copy, std::string_view statement) {
        {
            Database database(copy / "vellamor.sqlite");
            database.execute(statement);
            database.query<int>("PRAGMA wal_checkpoint(TRUNCATE)");
        }
        auto manifest = from_json<BackupManifest>(read_file(copy / "manifest.json"));
        manifest.database.sha256 = sha256_file(FileHandle(copy / "vellamor.sqlite", O_RDONLY));
        write_file_atomic(copy / "manifest.json", to_json(manifest));
    };
    const BackupCreateArgs full = {.dest_dir = {}, .include_media = true};
    Program other;
    other.context.authorize_for_good(home.path());

    std::filesystem::path copy = make_copy(old.context, full, "copia", {}).dir;
    change(copy, "CREATE VIEW more AS SELECT 1");
    EXPECT_EQ(refusal_of([&] { restore(other, copy); }), ErrorCode::INTEGRITY);

    // Where the user keeps other things: the project itself, and a recording of it.
    copy = make_copy(old.context, full, "copia", {}).dir;
    std::filesystem::create_directories(home.path() / "documentos");
    change(copy, fmt::format("UPDATE projects SET root_dir = '{}'", home.path().string()));
    restore(other, copy);
    EXPECT_EQ(std::filesystem::path(projects::get(other.context, id).root_dir).parent_path(),
              other.context.paths.projects_dir);
    copy = make_copy(old.context, full, "copia", {}).dir;
    std::filesystem::create_directories(home.path() / "b");
    change(copy,
           fmt::format("UPDATE recording_sessions SET data = json_set(data, '$.root_dir', '{}/b') WHERE "
                       "id = 'b'",
                       home.path().string()));
    restore(other, copy);
    EXPECT_TRUE(std::filesystem::is_empty(home.path() / "b"));
    EXPECT_TRUE(std::filesystem::is_empty(home.path() / "documentos"));
}

TEST_F(CopiesTest, ADiskThatKnowsFewerNamesGetsOthers)
{
    const std::string id = fill();
    const std::filesystem::path root = projects::get(old.context, id).root_dir;
    const std::vector<std::string> names = {"Informe: otoño 2026?.txt", "Foto.JPG", "foto.jpg"};
    for (const std::string& name : names)
        write_file_atomic(root / "documentos" / name, name);
    const BackupSummary copy = make_copy(old.context, {.dest_dir = {}, .include_media = true}, "copia", {});
    std::set<std::string> stored;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(copy.dir)) {
        const std::string name = entry.path().filename();
        EXPECT_EQ(name.find_first_of("\"*:<>?|\\"), name.npos) << name;
        EXPECT_TRUE(stored.insert(text::lower(entry.path().string())).second) << name;
    }
    Program other;
    EXPECT_TRUE(restore(other, copy.dir).media_conflicts.empty());
    const std::filesystem::path restored = projects::get(other.context, id).root_dir;
    for (const std::string& name : names) {
        EXPECT_EQ(read_file(restored / "documentos" / name), name);
        std::filesystem::remove(root / "documentos" / name);
    }
    EXPECT_EQ(fetch_files(old.context, {}, {id, copy.dir}).copied, 3);
    EXPECT_EQ(read_file(root / "documentos" / names[0]), names[0]);
}

TEST_F(CopiesTest, FilesThatAreThereStay)
{
    const std::string id = fill();
    const BackupSummary copy = make_copy(old.context, {.dest_dir = {}, .include_media = true}, "copia", {});
    const std::filesystem::path film =
        std::filesystem::path(projects::get(old.context, id).root_dir) / "originales" / "a" / "film";
    write_file_atomic(film, "newer film");
    std::filesystem::remove(elsewhere.path() / "b" / "film");
    const BackupRestoreResult result = restore(old, copy.dir);
    EXPECT_EQ(result.media_conflicts, std::vector{film.string()});
    EXPECT_EQ(read_file(film), "newer film");
    EXPECT_EQ(read_file(elsewhere.path() / "b" / "film"), "other film");
    EXPECT_EQ(result.media_files_copied, 1);
    EXPECT_EQ(old.call("library.backups").as_array().size(), 2);
}

TEST_F(CopiesTest, ACopyThatLacksSomethingIsNone)
{
    fill();
    const auto names = [&] {
        std::vector<std::string> names;
        for (const auto& entry : std::filesystem::directory_iterator(old.context.paths.root / "copias"))
            names.push_back(entry.path().filename());
        return names;
    };
    std::stop_source stop;
    stop.request_stop();
    EXPECT_THROW(
        make_copy(old.context, {.dest_dir = {}, .include_media = true}, "copia", JobHandle(stop.get_token())),
        AppError);
    EXPECT_TRUE(names().empty());
    if (geteuid() != 0) {
        std::filesystem::permissions(elsewhere.path() / "b", std::filesystem::perms::none);
        EXPECT_ANY_THROW(make_copy(old.context, {.dest_dir = {}, .include_media = true}, "copia", {}));
        EXPECT_TRUE(names().empty());
        std::filesystem::permissions(elsewhere.path() / "b", std::filesystem::perms::owner_all);
    }

    // Projects that were linked from two disks.
    for (const char* disk : {"x", "y"}) {
        const std::string id =
            projects::create(old.context, {.name = disk, .description = "", .line_id = {}, .series_id = {}})
                .id;
        const auto root = elsewhere.path() / disk / "Uno";
        write_file_atomic(root / "originales" / "film", disk);
        old.context.database.execute("UPDATE projects SET root_dir = ? WHERE id = ?", root.string(), id);
    }
    const BackupSummary copy = make_copy(old.context, {.dest_dir = {}, .include_media = true}, "copia", {});
    EXPECT_TRUE(std::filesystem::exists(std::filesystem::path(copy.dir) / "proyectos" / "Uno-2"));

    write_file_atomic(std::filesystem::path(copy.dir) / "proyectos" / "Uno" / "originales" / "film",
                      "damaged");
    EXPECT_EQ(old.call("library.backup_verify", to_json(Json{{"dir", copy.dir}}))
                  .at("mismatched")
                  .as_array()
                  .size(),
              1);
    EXPECT_ANY_THROW(restore(old, copy.dir));
    EXPECT_EQ(projects::list(old.context, true).size(), 3);
}

TEST_F(CopiesTest, ARestoreIsAllOrNothing)
{
    fill();
    const BackupSummary copy = make_copy(old.context, {}, "copia", {});
    store::save(old.context, Script{.id = "new", .title = "Después de la copia"});
    old.context.database.execute(
        "CREATE TRIGGER full BEFORE INSERT ON recording_sessions BEGIN SELECT RAISE(FAIL, "
        "'disk full'); END");
    EXPECT_ANY_THROW(restore(old, copy.dir));
    EXPECT_TRUE(store::find<Script>(old.context, "new"));
    EXPECT_EQ(store::list_all<RecordingSession>(old.context).size(), 2);
    EXPECT_FALSE(old.context.undisturbed);
    old.context.database.execute("DROP TRIGGER full");
    restore(old, copy.dir);
    EXPECT_FALSE(store::find<Script>(old.context, "new"));
}

TEST_F(CopiesTest, ACopySaysWhatItLacksAndHoldsNoOther)
{
    const std::string id = fill();
    const std::filesystem::path root = projects::get(old.context, id).root_dir;
    for (const char* session : {"a", "b"})
        store::update<RecordingSession>(old.context, session, [](RecordingSession& session) {
            session.state = SessionState::READY_TO_EDIT;
        });
    std::filesystem::remove_all(elsewhere.path() / "b");
    const BackupCreateArgs into_project = {.dest_dir = root / "documentos", .include_media = true};
    make_copy(old.context, into_project, "copia", {});
    const BackupSummary copy = make_copy(old.context, into_project, "copia", {});
    EXPECT_EQ(copy.files, 3);
    EXPECT_EQ(to_json(copy.missing),
              to_json(std::vector<MissingMedia>{{"Sal", (elsewhere.path() / "b").string(), {"Lejos"}}}));

    // A recording without its microphone is another one.
    store::update<RecordingSession>(old.context, "a", [](RecordingSession& session) {
        session.tracks = {{.id = "m", .segments = {{.file = "film", .size_bytes = 4}, {.file = "sound"}}}};
    });
    const BackupSummary silent = make_copy(old.context, into_project, "copia", {});
    EXPECT_EQ(to_json(silent.missing.at(1)),
              to_json(MissingMedia{"Sal", (root / "originales" / "a").string(), {"Amapola"}, 1}));
    const auto check =
        from_value<BackupVerifyResult>(old.call("library.backup_verify", to_json(Json{{"dir", silent.dir}})));
    EXPECT_TRUE(check.passed);
    EXPECT_EQ(check.note, "La copia está como se hizo, pero ya entonces le faltaba algo.");

    // Nobody works in a copy.
    const auto inside = std::filesystem::path(copy.dir) / "proyectos" / root.filename();
    std::filesystem::rename(root / "originales", elsewhere.path() / "originales");
    EXPECT_EQ(
        refusal_of([&] {
            old.call("library.project_relocate", to_json(Json{{"id", id}, {"new_root", inside.string()}}));
        }),
        ErrorCode::CONFLICT);
    // But its files can be brought back from there, of which the user names the whole.
    EXPECT_EQ(fetch_files(old.context, {}, {id, copy.dir}).copied, 1);
    EXPECT_EQ(read_file(root / "originales" / "a" / "film"), "film");
}

TEST_F(CopiesTest, AfterACopyWithoutMediaOneCanGoOnRecording)
{
    const std::string id = fill();
    const std::string linked =
        projects::create(old.context, {.name = "Disco", .description = "", .line_id = {}, .series_id = {}})
            .id;
    old.context.database.execute("UPDATE projects SET root_dir = '/disco/Uno' WHERE id = ?", linked);
    const std::filesystem::path before = projects::get(old.context, id).root_dir;
    const BackupSummary copy = make_copy(old.context, {}, "copia", {});

    // Earlier copies don't say where projects lay.
    projects::default_project(old.context);
    const std::filesystem::path earlier = make_copy(old.context, {}, "copia", {}).dir;
    auto manifest = from_json<BackupManifest>(read_file(earlier / "manifest.json"));
    manifest.projects_dir.reset();
    write_file_atomic(earlier / "manifest.json", to_json(manifest));
    Program another;
    restore(another, earlier);
    EXPECT_NO_THROW(projects::folder_of(projects::get(another.context, id)));
    EXPECT_EQ(projects::get(another.context, linked).root_dir, "/disco/Uno");

    Program other;
    restore(other, copy.dir);
    const std::filesystem::path root = projects::folder_of(projects::get(other.context, id));
    EXPECT_EQ(root.parent_path(), other.context.paths.projects_dir);
    EXPECT_EQ(store::get<RecordingSession>(other.context, "a").root_dir,
              (root / "originales" / "a").string());
    EXPECT_EQ(projects::get(other.context, linked).root_dir, "/disco/Uno");

    // The old folder turns up.
    other.context.folders.add_authorized_root(before);
    EXPECT_EQ(fetch_files(other.context, {}, {id, before.string()}).copied, 1);
    EXPECT_EQ(read_file(root / "originales" / "a" / "film"), "film");
}

TEST_F(CopiesTest, ACopyOfAnEarlierVersionIsBroughtUpToDate)
{
    fill();
    const std::filesystem::path copy = make_copy(old.context, {}, "copia", {}).dir;
    const auto change_manifest = [&](const std::function<void(BackupManifest&)>& change) {
        auto manifest = from_json<BackupManifest>(read_file(copy / "manifest.json"));
        change(manifest);
        manifest.database.sha256 = sha256_file(FileHandle(copy / "vellamor.sqlite", O_RDONLY));
        write_file_atomic(copy / "manifest.json", to_json(manifest));
    };
    {
        // As it was before pieces could lie in the trash.
        Database database(copy / "vellamor.sqlite");
        for (const char* statement :
             {"DROP INDEX idx_pieces_deleted", "DROP INDEX idx_pieces_script",
              "DROP INDEX idx_projects_deleted", "ALTER TABLE content_pieces DROP COLUMN deleted_at",
              "DELETE FROM schema_migrations WHERE version = 430", "PRAGMA wal_checkpoint(TRUNCATE)"})
            database.execute(statement);
    }
    change_manifest([](BackupManifest& manifest) { std::erase(manifest.migrations, 430); });
    const std::string bytes = read_file(copy / "vellamor.sqlite");
    store::remove<RecordingSession>(old.context, "a");
    restore(old, copy);
    EXPECT_TRUE(store::find<RecordingSession>(old.context, "a"));
    EXPECT_TRUE(store::list_all<ContentPiece>(old.context).empty());
    EXPECT_EQ(read_file(copy / "vellamor.sqlite"), bytes);

    change_manifest([](BackupManifest& manifest) { manifest.migrations.push_back(99999); });
    EXPECT_EQ(refusal_of([&] { restore(old, copy); }), ErrorCode::UNSUPPORTED);
}

TEST_F(CopiesTest, WhatIsSavedWhileACopyIsRestoredIsSomewhere)
{
    fill();
    const BackupSummary copy = make_copy(old.context, {}, "copia", {});
    std::atomic<bool> has_ended = false;
    std::vector<std::string> saved;
    std::jthread writing([&] {
        while (!has_ended) {
            const std::string id = fmt::format("durante-{}", saved.size());
            store::save(old.context, Script{.id = id, .title = "Guion"});
            saved.push_back(id);
        }
    });
    const BackupRestoreResult result = restore(old, copy.dir);
    has_ended = true;
    writing.join();
    Database before(std::filesystem::path(result.safety_backup_dir) / "vellamor.sqlite");
    for (const std::string& id : saved)
        EXPECT_TRUE(store::find<Script>(old.context, id) || store::find<Script>(before, id)) << id;
}

TEST_F(CopiesTest, SavesGoOnWhileTheDatabaseIsCopied)
{
    fill();
    // Enough to take a while.
    old.context.database.execute(
        "INSERT INTO evidence_http_cache (url, status, body, fetched_at) WITH RECURSIVE "
        "n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 60) SELECT i, 200, "
        "hex(zeroblob(200000)), '' FROM n");
    std::atomic<bool> has_ended = false;
    std::jthread copying([&] {
        make_copy(old.context, {}, "copia", {});
        has_ended = true;
    });
    int saves = 0;
    for (; !has_ended; ++saves)
        store::save(old.context, Script{.id = "x", .title = "Guion"});
    EXPECT_GT(saves, 3);
}

}
