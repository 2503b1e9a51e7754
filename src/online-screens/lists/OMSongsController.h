#pragma once

#include "online-screens/lists/OnlineListController.h"
#include "platform/core/Bundle.h"

class OMSongAccessoryOperation;
class OnlineSongContentView_iPad;
class OnlineSonglistHeaderView;

// The songs of an online list, a singer, a channel, an album or a search, under the list's header. A tap
// plays the whole list from that song; the selected row is the one that plays. What the rows' marks, the
// header and the heart of the bar do is in OMSongsControllerActions.cpp.
class OMSongsController : public OnlineListController {
public:
    using OnlineListController::OnlineListController;

    const QList<OnlineMusicInfoModel> &songs() const { return songsArray_; }
    const QList<OnlineListPtr> &searchedSingers() const { return searchedSingers_; }
    int singerCount() const { return static_cast<int>(searchedSingers_.size()); }
    int songSection() const { return searchedSingers_.isEmpty() ? 0 : 1; } // the singers come first
    bool isSearchTypeOnlineList() const;
    bool isPlayingList() const;
    bool autoDownWhenWifi() const;

    void viewDidLoad() override;
    void viewDidLayoutSubviews() override;
    void viewWillDisappear(bool animated) override;
    void reloadViewWhenThemeChanged() override;
    NavigationItemPtr navigationBarDescription() override;
    void rightButtonClicked(UIButton &) override;
    void playItemChanged() override;
    void playbackStatusChanged() override;

    int numberOfSections(UITableView &) override { return songSection() + 1; }
    int numberOfRows(UITableView &, int section) override;
    CellPtr cellForRow(UITableView &table, IndexPath path) override;
    void didSelect(UITableView &, IndexPath path) override;

protected:
    // A screen whose songs come from elsewhere overrides this, and calls showSongs.
    virtual void initSongList() { loadPage(1); }
    void showSongs(const QList<OnlineMusicInfoModel> &songs);
    // Another search in place of this one; sugg is what had been typed when a suggestion was chosen.
    void searchAnew(const QString &text, const QString &sugg);
    virtual void didGetSongs(const SongsAnswer &) {} // a page of its own has been taken in

    virtual bool needShowListInfo() const;
    virtual bool showAutoDownloadSwitch() const;
    virtual void configTableHeaderView();
    virtual bool pausesOnTap() const; // on the playing row; else that begins anew
    OMSongAccessoryOperation &ensuredAccessoryOperation();

    int itemCount() const override { return static_cast<int>(songsArray_.size()); }
    std::optional<OnlineRequest> requestForPage(int page) const override;
    void send(const OnlineRequest &request) override;
    QString emptyTip() const override { return Bundle::text("未找到歌曲"); }
    QString totalTip() const override { return Bundle::text("共%1首歌").arg(itemCount()); }
    void startLoading() final { initSongList(); }
    void finishLoad(bool succeeded) override;
    void reloadTable() override;

    QList<OnlineMusicInfoModel> songsArray_;

private:
    void playSongAtRow(int row); // with the list as the new queue
    void takeSongs(const SongsAnswer &answer);
    void configRow(OnlineSongContentView_iPad &row, int index);
    void refreshRows();
    OnlineSongContentView_iPad *rowAt(int index); // null while it is out of sight

    void markPlayingRow(bool scroll);
    std::optional<IndexPath> findIndexPathBySongId(int songId) const;
    void onlineSongListPlaySongList();
    void downloadSongList();
    void endBatch();

    void observeCollections();
    void giveRowActions(OnlineSongContentView_iPad &row, int index);
    void longPressed(UIGestureRecognizer &press);
    void inverseCollected(const OnlineMusicInfoModel &song);
    void setSongCollected(int songId, bool collected);
    bool canCollectList() const;
    UIImage listLoveImage() const;
    void onlineSongListAutodownSwitch(bool on);
    void stopAutoDownload();
    void startAutoDownWhenWifi(const QList<OnlineMusicInfoModel> &songs);
    void showFileStatus(OnlineSongContentView_iPad &row, int songId) const;

    QList<OnlineListPtr> searchedSingers_;
    QString sugg_;
    bool firstSelectedCell_ = true; // it has played nothing yet
    bool isBatchDue_ = false;       // once the last page has come
    UIImage menuImage_;
    std::shared_ptr<OnlineSonglistHeaderView> header_;
    std::shared_ptr<OMSongAccessoryOperation> songAccessoryOperation_;
};
