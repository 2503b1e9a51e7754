#pragma once

#include "platform/ui/scrolling/UIScrollView.h"

class FocusImageFrame;
class UIImageView;
class UIPageControl;

struct FocusImageItem {
    QString title;
    QString imageUrl;
    int tag = 0; // its owner's
    bool operator==(const FocusImageItem &) const = default;
};

class FocusImageFrameDelegate {
public:
    virtual ~FocusImageFrameDelegate() = default;
    virtual void didSelectItem(FocusImageFrame &, const FocusImageItem &item) = 0;
};

// The poster carousel: pictures from the network that page on by themselves every 5 seconds, and without an
// end under the finger.
class FocusImageFrame : public UIView, public UIScrollViewDelegate {
public:
    enum class PosterStyle {
        FullWidth = 0,
        Window = 1, // one poster in the middle; a tap on the dimmed ones beside it goes there
    };

    void init() override;
    void setDelegate(std::weak_ptr<FocusImageFrameDelegate> delegate) { delegate_ = std::move(delegate); }
    void setPosterStyle(PosterStyle style);
    void setDefaultBackgroundImage(const UIImage &image) { placeholder_ = image; } // while a poster loads
    void setBackgroundColor(const QColor &color);                                  // behind the poster alone
    // The same ones go on as they are, and ask again for pictures that haven't come.
    void setFocusImageItems(const QList<FocusImageItem> &items);

    int indexOfCurrentItem() const;
    void switchNextFocusImage() { switchToFocusImage(indexOfCurrentItem() + 1); }
    void switchPrevFocusImage() { switchToFocusImage(indexOfCurrentItem() - 1); }
    void switchToFocusImage(int page); // beyond one end lies the other
    void pause();
    void resume();

    UIScrollView &scrollView() { return *scrollView_; }
    UIPageControl &pageControl() { return *pageControl_; }

    AccessibleElement accessibleElement() override;
    void layoutSubviews() override;
    void didScroll(UIScrollView &) override;
    void willBeginDragging(UIScrollView &) override;
    void didEndDragging(UIScrollView &, bool willDecelerate) override;
    void didEndDecelerating(UIScrollView &) override;

private:
    int count() const { return static_cast<int>(items_.size()); }
    int wrapped(int page) const;
    int shownPage() const; // -1 and the count are the copies beyond the ends
    void moveToPage(int page, bool animated);
    void scheduleSwitch();
    void buildPages();
    void loadPicture(int page);
    ViewPtr addMarkView(int step);

    std::weak_ptr<FocusImageFrameDelegate> delegate_;
    PosterStyle style_ = PosterStyle::FullWidth;
    QList<FocusImageItem> items_;
    UIImage placeholder_;
    std::shared_ptr<UIScrollView> scrollView_;
    std::map<int, std::shared_ptr<UIImageView>> posters_; // by page
    std::shared_ptr<UIPageControl> pageControl_;
    ViewPtr leftMark_;
    ViewPtr rightMark_;
    bool paused_ = false;
    Timer nextSwitch_;
};
