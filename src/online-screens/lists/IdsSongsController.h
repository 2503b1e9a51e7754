/*
 * A song list whose content is set by ids given at construction instead of by an online list. It
 * overrides the paging hooks of its base so that there is one request, and turns off selection.
 */
#pragma once

#include "online-screens/lists/OMSongsController.h"
#include "platform/core/Bundle.h"

// The repair of downloads whose files are gone: shows those songs, and downloads them all again. Nothing is
// played from here.
class IdsSongsController : public OMSongsController {
public:
    static constexpr int MostSongs = 200;

    explicit IdsSongsController(const QList<int> &songIds);
    const QList<int> &songIds() const { return songIds_; }

    void viewDidLoad() override;
    NavigationItemPtr navigationBarDescription() override {
        return defaultNavigationDescription(Bundle::text("下载修复"));
    }
    bool shouldSelect(UITableView &, IndexPath) override { return false; }

protected:
    // Without ids there is nothing to ask for, so the empty list is shown at once.
    void initSongList() override { songIds_.isEmpty() ? showSongs({}) : loadPage(1); }
    // The page is ignored because one answer holds all the songs.
    std::optional<OnlineRequest> requestForPage(int) const override {
        return OnlineRequest{RequestType::UrlLists};
    }
    void send(const OnlineRequest &) override;
    QString emptyTip() const override { return Bundle::text("抱歉，未找到"); }
    void configTableHeaderView() override {}
    void reloadTable() override;

private:
    void didGetSongInfos(const QMap<int, OnlineMusicInfoModel> &found);
    ViewPtr makeDownloadAllBar();
    void downloadAll();

    QList<int> songIds_;
};
