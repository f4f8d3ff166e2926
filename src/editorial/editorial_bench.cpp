#include "core/bench.h"
#include "core/hash.h"
#include "core/id.h"
#include "core/router.h"
#include "core/store/bare_database_fixture.h"
#include "domain/scripts.h"
#include "editorial/component.h"

#include <fmt/format.h>

namespace vellamor::editorial
{

namespace
{

constexpr std::size_t WORDS = 10'000;

Script long_script()
{
    Script script{.title = "Sal y tensión"};
    for (std::size_t words = 0; words < WORDS; words += 40) {
        if (words % 400 == 0)
            script.scenes.push_back({.id = new_id(), .title = "Una parte"});
        script.scenes.back().blocks.push_back(
            {.id = new_id(),
             .text =
                 fmt::format("Quien come menos de {} gramos de sal al día suele tener la tensión más baja, y "
                             "eso se nota sobre todo en las personas mayores. Aun así, conviene medirla en "
                             "casa varias veces antes de cambiar el tratamiento por cuenta propia.",
                             words),
             .source_ids = {new_id()}});
    }
    // The sheet's own copy of the text, with its formatting.
    script.editor_state = to_json(script.scenes);
    return script;
}

// What a save does, without the store.
class BareScripts
{
public:
    explicit BareScripts(sqlite3* database)
        : begin(database, "BEGIN IMMEDIATE"), commit(database, "COMMIT"),
          keep(database, "INSERT OR REPLACE INTO replaced_states SELECT 'script', id, updated_at, "
                         "updated_at, NULL, data FROM scripts WHERE id = ?"),
          write(database,
                "INSERT INTO scripts (id, status, data, created_at, updated_at) VALUES (?, 'DRAFT', ?, "
                "?, ?) ON CONFLICT (id) DO UPDATE SET data = excluded.data"),
          index(database, "INSERT OR REPLACE INTO search_index (rowid, entity_type, entity_id, title, body) "
                          "VALUES (1, 'script', ?, ?, ?)")
    {
    }

    void save(const Script& script, const std::string& data, const std::string& text)
    {
        begin.run();
        keep.run({script.id});
        write.run({script.id, data, script.created_at, script.updated_at});
        index.run({script.id, script.title, text});
        commit.run();
    }

private:
    BareStatement begin;
    BareStatement commit;
    BareStatement keep;
    BareStatement write;
    BareStatement index;
};

const Bench saving("scripts: 10,000 words, saved while somebody writes", [] {
    BenchData data;
    Router router;
    register_component(data.context, router);
    const Script script = data.context.database.write([&](Transaction& transaction) {
        return scripts::add(data.context, transaction, long_script(), "Creación");
    });
    const std::string json = to_json(script);
    const std::string text = plain_text(script);
    const BenchData yardstick;
    BareScripts bare(yardstick.bare.get());

    Json args = parse_json(fmt::format(R"({{"script": {}}})", json));
    int letters = 0;
    compare(
        "beside the same text, what it replaces and its index entry through bare sqlite3",
        [&] {
            args.at("script").at("scenes").at(0).at("blocks").at(0).at("text") =
                std::string(static_cast<std::size_t>(++letters), 'a');
            // As the page does: a text that began from an older one would be put together with the newest.
            args.at("script").at("updated_at") =
                parse_json(router.dispatch(data.context, "editorial.script_save", args)).at("updated_at");
        },
        [&] { bare.save(script, json, text); }, 3, 20);
});

}

}
