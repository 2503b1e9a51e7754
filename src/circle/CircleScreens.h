#pragma once

#include "screen-framework/NBaseFrameController.h"

// A screen of the music circle. This program doesn't speak the circle's protocol, so it asks for nothing and
// has one line in place of posts.
class MusicCircleScreen : public NBaseFrameController {
public:
    void viewDidLoad() override;
    void reloadViewWhenThemeChanged() override;
    NavigationItemPtr navigationBarDescription() override { return defaultNavigationDescription(title()); }

protected:
    virtual QString title() const = 0;
    void setNeedSetContentInset() override;
};

class RaMusicCircleTimeLineController : public MusicCircleScreen {
public:
    enum class Content { Own = 0, Recommended = 1, Channel = 2, Kept = 3 };
    RaMusicCircleTimeLineController(Content exposedContentType, QString exposedTitle)
        : exposedContentType_(exposedContentType), exposedTitle_(std::move(exposedTitle)) {}

    void viewDidAppear(bool animated) override;

protected:
    QString title() const override;

private:
    Content exposedContentType_;
    QString exposedTitle_;
};

class RaMusicCirclePostAdvancedController : public MusicCircleScreen {
protected:
    QString title() const override;
};

class RaMusicCircleUserHomeController : public MusicCircleScreen {
protected:
    QString title() const override;
};
