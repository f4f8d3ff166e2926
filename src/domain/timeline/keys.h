#pragma once

#include "domain/records/edl_items.h"

// Values that change over the time of a piece. The page works them out in the same way
// (ui/src/views/montaje/list); cases.json holds both to it.
namespace vellamor::timeline
{

using Keys = std::vector<Keyframe>;

// Before the first key and after the last their values hold. Of two keys at one time the later in the list
// counts from that time on.
double value_at(const Keys& keys, std::int64_t time, double without_keys);
// The same for keys that are in order, when many moments are asked for.
double value_in_order(const Keys& keys, std::int64_t time, double without_keys);
void sort(Keys& keys);

double largest_value(const Keys& keys);

void move(Keys& keys, std::int64_t by);
// The values when the time between is taken out and when some is put in, in which the value holds. At every
// moment that was there before they are what they were, to a tenth of a thousandth.
Keys without(Keys keys, const TimeRange& removed);
Keys with_gap(Keys keys, std::int64_t at, std::int64_t length);

}
