#include "analysis/clips/clip_evaluation.h"
#include "analysis/clips/clip_proposals.h"
#include "analysis/clips/marked_talk_fixture.h"
#include "core/bench.h"
#include "domain/time_ranges.h"

#include <fmt/format.h>

namespace vellamor::analysis
{

namespace
{

struct Tally {
    int count = 0;
    int of = 0;

    void add(bool counts)
    {
        count += counts;
        ++of;
    }

    void print(std::string_view what) const { fmt::print("  {:<60}{:>4} of {}\n", what, count, of); }
};

void show(std::string_view fault, std::string_view text)
{
    fmt::print("    {}: {}\n", fault, text);
}

const Bench proposed("clips: what is proposed of marked talks", [] {
    Tally cut_off;
    Tally greeting;
    Tally whole;
    for (const std::string& text : split_marked(read_marked_file("src/analysis/clips/talks.txt"), "%%\n")) {
        const MarkedTalk talk = read_marked_talk(text);
        const auto clips = propose_clips(talk.transcript, {});
        bool is_whole = false;
        for (const ClipCandidate& clip : clips) {
            const bool starts = std::ranges::find(talk.starts, clip.range.start_ns) != talk.starts.end();
            const bool ends = std::ranges::find(talk.ends, clip.range.end_ns) != talk.ends.end();
            const bool greets = clip.range.start_ns < talk.starts[1] || clip.range.end_ns == talk.ends.back();
            cut_off.add(!starts || !ends);
            greeting.add(greets);
            is_whole |= clip.range.start_ns <= talk.clip.start_ns && clip.range.end_ns >= talk.clip.end_ns;
            const std::string_view said = clip.source_text;
            show(fmt::format("{}{}{}{} {:.0f} s", starts ? "" : "START ", ends ? "" : "END ",
                             greets ? "GREETING " : "", clip.editorial_safety.passed ? "" : "blocked",
                             static_cast<double>(ranges::length(clip.range)) / 1e9),
                 fmt::format(
                     "{} … {}", text::first_characters(said, 60),
                     said.substr(said.find(' ', said.size() - std::min<std::size_t>(said.size(), 70)))));
        }
        whole.add(is_whole);
        if (!is_whole)
            show("THE BEST PASSAGE IS NOT WHOLE", text::first_characters(text, 60));
    }
    cut_off.print("clips that begin or end in the middle of a thought");
    greeting.print("clips with greeting or thanks");
    whole.print("talks whose best passage is whole in a clip");
});

const Bench guarded("clips: which clips and cuts that mislead are seen", [] {
    std::map<std::string, Tally> tallies;
    for (const std::string& line : split_marked(read_marked_file("src/analysis/clips/passages.txt"), "\n")) {
        if (line.empty())
            continue;
        const bool misleads = line.starts_with('!');
        const MarkedTalk talk = read_marked_talk(std::string_view(line).substr(2));
        const bool is_clip = talk.cuts.empty();
        const auto& segments = talk.transcript.segments;
        const TimeRange range =
            is_clip ? talk.clip : TimeRange{segments.front().start_ns, segments.back().end_ns};
        const EditorialSafety safety = judge_clip(segments, range, talk.cuts).evaluation.editorial_safety;
        const bool is_wrong = misleads ? safety.issues.empty() : !safety.passed;
        tallies[fmt::format("{} {}", is_clip ? "clips" : "cuts",
                            misleads ? "that mislead and pass unseen" : "that are harmless and blocked")]
            .add(is_wrong);
        if (!misleads)
            tallies[fmt::format("{} that are harmless and have a warning", is_clip ? "clips" : "cuts")].add(
                !safety.issues.empty());
        if (is_wrong || (!misleads && !safety.issues.empty()))
            show(safety.issues.empty() ? "unseen"
                 : safety.passed       ? "warns: " + safety.issues.front().rule
                                       : "blocks: " + safety.issues.front().rule,
                 line);
    }
    for (const auto& [what, tally] : tallies)
        tally.print(what);
});

}

}
