/*
 * Puts a band of three tiles into the title view of the tab bar and leaves the rest of the page to
 * the base class. The band works out its tiles' frames from its own width on each layout and turns
 * a tap into a push on the page. On a skin change it recolours its own ground.
 */
#include "shell/frames/RaHomeController.h"

#include "platform/core/Bundle.h"
#include "screen-framework/ControllerUtility.h"
#include "screen-framework/SharedScreens.h"
#include "shell/frames/LibraryStateView.h"
#include "themes/ThemeManage.h"
#include "ui-kit/cells/RaMagneticView.h"

namespace {

constexpr double TileSide = 160;
constexpr double TileGap = 8;
constexpr double NarrowestWideTile = 304;
constexpr QColor LightBandGround(230, 245, 248);
constexpr QColor MusicCircleTileColor(0x2F, 0xAE, 0x7A);

// The square tiles keep their size; the wide ones share the rest of the band.
class HomeTileBand : public UIView, public RaMagneticViewDelegate {
public:
    // The page's tab bar holds the band, so a strong pointer back would form a ring that keeps
    // both alive.
    explicit HomeTileBand(std::weak_ptr<NRaBaseViewController> page) : page_(std::move(page)) {}

    void init() override {
        UIView::init();
        const auto songsGround = UIImage::named(QStringLiteral("home-bg-favsong.png"));
        favSong_ = addTile(QStringLiteral("Favorite Songs"), QStringLiteral("home-favsong.png"));
        // One picture fills both slots here, while the lists tile gets two different ones.
        favSong_->setBackgroundImage(songsGround, songsGround);
        favList_ = addTile(QStringLiteral("Favorite Lists"), QStringLiteral("home-favlist.png"));
        favList_->setBackgroundImage(UIImage::named(QStringLiteral("home-bg-favlist-portrait.png")),
                                     UIImage::named(QStringLiteral("home-bg-favlist-landscape.png")));
        musicCircle_ = addTile(QStringLiteral("Music Circle"), QStringLiteral("home-mc.png"));
        musicCircle_->setBackground(MusicCircleTileColor);
        skin_ = Notices::kNotificationSkinChanged.observe([this] { loadThemeElements(); });
        // The observer answers only later changes, so the first colour is set by hand.
        loadThemeElements();
    }

    void layoutSubviews() override {
        // Four gaps: one at each end and two between the tiles. At a width of 768 this leaves 768
        // - 32 - 160 = 576.
        const double shared = bounds().width() - 4 * TileGap - TileSide;
        // Half of 576 is 288, below 304, so the lists tile is a square of 160 and the songs tile
        // takes 416. At 1024 the rest is 832 and both get 416. Rounding down gives an odd
        // remainder to the songs tile.
        const double lists = shared / 2 >= NarrowestWideTile ? std::floor(shared / 2) : TileSide;
        favSong_->setFrame({TileGap, TileGap, shared - lists, TileSide});
        favList_->setFrame({favSong_->frame().right() + TileGap, TileGap, lists, TileSide});
        musicCircle_->setFrame({favList_->frame().right() + TileGap, TileGap, TileSide, TileSide});
    }

    void didTapMagneticView(RaMagneticView &tile) override {
        const auto page = page_.lock();
        if (&tile == favSong_.get())
            page->push(sharedScreens().favoriteSongs());
        else if (&tile == favList_.get())
            page->push(sharedScreens().favoriteLists());
        else
            ControllerUtility::pushTimeLineFrom(page.get());
    }

private:
    std::shared_ptr<RaMagneticView> addTile(const QString &titleKey, const QString &icon) {
        const auto tile = add<RaMagneticView>({});
        tile->setTitle(Bundle::text(titleKey));
        tile->setIcon(UIImage::named(icon));
        tile->setDelegate(weak(this));
        return tile;
    }

    void loadThemeElements() {
        const auto colors = SkinColors::current();
        // A dark skin supplies its own ground; all light ones share a fixed colour.
        setBackground(colors.isDark ? colors.ground : LightBandGround);
    }

    std::weak_ptr<NRaBaseViewController> page_;
    std::shared_ptr<RaMagneticView> favSong_;
    std::shared_ptr<RaMagneticView> favList_;
    std::shared_ptr<RaMagneticView> musicCircle_;
    Observation skin_;
};

} // namespace

void RaHomeController::viewDidLoad() {
    LocalMusicController::viewDidLoad();
    // The height is one tile with a gap above and below, 160 + 16 = 176, matching the frames set
    // in layoutSubviews.
    tabBar()->setTitleView(
        make<HomeTileBand>({0, 0, canvasFrame().width(), TileSide + 2 * TileGap}, weak(this)));
    setNeedSetContentInset();
    LibraryStateView::addTo(*this);
}

NavigationItemPtr RaHomeController::navigationBarDescription() {
    return defaultNavigationDescription(Bundle::text(QStringLiteral("My")));
}
