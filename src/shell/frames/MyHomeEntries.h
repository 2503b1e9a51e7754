#pragma once

#include "platform/ui/views/UIView.h"
#include "screen-framework/NRaBaseViewController.h"
#include "shell/frames/LibraryWatch.h"

#include <array>

class MyHomeEntryView;

// The five rows of the phone's home. They keep their counts and their marks for news up to date, and open
// their screens from the page that they stand on.
class MyHomeEntries : public UIView {
public:
    enum Entry { LocalMusic, FavoriteSongs, FavoriteLists, MyDownload, MusicCircle };

    explicit MyHomeEntries(std::weak_ptr<NRaBaseViewController> page) : page_(std::move(page)) {}
    void init() override;

    void layOut(QPointF origin, double width, bool isScreenTall); // it takes the height that it needs
    void loadThemeElements();

private:
    struct Row {
        std::shared_ptr<MyHomeEntryView> view;
        int count = 0;
        bool hasNews = false;
        std::weak_ptr<NRaBaseViewController> screen; // the one that it opened last
    };

    void registerObservers();
    void refreshEntryViewCounts();
    void checkFavorites();
    void showCount(Entry entry, int count);
    void noteNews(Entry entry);
    void clearNews(Entry entry);
    void showLibrary(const LibraryWatch::State &state);
    void watchMusicCircle(bool watches);
    void open(Entry entry);

    std::weak_ptr<NRaBaseViewController> page_;
    std::array<Row, 5> rows_;
    std::vector<Observation> observations_;
    LibraryWatch library_{[this](const LibraryWatch::State &state) { showLibrary(state); }};
};
