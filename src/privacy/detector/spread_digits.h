#pragma once

#include <string>

namespace vellamor::privacy
{

// What stands between digits that are each set apart: "6 1 2", "6-1-2", "6 · 1 · 2". No tab, which parts the
// columns of a table.
inline const std::string APART = R"( (?: [\ \x{A0}\x{2002}-\x{200A}\x{202F}]{1,3}+
    (?: [.·_\x{2010}-\x{2013}-] [\ \x{A0}]? )? | [.·_\x{2010}-\x{2013}-] [\ \x{A0}]? ) )";

}
