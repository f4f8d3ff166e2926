#include "core/bench.h"
#include "core/describe.h"
#include "core/json.h"

#include <boost/json/parse.hpp>
#include <boost/json/serialize.hpp>

namespace vellamor
{

namespace
{

struct Word {
    std::string text;
    std::int64_t start_ns = 0;
    std::int64_t end_ns = 0;
    double confidence = 0;
    std::optional<std::string> speaker;
};
RECORD(Word, text, start_ns, end_ns, confidence, speaker)

struct Transcript {
    std::string id;
    std::vector<Word> words;
};
RECORD(Transcript, id, words)

const Bench transcript_bench("JSON: a transcript of 5 MB, beside plain Boost.JSON", [] {
    Transcript transcript{.id = "a", .words = {}};
    for (int index = 0; index < 50'000; ++index)
        transcript.words.push_back({.text = index % 3 ? "señales" : "clínicas",
                                    .start_ns = index * 400'000'000LL,
                                    .end_ns = index * 400'000'000LL + 312'500'000,
                                    .confidence = 0.9 + index % 100 / 1000.0,
                                    .speaker = {}});
    const std::string text = to_json(transcript);
    report("size", static_cast<double>(text.size()) / 1e6, "MB");

    boost::json::value plain;
    std::string written;
    compare(
        "read", [&] { from_json<Transcript>(text); }, [&] { plain = boost::json::parse(text); }, 2);
    compare(
        "write", [&] { written = to_json(transcript); }, [&] { written = boost::json::serialize(plain); }, 2);
});

}

}
