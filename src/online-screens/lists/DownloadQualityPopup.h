#pragma once

#include "library/records/OnlineMusicInfoModel.h"
#include "ui-kit/menus/RaPopup.h"

// The qualities in which one song can be downloaded, beside a row's mark or the player's button. The chosen
// one is queued, with a toast.
class DownloadQualityPopup : public RaPopup {
public:
    DownloadQualityPopup(OnlineMusicInfoModel song, QString origin, bool isPlayingSong)
        : song_(std::move(song)), origin_(std::move(origin)), isPlayingSong_(isPlayingSong) {}

    void offer(const QRectF &anchor, UIView &in); // a song that has none gets a toast

protected:
    void choose(int index) override;

private:
    OnlineMusicInfoModel song_;
    QString origin_;
    bool isPlayingSong_;
};
