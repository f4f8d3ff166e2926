#include "core/context.h"
#include "core/store/history.h"
#include "core/store/store.h"
#include "core/temporary_folder.h"
#include "domain/projects.h"
#include "domain/records/claims.h"
#include "domain/records/scripts.h"

#include <gtest/gtest.h>
#include <sqlite3.h>

#include <csignal>
#include <sys/wait.h>
#include <unistd.h>

namespace vellamor
{

namespace
{

AppContext::Options options_for(const std::filesystem::path& folder)
{
    return {.data_dir = folder, .secrets = std::make_shared<MemoryStore>()};
}

int commits_to_live = 0;

// Between two commits is where something could be left half-written.
int die_in_time(void*)
{
    if (--commits_to_live == 0)
        kill(getpid(), SIGKILL);
    return 0;
}

int watch(sqlite3* database, const char**, const sqlite3_api_routines*)
{
    sqlite3_commit_hook(database, die_in_time, nullptr);
    return SQLITE_OK;
}

void work(const std::filesystem::path& folder)
{
    AppContext context(options_for(folder));
    const Project project = projects::default_project(context);
    projects::update(context, project.id, {.name = "Rápidas"});
    projects::create(context, {.name = "Otro"});
    const Script script{.id = "a", .title = "Guion"};
    context.database.write([&](Transaction& transaction) {
        store::save(context, transaction, script);
        store::keep_version<Script>(transaction, "a", "");
    });
    store::save(context, Claim{.id = "a", .text = "Uno"});
    store::save(context, Claim{.id = "a", .text = "Dos"});
    store::save(context, ContentPiece{.id = "a", .project_id = project.id, .title = "Pieza"});
    store::remove<Claim>(context, "a");
    store::remove<ContentPiece>(context, "a");
}

// Says whether it was killed; otherwise it came to its end.
bool killed_at_commit(int commit, const std::filesystem::path& folder)
{
    const pid_t child = fork();
    if (child == 0) {
        commits_to_live = commit;
        sqlite3_auto_extension(reinterpret_cast<void (*)()>(watch));
        try {
            work(folder);
        } catch (...) {
            _exit(1);
        }
        _exit(0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_TRUE(WIFSIGNALED(status) || WEXITSTATUS(status) == 0) << "the child failed";
    return WIFSIGNALED(status);
}

// What was written without its other half.
std::vector<std::string> halves(AppContext& context)
{
    std::vector<std::string> found = context.database.query<std::string>(
        "WITH things AS (SELECT 'script' AS type, id, data ->> 'title' AS title FROM scripts UNION ALL "
        "SELECT 'claim', id, data ->> 'text' FROM claims UNION ALL SELECT 'piece', id, title FROM "
        "content_pieces UNION ALL SELECT 'project', id, name FROM projects), entries AS (SELECT entity_type, "
        "entity_id, title FROM search_index) "
        "SELECT 'not in the index: ' || type FROM (SELECT * FROM things EXCEPT SELECT * FROM entries) "
        "UNION ALL SELECT 'only in the index: ' || entity_type FROM (SELECT * FROM entries EXCEPT SELECT * "
        "FROM things) "
        "UNION ALL SELECT 'script without its version' FROM scripts WHERE data IS NOT (SELECT snapshot FROM "
        "entity_history WHERE entity_id = scripts.id ORDER BY version DESC LIMIT 1) "
        "UNION ALL SELECT 'default project' FROM settings WHERE key = 'core.default_project_id' AND NOT "
        "EXISTS (SELECT 1 FROM projects WHERE id = value ->> '$') "
        "UNION ALL SELECT 'identities' WHERE (SELECT count(*) FROM identities) > 1 "
        "UNION ALL SELECT integrity_check FROM pragma_integrity_check WHERE integrity_check <> 'ok'");
    for (const Project& project : projects::list(context, true))
        if (!std::filesystem::exists(std::filesystem::path(project.root_dir) / "documentos"))
            found.push_back("project without folders");
    return found;
}

}

TEST(KilledProgram, LeavesNothingHalfWritten)
{
    const TemporaryFolder folder;
    const auto fresh = folder.path() / "fresh";
    EXPECT_TRUE(killed_at_commit(20, fresh)) << "in the middle of the migrations";
    {
        AppContext context(options_for(fresh));
        EXPECT_EQ(halves(context), std::vector<std::string>());
    }
    bool killed = true;
    for (int commit = 1; killed; ++commit) {
        const auto copy = folder.path() / std::to_string(commit);
        std::filesystem::copy(fresh, copy, std::filesystem::copy_options::recursive);
        killed = killed_at_commit(commit, copy);
        AppContext context(options_for(copy));
        EXPECT_EQ(halves(context), std::vector<std::string>()) << commit;
        EXPECT_TRUE(killed || commit > 9);
    }
}

}
