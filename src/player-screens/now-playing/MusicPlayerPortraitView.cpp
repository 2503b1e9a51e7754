/*
 * Shows the player as a main page and a lyric page side by side in a paging scroll view, with
 * shared controls and page dots around them, all built from a skin panel. init makes the fixed
 * frame, setSkinObjects then fills it and can be called again for another skin, and layOutPages
 * places everything for the present size. Setters look controls up by id on all the pages, so a
 * skin may leave out a control or a whole page. A new picture goes either to the background or to
 * the covers, and in the second case a blurred copy is made for the lyric page. The page in view
 * is derived from the scroll offset, while lastViewName_ remembers the one whose viewing time is
 * being counted.
 */
#include "player-screens/now-playing/MusicPlayerPortraitView.h"

#include "foundation/device/DeviceFacts.h"
#include "foundation/text/Dates.h"
#include "lyrics/screens/LyricView.h"
#include "pictures/ImageProcessing.h"
#include "platform/core/Bundle.h"
#include "platform/core/DispatchQueue.h"
#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/controls/UIPageControl.h"
#include "player-screens/now-playing/DoubleImageView.h"
#include "player-screens/now-playing/PageView.h"
#include "player-screens/now-playing/SkinControls.h"
#include "player-screens/now-playing/SkinLayout.h"
#include "ui-kit/alerts/RaToast.h"
#include "ui-kit/controls/AlbumCover.h"

#include <QPainter>

