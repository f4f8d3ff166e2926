#include "domain/projects.h"

#include "core/context_fixture.h"
#include "core/settings.h"
#include "core/store/search_index.h"
#include "core/store/store.h"
#include "core/unfinished_folder.h"
#include "domain/records/scripts.h"
#include "domain/records/sessions.h"
#include "domain/records/sources.h"

#include <fcntl.h>

#include <set>
#include <thread>

namespace vellamor::projects
{

namespace
{

class ProjectsTest : public ContextFixture
{
protected:
    std::set<std::string> folders() const
    {
        std::set<std::string> names;
        for (const auto& entry : std::filesystem::directory_iterator(context.paths.projects_dir))
            names.insert(entry.path().filename());
        return names;
    }

    void trash(const Project& project)
    {
        context.database.execute("UPDATE projects SET deleted_at = 'x' WHERE id = ?", project.id);
    }

    std::size_t found(const std::string& query) { return search(context, {.query = query}).size(); }
};

}

TEST_F(ProjectsTest, SimultaneousFirstCallsAgree)
{
    std::mutex mutex;
    std::set<std::string> identities;
    std::set<std::string> projects;
    {
        std::vector<std::jthread> threads;
        for (int index = 0; index < 20; ++index)
            threads.emplace_back([&, index] {
                // As the page does, in either order.
                std::string project = index % 2 ? default_project(context).id : "";
                const std::string identity = current_identity(context).id;
                project = default_project(context).id;
                const std::lock_guard lock(mutex);
                identities.insert(identity);
                projects.insert(project);
            });
    }
    EXPECT_EQ(identities.size(), 1);
    EXPECT_EQ(context.database.query_first<int>("SELECT count(*) FROM identities"), 1);
    EXPECT_EQ(context.database.query_first<int>("SELECT count(*) FROM projects"), 1);
    EXPECT_EQ(found("sesiones rapidas"), 1);
    const std::string id = *projects.begin();
    EXPECT_EQ(folders(), std::set<std::string>{"Sesiones rápidas [" + id.substr(28) + "]"});
}

TEST_F(ProjectsTest, ANewProjectHasItsFolders)
{
    const Project project = create(context, {.name = "  A/B ", .description = "Sobre el sueño"});
    EXPECT_EQ(to_json(project), to_json(get(context, project.id)));
    EXPECT_EQ(project.name, "A/B");
    EXPECT_EQ(project.identity_id, current_identity(context).id);
    EXPECT_EQ(project.root_dir, context.paths.projects_dir / ("A-B [" + project.id.substr(28) + "]"));
    for (const auto* name : {"originales", "proxies", "derivados", "exportaciones", "documentos"})
        EXPECT_TRUE(std::filesystem::is_directory(std::filesystem::path(project.root_dir) / name));
    EXPECT_EQ(found("sueno"), 1);

    EXPECT_THROW(create(context, {.name = " \t\u00A0"}), AppError);
    EXPECT_EQ(folders().size(), 1);
}

TEST_F(ProjectsTest, AnUpdateChangesWhatItNames)
{
    context.database.execute("INSERT INTO editorial_lines VALUES ('l', NULL, '{}', '', '')");
    const Project before = create(context, {.name = "Uno", .description = "d", .line_id = "l"});
    Project after = update(context, before.id, {.name = " Dos ", .tags = {{"x"}}, .archived = true});
    EXPECT_EQ(after.name, "Dos");
    EXPECT_EQ(after.root_dir, before.root_dir);
    EXPECT_EQ(after.line_id, "l");
    EXPECT_EQ(to_json(after), to_json(get(context, before.id)));
    EXPECT_EQ(found("uno"), 0);
    EXPECT_EQ(found("dos"), 1);
    EXPECT_TRUE(list(context, false).empty());
    EXPECT_EQ(list(context, true).size(), 1);
    EXPECT_EQ(update(context, before.id, {.line_id = ""}).line_id, std::nullopt);

    EXPECT_THROW(update(context, before.id, {.name = " ", .archived = false}), AppError);
    EXPECT_TRUE(get(context, before.id).archived);
    EXPECT_THROW(update(context, "x", {.name = " "}), AppError);
}

TEST_F(ProjectsTest, UpdatesAtTheSameMomentKeepEachOther)
{
    const std::string id = create(context, {.name = "Uno"}).id;
    for (int round = 0; round < 20; ++round) {
        const std::string name = std::to_string(round);
        const bool archived = round % 2;
        {
            const std::jthread renaming([&] { update(context, id, {.name = name}); });
            const std::jthread archiving([&] { update(context, id, {.archived = archived}); });
        }
        const Project project = get(context, id);
        EXPECT_EQ(project.name, name);
        EXPECT_EQ(project.archived, archived);
    }
}

TEST_F(ProjectsTest, TheTrashHidesAProjectAndAllThatIsFoundInIt)
{
    const Project project = create(context, {.name = "Sueño"});
    store::save(context, Script{.id = "g", .project_id = project.id, .title = "Dormir"});
    store::save(context, SourceRecord{.id = "s", .title = "Dormir"});
    EXPECT_EQ(found("dormir"), 2);
    trash(project);
    EXPECT_THROW(get(context, project.id), AppError);
    EXPECT_TRUE(list(context, true).empty());
    EXPECT_EQ(found("dormir"), 1);
    context.database.execute("UPDATE projects SET deleted_at = NULL");
    EXPECT_EQ(found("dormir"), 2);
    EXPECT_EQ(found("sueño"), 1);
}

TEST_F(ProjectsTest, OnlyAMissingDefaultProjectIsReplaced)
{
    const Project first = default_project(context);
    trash(first);
    const Project second = default_project(context);
    EXPECT_NE(second.id, first.id);
    for (const auto* damaged : {"[", "{}", "[1]", "null"}) {
        context.database.execute("UPDATE projects SET tags = ? WHERE id = ?", damaged, second.id);
        EXPECT_EQ(default_project(context).id, second.id) << damaged;
    }
    context.database.execute("UPDATE projects SET status = '?' WHERE id = ?", second.id);
    EXPECT_NE(default_project(context).id, second.id);
    settings::set(context.database, "core.default_project_id", 5);
    EXPECT_NE(default_project(context).id, second.id);
    EXPECT_EQ(folders().size(), 4);

    context.database.execute("ALTER TABLE projects RENAME COLUMN deleted_at TO gone");
    EXPECT_THROW(default_project(context), std::exception);
    EXPECT_EQ(folders().size(), 4);
}

TEST_F(ProjectsTest, TheOldestIdentityIsTheCurrentOne)
{
    EXPECT_EQ(update_identity(context, "Ana", "0000-0001").orcid_id, "0000-0001");
    context.database.execute("INSERT INTO identities VALUES ('x', 'Eva', NULL, '2000', '2000')");
    EXPECT_EQ(update_identity(context, "Eva Gil", {}).id, "x");
    EXPECT_EQ(current_identity(context).display_name, "Eva Gil");
    EXPECT_EQ(context.database.query<std::string>("SELECT display_name FROM identities ORDER BY 1"),
              (std::vector<std::string>{"Ana", "Eva Gil"}));
}

TEST(FolderName, SuitsEveryFileSystem)
{
    const auto repeated = [](std::string_view text, int times) {
        std::string result;
        while (times-- > 0)
            result += text;
        return result;
    };
    const std::pair<std::string, std::string> cases[] = {
        {"", "sin-titulo"},
        {"...", "sin-titulo"},
        {"\u202Efdp.\u202Cinforme", "fdp. informe"},
        {" . a.b . ", "a.b"},
        {"a/b:c", "a-b-c"},
        {"¿Qué? <b>\"x\"|*\\", "¿Qué- -b--x----"},
        {std::string("a\0b", 3), "a-b"},
        {"a\tb\n\u00A0 c\u0085d", "a b c d"},
        {repeated("ñ", 130), repeated("ñ", 120)},
        {repeated("a", 119) + " bc", repeated("a", 119) + " "},
        // 120 of these would be more bytes than a name may have.
        {repeated("😀", 100), repeated("😀", 60)},
    };
    for (const auto& [title, name] : cases)
        EXPECT_EQ(folder_name(title), name) << title;
}

TEST_F(ProjectsTest, AFolderThatOnlyHasItsNameIsNotTheProjects)
{
    const Project project = create(context, {.name = "Uno"});
    const std::filesystem::path root = project.root_dir;
    const auto disk = context.paths.root / "disco";
    std::filesystem::rename(root, disk);
    // As it was made by itself where a disk had been taken out.
    std::filesystem::create_directories(root / "derivados" / "s");
    EXPECT_THROW(folder_of(project), AppError);
    std::filesystem::remove_all(root);
    // Another project's, on another disk.
    std::filesystem::rename(create(context, {.name = "Dos"}).root_dir, root);
    EXPECT_THROW(folder_of(project), AppError);
    std::filesystem::remove_all(root);

    // One that was made before there were marks gets its own, and is known without it.
    std::filesystem::rename(disk, root);
    for (const auto& entry : std::filesystem::directory_iterator(root))
        if (entry.is_regular_file())
            std::filesystem::remove(entry);
    EXPECT_EQ(folder_of(project), root);
    mark_folders(context);
    std::filesystem::remove_all(root / "originales");
    std::filesystem::remove_all(root / "documentos");
    EXPECT_EQ(folder_of(project), root);
}

TEST_F(ProjectsTest, NoEmptyFoldersStayOfWhatWasNeverStored)
{
    const Project kept = create(context, {.name = "Uno"});
    const auto only_the_kept = std::set{std::filesystem::path(kept.root_dir).filename().string()};
    context.database.execute(
        "CREATE TRIGGER full BEFORE INSERT ON projects BEGIN SELECT RAISE(FAIL, 'full'); END");
    EXPECT_ANY_THROW(create(context, {.name = "Dos"}));
    EXPECT_EQ(folders(), only_the_kept);

    // As a killed program leaves them. What holds a file is not ours to delete.
    const auto abandoned = context.paths.projects_dir / "Tres [12345678]";
    std::filesystem::create_directories(abandoned / "originales");
    const auto foreign = context.paths.projects_dir / "Fotos";
    write_file_atomic(foreign / "originales" / "a.jpg", "a");
    remove_abandoned_folders(context);
    EXPECT_FALSE(std::filesystem::exists(abandoned));
    EXPECT_TRUE(std::filesystem::exists(foreign / "originales" / "a.jpg"));
    EXPECT_TRUE(std::filesystem::exists(kept.root_dir + "/originales"));
}

// With a project in the data folder and one on a disk, both of which were recorded in.
class MovedLibrary : public testing::Test
{
protected:
    MovedLibrary()
    {
        AppContext context({.data_dir = before});
        const Project project = create(context, {.name = "Sal"});
        own = project.id;
        context.authorize_for_good(disk.path());
        linked = create(context, {.name = "Disco"}).id;
        context.database.execute("UPDATE projects SET root_dir = ? WHERE id = ?", disk.path().string(),
                                 linked);
        mark_folder(linked, disk.path());
        const std::filesystem::path root = project.root_dir;
        write_file_atomic(root / "originales" / "a" / "film", "film");
        store::save(
            context,
            RecordingSession{.id = "a", .project_id = own, .root_dir = (root / "originales" / "a").string()});
        context.authorize_for_good(root / "exportaciones");
        write_file_atomic(before / "proyectos" / ".medio" / "film", "half a film");
        settings::set(context, std::string(UNFINISHED_FOLDERS),
                      std::vector{(before / "proyectos" / ".medio").string()});
    }

