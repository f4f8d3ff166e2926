#include "analysis/clips/clip_evaluation.h"
#include "analysis/clips/clip_proposals.h"
#include "analysis/clips/marked_talks.h"
#include "core/bench.h"
#include "core/text.h"
#include "domain/spanish/spoken/omissions.h"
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
    for (const MarkedTalk& talk : read_marked_talks()) {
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
            show("THE BEST PASSAGE IS NOT WHOLE", talk.transcript.segments.front().text);
    }
    cut_off.print("clips that begin or end in the middle of a thought");
    greeting.print("clips with greeting or thanks");
    whole.print("talks whose best passage is whole in a clip");
});

class PassageTallies
{
public:
    void judge(const MarkedPassage& passage)
    {
        const std::string kind = passage.talk.cuts.empty() ? "clips" : "cuts";
        const EditorialSafety safety =
            judge_clip(passage.talk.transcript.segments, passage.range(), passage.talk.cuts)
                .evaluation.editorial_safety;
        if (passage.misleads) {
            tallies[kind + " that mislead and pass unseen"].add(safety.issues.empty());
        } else {
            tallies[kind + " that are harmless and blocked"].add(!safety.passed);
            tallies[kind + " that are harmless and have a warning"].add(!safety.issues.empty());
        }
        if (passage.misleads == safety.issues.empty())
            show(safety.issues.empty() ? "unseen"
                 : safety.passed       ? "warns: " + safety.issues.front().rule
                                       : "blocks: " + safety.issues.front().rule,
                 passage.line);
    }

    void print() const
    {
        for (const auto& [what, tally] : tallies)
            tally.print(what);
    }

private:
    std::map<std::string, Tally> tallies;
};

// Passages are judged by what those of other writers teach. TEXTS=FILE judges those of another file by all.
const Bench guarded("clips: which clips and cuts that mislead are seen", [] {
    PassageTallies tallies;
    const auto known = read_marked_passages();
    if (const char* file = std::getenv("TEXTS")) {
        for (const MarkedPassage& passage : read_marked_passages(file))
            tallies.judge(passage);
    } else {
        for (std::size_t writers = 0; writers <= known.back().writers; ++writers) {
            auto others = known;
            std::erase_if(others, [&](const auto& other) { return other.writers == writers; });
            spoken::replace_omissions(lesson_of(others).learn());
            for (const MarkedPassage& passage : known)
                if (passage.writers == writers)
                    tallies.judge(passage);
        }
    }
    tallies.print();
});

}

}
