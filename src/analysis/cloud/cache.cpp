#include "analysis/cloud/cache.h"

#include "core/hash.h"

#include <set>

namespace vellamor::analysis::cloud
{

namespace
{

struct CachedAnswer {
    std::string key;
    std::int64_t seconds = 0;
    std::int64_t bytes = 0;
    std::string created_at;
    std::string last_used_at;
};
RECORD(CachedAnswer, key, seconds, bytes, created_at, last_used_at)

std::filesystem::path folder_of(const AppContext& context)
{
    return context.paths.cache_dir / "analysis" / "transcripciones-nube";
}

std::filesystem::path file_of(const AppContext& context, const std::string& key)
{
    return folder_of(context) / (key + ".json");
}

}

std::string cache_key(const RelayQuestion& question, std::uint32_t sample_rate,
                      std::span<const std::int16_t> samples)
{
    Sha256 hash;
    for (const std::string_view part :
         {std::string_view("vellamor.transcripcion.v1"), RELAY_MODEL, std::string_view(question.language),
          std::string_view(question.prompt),
          std::string_view(question.word_times ? "palabras" : "segmentos")}) {
        hash.add(part);
        hash.add(std::string_view("\0", 1));
    }
    hash.add({reinterpret_cast<const char*>(&sample_rate), sizeof(sample_rate)});
    hash.add({reinterpret_cast<const char*>(samples.data()), samples.size_bytes()});
    return hash.digest();
}

bool has_answer(AppContext& context, const std::string& key)
{
    return context.database
        .query_first<std::string>("SELECT key FROM analysis_cloud_transcripts WHERE key = ?", key)
        .has_value();
}

std::optional<RelayTranscription> find_answer(AppContext& context, const std::string& key)
try {
    const auto found = context.database.execute(
        "UPDATE analysis_cloud_transcripts SET hits = hits + 1, last_used_at = ? WHERE key = ?",
        now_rfc3339(), key);
    if (found == 0)
        return std::nullopt;
    return from_json<RelayTranscription>(read_file(file_of(context, key)));

} catch (const std::exception&) {
    // Whoever empties the folder has the sound sent again, and its answer kept anew.
    return std::nullopt;
}

void keep_answer(AppContext& context, const std::string& key, const RelayTranscription& answer,
                 std::int64_t seconds)
{
    const std::string json = to_json(answer);
    write_file_atomic(file_of(context, key), json);
    const std::string now = now_rfc3339();
    context.database.insert_or_update(
        "analysis_cloud_transcripts",
        CachedAnswer{key, seconds, static_cast<std::int64_t>(json.size()), now, now}, "key");
}

void prune_answers(AppContext& context)
{
    constexpr int MOST_DAYS = 60;
    constexpr int MOST_ANSWERS = 5000;
    context.database.execute("DELETE FROM analysis_cloud_transcripts WHERE julianday('now') - "
                             "julianday(last_used_at) > ? OR key NOT IN (SELECT key FROM "
                             "analysis_cloud_transcripts ORDER BY last_used_at DESC, key LIMIT ?)",
                             MOST_DAYS, MOST_ANSWERS);
    const auto rows = context.database.query<std::string>("SELECT key FROM analysis_cloud_transcripts");
    std::set<std::string> without_file(rows.begin(), rows.end());
    // What another run has just written gets its row in a moment.
    const auto latest = std::filesystem::file_time_type::clock::now() - std::chrono::hours(1);
    std::error_code failure;
    for (const auto& file : std::filesystem::directory_iterator(folder_of(context), failure))
        if (without_file.erase(file.path().stem()) == 0 && file.last_write_time(failure) < latest)
            std::filesystem::remove(file, failure);
    for (const std::string& key : without_file)
        context.database.execute("DELETE FROM analysis_cloud_transcripts WHERE key = ?", key);
}

}
