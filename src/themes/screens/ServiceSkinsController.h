#pragma once

#include "themes/screens/ThemeGridController.h"
#include "themes/service/ThemeRequest.h"

// A grid of the skins in one of the service's lists.
// A tap downloads a skin, or applies one that is installed.
class ServiceSkinsController : public ThemeGridController {
public:
    void viewDidLoad() override;
    int numberOfItems(UICollectionView &, int) override { return static_cast<int>(skins_.size()); }

protected:
    explicit ServiceSkinsController(ThemeList list) : ThemeGridController(169), list_(list) {}

    virtual void loadList() = 0;
    void showCachedList();
    ThemeCollectCell::Content contentAt(IndexPath path) const override;
    void choose(IndexPath path) override;

private:
    const ThemeList list_;
    QList<ThemeOffer> skins_;
};

// The recommended skins, as the check at start-up left them.
class ThemeRecommendController : public ServiceSkinsController {
public:
    ThemeRecommendController() : ServiceSkinsController(ThemeList::RecommendedSkins) {}
    void viewDidAppear(bool animated) override;

private:
    void loadList() override;
};

// The popular skins, asked for each time that the screen opens. Opened offline, it stays empty.
class ThemeRankController : public ServiceSkinsController {
public:
    ThemeRankController() : ServiceSkinsController(ThemeList::PopularSkins) {}

private:
    void loadList() override;

    ThemeRequest request_;
};
