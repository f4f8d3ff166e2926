#pragma once

#include "core/context.h"
#include "core/router.h"
#include "core/store/store.h"

#include <boost/json.hpp>
#include <fmt/format.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <thread>
#include <unordered_map>
#include <variant>
#include <vector>

// Compiled once, in core/logging.cpp, and not wherever something is logged.
extern template void fmt::detail::vformat_to(buffer<char>&, string_view, format_args, locale_ref);
