#pragma once

#include "domain/records/scripts.h"

namespace vellamor::editorial
{

CHOICE(BlockChange, UNCHANGED, CHANGED, ADDED, REMOVED)
CHOICE(SegmentOp, EQUAL, INSERT, DELETE)

struct DiffSegment {
    SegmentOp op{};
    std::string text;

    bool operator==(const DiffSegment&) const = default;
};
RECORD(DiffSegment, op, text)

// A block, or the title of a scene, whose id is the scene's. The equal and deleted segments together are the
// older text, the equal and inserted ones the newer.
struct BlockDiff {
    std::string block_id;
    bool is_title = false;
    ScriptBlockKind kind{};
    BlockChange change{};
    std::vector<DiffSegment> segments;
    std::vector<std::string> sources_added;
    std::vector<std::string> sources_removed;
};
RECORD(BlockDiff, block_id, is_title, kind, change, segments, sources_added, sources_removed)

struct ScriptDiff {
    std::string from_label;
    std::string to_label;
    std::string title_from;
    std::string title_to;
    std::vector<BlockDiff> blocks;
    std::uint32_t changed = 0;
    std::uint32_t added = 0;
    std::uint32_t removed = 0;
    // What both have stands elsewhere among the rest.
    bool is_reordered = false;
    std::uint32_t words_from = 0;
    std::uint32_t words_to = 0;
};
RECORD(ScriptDiff, from_label, to_label, title_from, title_to, blocks, changed, added, removed, is_reordered,
       words_from, words_to)

// Block by block, wherever in the script a block stands.
ScriptDiff differences(const Script& older, const Script& newer);

// Word by word.
std::vector<DiffSegment> text_differences(std::string_view older, std::string_view newer);

}
