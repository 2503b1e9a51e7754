#include "themes/ThemeValidation.h"

#include "themes/SkinXml.h"
#include "themes/ThemeUtil.h"

#include <optional>

bool ThemeValidation::validate(const QString &skinPath) {
    constexpr double OldestVersion = 4;
    std::optional<double> version;
    parseSkinXml(readSkinFile(ThemeUtil::xmlPathForPlay(skinPath)), [&](const SkinElement &element) {
        if (!version && element.name() == u"Theme" && element.has("Ver"))
            version = leadingNumber(element.text("Ver"));
    });
    return version >= OldestVersion;
}
