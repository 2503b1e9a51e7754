/*
 * Decides whether a skin can be used, from the version in its player file and the added size of
 * its pictures.
 */
#include "themes/ThemeValidation.h"

#include "platform/core/PictureLimit.h"
#include "themes/SkinXml.h"
#include "themes/ThemeUtil.h"

#include <QDirIterator>
#include <QImageReader>
#include <optional>

bool ThemeValidation::hasReadablePictures(const QString &skinPath) {
    constexpr qint64 MostPixels = 64'000'000; // of all together: most are read at once, on the main thread
    qint64 pixels = 0;
    // Counting stops once the limit is passed. Files without a valid picture size add nothing, and
    // a total of exactly 64,000,000 still passes.
    for (QDirIterator files(skinPath, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
         files.hasNext() && pixels <= MostPixels;)
        if (const auto size = QImageReader(files.next()).size(); size.isValid())
            pixels += pixelsOf(size);
    return pixels <= MostPixels;
}

bool ThemeValidation::validate(const QString &skinPath) {
    constexpr double OldestVersion = 4;
    std::optional<double> version;
    parseSkinXml(readSkinFile(ThemeUtil::xmlPathForPlay(skinPath)), [&](const SkinElement &element) {
        if (!version && element.name() == u"Theme" && element.has("Ver"))
            version = leadingNumber(element.text("Ver"));
    });
    // An empty optional is less than any number, so a skin without a version fails here, before
    // its pictures are looked at.
    return version >= OldestVersion && hasReadablePictures(skinPath);
}
