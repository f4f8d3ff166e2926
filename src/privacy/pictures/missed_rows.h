#pragma once

#include "domain/timeline/findings.h"

namespace vellamor::privacy
{

// Where a list of people probably shows others who were not read. Among rows that lie one below the other,
// one may have a name that nobody knows; the last one is often cut by the edge of the list, which leaves
// enough of it for a person.
struct MissedRow {
    // The row beside it, by its number.
    std::size_t beside = 0;
    timeline::SeenPath path;
};

std::vector<MissedRow> missed_rows(const std::vector<timeline::SeenPath>& found);

}