    // Whatever is made from now on lies there too.
    void expect_whole(const std::filesystem::path& place)
    {
        AppContext context({.data_dir = place});
        const std::filesystem::path root = folder_of(get(context, own));
        EXPECT_EQ(root.parent_path(), place / "proyectos");
        const std::filesystem::path session = store::get<RecordingSession>(context, "a").root_dir;
        EXPECT_EQ(read_file(context.folders.open(session / "film", O_RDONLY)), "film");
        EXPECT_EQ(folder_of(get(context, linked)), disk.path());
        for (const auto& folder : context.folders.allowed_roots())
            EXPECT_TRUE(is_within(folder, place) || folder == disk.path()) << folder;
        EXPECT_FALSE(std::filesystem::exists(place / "proyectos" / ".medio"));
    }

    const TemporaryFolder folder;
    const TemporaryFolder disk;
    const std::filesystem::path before = folder.path() / "antes";
    const std::filesystem::path after = folder.path() / "después";
    std::string own;
    std::string linked;
};

TEST_F(MovedLibrary, FindsAllThatCameAlong)
{
    std::filesystem::rename(before, after);
    expect_whole(after);
    std::filesystem::rename(after, before);
    expect_whole(before);
}

TEST_F(MovedLibrary, LeavesTheOneAloneFromWhichItWasCopied)
{
    std::filesystem::copy(before, after, std::filesystem::copy_options::recursive);
    expect_whole(after);
    EXPECT_TRUE(std::filesystem::exists(before / "proyectos" / ".medio"));
    expect_whole(before);
}

TEST_F(MovedLibrary, MayBeOfAnEarlierVersion)
{
    const auto make_earlier = [](const std::filesystem::path& place) {
        Database database(place / "vellamor.sqlite");
        database.execute("DELETE FROM settings WHERE key = 'core.data_folder'");
        database.execute("DELETE FROM schema_migrations WHERE version = 600");
    };
    make_earlier(before);
    std::filesystem::copy(before, after, std::filesystem::copy_options::recursive);
    expect_whole(after);
    std::filesystem::remove_all(after);
    std::filesystem::rename(before, after);
    expect_whole(after);
    // Nothing has moved but that project.
    make_earlier(after);
    const auto elsewhere = disk.path() / "proyectos" / "Sal";
    {
        Database database(after / "vellamor.sqlite");
        database.execute("DELETE FROM projects WHERE id <> ?", own);
        database.execute("UPDATE projects SET root_dir = ?", elsewhere.string());
    }
    mark_folder(own, elsewhere);
    AppContext context({.data_dir = after});
    EXPECT_EQ(get(context, own).root_dir, elsewhere);
}

TEST_F(ProjectsTest, AMarkLetsTheProgramInOnlyWhereARecordLeadsThere)
{
    const TemporaryFolder disk;
    const Project project = create(context, {.name = "Disco"});
    context.database.execute("UPDATE projects SET root_dir = ? WHERE id = ?", disk.path().string(),
                             project.id);
    std::filesystem::create_directory(disk.path() / "documentos");
    const auto is_open = [&] { return context.folders.allowed_roots().size() > 1; };
    // A record from elsewhere may lead anywhere.
    mark_folders(context);
    open_marked_folders(context, context.database);
    EXPECT_FALSE(is_open());
    mark_folder("another", disk.path());
    open_marked_folders(context, context.database);
    EXPECT_FALSE(is_open());
    mark_folder(project.id, disk.path());
    open_marked_folders(context, context.database);
    EXPECT_TRUE(is_open());
}

}
