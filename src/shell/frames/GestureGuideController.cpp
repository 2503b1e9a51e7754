/*
 * Builds a guide from a table: the entry for guide_ gives the swipe that closes the overlay, and
 * the pictures and text that explain it.
 */
#include "shell/frames/GestureGuideController.h"

#include "platform/core/Bundle.h"
#include "platform/ui/views/UIImageView.h"
#include "platform/ui/views/UILabel.h"

namespace {

// Places are on a page that is 320 points wide.
struct GestureLesson {
    GuideFlag guide;
    TransitionDirection swipe;
    const char *text;
    const char *arrow;
    QRectF arrowFrame;
    QPointF hand;
    QRectF textFrame;
};

// The line break in the last text is why the label below allows two lines.
constexpr std::array<GestureLesson, 3> GestureLessons{{
    {GuideFlag::SwitchTabs,
     TransitionDirection::Horizontal,
     "左右滑动，切换标签",
     "guide_arrow_translate.png",
     {85, 119, 150, 18},
     {130, 128},
     {0, 206, 320, 48}},
    {GuideFlag::ClosePage,
     TransitionDirection::Horizontal,
     "左滑或右滑，关闭当前页",
     "guide_arrow_rotate.png",
     {65, 119, 190, 24},
     {130, 143},
     {0, 221, 320, 48}},
    {GuideFlag::BackToList,
     TransitionDirection::Vertical,
     "上滑或下滑\n回到列表页",
     "guide_arrow_lift.png",
     {45, 105, 30, 240},
     {83, 195},
     {151, 195, 160, 60}},
}};

} // namespace

void GestureGuideController::viewDidLoad() {
    NRaBaseViewController::viewDidLoad();
    view()->setBackground(QColor::fromRgbF(0, 0, 0, 0.8F));
    setEnableGesture(true);
    const auto lesson = std::ranges::find(GestureLessons, guide_, &GestureLesson::guide);
    // A guide without an entry here, such as SideBar, gets the dark overlay only.
    if (lesson == GestureLessons.end())
        return;
    transitionDirection = lesson->swipe;
    const bool isVertical = lesson->swipe == TransitionDirection::Vertical;

    // Centres the 320 points for which the table was made: a view 768 wide puts them at (768 -
    // 320) / 2 = 224. The flexible margins keep them in the middle when the width changes.
    const auto page = view()->add<UIView>({(view()->bounds().width() - 320) / 2, 0, 320, 360});
    page->setAutoresizing(Flexible::LeftMargin | Flexible::RightMargin);
    page->add<UIImageView>(lesson->arrowFrame, UIImage::named(QString::fromLatin1(lesson->arrow)));
    const auto hand = page->add<UIImageView>({lesson->hand, QSizeF(60, 60)},
                                             UIImage::named(QStringLiteral("guide_hand.png")));
    // Qt applies the call written last first, so the hand is turned by 45 degrees and then
    // mirrored top to bottom.
    if (isVertical)
        hand->setTransform(QTransform::fromScale(1, -1).rotate(-45));
    page->add<UILabel>(lesson->textFrame, systemFont(18), Qt::white,
                       isVertical ? Alignment::Left : Alignment::Center, Bundle::text(lesson->text))
        ->setNumberOfLines(2);
}
