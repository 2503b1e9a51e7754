#include "screen-framework/PageGuideController.h"

#include "foundation/device/DeviceFacts.h"
#include "foundation/storage/SettingsDictionary.h"
#include "platform/ui/controls/UIPageControl.h"
#include "platform/ui/views/UIImageView.h"
#include "themes/SkinColors.h"

#include <QDir>

namespace {

const QString GuideFlagsKey = QStringLiteral("GuideViewFlags");
const QString AppGuideSizeKey = QStringLiteral("AppGuideSize");
constexpr unsigned SoundEffectsFlag = 0x1000;
constexpr unsigned MusicCircleFlag = 0x400;

UIImage pictureOf(const QString &name) {
    return QDir::isAbsolutePath(name) ? UIImage::fromFile(name) : UIImage::named(name);
}

// Whether that is news.
bool record(const QString &key, qint64 value) {
    if (settingOrDefault(key, 0).toLongLong() == value)
        return false;
    changeSetting(key, value);
    return true;
}

bool recordFlag(unsigned flag) {
    return record(GuideFlagsKey, settingOrDefault(GuideFlagsKey, 0).toUInt() | flag);
}

// The pictures are drawn and have no files to weigh, so their pixels stand for the bytes: a version with
// other pages shows its guide again.
bool recordSize(const QStringList &pictures) {
    qint64 size = 0;
    for (const auto &name : pictures) {
        const auto pixels = pictureOf(name).size().toSize();
        size += pixels.width() * pixels.height();
    }
    return record(AppGuideSizeKey, size);
}

} // namespace

std::shared_ptr<PageGuideController> PageGuideController::unseenGuide(Guide guide) {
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
        unseen = recordFlag(SoundEffectsFlag);
        break;
    case Guide::MusicCircle:
        pictures = {"circleGuide0.png", "circleGuide1.png", "circleGuide2.png"};
        unseen = recordFlag(MusicCircleFlag);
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
    for (const auto &name : pictures_) {
        // A shorter screen loses the picture's top and bottom, where nothing important stands.
        const auto page = scrollView_->add<UIImageView>({}, pictureOf(name));
        page->setContentMode(ContentMode::Fill);
        page->setClipsToBounds(true);
    }
    pageControl_ = view()->add<UIPageControl>({});
    pageControl_->setPageCount(static_cast<int>(pictures_.size()));
    pageControl_->setDotColor(SkinColors::light().accent);
    pageControl_->addTarget(weak(this), [this](UIControl &) { turnPage(pageControl_->currentPage()); });
    viewDidLayoutSubviews();
}

void PageGuideController::viewDidLayoutSubviews() {
    NRaBaseViewController::viewDidLayoutSubviews();
    const auto size = view()->bounds().size();
    if (size == scrollView_->bounds().size())
        return;
    const int current = pageControl_->currentPage();
    scrollView_->setFrame({{}, size});
    double left = 0;
    for (const auto &page : scrollView_->subviews())
        page->setFrame({QPointF(std::exchange(left, left + size.width()), 0), size});
    scrollView_->setContentSize({left, size.height()});
    pageControl_->setFrame({0, size.height() - 46, size.width(), 30});
    turnPage(current);
}

void PageGuideController::viewDidDisappear(bool animated) {
    NRaBaseViewController::viewDidDisappear(animated);
    std::exchange(operationBlock, nullptr)();
}

void PageGuideController::turnPage(int page) {
    scrollView_->setContentOffset({page * scrollView_->bounds().width(), 0});
    allowLeaving();
}

void PageGuideController::didScroll(UIScrollView &view) {
    if (const double width = view.bounds().width(); width > 0)
        pageControl_->setCurrentPage(qRound(view.contentOffset().x() / width));
    if (!view.isMoving()) // the wheel, which glides nowhere
        allowLeaving();
}

void PageGuideController::allowLeaving() {
    setEnableGesture(scrollView_->bounds().right() > scrollView_->contentSize().width() - 1);
}
