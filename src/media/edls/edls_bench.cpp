#include "core/bench.h"
#include "core/id.h"
#include "core/store/store.h"
#include "core/temporary_folder.h"
#include "domain/records/sessions.h"
#include "domain/timeline/edits.h"
#include "media/edls/storage.h"

#include <fmt/format.h>
#include <sqlite3.h>

namespace vellamor::media
{

namespace
{

constexpr std::int64_t SECOND = 1'000'000'000;

EditDecisionList long_list()
{
    EditDecisionList edl = {.id = "e", .piece_id = "p", .session_id = "s", .width = 1080, .height = 1920};
    timeline::track_of(edl, EdlTrackKind::AUDIO).items = {
        timeline::new_item({0, 2'000 * SECOND}, MediaItem{.track_id = "t", .source = {0, 2'000 * SECOND}})};
    EdlTrack& subtitles = timeline::track_of(edl, EdlTrackKind::SUBTITLES);
    for (std::int64_t second = 1; second < 2'000; ++second)
        subtitles.items.push_back(
            timeline::new_item({second * SECOND, (second + 1) * SECOND},
                               SubtitleItem{"Dormir menos de seis horas\nsube la tensión"}));
    return edl;
}

// The same two texts in the same two tables, through sqlite3 itself.
class BareLists
{
public:
    explicit BareLists(const std::filesystem::path& file)
    {
        sqlite3_open(file.c_str(), &database);
        run("PRAGMA synchronous = NORMAL");
        prepare("INSERT INTO edls (id, piece_id, session_id, data, created_at, updated_at) VALUES ('e', 'p', "
                "'s', ?1, "
                "'', '') ON CONFLICT (id) DO UPDATE SET data = excluded.data",
                list);
        prepare(
            "INSERT INTO entity_history (id, entity_type, entity_id, version, summary, snapshot, created_at) "
            "VALUES (?2, 'edl', 'e', 1, '', ?1, '')",
            version);
    }

    ~BareLists()
    {
        sqlite3_finalize(list);
        sqlite3_finalize(version);
        sqlite3_close(database);
    }

    BareLists(const BareLists&) = delete;
    BareLists& operator=(const BareLists&) = delete;

    void save(const std::string& text)
    {
        run("BEGIN IMMEDIATE");
        step(list, text);
        step(version, text);
        run("COMMIT");
    }

private:
    void prepare(const char* sql, sqlite3_stmt*& statement)
    {
        if (sqlite3_prepare_v2(database, sql, -1, &statement, nullptr) != SQLITE_OK)
            throw std::runtime_error(sqlite3_errmsg(database));
    }

    void run(const char* sql)
    {
        if (sqlite3_exec(database, sql, nullptr, nullptr, nullptr) != SQLITE_OK)
            throw std::runtime_error(sqlite3_errmsg(database));
    }

    void step(sqlite3_stmt* statement, const std::string& text)
    {
        const std::string id = new_id();
        sqlite3_bind_text(statement, 1, text.data(), static_cast<int>(text.size()), SQLITE_STATIC);
        sqlite3_bind_text(statement, 2, id.data(), static_cast<int>(id.size()), SQLITE_STATIC);
        if (sqlite3_step(statement) != SQLITE_DONE || sqlite3_reset(statement) != SQLITE_OK)
            throw std::runtime_error(sqlite3_errmsg(database));
    }

    sqlite3* database = nullptr;
    sqlite3_stmt* list = nullptr;
    sqlite3_stmt* version = nullptr;
};

const Bench
    storing("edls: a list of 2,000 items with its version, beside the same texts through bare sqlite3", [] {
        const TemporaryFolder folder;
        const TemporaryFolder bare_folder;
        AppContext context({.data_dir = folder.path(), .secrets = std::make_shared<MemoryStore>()});
        const AppContext yardstick(
            {.data_dir = bare_folder.path(), .secrets = std::make_shared<MemoryStore>()});
        BareLists bare(yardstick.paths.db_path);
        store::save(context, RecordingSession{.id = "s",
                                              .tracks = {{.id = "t",
                                                          .kind = TrackKind::MICROPHONE,
                                                          .segments = {{.end_ns = 2'000 * SECOND}}}}});
        const EditDecisionList edl = long_list();
        const std::string text = to_json(edl);
        compare(
            "store",
            [&] {
                context.database.write(
                    [&](Transaction& transaction) { store_list(context, transaction, edl, "Edición"); });
            },
            [&] { bare.save(text); }, 3, 20);
        // Writes the list and what it replaces, which are as long as a list and its version.
        EdlSaveArgs edited = {store::get<EditDecisionList>(context, "e"), "Edición"};
        compare(
            "while somebody edits", [&] { edited.edl = save_list(context, edited); },
            [&] { bare.save(text); }, 3, 20);
    });

}

}
