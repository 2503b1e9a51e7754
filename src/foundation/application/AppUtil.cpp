/*
 * Always passes on switching off, but switching on only if the setting allows it.
 */
#include "foundation/application/AppUtil.h"

#include "foundation/FoundationServices.h"
#include "foundation/settings/RaSetting.h"

void AppUtil::setLyricLightAlwaysOn(bool on) {
    if (!on || RaSetting::currentSettings().isLyricLightAlwaysOn())
        foundationServices().keepScreenLit(on);
}
