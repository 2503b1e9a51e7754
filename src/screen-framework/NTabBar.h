#pragma once

#include "platform/ui/views/UIView.h"

class BlurredBackgroundView;
class NTabBar;
class UIButton;
class UIImageView;
class UIScrollView;

struct TabBarButtonDescription {
    QString title; // shown when there is no picture
    UIImage normalImage = {};
    UIImage hightlightImage = {};
};

class NTabBarDataSource {
public:
    virtual ~NTabBarDataSource() = default;
    virtual int numberOfTabs() const = 0;
    virtual TabBarButtonDescription cellForIndex(int index) const = 0;
    virtual double desiredTabBarWidth() const { return 0; } // of one tab; 0: they share the bar
};

// A strip of equally wide tabs with an indicator under the selected one, and room for a title view above.
// Its owner gives it its colours.
class NTabBar : public UIView {
public:
    void init() override;

    void setDataSource(std::weak_ptr<NTabBarDataSource> source);
    void reloadData();
    Deferred<int> didSelectIndex; // after a tap, on the selected tab too

    int selectedIndex() const { return selectedIndex_; }
    void setSelectedIndex(int index);
    void offsetIndicator(double page); // follows pages that are being scrolled

    const ViewPtr &titleView() const { return titleView_; }
    void setTitleView(ViewPtr view); // the bar grows and shrinks by its height
    void setContentInset(const QMarginsF &inset);
    void setTabTitleFontSize(double size);
    void setTabTitleColors(const QColor &normal, const QColor &selected);
    void setIndicatorWidth(double width);                              // 0: as wide as a tab
    void setIndicator(const QColor &color, const UIImage &image = {}); // a picture fills the whole tab
    void setBarBackground(const QColor &color, const UIImage &image = {});
    void setExtendBarBackgroundToEdge(bool extend); // behind the title view too

    double tabWidth() const;
    const std::vector<std::shared_ptr<UIButton>> &tabButtons() const { return tabButtons_; }
    BlurredBackgroundView &backgroundView() const { return *backgroundView_; }
    UIImageView &indicatorView() const { return *indicatorView_; }
    UIScrollView &scrollView() const { return *strip_; }

    void layoutSubviews() override;

private:
    void dressButtons();
    void placeIndicator();

    std::weak_ptr<NTabBarDataSource> dataSource_;
    std::shared_ptr<BlurredBackgroundView> backgroundView_;
    std::shared_ptr<UIScrollView> strip_;
    std::shared_ptr<UIImageView> indicatorView_;
    std::vector<std::shared_ptr<UIButton>> tabButtons_;
    ViewPtr titleView_;
    QMarginsF contentInset_;
    QColor normalColor_ = Qt::gray;
    QColor selectedColor_ = Qt::black;
    double fontSize_ = 14;
    double indicatorWidth_ = 0;
    double indicatorPage_ = 0;
    int selectedIndex_ = 0;
    bool extendsBackground_ = false;
};
