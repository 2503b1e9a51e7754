#pragma once

#include "online-screens/home/ImageCollectionCell.h"
#include "online-screens/home/OMSongGridController.h"

// The radio's channels. A tap fetches a channel's songs and plays them; on the one that plays it pauses and
// resumes. Only the channel that was tapped last can start, and only while the screen is shown.
class OMRadioController : public OMSongGridController {
public:
    using OMSongGridController::OMSongGridController;

    void viewDidLoad() override;
    void viewWillDisappear(bool animated) override;
    void playItemChanged() override { showMarks(); }
    void playbackStatusChanged() override { showMarks(); }

    ItemPtr cellForItem(UICollectionView &grid, IndexPath path) override;
    void didSelectItem(UICollectionView &grid, IndexPath path) override;

private:
    void didGetRadioSongs(const SongsAnswer &answer);
    void cancelChannel();
    bool isInPlayer(int channelId) const;
    ImageCollectionCell::Mark markOfRow(int row) const;
    void showMarks();

    std::optional<int> awaitedChannel_;
};
