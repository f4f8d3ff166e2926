#pragma once

#include "core/error.h"
#include "core/store/database.h"
#include "core/uploads.h"

namespace vellamor
{

class AppContext;

// Where a component keeps files that belong together, such as the images of one export.
struct BatchRules {
    // Has a row for each file: the members of BatchFile, and columns of the component's own.
    std::string_view table;
    // Below a project's folder. Each batch has a folder in there.
    std::string_view folder;
};

struct BatchFile {
    std::string id;
    std::string batch_id;
    std::string file_name;
    std::string path;
    std::uint64_t size_bytes = 0;
    std::string sha256;
    std::string created_at;
};

struct NewBatchFile {
    // Its name is made of these: "Portada", "-BORRADOR", ".png".
    std::string title;
    std::string_view mark;
    std::string_view ending;
    std::vector<Cell> own_columns;
    // What else the transaction does that enters it.
    std::function<void(Transaction& transaction, const BatchFile& file)> also;
};

// A folder into which files come one after another. None is there without its row, whatever fails; a kill
// leaves neither behind, or the next start puts the file in its place.
class BatchFolder
{
public:
    // Makes it. The name may have several parts: "Tos/2026-03-05 10.41.07 r12".
    BatchFolder(AppContext& context, const BatchRules& rules, const std::filesystem::path& project,
                const std::filesystem::path& name);

    // Replaces nothing: a second "Portada.png" becomes "Portada (2).png".
    BatchFile add(const NewBatchFile& file, const ReceivedFile& received) const;
    BatchFile add(const NewBatchFile& file, std::string_view bytes) const;

    const std::string id;
    const std::filesystem::path path;

private:
    using Write = std::function<void(const FileHandle&)>;

    BatchFile add(const NewBatchFile& file, const std::string& sha256, const Write& write) const;

    AppContext& context;
    const BatchRules rules;
    const std::filesystem::path project;
};

// "2026-03-05 10.41.07 r12", of now.
std::string batch_name(std::uint32_t revision);

// What a kill has left of files on their way, in one project. Only to be called while none comes.
void finish_arrivals(AppContext& context, const BatchRules& rules, const std::filesystem::path& project);

// The batches of a component that still receive files. They end with the program.
//
//     const std::string id = batches.open(folder.id, SheetBatch{…});
//     batches.use(id, [&](const SheetBatch& batch) { return batch.folder.add(…); });
//     batches.close(id, [&](const SheetBatch& batch) { return batch.folder.add(manifest); });
template <class Batch>
class OpenBatches
{
public:
    void open(const std::string& id, Batch batch)
    {
        const std::lock_guard lock(mutex);
        batches.emplace(id, std::make_shared<Entry>(std::move(batch)));
    }

    // One thing at a time is done with a batch: whoever comes meanwhile waits.
    template <class Work>
    auto use(const std::string& id, const Work& work)
    {
        const std::shared_ptr<Entry> entry = find(id);
        const WriterQueue::Turn turn(entry->queue);
        // It may have been closed before this one's turn came.
        find(id);
        return work(std::as_const(entry->batch));
    }

    // The last thing that is done with it. When it fails, the batch stays open.
    template <class Work>
    auto close(const std::string& id, const Work& work)
    {
        return use(id, [&](const Batch& batch) {
            auto result = work(batch);
            const std::lock_guard lock(mutex);
            batches.erase(id);
            return result;
        });
    }

private:
    struct Entry {
        explicit Entry(Batch batch) : batch(std::move(batch)) {}

        const Batch batch;
        WriterQueue queue;
    };

    std::shared_ptr<Entry> find(const std::string& id)
    {
        const std::lock_guard lock(mutex);
        const auto found = batches.find(id);
        if (found == batches.end())
            throw AppError::not_found("lote de exportación");
        return found->second;
    }

    std::mutex mutex;
    std::map<std::string, std::shared_ptr<Entry>> batches;
};

}
