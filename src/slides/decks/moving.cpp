#include "slides/decks/moving.h"

#include "core/hash.h"
#include "core/store/store.h"
#include "core/time.h"
#include "core/unfinished_folder.h"
#include "domain/records/decks.h"
#include "domain/services/deck_moves.h"
#include "slides/decks/contents.h"
#include "slides/decks/decks.h"
#include "slides/images/images.h"

#include <boost/algorithm/string/replace.hpp>
#include <fmt/format.h>

#include <fcntl.h>

#include <set>

namespace vellamor::slides
{

namespace
{

struct ExportedFile {
    std::string id;
    std::string path;
};
RECORD(ExportedFile, id, path)

// How a text stands in JSON.
struct Renamed {
    std::string before;
    std::string now;
};

class Move
{
public:
    Move(AppContext& context, std::vector<std::string> decks, const std::string& project_id)
        : context(context), decks(std::move(decks)), project_id(project_id),
          folder(folder_of_project(context, project_id))
    {
        for (const std::string& deck : this->decks) {
            copy_pictures(deck);
            copy_exports(deck);
        }
    }

    void finish(Transaction& transaction)
    {
        for (const std::string& id : decks)
            if (const auto data =
                    transaction.query_first<std::string>("SELECT data FROM decks WHERE id = ?", id))
                take_over(transaction, from_json<Deck>(renamed(*data)));
        for (const ExportedFile& file : exports)
            transaction.execute("UPDATE deck_exports SET path = ? WHERE id = ?", file.path, file.id);
        for (const auto& file : unfinished)
            file->keep(transaction);
    }

private:
    // Also what only earlier versions show, which can be taken back.
    void copy_pictures(const std::string& deck)
    {
        const auto texts =
            context.database.query<std::string>("SELECT data FROM decks WHERE id = ?1 UNION ALL SELECT "
                                                "snapshot FROM entity_history WHERE entity_type = "
                                                "'deck' AND entity_id = ?1 AND snapshot IS NOT NULL",
                                                deck);
        for (const DeckImage& image :
             context.database.query<DeckImage>("SELECT *, 0 AS present FROM deck_images WHERE project_id = "
                                               "(SELECT project_id FROM decks WHERE id = ?)",
                                               deck)) {
            const std::string path = to_json(image.path);
            const auto shows = [&](const std::string& text) { return text.find(path) != text.npos; };
            if (image.project_id == project_id || std::ranges::none_of(texts, shows) ||
                !known.insert(image.id).second)
                continue;
            const DeckImage copy = copy_image(context, image, project_id);
            names.push_back({path, to_json(copy.path)});
            names.push_back({to_json(image.id), to_json(copy.id)});
        }
    }

    // To the same place in the other folder. One that is there already came from here.
    void copy_exports(const std::string& deck)
    {
        const auto root = context.database.query_first<std::string>(
            "SELECT root_dir FROM projects JOIN decks ON project_id = projects.id WHERE decks.id = ?", deck);
        for (const auto& [id, path] : context.database.query<ExportedFile>(
                 "SELECT id, path FROM deck_exports WHERE deck_id = ?", deck)) {
            std::error_code unreachable;
            if (!root || !is_within(path, *root) || !std::filesystem::is_regular_file(path, unreachable))
                continue;
            const auto target = folder / std::filesystem::path(path).lexically_relative(*root);
            if (!std::filesystem::exists(target)) {
                unfinished.push_back(std::make_unique<UnfinishedFolder>(context, target));
                copy_hashed(context.folders.open(path, O_RDONLY), context.folders.authorize_path(target));
            }
            exports.push_back({id, target.string()});
        }
    }

    std::string renamed(std::string json) const
    {
        for (const auto& [before, now] : names)
            boost::replace_all(json, before, now);
        return json;
    }

    void take_over(Transaction& transaction, Deck deck)
    {
        const auto imported =
            transaction.query<std::string>("SELECT path FROM deck_images WHERE project_id = ?", project_id);
        for (const std::string& path : picture_paths(deck))
            if (std::ranges::find(imported, path) == imported.end())
                throw AppError::conflict(
                    fmt::format("El mazo «{}» ha cambiado mientras se movía.", deck.title))
                    .with_recovery("Vuelve a intentarlo.");
        deck.project_id = project_id;
        // Whoever has it open must not bring the old places back.
        ++deck.revision;
        deck.updated_at = now_rfc3339();
        store_deck(context, transaction, deck);
        for (const auto& [before, now] : names)
            for (const std::string_view table : {"entity_history", "replaced_states"})
                transaction.execute(
                    fmt::format("UPDATE {} SET snapshot = replace(snapshot, ?1, ?2) WHERE entity_type = "
                                "'deck' AND entity_id = ?3 AND instr(snapshot, ?1)",
                                table),
                    before, now, deck.id);
    }

    AppContext& context;
    const std::vector<std::string> decks;
    const std::string project_id;
    const std::filesystem::path folder;
    std::set<std::string> known;
    std::vector<Renamed> names;
    std::vector<ExportedFile> exports;
    std::vector<std::unique_ptr<UnfinishedFolder>> unfinished;
};

class StoredDeckMoves final : public DeckMoves
{
public:
    explicit StoredDeckMoves(AppContext& context) : context(context) {}

    Finish move(const std::vector<std::string>& deck_ids, const std::string& project_id) override
    {
        return [move = std::make_shared<Move>(context, deck_ids, project_id)](Transaction& transaction) {
            move->finish(transaction);
        };
    }

private:
    AppContext& context;
};

}

void provide_deck_moves(AppContext& context)
{
    context.services.provide<DeckMoves>(std::make_shared<StoredDeckMoves>(context));
}

}
