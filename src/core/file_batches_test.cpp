#include "core/file_batches.h"

#include "core/context_fixture.h"
#include "core/hash.h"

#include <fmt/format.h>

#include <thread>

namespace vellamor
{

namespace
{

class FileBatchesTest : public ContextFixture
{
protected:
    FileBatchesTest()
    {
        context.database.execute("CREATE TABLE sheets (id TEXT PRIMARY KEY, batch_id TEXT, file_name TEXT, "
                                 "path TEXT, size_bytes INTEGER, sha256 TEXT, created_at TEXT, "
                                 "kind TEXT CHECK (kind <> 'refused'))");
    }

    static NewBatchFile png(const std::string& title, const std::string& kind = "PNG")
    {
        return {.title = title, .mark = "-x", .ending = ".png", .own_columns = {{"kind", Json(kind)}}};
    }

    std::vector<std::string> entered()
    {
        return context.database.query<std::string>("SELECT file_name FROM sheets ORDER BY file_name");
    }

    // Below the project, whether or not they are hidden.
    std::vector<std::string> files() const
    {
        std::vector<std::string> names;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(project))
            if (entry.is_regular_file())
                names.push_back(entry.path().filename());
        std::ranges::sort(names);
        return names;
    }

    const std::filesystem::path project = context.paths.projects_dir / "Tos";
    const BatchRules rules{"sheets", "exportaciones/marca"};
    const BatchFolder batch{context, rules, project, "hoy r1"};
};

}

TEST_F(FileBatchesTest, AFileAndItsRowAreThereTogetherOrNotAtAll)
{
    batch.add(png("Uno"), "1");
    const BatchFile second = batch.add(png("Uno"), "22");
    EXPECT_EQ(second.path, (batch.path / "Uno-x (2).png").string());
    EXPECT_EQ(read_file(second.path), "22");
    EXPECT_EQ(second.size_bytes, 2);
    EXPECT_EQ(second.sha256, sha256("22"));
    EXPECT_EQ(failure_of([&] { batch.add(png("Tres", "refused"), "3"); }).code, ErrorCode::DATABASE);
    EXPECT_EQ(files(), (std::vector<std::string>{"Uno-x (2).png", "Uno-x.png"}));
    EXPECT_EQ(entered(), files());

    // What comes again in the place of a lost file is listed once.
    std::filesystem::remove_all(batch.path);
    batch.add(png("Uno"), "1");
    EXPECT_EQ(entered(), (std::vector<std::string>{"Uno-x (2).png", "Uno-x.png"}));
}

TEST_F(FileBatchesTest, TheNextStartFinishesWhatAKillInterrupted)
{
    const BatchFile file = batch.add(png("Uno"), "1");
    const auto arrivals = batch.path.parent_path();
    std::filesystem::rename(file.path, arrivals / (".recibiendo-" + file.id));
    write_file_atomic(arrivals / ".recibiendo-x", "half a file");
    finish_arrivals(context, rules, project);
    EXPECT_EQ(files(), std::vector<std::string>{"Uno-x.png"});
    finish_arrivals(context, rules, "/not/plugged/in");
}

TEST_F(FileBatchesTest, ABatchDoesOneThingAtATimeAndEndsOnce)
{
    OpenBatches<int> batches;
    batches.open("a", 7);
    EXPECT_EQ(failure_of([&] { batches.close("a", [](int) -> int { throw AppError::disk_full(); }); }).code,
              ErrorCode::DISK_FULL);
    std::atomic<int> busy = 0;
    std::atomic<int> ends = 0;
    {
        std::vector<std::jthread> threads;
        for (int count = 0; count < 4; ++count)
            threads.emplace_back([&] {
                const AppError failure = failure_of([&] {
                    batches.close("a", [&](int details) {
                        EXPECT_EQ(++busy, 1);
                        std::this_thread::sleep_for(std::chrono::milliseconds(5));
                        --busy;
                        return details;
                    });
                });
                ends += failure.message.empty();
            });
    }
    EXPECT_EQ(ends, 1);
    EXPECT_EQ(failure_of([&] { batches.use("a", [](int details) { return details; }); }).message,
              "No se ha encontrado: lote de exportación");
}

}
