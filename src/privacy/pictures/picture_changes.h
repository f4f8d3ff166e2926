#pragma once

#include "core/grey_picture.h"
#include "domain/records/frame.h"

#include <optional>
#include <vector>

namespace vellamor::privacy
{

// Where and when the pictures of a video changed. Reading them takes long, so only some are read; this tells
// from when to when what was read there stood still.
class PictureChanges
{
public:
    void add(std::int64_t at_ns, const GreyPicture& picture);

    // When a place began and ended to change between two moments: the last picture that was as before, and
    // the first that is as afterwards. Nothing when it stood still.
    std::optional<TimeRange> within(const NormRect& place, const TimeRange& time) const;

    // The last picture before a moment that showed something else in a place, and the first after it.
    std::optional<std::int64_t> before(const NormRect& place, std::int64_t at_ns) const;
    std::optional<std::int64_t> after(const NormRect& place, std::int64_t at_ns) const;

    std::int64_t last_ns() const { return times.empty() ? 0 : times.back(); }

private:
    bool changes(const NormRect& place, std::size_t number) const;
    std::size_t next(std::int64_t at_ns) const;

    GreyPicture last;
    int columns = 0;
    int rows = 0;
    std::vector<std::int64_t> times;
    // Of each picture the parts that differ from the one before it, row by row.
    std::vector<std::vector<bool>> changed;
};

}
