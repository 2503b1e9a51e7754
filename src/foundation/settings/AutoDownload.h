#pragma once

#include "foundation/network/GeneralParameter.h"
#include "foundation/storage/SettingsDictionary.h"

// Whether a setting of "On", "Off" or "WiFi" lets something be fetched unasked right now. Any other value
// does, and so does none.
[[nodiscard]] inline bool allowsAutoDownload(const QString &key) {
    const auto mode = sharedSettingsDictionary()->value(key).toString();
    return mode == u"WiFi" ? GeneralParameter::sharedParameter().isWiFi() : mode != u"Off";
}
