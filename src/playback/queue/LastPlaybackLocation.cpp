#include "playback/queue/LastPlaybackLocation.h"

#include "foundation/storage/SettingsDictionary.h"
#include "foundation/storage/StorageRoots.h"
#include "platform/core/KeyedArchive.h"
#include "platform/core/Values.h"

namespace {
const QString categoryKey = QStringLiteral("ListCategoryForLastPlayback");
const QString titleKey = QStringLiteral("ListTitleForLastPlayback");
const QString songKey = QStringLiteral("SongIdForLastPlayback");
const QString progressKey = QStringLiteral("ProgressForLastPlayback");
} // namespace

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
    songId = static_cast<int>(Values::integer(settings->value(songKey)));
    if (const QVariant stored = settings->value(progressKey); stored.isValid())
        progress = static_cast<int>(Values::integer(stored));
    return true;
}

QString LastPlaybackLocation::onlinePlayListPath() {
    return dataFolderPath() + QStringLiteral("/Online/OnlinePlayingList");
}

void LastPlaybackLocation::saveCurrentOnlinePlayList(const QVariantList &songs, const QVariant &listInfo,
                                                     const ListTypeNormal &list,
                                                     const ListTypeNormal *playing) {
    const bool isPlaying = playing && playing->kind == ListKind::OnlineMusic &&
                           playing->onlinemusicType == list.onlinemusicType && playing->listid == list.listid;
    if (isPlaying || songs.isEmpty() || !listInfo.isValid())
        return;
    ensureDirectoryExists(dataFolderPath() + QStringLiteral("/Online"));
    KeyedArchive::write(onlinePlayListPath(),
                        QVariantMap{{QStringLiteral("OnlineMusicLastPlayingListData"), songs},
                                    {QStringLiteral("OnlineMusicLastPlayingListInfo"), listInfo}});
    setListCategory(listKindName(ListKind::OnlineMusic), list.listName);
}
