/*
 * Measures check_variant against marked texts and prints what it got wrong, then the counts. One
 * bench judges passages by clues learned without their own writers, one judges sentences alone and
 * amid unchanged text, and one reverses a single paragraph of a newsletter at a time. The first
 * two add up their results in Tally, the last counts notices and whether they show the reversed
 * sentence. The clues are kept outside the benches, so the first has to replace them before each
 * round of judging.
 */
#include "core/bench.h"
#include "core/files.h"
#include "core/text.h"
#include "domain/spanish/rewritings/compared_text.h"
#include "domain/spanish/rewritings/judgement.h"
#include "domain/spanish/variant_check.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <map>

namespace vellamor
{

namespace
{

using Rewritings = std::vector<compared::MarkedRewriting>;

// Faithful and changed rewritings are counted apart, since the errors differ: a faithful one
// shouldn't be blocked, a changed one shouldn't pass unseen. Blocked and seen both count failed
// checks, doubted and silent go by the warnings.
struct Tally {
    int faithful = 0;
    int blocked = 0;
    int doubted = 0;
    int changed = 0;
    int seen = 0;
    int silent = 0;

    // Each bool adds 0 or 1. A changed rewriting that is preserved but has a warning raises only
    // changed, as it was neither blocked nor silent; a faithful one with the same result raises
    // faithful and doubted.
    void add(const VariantCheck& check, bool is_changed)
    {
        (is_changed ? changed : faithful) += 1;
        (is_changed ? seen : blocked) += !check.preserved;
        doubted += !is_changed && !check.warnings.empty();
        silent += is_changed && check.warnings.empty();
    }

