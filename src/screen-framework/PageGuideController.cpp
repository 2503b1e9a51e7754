/*
 * Lays full-screen pictures side by side in a paging scroll view, with a page control and two
 * buttons at the foot. A static factory decides whether a guide is due and records it in the same
 * step. Swipes, taps, the button and the page control all move the scroll view's offset; didScroll
 * derives the current page from it, and the button titles follow that page. Closing pops the
 * screen from the shared navigation stack, and operationBlock runs once the screen has
 * disappeared.
 */
#include "screen-framework/PageGuideController.h"

#include "foundation/device/DeviceFacts.h"
#include "foundation/settings/GuideFlags.h"
#include "foundation/storage/SettingsDictionary.h"
#include "platform/core/Bundle.h"
#include "platform/ui/accessibility/ScreenReader.h"
#include "platform/ui/controls/UIButton.h"
#include "platform/ui/controls/UIPageControl.h"
#include "platform/ui/views/UIImageView.h"
#include "platform/ui/window/Application.h"
#include "screen-framework/NBaseNavigationController.h"
#include "themes/SkinColors.h"

#include <QDir>

namespace {

const QString AppGuideSizeKey = QStringLiteral("AppGuideSize");
constexpr QSizeF GuideButtonSize(80, 32);

// Of the pages' drawings, and what of them must be seen.
constexpr QSizeF DrawingSize(640, 1136);
constexpr QRectF DrawingContent(40, 138, 560, 792);

UIImage pictureOf(const QString &name) {
    return QDir::isAbsolutePath(name) ? UIImage::fromFile(name) : UIImage::named(name);
}

// Its whole frame, when all that must be seen is as large as the area allows.
QRectF drawingIn(const QRectF &area) {
    // The smaller ratio wins, so the content fits both ways. An area of 700 by 792 starting at y
    // 20 gives min(1.25, 1) = 1.
    const double scale =
        std::min(area.width() / DrawingContent.width(), area.height() / DrawingContent.height());
    // Centres the content, not the whole drawing, on the area, so the frame may reach beyond it.
    // In the example above the frame starts at (30, -118), and the content spans y 20 to 812,
    // exactly the area's height.
    return {area.center() - DrawingContent.center() * scale, DrawingSize * scale};
}

// Goes on beside it where it is narrower than the window.
QBrush groundOf(const QRectF &drawing) {
    // Runs between the drawing's own top and bottom, not the window's, so that the colours beside
    // it match at each height. Beyond those ends Qt continues the end colours.
    QLinearGradient ground(drawing.topLeft(), drawing.bottomLeft());
    ground.setStops(
        {{0, QColor(0xe4, 0xf5, 0xf8)}, {0.5, QColor(0xf8, 0xfc, 0xfc)}, {1, QColor(0xd3, 0xeb, 0xf0)}});
    return ground;
}

// The pictures are drawn and have no files to weigh, so their pixels stand for the bytes: a version with
// other pages shows its guide again. False when this size was recorded before.
bool recordSize(const QStringList &pictures) {
    qint64 size = 0;
    for (const auto &name : pictures) {
        const auto pixels = pictureOf(name).size().toSize();
        size += pixels.width() * pixels.height();
    }
    // With nothing stored the comparison is against 0, so pictures that add up to no pixels count
    // as seen. Three pictures of 640 by 1136 would give 2181120.
    if (settingOrDefault(AppGuideSizeKey, 0).toLongLong() == size)
        return false;
    changeSetting(AppGuideSizeKey, size);
    return true;
}

} // namespace

