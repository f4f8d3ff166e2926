#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace vellamor
{

class AppContext;
class Queries;

// The setting that names the folders which the user has chosen.
inline constexpr std::string_view AUTHORIZED_ROOTS = "core.authorized_roots";

// The setting that names the data folder in which the library lies.
inline constexpr std::string_view WHEREABOUTS = "core.data_folder";

// After the data folder was moved or copied, all paths into the old one lead into the one that is open now.
// The old one may still be there, with a library of its own. To be called before anything reads a path.
void follow_moved_library(AppContext& context);

// Where it lay before it was moved last, for what was noted with the paths of that place.
std::optional<std::string> whereabouts_before(Queries& database);

}
