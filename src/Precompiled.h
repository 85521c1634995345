// What nearly every file of the engine, the app and the tests includes anyway, compiled once. A file still names what
// it uses.

#include <fmt/core.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <cmath>
#include <deque>
#include <filesystem>
#include <functional>
#include <future>
#include <map>
#include <memory>
#include <optional>
#include <ranges>
#include <set>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "core/Json.h"
#include "core/Log.h"
#include "core/Type.h"
