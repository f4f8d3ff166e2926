#include "editorial/scripts/differences.h"

#include "core/text.h"
#include "domain/script_text.h"

#include <algorithm>
#include <map>
#include <set>

namespace vellamor::editorial
{

namespace
{

using Tokens = std::vector<std::string_view>;

// Words with what clings to them, and the white space between them.
Tokens tokens_of(std::string_view text)
{
    Tokens tokens;
    std::size_t position = 0;
    const auto add_up_to = [&](std::size_t end) {
        if (end > position)
            tokens.push_back(text.substr(position, end - position));
        position = std::max(position, end);
    };
    for (const std::string_view word : text::split_white_space(text)) {
        const auto start = static_cast<std::size_t>(word.data() - text.data());
        add_up_to(start);
        add_up_to(start + word.size());
    }
    add_up_to(text.size());
    return tokens;
}

// How far one gets in the older text on each diagonal, that is, with so many more tokens read there than in
// the newer one.
class Reach
{
public:
    explicit Reach(int widest) : middle(widest + 1), places(2 * static_cast<std::size_t>(widest) + 3) {}

    int& operator[](int diagonal) { return places[static_cast<std::size_t>(middle + diagonal)]; }

    // The neighbour from which one gets furthest with one more change.
    int before(int diagonal, int changes)
    {
        const bool from_insertion =
            diagonal == -changes || (diagonal != changes && (*this)[diagonal - 1] < (*this)[diagonal + 1]);
        return from_insertion ? diagonal + 1 : diagonal - 1;
    }

private:
    int middle;
    std::vector<int> places;
};

// Myers' shortest way from one list to the other, from its end to its start. Nothing when it needs so many
// changes that both have little in common: finding it would take minutes.
std::optional<std::vector<SegmentOp>> shortest_edit(const Tokens& older, const Tokens& newer)
{
    constexpr int MOST_CHANGES = 1000;
    const int older_size = static_cast<int>(older.size());
    const int newer_size = static_cast<int>(newer.size());
    const int limit = std::min(older_size + newer_size, MOST_CHANGES);

    Reach reach(limit);
    std::vector<Reach> rounds;
    const auto arrives = [&](int changes) {
        rounds.push_back(reach);
        for (int diagonal = -changes; diagonal <= changes; diagonal += 2) {
            const int from = reach.before(diagonal, changes);
            int x = reach[from] + (from < diagonal ? 1 : 0);
            while (x < older_size && x - diagonal < newer_size &&
                   older[static_cast<std::size_t>(x)] == newer[static_cast<std::size_t>(x - diagonal)])
                ++x;
            reach[diagonal] = x;
            if (x >= older_size && x - diagonal >= newer_size)
                return true;
        }
        return false;
    };
    int changes = 0;
    while (!arrives(changes))
        if (++changes > limit)
            return std::nullopt;

    std::vector<SegmentOp> steps;
    for (int x = older_size, y = newer_size; changes >= 0; --changes) {
        Reach& round = rounds[static_cast<std::size_t>(changes)];
        const int from = round.before(x - y, changes);
        const int from_x = round[from];
        const int from_y = from_x - from;
        for (; x > from_x && y > from_y; --x, --y)
            steps.push_back(SegmentOp::EQUAL);
        if (changes > 0)
            steps.push_back(x == from_x ? SegmentOp::INSERT : SegmentOp::DELETE);
        x = from_x;
        y = from_y;
    }
    return steps;
}

std::vector<std::string> without(const std::vector<std::string>& ids, const std::vector<std::string>& others)
{
    std::vector<std::string> rest;
    std::ranges::copy_if(ids, std::back_inserter(rest), [&](const std::string& id) {
        return std::ranges::find(others, id) == others.end();
    });
    return rest;
}

// A title that says something is compared like a block.
struct Passage {
    ScriptBlock block;
    bool is_title = false;
};

BlockDiff only_in_one(const Passage& passage, BlockChange change)
{
    const ScriptBlock& block = passage.block;
    const bool added = change == BlockChange::ADDED;
    return {.block_id = block.id,
            .is_title = passage.is_title,
            .kind = block.kind,
            .change = change,
            .segments = {{added ? SegmentOp::INSERT : SegmentOp::DELETE, block.text}},
            .sources_added = added ? block.source_ids : std::vector<std::string>(),
            .sources_removed = added ? std::vector<std::string>() : block.source_ids};
}

BlockDiff in_both(const Passage& before, const Passage& now)
{
    const ScriptBlock& older = before.block;
    const ScriptBlock& newer = now.block;
    BlockDiff entry{.block_id = newer.id,
                    .is_title = now.is_title,
                    .kind = newer.kind,
                    .segments = text_differences(older.text, newer.text),
                    .sources_added = without(newer.source_ids, older.source_ids),
                    .sources_removed = without(older.source_ids, newer.source_ids)};
    if (older.text != newer.text || older.kind != newer.kind || !entry.sources_added.empty() ||
        !entry.sources_removed.empty())
        entry.change = BlockChange::CHANGED;
    return entry;
}

std::vector<Passage> passages_of(const Script& script)
{
    std::vector<Passage> passages;
    for (const Scene& scene : script.scenes) {
        if (scripts::is_own_title(scene.title))
            passages.push_back({.block = {.id = scene.id, .kind = ScriptBlockKind::FREE, .text = scene.title},
                                .is_title = true});
        for (const ScriptBlock& block : scene.blocks)
            passages.push_back({.block = block});
    }
    return passages;
}

}

std::vector<DiffSegment> text_differences(std::string_view older, std::string_view newer)
{
    if (older == newer)
        return {{SegmentOp::EQUAL, std::string(older)}};
    const Tokens before = tokens_of(older);
    const Tokens after = tokens_of(newer);
    const auto steps = shortest_edit(before, after);
    if (!steps)
        return {{SegmentOp::DELETE, std::string(older)}, {SegmentOp::INSERT, std::string(newer)}};

    std::vector<DiffSegment> segments;
    std::map<SegmentOp, std::string> pending;
    const auto flush = [&](std::initializer_list<SegmentOp> ops) {
        for (const SegmentOp op : ops)
            if (std::string text = std::exchange(pending[op], {}); !text.empty())
                segments.push_back({op, std::move(text)});
    };
    std::size_t x = 0;
    std::size_t y = 0;
    for (auto step = steps->rbegin(); step != steps->rend(); ++step) {
        if (*step == SegmentOp::EQUAL)
            flush({SegmentOp::DELETE, SegmentOp::INSERT});
        else
            flush({SegmentOp::EQUAL});
        pending[*step] += *step == SegmentOp::INSERT ? after[y] : before[x];
        x += *step == SegmentOp::INSERT ? 0 : 1;
        y += *step == SegmentOp::DELETE ? 0 : 1;
    }
    flush({SegmentOp::EQUAL, SegmentOp::DELETE, SegmentOp::INSERT});
    return segments;
}

ScriptDiff differences(const Script& older, const Script& newer)
{
    ScriptDiff result{.title_from = older.title,
                      .title_to = newer.title,
                      .words_from = older.word_count,
                      .words_to = newer.word_count};
    const auto before = passages_of(older);
    const auto after = passages_of(newer);
    std::map<std::string_view, std::size_t> places;
    for (std::size_t place = 0; place < before.size(); ++place)
        places.emplace(before[place].block.id, place);
    // Those that remain, and those whose removal has been told.
    std::set<std::string_view> settled;
    for (const Passage& passage : after)
        settled.insert(passage.block.id);

    std::size_t position = 0;
    const auto tell_removed_before = [&](std::size_t end) {
        for (; position < end; ++position) {
            if (!settled.insert(before[position].block.id).second)
                continue;
            result.blocks.push_back(only_in_one(before[position], BlockChange::REMOVED));
            ++result.removed;
        }
    };
    for (const Passage& passage : after) {
        const auto known = places.find(passage.block.id);
        if (known == places.end()) {
            result.blocks.push_back(only_in_one(passage, BlockChange::ADDED));
            ++result.added;
            continue;
        }
        result.is_reordered = result.is_reordered || known->second < position;
        tell_removed_before(known->second);
        position = std::max(position, known->second + 1);
        result.blocks.push_back(in_both(before[known->second], passage));
        result.changed += result.blocks.back().change == BlockChange::CHANGED ? 1 : 0;
    }
    tell_removed_before(before.size());
    return result;
}

}
