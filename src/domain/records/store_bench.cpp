#include "core/bench.h"
#include "core/hash.h"
#include "core/id.h"
#include "core/store/bare_database_fixture.h"
#include "core/store/store.h"
#include "domain/records/claims.h"
#include "domain/summaries.h"

#include <fmt/format.h>

namespace vellamor
{

namespace
{

std::vector<Claim> make_claims(int count)
{
    std::vector<Claim> claims;
    for (int index = 0; index < count; ++index) {
        Claim& claim = claims.emplace_back();
        claim.id = new_id();
        claim.session_id = "s";
        claim.text =
            fmt::format("Dormir menos de {} horas sube la tensión arterial un {} %", index % 9, index);
        claim.links.push_back({.source_id = new_id()});
        claim.created_at = claim.updated_at = "2026-03-01T09:30:00Z";
    }
    return claims;
}

// What a save does, without the store.
class BareClaims
{
public:
    explicit BareClaims(sqlite3* database)
        : begin(database, "BEGIN IMMEDIATE"), commit(database, "COMMIT"),
          insert(database,
                 "INSERT INTO claims (id, session_id, status, data, created_at, updated_at) VALUES (?, ?, ?, "
                 "?, ?, ?) ON CONFLICT (id) DO UPDATE SET session_id = excluded.session_id, status = "
                 "excluded.status, data = excluded.data, updated_at = excluded.updated_at"),
          index(database, "INSERT OR REPLACE INTO search_index (rowid, entity_type, entity_id, title, body) "
                          "VALUES (CAST(? AS INTEGER), 'claim', ?, ?, ?)")
    {
    }

    void save(const Claim& claim, const std::string& data)
    {
        begin.run();
        insert.run({claim.id, "s", "NO_EVALUADO", data, claim.created_at, claim.updated_at});
        const auto row = std::stoll(sha256(claim.id).substr(0, 15), nullptr, 16);
        index.run({std::to_string(row), claim.id, claim.text, claim.text});
        commit.run();
    }

private:
    BareStatement begin;
    BareStatement commit;
    BareStatement insert;
    BareStatement index;
};

const Bench documents("store: 10,000 claims, beside the same SQL through bare sqlite3", [] {
    constexpr int AT_ONCE = 1'000;
    const auto claims = make_claims(10'000);
    std::vector<std::string> texts;
    for (const Claim& claim : claims)
        texts.push_back(to_json(claim));
    BenchData data;
    const BenchData yardstick;
    BareClaims bare(yardstick.bare.get());
    std::size_t next = 0;
    std::size_t next_bare = 0;
    compare(
        "save 1,000 more",
        [&] {
            for (int count = 0; count < AT_ONCE; ++count)
                store::save(data.context, claims[next++]);
        },
        [&] {
            for (int count = 0; count < AT_ONCE; ++count, ++next_bare)
                bare.save(claims[next_bare], texts[next_bare]);
        },
        2, 10);

    BareStatement select(data.bare.get(),
                         "SELECT data FROM claims ORDER BY updated_at DESC, id DESC LIMIT 10000");
    compare(
        "list all", [&] { store::list_recent<Claim>(data.context, 10'000); }, [&] { select.run(); }, 2);
});

const Bench summaries(
    "lists: 200 recordings of half an hour, beside reading their documents through bare sqlite3", [] {
        BenchData data;
        RecordingSession session{.title = "Consulta"};
        for (int track = 0; track < 4; ++track) {
            Track& recorded = session.tracks.emplace_back();
            for (std::uint32_t index = 0; index < 900; ++index)
                recorded.segments.push_back(
                    {.index = index, .file = "r01_000000.mkv", .sha256 = std::string(64, 'a')});
        }
        for (int count = 0; count < 200; ++count) {
            session.id = new_id();
            store::save(data.context, session);
        }
        BareStatement select(data.bare.get(),
                             "SELECT data FROM recording_sessions ORDER BY updated_at DESC, id DESC");
        compare(
            "titles and states", [&] { store::session_summaries(data.context, {}); }, [&] { select.run(); },
            4);
    });

const Bench search("search: 100,000 entries, beside the same query through bare sqlite3", [] {
    BenchData data;
    data.context.database.write([](Transaction& transaction) {
        for (const Claim& claim : make_claims(100'000))
            projects::reindex(transaction, "claim", claim.id,
                              {.title = claim.text, .body = claim.text, .project_id = {}});
    });
    BareStatement bare(data.bare.get(),
                       "SELECT entity_type, entity_id, project_id, title, snippet(search_index, 4, '‹', '›', "
                       "'…', 12) FROM search_index WHERE search_index MATCH ? ORDER BY bm25(search_index, 0, "
                       "0, 0, 5.0, 1.0) LIMIT 30");
    for (const std::string query : {"tension", "arterial 9999"})
        compare(
            query, [&] { projects::search(data.context, {.query = query}); },
            [&] { bare.run({*projects::query_terms(query)}); }, 1.5);
});

}

}
