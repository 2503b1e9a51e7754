#pragma once

#include "foundation/statistics/collectors/SingleStatCollector.h"

namespace SearchStatCollector {

constexpr SingleStatCollector::Page showSearchHome{"search", "home"};
constexpr SingleStatCollector::Page showManuSearch{"search", "manu_search"};
constexpr SingleStatCollector::Page showHotwordSearch{"search", "hotword_search"};
constexpr SingleStatCollector::Event refreshHotword{"search", "refresh", "hotword_search"};

} // namespace SearchStatCollector