    void print(std::string_view whose) const
    {
        fmt::print(
            "  {:<10} faithful ones that are blocked {} of {}, with any notice {}; changed ones that are "
            "blocked {} of {}, without any notice {}\n",
            whose, blocked, faithful, doubted, seen, changed, silent);
    }
};

std::string told(const VariantCheck& check)
{
    std::vector<std::string> told;
    for (const VariantWarning& warning : check.warnings)
        told.push_back(fmt::format("{}{}: {}", warning.blocking ? "!" : "", warning.rule,
                                   fmt::join(warning.items, ", ")));
    return fmt::format("{}", fmt::join(told, "; "));
}

// Shows what was judged wrongly.
void judge(const compared::MarkedRewriting& rewriting, Tally& tally)
{
    const VariantCheck check = check_variant(rewriting.original, rewriting.variant);
    tally.add(check, rewriting.is_changed);
    // Equal means wrong: changed and yet preserved was missed, faithful and not preserved was
    // blocked for nothing. A faithful one that is preserved but has warnings isn't printed, only
    // counted as doubted.
    if (rewriting.is_changed == check.preserved)
        fmt::print("    {}\n      {} {}\n      {}\n", rewriting.original, rewriting.is_changed ? '!' : '=',
                   rewriting.variant, told(check));
}

// Passages are judged by what those of other writers teach. What is blocked here can't be sent to review
// without a reason. TEXTS=FILE judges those of another file by all of them.
const Bench rewritings("rewritings: which say the same, and which don't", [] {
    if (const char* file = std::getenv("TEXTS")) {
        Tally tally;
        for (const auto& rewriting : compared::read_marked_rewritings(file))
            judge(rewriting, tally);
        return tally.print("");
    }
    const Rewritings known = compared::read_marked_rewritings();
    // The rounds run from writers number 0, and the last passage has to carry the highest number:
    // if that is 4, there are five tallies.
    std::vector<Tally> tallies(known.back().writers + 1);
    for (std::size_t writers = 0; writers < tallies.size(); ++writers) {
        Rewritings others = known;
        // The passages about to be judged must not be learned from, or the clues would already
        // know the answers. The new clues have to be in place before judge runs, as it isn't
        // handed any.
        std::erase_if(others, [&](const auto& other) { return other.writers == writers; });
        compared::replace_clues(compared::lesson_of(others).learn());
        for (const auto& rewriting : known)
            if (rewriting.writers == writers)
                judge(rewriting, tallies[writers]);
    }
    // Printed after the last round, so that the totals stand together below the misjudged
    // passages.
    for (std::size_t writers = 0; writers < tallies.size(); ++writers)
        tallies[writers].print(fmt::format("writers {}", writers));
});

using Paragraphs = std::vector<std::string>;

std::string file_or(const char* otherwise)
{
    const char* file = std::getenv("TEXTS");
    return file ? file : otherwise;
}

// Each sentence alone, and amid six passages that nobody changed.
// TEXTS=src/domain/spanish/rewritings/one_word.txt judges those by which the rules were written.
const Bench one_word("one word: sentences that are the same but for a small word", [] {
    constexpr std::size_t AROUND = 6;
    // Originals to fill the text around a pair. One that has two changed variants is in here
    // twice.
    Paragraphs passages;
    for (const auto& known : compared::read_marked_rewritings())
        if (known.is_changed)
            passages.push_back(known.original);
    Tally alone;
    Tally within;
    std::size_t next = 0;
    for (const auto& pair :
         compared::read_marked_rewritings(file_or("src/domain/spanish/rewritings/unlearned_words.txt"))) {
        judge(pair, alone);
        compared::MarkedRewriting longer = {.is_changed = pair.is_changed};
        // The place in the filling is carried on from pair to pair and starts over at the end: of
        // 8 passages the first pair gets 0 to 5, the second 6, 7 and 0 to 3.
        for (std::size_t at = 0; at < AROUND; ++at, next = (next + 1) % passages.size()) {
            // The pair goes in after the third passage of six, so it stands in the middle and not
            // at an edge.
            if (at == AROUND / 2) {
                longer.original += pair.original + "\n";
                longer.variant += pair.variant + "\n";
            }
            // Both texts get the same passage, so the pair is all that differs between them.
            longer.original += passages[next] + "\n";
            longer.variant += passages[next] + "\n";
        }
        const VariantCheck check = check_variant(longer.original, longer.variant);
        within.add(check, pair.is_changed);
        if (check.preserved == pair.is_changed)
            fmt::print("    within a text: {}\n      {} {}\n      {}\n", pair.original,
                       pair.is_changed ? '!' : '=', pair.variant, told(check));
    }
    alone.print("alone");
    within.print("within");
});

// A newsletter, its paragraphs told faithfully, and some of these with their advice reversed: "3| No hace
// falta…" is the third one.
struct Newsletter {
    Paragraphs original;
    Paragraphs faithful;
    // From the position in faithful, counted from 0, to the paragraph that takes its place there.
    std::map<std::size_t, std::string> reversed;
};

std::vector<Newsletter> read_newsletters(const std::string& file)
{
    // One is there from the start, so the first newsletter needs no "%%" above it.
    std::vector<Newsletter> all(1);
    const std::string content = read_file(file);
    std::string_view part;
    for (const std::string_view line : text::split(text::trim(content), '\n'))
        if (line == "%%") {
            all.emplace_back();
            part = {};
        } else if (line.starts_with("%% ")) {
            // The heading decides where the lines below it go: without one they are the original,
            // below one that ends in "reversed" they are numbered paragraphs, below another the
            // faithful text.
            part = line;
        } else if (part.ends_with("reversed")) {
            // A line that starts with "3|" is stored under 2. Each line here needs a number before
            // the bar, as std::stoul throws without one. Of two lines with the same number the
            // first is kept.
            const std::size_t bar = line.find('|');
            all.back().reversed.emplace(std::stoul(std::string(line.substr(0, bar))) - 1,
                                        text::trim(line.substr(bar + 1)));
        } else if (!line.empty()) {
            (part.empty() ? all.back().original : all.back().faithful).emplace_back(line);
        }
    return all;
}

struct NewsletterTally {
    int all = 0;
    int seen = 0;
    int named = 0;
    std::size_t shown = 0;
};

// How many paragraphs stand on each side of the one that was changed.
constexpr std::pair<const char*, std::size_t> LENGTHS[] = {{"100", 0}, {"400", 2}, {"1200", 100}};

// A notice counts as naming what was reversed if it shows one of the sentences that aren't in the faithful
// text.
const Bench newsletters("newsletters: advice that was reversed in a long text", [] {
    std::map<std::string, NewsletterTally> tallies;
    for (const auto& [original, faithful, reversed] :
         read_newsletters(file_or("src/domain/spanish/rewritings/unlearned_newsletters.txt"))) {
        const auto part = [](const Paragraphs& all, std::size_t at, std::size_t around) {
            // Both ends are held within the text. With at 1 and around 2 of ten paragraphs, first
            // is 0 and last, which is itself left out, is 4. Taking 2 from 1 directly would wrap,
            // as both are unsigned.
            const auto first = static_cast<std::ptrdiff_t>(at - std::min(at, around));
            const auto last = static_cast<std::ptrdiff_t>(std::min(all.size(), at + around + 1));
            return fmt::format("{}", fmt::join(all.begin() + first, all.begin() + last, "\n"));
        };
        // The faithful text is checked first: nothing in it was reversed, so its notices show how
        // much is reported without cause.
        const VariantCheck whole = check_variant(part(original, 0, 100), part(faithful, 0, 100));
        std::size_t shown = 0;
        for (const VariantWarning& warning : whole.warnings)
            shown += warning.sentences.size();
        fmt::print("  faithful, whole: {} notices, {} sentences, {}\n", whole.warnings.size(), shown,
                   told(whole));
        for (const auto& [at, paragraph] : reversed) {
            Paragraphs changed = faithful;
            changed[at] = paragraph;
            // Only the sentences that the reversed paragraph doesn't share with the faithful one
            // can show that the reversal was found.
            std::vector<std::string> turned;
            const auto known = compared::read(faithful[at]);
            for (const auto& sentence : compared::read(paragraph))
                if (std::ranges::find(known, sentence.text, &compared::Sentence::text) == known.end())
                    turned.push_back(sentence.text);
            for (const auto& [length, around] : LENGTHS) {
                const VariantCheck check =
                    check_variant(part(original, at, around), part(changed, at, around));
                NewsletterTally& tally = tallies[length];
                bool is_named = false;
                for (const VariantWarning& warning : check.warnings) {
                    tally.shown += warning.sentences.size();
                    // The shown text may hold more than the one sentence, so it is searched rather
                    // than compared. If turned is empty, nothing can count as named.
                    for (const ComparedSentences& pair : warning.sentences)
                        is_named = is_named || std::ranges::any_of(turned, [&](const std::string& sentence) {
                                       return pair.variant.find(sentence) != std::string::npos;
                                   });
                }
                ++tally.all;
                tally.seen += !check.warnings.empty();
                tally.named += is_named;
                if (!is_named)
                    fmt::print("    {}: {}\n      {}\n      {}\n", length, original[at],
                               fmt::join(turned, " // "), told(check));
            }
        }
    }
    // The keys are text and sorted as such, so the lines come out as 100, 1200, 400.
    for (const auto& [length, tally] : tallies)
        fmt::print(
            "  of {:>4} words: {} of {} with any notice, {} of them naming what was reversed; {} pairs of "
            "sentences shown\n",
            length, tally.seen, tally.all, tally.named, tally.shown);
});

}

}
