#include "core/bench.h"
#include "core/id.h"
#include "core/store/bare_database_fixture.h"
#include "core/store/store.h"
#include "domain/projects.h"
#include "domain/records/scripts.h"
#include "domain/records/sessions.h"
#include "library/component.h"
#include "library/copies/making.h"

#include <fmt/format.h>

namespace vellamor::library
{

namespace
{

// What somebody has who has worked with the program for years.
void fill(AppContext& context)
{
    std::vector<Project> projects;
    const std::string identity = projects::current_identity(context.database).id;
    context.database.write([&](Transaction& transaction) {
        for (int number = 0; number < 300; ++number) {
            Project project = {.id = new_id(),
                               .identity_id = identity,
                               .name = fmt::format("Proyecto {}", number),
                               .root_dir = fmt::format("/none/{}", number)};
            store::save(context, transaction, project);
            projects.push_back(std::move(project));
        }
        for (int number = 0; number < 5000; ++number)
            store::save(context, transaction,
                        ContentPiece{.id = new_id(),
                                     .project_id = projects[number % 300].id,
                                     .title = fmt::format("Colesterol y estatinas {}", number),
                                     .status = static_cast<WorkflowStatus>(number % 9),
                                     .tags = {"estatinas", "corazón"}});
        RecordingSession session = {.state = SessionState::READY_TO_EDIT, .tracks = {{.id = "t"}}};
        for (std::uint32_t index = 0; index < 300; ++index)
            session.tracks[0].segments.push_back(
                {.index = index, .file = "r01_000000.mkv", .sha256 = std::string(64, 'a')});
        for (int number = 0; number < 2000; ++number) {
            session.id = new_id();
            session.project_id = projects[number % 300].id;
            session.title = fmt::format("Estatinas, toma {}", number);
            store::save(context, transaction, session);
        }
    });
}

struct Library : BenchData {
    Library()
    {
        register_component(context, router);
        fill(context);
    }

    std::function<void()> calls(const std::string& method, const std::string& arguments = "{}")
    {
        return [this, method, arguments = parse_json(arguments)] {
            router.dispatch(context, method, arguments);
        };
    }

    // The same rows, as SQLite gives them.
    std::function<void()> reads(const std::vector<std::string>& statements)
    {
        std::vector<std::shared_ptr<BareStatement>> prepared;
        for (const std::string& sql : statements)
            prepared.push_back(std::make_shared<BareStatement>(bare.get(), sql));
        return [prepared] {
            for (const auto& statement : prepared)
                statement->run();
        };
    }

    Router router;
};

const Bench views(
    "library: 300 projects, 5,000 pieces and 2,000 recordings, beside the same rows through bare sqlite3",
    [] {
        Library library;
        const std::string counts = "SELECT project_id, count(*) FROM {} GROUP BY project_id";
        compare("home", library.calls("library.home", R"({"today":"2026-03-01"})"),
                library.reads(
                    {"SELECT data FROM recording_sessions WHERE state = 'READY_TO_EDIT' ORDER BY updated_at "
                     "DESC, id DESC LIMIT 8",
                     "SELECT * FROM content_pieces WHERE status IN ('SCRIPT', 'EDITING') ORDER BY updated_at "
                     "DESC, id DESC LIMIT 12",
                     "SELECT * FROM projects", "SELECT count(*) FROM content_pieces",
                     "SELECT count(*) FROM recording_sessions",
                     "SELECT session_id, count(*) FROM content_pieces GROUP BY session_id"}),
                3);
        compare("tree", library.calls("library.tree"),
                library.reads({"SELECT * FROM projects ORDER BY updated_at DESC",
                               fmt::format(fmt::runtime(counts), "content_pieces"),
                               fmt::format(fmt::runtime(counts), "scripts"),
                               fmt::format(fmt::runtime(counts), "recording_sessions")}),
                3);
        compare("board", library.calls("library.kanban"),
                library.reads({"SELECT * FROM content_pieces ORDER BY updated_at DESC, id DESC",
                               "SELECT * FROM projects"}),
                3);
        compare(
            "search", library.calls("library.search", R"({"query":"estatinas","limit":60})"),
            library.reads(
                {"SELECT entity_type, entity_id, project_id, title, snippet(search_index, 4, '‹', '›', '…', "
                 "12) "
                 "FROM search_index WHERE search_index MATCH '\"estatinas\"*' ORDER BY bm25(search_index, 0, "
                 "0, 0, 5.0, 1.0) LIMIT 60"}),
            3);
    });

const Bench copying("copies: 2 GB of recordings, beside cp, sync and sha256sum", [] {
    Library library;
    const Project project = projects::create(
        library.context, {.name = "Grande", .description = "", .line_id = {}, .series_id = {}});
    const std::string noise = random_hex(1 << 19);
    for (int file = 0; file < 1000; ++file)
        write_file_atomic(std::filesystem::path(project.root_dir) / "originales" / "toma" /
                              std::to_string(file),
                          noise + noise);
    const auto target = library.folder.path() / "cp";
    const std::string yardstick =
        fmt::format("cp -r '{0}' '{1}' && sync && find '{1}' -type f -exec sha256sum {{}} + "
                    ">/dev/null",
                    library.context.paths.projects_dir.string(), target.string());
    compare(
        "a full copy",
        [&] {
            std::filesystem::remove_all(
                make_copy(library.context, {.dest_dir = {}, .include_media = true}, "copia", {}).dir);
        },
        [&] {
            if (std::system(yardstick.c_str()) != 0)
                throw std::runtime_error("cp has failed");
            std::filesystem::remove_all(target);
        },
        1, 3);

    const auto save = [&] { store::save(library.context, Script{.id = "x", .title = "Guion"}); };
    const double alone = best_ms(save, 200);
    std::atomic<bool> has_ended = false;
    std::jthread copy([&] {
        while (!has_ended)
            std::filesystem::remove_all(
                make_copy(library.context, {.dest_dir = {}, .include_media = true}, "copia", {}).dir);
    });
    const double meanwhile = best_ms(save, 200);
    has_ended = true;
    compare("a save meanwhile, beside one that is alone", meanwhile, alone, 1.5);
});

}

}
