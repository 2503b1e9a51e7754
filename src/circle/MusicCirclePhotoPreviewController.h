#pragma once

#include "platform/ui/controllers/UIViewController.h"

#include <QUrl>

class UIScrollView;

// Pictures over the whole window, side by side, one to a page. It is presented, and a tap closes it.
class MusicCirclePhotoPreviewController : public UIViewController {
public:
    // Whoever opens it sets these first.
    QList<QUrl> imageArray;
    int selectedIndex = 0;
    QRectF photoOriginRect; // in the window: where the first picture grows from, if anywhere

    void viewDidLoad() override;
    void viewDidAppear(bool animated) override;
    void viewDidLayoutSubviews() override;

private:
    std::shared_ptr<UIScrollView> pager_;
    std::vector<ViewPtr> pages_;
};
