#pragma once

#include "foundation/statistics/collectors/SingleStatCollector.h"

// Updates of the program.
namespace UpdateStatCollector {

constexpr SingleStatCollector::Event updateDialgShown{"update", "show", "dialog_show"};
constexpr SingleStatCollector::Event updateButtonClicked{"update", "show", "update_click"};
constexpr SingleStatCollector::Event cancelButtonClicked{"update", "show", "cancel_click"};
constexpr SingleStatCollector::Event updatedManually{"update", "show", "manu_update"};

} // namespace UpdateStatCollector
