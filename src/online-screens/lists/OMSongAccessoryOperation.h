#pragma once

#include "library/records/OnlineMusicInfoModel.h"
#include "ui-kit/menus/BaseAccessoryOperation.h"

// The menu of an online song, and the choice of quality for one song or for many. It lives at least as long
// as a menu of its own is open.
class OMSongAccessoryOperation : public BaseAccessoryOperation {
public:
    using BaseAccessoryOperation::BaseAccessoryOperation;
    [[nodiscard]] static std::shared_ptr<OMSongAccessoryOperation> overRoot(); // its menus cover the window

    QString originalForStat; // the origin of its downloads
    // The history of recognised songs sets this: the menu gets a row that removes the song from there.
    Deferred<const OnlineMusicInfoModel &> removeRecognizeResult;

    void showContextMenu(const OnlineMusicInfoModel &song);
    void popupDownloadList(const OnlineMusicInfoModel &song);
    // A large batch, and one over a metered network, are asked about first.
    void popupDownloadBatchList(const QList<OnlineMusicInfoModel> &songs);

    void handleCommand(ContextMenu &menu, int command) override;
    void rightIconClicked(ContextMenu &menu, int command) override;

private:
    enum class Menu { Qualities = 1024, Song = 1025, Batch = 1026 };
    enum class Command { WatchMV = 0, Download = 1, Share = 3, DeleteFile = 5, ForgetRecognition = 6 };

    void show(Menu menu, const QString &title, const QList<OnlineMusicInfoModel> &songs);
    void processStandContextMenuCommand(Command command, const OnlineMusicInfoModel &song);
    void processDownloadBatch(int row, const QList<OnlineMusicInfoModel> &songs) const;
};
