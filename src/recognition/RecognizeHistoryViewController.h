#pragma once

#include "online-screens/lists/OMSongsController.h"

namespace Notices {
inline constexpr Notice<> RecognizeHistoryChangedNotification{u"RecognizeHistoryChangedNotification"};
} // namespace Notices

// The songs that have been recognised by their sound, as the history file has them. A song's menu removes it
// from there. This program listens to nothing, and so adds none.
class RecognizeHistoryViewController : public OMSongsController {
public:
    RecognizeHistoryViewController();

    [[nodiscard]] static QString historyPath(); // an archive of online songs
    static void
    removeRecognizeResultWithMusicInfo(const OnlineMusicInfoModel &song); // each time it was heard

    void viewDidLoad() override;

protected:
    void initSongList() override;
    QString emptyTip() const override;
    void configTableHeaderView() override {}
};
