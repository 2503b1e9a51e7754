#include "playback/queue/LastPlaybackLocation.h"

#include "foundation/storage/SettingsDictionary.h"
#include "platform/core/Values.h"

namespace {
const QString categoryKey = QStringLiteral("ListCategoryForLastPlayback");
const QString titleKey = QStringLiteral("ListTitleForLastPlayback");
const QString songKey = QStringLiteral("SongIdForLastPlayback");
const QString progressKey = QStringLiteral("ProgressForLastPlayback");
} // namespace

LastPlaybackLocation &LastPlaybackLocation::sharedLastPlaybackLocation() {
    static LastPlaybackLocation location;
    return location;
}

void LastPlaybackLocation::setListCategory(const QString &category, const QString &title) {
    listCategory = category;
    listTitle = title;
}

void LastPlaybackLocation::saveToSettingFile() const {
    constexpr int startUpSound = -1;
    if (songId == startUpSound)
        return;
    const auto orNothing = [](const QString &text) { return text.isNull() ? QVariant() : QVariant(text); };
    const auto settings = sharedSettingsDictionary();
    settings->setValue(categoryKey, orNothing(listCategory));
    settings->setValue(titleKey, orNothing(listTitle));
    settings->setValue(songKey, songId);
    settings->setValue(progressKey, progress);
    settings->save();
}

bool LastPlaybackLocation::readFromSettingFile() {
    const auto settings = sharedSettingsDictionary();
    const QVariant category = settings->value(categoryKey);
    if (!category.isValid())
        return false;
    setListCategory(category.toString(), settings->value(titleKey).toString());
    songId = int(Values::integer(settings->value(songKey)));
    if (const QVariant stored = settings->value(progressKey); stored.isValid())
        progress = int(Values::integer(stored));
    return true;
}