// Asking already uses the guide up, so call this only when the result will be pushed.
std::shared_ptr<PageGuideController> PageGuideController::unseenGuide(Guide guide) {
    // Returns before anything is recorded, so the pad leaves the stored marks untouched.
    if (deviceFacts().isPad)
        return nullptr;
    QStringList pictures;
    bool unseen = false;
    switch (guide) {
    case Guide::FirstRun:
        pictures = {"AppGuide/guide01.jpg", "AppGuide/guide02.jpg", "AppGuide/guide03.jpg"};
        unseen = recordSize(pictures);
        break;
    case Guide::SoundEffects:
        pictures = {"audioEffectGuide.jpg"};
        unseen = markGuideAsSeen(GuideFlag::SoundEffects);
        break;
    case Guide::MusicCircle:
        pictures = {"circleGuide0.png", "circleGuide1.png", "circleGuide2.png"};
        unseen = markGuideAsSeen(GuideFlag::MusicCircle);
        break;
    }
    return unseen ? make<PageGuideController>(pictures) : nullptr;
}

void PageGuideController::viewDidLoad() {
    NRaBaseViewController::viewDidLoad();
    disableRightTranslate = true;
    scrollView_ = view()->add<UIScrollView>({});
    scrollView_->setDelegate(weak(this));
    scrollView_->setPaging(true);
    scrollView_->setDirectionLock(true);
    scrollView_->setBounces(false);
    scrollView_->setShowsIndicators(false, false);
    // A tap on a picture does the same as the next button, including closing after the last page.
    scrollView_->addGestureRecognizer(make<UIGestureRecognizer>(UIGestureRecognizer::Tap, weak(this),
                                                                [this](UIGestureRecognizer &) { goOn(); }));
    // The order of the subviews is the order of the pages: the layout places them by it, and
    // didScroll uses the page number as an index into pictures_.
    for (const auto &name : pictures_)
        scrollView_->add<UIImageView>({}, pictureOf(name))->setClipsToBounds(true);
    pageControl_ = view()->add<UIPageControl>({});
    pageControl_->setPageCount(static_cast<int>(pictures_.size()));
    pageControl_->setDotColor(SkinColors::light().accent);
    pageControl_->addTarget(weak(this), [this](UIControl &) { turnPage(pageControl_->currentPage()); });
    pageControl_->setHidden(pictures_.size() == 1);
    addButtons();
    // Must come last, as the layout uses the page control and both buttons. The scroll view still
    // has an empty frame, so the size check there lets this first pass through.
    viewDidLayoutSubviews();
}

void PageGuideController::addButtons() {
    const auto colors = SkinColors::light();
    skipButton_ = view()->add<UIButton>({{}, GuideButtonSize});
    skipButton_->setTitle(Bundle::text(QStringLiteral("Skip")));
    skipButton_->setTitleColor(colors.secondaryText);
    skipButton_->addTarget(weak(this), [this](UIControl &) { close(); });
    nextButton_ = view()->add<UIButton>({{}, GuideButtonSize});
    nextButton_->setTitleColor(colors.onAccent);
    nextButton_->setBackground(colors.accent);
    nextButton_->setCornerRadius(GuideButtonSize.height() / 2);
    nextButton_->addTarget(weak(this), [this](UIControl &) { goOn(); });
    for (const auto &button : {skipButton_, nextButton_})
        button->titleLabel().setFont(systemFont(14));
}

