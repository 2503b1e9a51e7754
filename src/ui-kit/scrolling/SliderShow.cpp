/*
 * Crossfades between two image views that swap roles: coming_ loads a picture, then becomes
 * visible_. One step runs through load(), fadeInAndOut() and the fade_ timer, and showImageAfter()
 * begins the next; stepping_ spans it so that two steps don't overlap. Within a list, index_ moves
 * on only once a picture has loaded, and failed_ marks those to pass over.
 */
#include "ui-kit/scrolling/SliderShow.h"

#include "ui-kit/helpers/RaAnimation.h"

#include <QUrl>

namespace {
constexpr std::chrono::seconds FadeTime{2};
}

void SliderShow::init() {
    UIView::init();
    setUserInteractionEnabled(false);
    for (auto *view : {&coming_, &visible_}) {
        *view = add<UIImageView>(bounds());
        (*view)->setAutoresizing(Flexible::Width | Flexible::Height);
        (*view)->setContentMode(ContentMode::Fill);
        (*view)->setClipsToBounds(true);
    }
    RaAnimation::fadeOut(*coming_);
}

void SliderShow::setRepeatCount(int count) {
    repeatCount_ = passesLeft_ = count;
}

void SliderShow::setImages(const QStringList &urls) {
    urls_ = urls;
    failed_.fill(false, urls.size());
    index_ = 0;
    untouched_ = true;
    animating_ = false;
    stepping_ = false;
    // Otherwise the timer of the former list would go on stepping through the new one.
    fade_ = {};
    // A fade that is under way ends here, with the pictures of the list before.
    std::swap(visible_, coming_);
    RaAnimation::fadeIn(*visible_);
    RaAnimation::fadeOut(*coming_);
    visible_->setImage(defaultImage_);
    coming_->setImage({});
    if (!urls.isEmpty())
        load(0);
}

void SliderShow::startAnimation() {
    if (urls_.size() < 2 || std::exchange(animating_, true))
        return;
    untouched_ = false;
    // A step under way goes on by itself, since its timer finds animating_ set.
    if (!stepping_)
        showImageAfter(index_);
}

void SliderShow::stopAnimation() {
    // Clearing untouched_ as well keeps the first picture's timer from starting the show after
    // all.
    if (animationType_ == 0)
        animating_ = untouched_ = false;
}

int SliderShow::tappedIndex() {
    photoFrameInKeyWindow_ = convertRect(bounds(), nullptr);
    return index_;
}

void SliderShow::load(int index) {
    stepping_ = true;
    const auto loaded = [this, index](bool ok) {
        failed_[index] = !ok;
        ok ? fadeInAndOut(index) : showImageAfter(index);
    };
    const QUrl url(urls_[index]);
    coming_->setImageUrl(url, {}, loaded);
    if (url.isEmpty())
        loaded(false);
}

void SliderShow::fadeInAndOut(int index) {
    index_ = index;
    std::swap(visible_, coming_);
    animate(FadeTime.count(), [this] {
        RaAnimation::fadeIn(*visible_);
        RaAnimation::fadeOut(*coming_);
    });
    fade_ = RunLoop::after(FadeTime, [this] {
        stepping_ = false;
        if (animating_)
            showImageAfter(index_);
        else if (std::exchange(untouched_, false) && startsRightNow_)
            startAnimation();
    });
}

// Also for a show that rests: it then looks for the first picture that loads.
void SliderShow::showImageAfter(int index) {
    const int count = static_cast<int>(urls_.size());
    // Goes round at most once, up to the picture that is shown: of four, with 1 shown and 2 just
    // failed, it tries 3, then 0, then rests.
    for (int next = (index + 1) % count; next != index_; next = (next + 1) % count) {
        // With a count of 2, the first two returns to the start use up passesLeft_, and the third
        // ends the show after three passes.
        if (next == 0 && repeatCount_ > 0 && passesLeft_-- <= 0)
            break;
        if (!failed_[next])
            return load(next);
    }
    animating_ = stepping_ = false;
}