namespace {

constexpr double CoverFadeSeconds = 1;
// One day in seconds, see setTime.
constexpr double LongestTimeShown = 86400;

// Dark and out of focus, so that the lyric can be read over any picture. It fills any size and keeps what it
// has drawn for that, since the rows move over it in every frame.
UIImage lyricBackdropOf(const UIImage &picture) {
    // An empty result makes showLyricBackdrop fade the old backdrop out.
    if (picture.isNull())
        return {};
    // The blur works on a small copy, so its cost doesn't grow with the picture, and being out of
    // focus it can be enlarged.
    const auto blurred = blurryImageWithBlurLevel(transformToSize(picture, {160, 160}), 0.12);
    // Scaling down to a single pixel yields the average colour.
    const auto average = blurred.pixels().scaled(1, 1, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    // The opacity runs from 130 over a black picture to 215 over a white one, as 255 / 3 adds 85.
    const QColor veil(6, 18, 26, 130 + qGray(average.pixel(0, 0)) / 3); // thicker over a light picture
    return UIImage::scalable({160, 160}, [blurred, veil](QPainter &painter, QSizeF size) {
        // A centred square with the longer side covers the whole area: at 390 by 844 it is 844
        // wide and starts at x = -227.
        const double side = std::max(size.width(), size.height());
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        blurred.paint(painter, {(size.width() - side) / 2, (size.height() - side) / 2, side, side});
        painter.fillRect(QRectF({}, size), veil);
    });
}

// The next picture comes out from under the present one, which leaves under those that are still leaving.
void fadeTo(UIImageView &view, const UIImage &next) {
    // The copy must be made before setImage below, as it takes the image that is still showing. It
    // lies over the view's own image, so fading it uncovers the next one.
    const auto leaving = make<UIImageView>(view.bounds(), view.image());
    leaving->setContentMode(view.contentMode());
    leaving->setAutoresizing(Flexible::Width | Flexible::Height);
    view.insertSubview(leaving, 0);
    // The closure holds a plain pointer, guarded by the weak one beside it, so the leaving view
    // doesn't keep itself alive.
    UIView::animate(CoverFadeSeconds, [&] { leaving->setAlpha(0); },
                    {weak(leaving.get()), [gone = leaving.get()](bool) { gone->removeFromSuperview(); }});
    view.setImage(next);
}

} // namespace

void MusicPlayerPortraitView::init() {
    UIView::init();
    setBackground(Qt::black);
    backgroundView_ = add<DoubleImageView>(bounds());
    scrollView_ = add<UIScrollView>(bounds());
    scrollView_->setPaging(true);
    scrollView_->setDirectionLock(true);
    scrollView_->setBounces(false);
    scrollView_->setShowsIndicators(false, false);
    scrollView_->setDelegate(weak(this));
    // Nothing else tells that there is a second page, and a mouse doesn't swipe by itself.
    pageDots_ = add<UIPageControl>({});
    pageDots_->setPageCount(2);
    pageDots_->setAlpha(0.8);
    // The change of page is reported here because the other call of arriveAt follows a drag.
    // Should both happen, the second finds the page unchanged and does nothing.
    pageDots_->addTarget(
        weak(this),
        [this](UIControl &) {
            scrollView_->setContentOffset({pageDots_->currentPage() * bounds().width(), 0}, true);
            arriveAt(pageDots_->currentPage() == 0 ? PlayerPage::Main : PlayerPage::Lyric);
        },
        ControlEvent::ValueChanged);
}

void MusicPlayerPortraitView::setFrame(const QRectF &frame) {
    // Read before anything is resized, since the page follows from offset and width: an offset of
    // 390 is the lyric page at a width of 390, but would count as the main page at 844. init must
    // have run, because this uses the scroll view.
    const auto shown = curViewName();
    UIView::setFrame(frame);
    // A mere move leaves the size alone and needs no new layout.
    if (bounds() != scrollView_->frame())
        layOutPages(shown);
}

AccessibleElement MusicPlayerPortraitView::accessibleElement() {
    return {.role = QAccessible::Dialog, .name = Bundle::text("Spoken Player")};
}

void MusicPlayerPortraitView::setSkinObjects(const PlayerPanel &panel) {
    // Kept so that a change of skin doesn't throw the listener back to the first page.
    const auto shown = curViewName();
    // The shared controls are children of this view and not of the scroll view, so they have to be
    // taken out one by one.
    for (const auto &old : commonView_ ? commonView_->controls() : std::vector<ViewPtr>())
        old->removeFromSuperview();
    for (const auto &old : scrollView_->subviews())
        old->removeFromSuperview();
    pageSize_ = panel.pageSize;
    // Forgotten so that setAlbumCover accepts the same picture again and gives it to the new
    // covers.
    picture_ = {};
    imageBackground_ = panel.background;
    backgroundView_->appear(imageBackground_, PictureDirection::None);

    mainView_ = addPage(panel, "Main");
    // The main page's lyric has these fixed; on the lyric page they come from the stored settings.
    if (auto *lyric = mainView_ ? mainView_->lyricShow() : nullptr) {
        lyric->setFading(true);
        lyric->setSlowScroll(false);
        lyric->setKalaOK(false);
    }
    lyricView_ = addPage(panel, "Lyric");
    // Made even if the skin has no lyric page, because showLyricBackdrop uses it without a check.
    lyricBackgroundView_ = make<UIImageView>(bounds());
    lyricBackgroundView_->setBackground(Qt::black); // so nothing behind it is painted
    lyricBackgroundView_->setAlpha(0);
    if (lyricView_) {
        lyricView_->insertSubview(lyricBackgroundView_, 0);
        lyricView_->setDragLyric(true);
        if (auto *lyric = lyricView_->lyricShow())
            lyric->setDisplayPrompt(true);
    }
    addCommonControls(panel);
    // The settings need the new pages, and the layout comes last because it places everything
    // added above.
    setLyricSettings(LyricSettings::stored());
    layOutPages(shown);
}

// Returns null when the skin has no such page, which is why mainView_ and lyricView_ are tested
// before use.
std::shared_ptr<PageView> MusicPlayerPortraitView::addPage(const PlayerPanel &panel, const QString &name) {
    if (!panel.pages.contains(name))
        return nullptr;
    const auto page = scrollView_->add<PageView>(bounds(), panel.pages[name], responder_, weak(this));
    page->addGestureRecognizer(make<UIGestureRecognizer>(
        UIGestureRecognizer::Tap, responder_,
        [responder = responder_](UIGestureRecognizer &) { responder.lock()->didTapOnMainView(); }));
    return page;
}

void MusicPlayerPortraitView::addCommonControls(const PlayerPanel &panel) {
    // This page isn't put into the view tree here. It holds and lays out the shared controls,
    // while the loop below makes them children of this view.
    commonView_ = panel.pages.contains("Common") ? make<PageView>(bounds(), panel.pages["Common"], responder_)
                                                 : nullptr;
    if (!commonView_)
        return;
    // A missing page counts as order 0.
    const int pagesOrder =
        std::min(mainView_ ? mainView_->zOrder() : 0, lyricView_ ? lyricView_->zOrder() : 0);
    // A panel may be open: that stays above them all.
    const auto views = subviews();
    // The position of the dots among the children; controls in front of the pages are inserted
    // from just above it.
    auto last = static_cast<int>(std::ranges::find(views, pageDots_) - views.begin());
    for (const auto &control : commonView_->controls()) {
        // Counts up for controls behind the pages too, since inserting one there pushes the dots
        // up by one. With the dots at 2, a control behind moves them to 3, and the next one in
        // front goes in at 4, right above them.
        ++last;
        // The cast is to a reference and throws on failure, so each shared control has to be a
        // ZOrder.
        if (dynamic_cast<const ZOrder &>(*control).zOrder() < pagesOrder)
            insertSubviewBelow(control, *scrollView_);
        else
            insertSubview(control, last);
    }
}

void MusicPlayerPortraitView::layOutPages(PlayerPage shown) {
    const double width = bounds().width();
    backgroundView_->setFrame(bounds());
    scrollView_->setFrame(bounds());
    scrollView_->setContentSize({lyricView_ ? 2 * width : width, bounds().height()});
    // Without animation, so that a rotation or a new skin doesn't visibly scroll. Without a lyric
    // page it is always the first.
    scrollView_->setContentOffset({lyricView_ && shown == PlayerPage::Lyric ? width : 0, 0});
    // A phone has only a strip for them under the play button, and none when it lies.
    const bool isPad = deviceFacts().isPad;
    pageDots_->setHidden(!mainView_ || !lyricView_ || (!isPad && width > bounds().height()));
    // The dots are 80 wide and centred: at a width of 390 they start at 155.
    pageDots_->setFrame(
        {std::round(width / 2) - 40, bounds().height() - (isPad ? 32 : 17), 80, isPad ? 28.0 : 17.0});
    if (mainView_)
        mainView_->setFrame(bounds());
    if (lyricView_) {
        // One width to the right, in the coordinates of the scroll view's content.
        lyricView_->setFrame(bounds().translated(width, 0));
        lyricBackgroundView_->setFrame(bounds());
    }
    // Each page gets the size the skin was drawn for and the real one, to place its controls by.
    // The shared page is among them.
    for (auto *page : pages())
        page->setLayout({pageSize_, bounds().size()});
}

std::vector<PageView *> MusicPlayerPortraitView::pages() const {
    // Missing pages are dropped here, so callers can use each pointer without a check.
    std::vector all{commonView_.get(), mainView_.get(), lyricView_.get()};
    std::erase(all, nullptr);
    return all;
}

// The same id may stand on several pages, and each gives at most one control. If none has it the
// list is empty and the setters built on this do nothing.
template <class Control>
std::vector<Control *> MusicPlayerPortraitView::controls(const QString &id) const {
    std::vector<Control *> found;
    for (const auto *page : pages())
        if (auto *control = page->control<Control>(id))
            found.push_back(control);
    return found;
}

PlayerPage MusicPlayerPortraitView::curViewName() const {
    const double offset = scrollView_->contentOffset().x();
    // Half a width decides: at 390 an offset of 195 is the lyric page, 194 the main one. The test
    // for more than 0 keeps a view without a width on the main page.
    return offset > 0 && offset >= scrollView_->bounds().width() / 2 ? PlayerPage::Lyric : PlayerPage::Main;
}

// The largest cover in either orientation counts, so that a rotation needs no new picture: 300
// square upright and 320 square lying, at scale 2, ask for 640 by 640. Without a cover the picture
// fills the background, so the view's own size is taken.
QSize MusicPlayerPortraitView::picturePixels() const {
    QSizeF size;
    for (const auto *cover : controls<AlbumCover>("AlbumCover"))
        size = size.expandedTo(cover->portraitFrame().size()).expandedTo(cover->landscapeFrame().size());
    const double scale = std::max(Screen::scale(), 2.0); // the window may be enlarged while the song plays
    return ((size.isEmpty() ? bounds().size() : size.boundedTo(bounds().size())) * scale).toSize();
}

void MusicPlayerPortraitView::setText(const QString &id, const QString &text) {
    for (auto *control : controls<skin::Text>(id))
        control->setText(text);
}

void MusicPlayerPortraitView::setTime(const QString &id, double seconds) {
    // A time of 86401 seconds or more shows as 0:00, and so does one that isn't a number, since
    // the comparison is then false.
    const auto text =
        seconds < LongestTimeShown + 1 ? FormatOutputTime::formatDisplayString(seconds) : "0:00";
    for (auto *control : controls<skin::Text>(id)) {
        control->setText(text);
        control->stop();
    }
}

void MusicPlayerPortraitView::setSwitch(const QString &id, bool on) {
    for (auto *button : controls<skin::State2Button>(id))
        button->setSwitchState(on);
}

void MusicPlayerPortraitView::setGuageValue(double played) {
    for (auto *gauge : controls<Slider>("Guage"))
        gauge->setValue(played);
}

// Played and buffered parts are two values of the same slider.
void MusicPlayerPortraitView::setCacheValue(double buffered) {
    for (auto *gauge : controls<Slider>("Guage"))
        gauge->setValue2(buffered);
}

void MusicPlayerPortraitView::setRepeatMode(int mode) {
    for (auto *button : controls<skin::RepeatButton>("RepeatButton"))
        button->setRepeatMode(mode);
}

void MusicPlayerPortraitView::setDownloadButtonDisabled(bool disabled) {
    for (auto *button : controls<skin::Button>("DownloadButton"))
        button->setEnabled(!disabled);
}

void MusicPlayerPortraitView::setLyricData(const LyricDataPtr &lyric) {
    for (auto *view : controls<LyricView>("LyricShow"))
        view->setLyricData(lyric);
}

void MusicPlayerPortraitView::setCurPlayingTime(int milliseconds, bool forceRedraw) {
    for (auto *view : controls<LyricView>("LyricShow"))
        view->setCurPlayingTime(milliseconds, forceRedraw);
}

void MusicPlayerPortraitView::setLyricSettings(const LyricSettings &settings) {
    // The main page takes only the display mode, where anything but Mtv means Single; the other
    // settings go to the lyric page.
    if (auto *lyric = mainView_ ? mainView_->lyricShow() : nullptr)
        lyric->setLyricDisplayMode(settings.mainViewMode == MainViewLyricMode::Mtv
                                       ? LyricDisplayMode::Mtv
                                       : LyricDisplayMode::Single);
    if (auto *lyric = lyricView_ ? lyricView_->lyricShow() : nullptr) {
        lyric->setAlignment(settings.alignment);
        lyric->setKalaOK(settings.kalaOK);
        lyric->setFading(settings.fading);
        lyric->setSlowScroll(settings.slowScroll);
    }
}

// The picture that is there already neither fades nor slides in again.
void MusicPlayerPortraitView::setAlbumCover(const UIImage &picture, PictureDirection direction) {
    if (std::exchange(picture_, picture) == picture)
        return;
    for (auto *cover : controls<AlbumCover>("MiniAlbumCover"))
        cover->setImage(picture);
    // A skin without a large cover shows the picture as its background, moving in the given
    // direction, and falls back to its own background when there is none. With a cover the picture
    // fades and the direction isn't used.
    if (controls<AlbumCover>("AlbumCover").empty())
        backgroundView_->appear(picture.isNull() ? imageBackground_ : picture, direction);
    else
        fadeInCovers();
}

void MusicPlayerPortraitView::fadeInCovers() {
    for (const auto &page : {mainView_, lyricView_})
        if (auto *cover = page ? page->control<AlbumCover>("AlbumCover") : nullptr)
            fadeTo(*cover, picture_);
    // Blurring is done off the main thread. Another picture may have come by the time it is ready,
    // so the result counts only if its own picture is still the present one.
    DispatchQueue::global().async([picture = picture_] { return lyricBackdropOf(picture); },
                                  {weak(this), [this, picture = picture_](const UIImage &backdrop) {
                                       if (picture == picture_)
                                           showLyricBackdrop(backdrop);
                                   }});
}

void MusicPlayerPortraitView::showLyricBackdrop(const UIImage &backdrop) {
    auto &view = *lyricBackgroundView_;
    if (!backdrop.isNull()) {
        // Both fades run together: the new backdrop replaces the old one while the view itself
        // comes up from wherever its alpha was.
        fadeTo(view, backdrop);
        return UIView::animate(CoverFadeSeconds, [&] { view.setAlpha(1); });
    }
    // The image is dropped only after a complete fade that still ends at 0, since a new backdrop
    // may have begun to come in meanwhile and would be lost.
    UIView::animate(CoverFadeSeconds, [&] { view.setAlpha(0); }, {weak(&view), [&view](bool finished) {
                                                                      if (finished && view.alpha() == 0)
                                                                          view.setImage({});
                                                                  }});
}

// Out of sight it would only take the toast away from another screen.
void MusicPlayerPortraitView::setTipsInfoText(const QString &text) {
    if (window() && !hidden())
        RaToast::showWithText(text, *this);
}

void MusicPlayerPortraitView::dismissRaToast() {
    // The toast is shared with other screens, so it is dismissed only if it is on this view.
    if (auto &toast = RaToast::sharedInstance(); toast.superview() == this)
        toast.dismissToast();
}

void MusicPlayerPortraitView::setScrollEnable(bool enabled) {
    // This turns off touches for the whole view, buttons included, and not just the swipe between
    // pages.
    setUserInteractionEnabled(enabled);
    scrollView_->setScrollEnabled(enabled);
}

// Calls come in pairs: true starts the clock, and false reports the time for the page then in
// view. A change of page in between is reported by arriveAt.
void MusicPlayerPortraitView::accumulateTime(bool begins) {
    if (begins)
        stay_.start();
    else
        reportStay(curViewName());
}

void MusicPlayerPortraitView::reportStay(PlayerPage page) {
    using StayTimeHelper::Page;
    stay_.report(page == PlayerPage::Lyric ? Page::PortraitPlayLyric : Page::PortraitPlayMain);
}

void MusicPlayerPortraitView::didScroll(UIScrollView &) {
    // Follows the finger during the drag and changes at half the width; the comparison gives 0 or
    // 1, the index of the dot.
    pageDots_->setCurrentPage(curViewName() == PlayerPage::Lyric);
}

void MusicPlayerPortraitView::willBeginDragging(UIScrollView &) {
    // The lyric views stay in this state until didEndDecelerating takes it back, so each drag has
    // to end there.
    for (auto *view : controls<LyricView>("LyricShow"))
        view->setUserScrollingView(true);
}

void MusicPlayerPortraitView::didEndDragging(UIScrollView &scrollView, bool willDecelerate) {
    // A drag let go without momentum has no deceleration to wait for, so its end is handled at
    // once; otherwise the lyric views would stay in the scrolling state.
    if (!willDecelerate)
        didEndDecelerating(scrollView);
}

void MusicPlayerPortraitView::didEndDecelerating(UIScrollView &) {
    for (auto *view : controls<LyricView>("LyricShow"))
        view->setUserScrollingView(false);
    arriveAt(curViewName());
}

void MusicPlayerPortraitView::arriveAt(PlayerPage page) {
    // A drag that falls back to the same page changes nothing and lets the clock run on. On a real
    // change the time goes to the page that was left, and the count starts anew.
    if (const auto left = std::exchange(lastViewName_, page); left != page) {
        reportStay(left);
        stay_.start();
    }
}
