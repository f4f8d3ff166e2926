#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace vellamor::editorial
{

// The lines of a PDF end where its page was full. Those of a paragraph are put together; headings, items of a
// list and rows of a table stay apart. The page does the same with what somebody pastes
// (ui/src/features/writing/pastedText.ts; joined_lines_cases.json holds both to it).
std::vector<std::string> joined_lines(const std::vector<std::string_view>& lines);

}
