#pragma once

#include "platform/core/Bundle.h"

#include <array>

// The rows of the pad's master column. Each has a stack of screens in the detail area.
enum class MasterRow { Search = 0, My = 1, Online = 2, Discovery = 3, Download = 4, TalentShow = 5 };

[[nodiscard]] inline QString titleOfMasterRow(MasterRow row) {
    constexpr std::array Keys{"Search", "My", "Online", "Discovery", "Download", "TalentShow"};
    return Bundle::text(QString::fromLatin1(Keys.at(static_cast<std::size_t>(row))));
}