void PageGuideController::viewDidLayoutSubviews() {
    NRaBaseViewController::viewDidLayoutSubviews();
    const auto size = view()->bounds().size();
    // The rest ends by setting the offset, so without this check a layout pass at an unchanged
    // size would snap the pages back in the middle of a swipe.
    if (size == scrollView_->bounds().size())
        return;
    // Read before the frames change, because a new width gives the old offset another meaning;
    // turnPage restores the page at the end.
    const int current = pageControl_->currentPage();
    scrollView_->setFrame({{}, size});
    const double foot = size.height() - 28;
    // A drawing can lose its edges, where nothing important stands, but no more than those.
    const double shape = size.height() / size.width();
    // A window of 640 by 1136 has the shape 1.78 and is filled; one of 768 by 1024 has 1.33 and
    // gets the fitted drawing.
    const bool fills = shape > 1.45 && shape < 2.3;
    constexpr double ButtonRow = 44;
    // The fitted area ends at foot - 24, which is 8 above the top of the buttons.
    const auto drawing = fills ? QRectF({}, size) : drawingIn({0, 20, size.width(), foot - ButtonRow});
    double left = 0;
    for (const auto &page : scrollView_->subviews()) {
        // Uses the old left edge and moves it on by a page. At a width of 375 the pages stand at
        // 0, 375 and 750, and left ends at 1125, the content's width.
        page->setFrame(drawing.translated(std::exchange(left, left + size.width()), 0));
        // The cast is unchecked, so nothing but image views may be added to the scroll view.
        std::static_pointer_cast<UIImageView>(page)->setContentMode(fills ? ContentMode::Fill
                                                                          : ContentMode::Fit);
    }
    scrollView_->setBackground(groundOf(drawing));
    scrollView_->setContentSize({left, size.height()});
    pageControl_->setFrame({100, foot - 15, size.width() - 200, 30});
    skipButton_->setCenter({44, foot});
    nextButton_->setCenter({pageControl_->hidden() ? size.width() / 2 : size.width() - 56, foot});
    turnPage(current);
}

// The drawings are light in every skin.
void PageGuideController::viewWillAppear(bool animated) {
    NRaBaseViewController::viewWillAppear(animated);
    Application::setStatusBarStyle(Application::StatusBarStyle::Dark);
}

void PageGuideController::viewDidDisappear(bool animated) {
    NRaBaseViewController::viewDidDisappear(animated);
    // Taken out of the member before it is called, so a later disappearance does not run it again.
    std::exchange(operationBlock, nullptr)();
}

void PageGuideController::turnPage(int page) {
    // Jumps without animation. The place is then shown explicitly, since the offset may be
    // unchanged, as on the first layout, which also gives the next button its first title.
    scrollView_->setContentOffset({page * scrollView_->bounds().width(), 0});
    showPlace();
    allowLeaving();
}

void PageGuideController::goOn() {
    // The page number is left to didScroll, so a second tap before the halfway point aims at the
    // same page again. With three pages, going on from page 2 gives 3, which closes.
    if (const int next = pageControl_->currentPage() + 1; next < pageControl_->pageCount())
        scrollView_->setContentOffset({next * scrollView_->bounds().width(), 0}, true);
    else
        close();
}

void PageGuideController::close() {
    if (const auto stack = sharedNavigationController())
        stack->popViewController(*this, true);
}

bool PageGuideController::escapePressed() {
    close();
    return true;
}

void PageGuideController::showPlace() {
    // A single picture is the last one from the start, so its skip button never shows beside the
    // centred next button.
    const bool isLast = pageControl_->currentPage() + 1 == pageControl_->pageCount();
    skipButton_->setHidden(isLast);
    nextButton_->setTitle(Bundle::text(isLast ? "Guide Done" : "Guide Next"));
}

void PageGuideController::didScroll(UIScrollView &view) {
    const int former = pageControl_->currentPage();
    // There is no width before the first layout, and dividing by it must be avoided. At 375 wide
    // an offset of 180 rounds to page 0 and one of 200 to page 1.
    if (const double width = view.bounds().width(); width > 0)
        pageControl_->setCurrentPage(qRound(view.contentOffset().x() / width));
    // This runs for each step of a scroll, so the picture's text is announced only when the page
    // number changes.
    if (const int page = pageControl_->currentPage(); page != former)
        ScreenReader::announce(pictureOf(pictures_[page]).text());
    showPlace();
    if (!view.isDragging()) // the wheel and the button, which tell of no end
        allowLeaving();
}

void PageGuideController::allowLeaving() {
    // The right edge of the bounds is the offset plus the width. With three pages of 375, the
    // second gives 750 and the last 1125, against a limit of 1124; the 1 leaves room for rounding.
    setEnableGesture(scrollView_->bounds().right() > scrollView_->contentSize().width() - 1);
}
