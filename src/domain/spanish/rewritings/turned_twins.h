#pragma once

#include "domain/spanish/rewritings/comparison.h"

namespace vellamor::compared
{

// "No la suspendas sin consultarlo" and "sin consultarlo, no la suspendas".
bool say_the_same(const Sentence& original, const Sentence& variant);

// Sentences that are the same in both texts but for a denial, an amount, a direction or a time, with what
// that has become: "antes → después". Whatever stands around them, they say something else.
Differences turned_twins(const Text& original, const Text& variant);

}
