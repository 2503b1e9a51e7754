#pragma once

#include "platform/ui/controllers/UIPopoverController.h"
#include "platform/ui/scrolling/UITableView.h"
#include "ui-kit/menus/MenuColors.h"
#include "ui-kit/menus/MenuItemDescription.h"

#include <QVariantMap>

// An item of a popup: a menu's row, with whatever its maker wants to get back.
struct RaPopupDescription : MenuItemDescription {
    RaPopupDescription(const MenuItemDescription &row = {}) : MenuItemDescription(row) {}
    static RaPopupDescription descriptionWithTitle(const QString &title, const UIImage &icon = {},
                                                   const QVariant &userInfo = {});
    bool operator==(const RaPopupDescription &) const = default;

    QVariant userInfo;
};

class RaPopup;

class RaPopupDelegate {
public:
    virtual ~RaPopupDelegate() = default;
    // The popup stays open until somebody dismisses it.
    virtual void didSelectAtIndex(RaPopup &, int index, const RaPopupDescription &description) = 0;
    virtual void popupShouldDismiss(RaPopup &) {} // it closes, for whatever reason
};

// The pad's menu: a popover with a list, a grid of icons, or what a subclass puts into its content.
class RaPopup : public UIPopoverController, public UITableViewDelegate {
public:
    enum class Style { List = 0, Grid = 1, Custom = 2 };
    static constexpr int AnyScreenMode = 3; // with any other, it closes when the interface turns
    static constexpr Arrows AnyDirection = Arrow::Up | Arrow::Down | Arrow::Left | Arrow::Right;

    explicit RaPopup(Style style = Style::List);
    void init() override;
    Style style() const { return style_; }

    const std::vector<RaPopupDescription> &data() const { return data_; }
    void addItem(const RaPopupDescription &item) { data_.push_back(item); }
    template <std::ranges::range Items>
    void addItems(const Items &items) {
        data_.insert(data_.end(), items.begin(), items.end());
    }
    void clear();
    void modifyItemAtIndex(int index, const RaPopupDescription &item);
    void modifyItem(const RaPopupDescription &old, const RaPopupDescription &item); // the first that is equal

    std::shared_ptr<RaPopupDelegate> popupDelegate() const { return delegate_.lock(); }
    void setPopupDelegate(std::weak_ptr<RaPopupDelegate> delegate) { delegate_ = std::move(delegate); }
    const QString &title() const { return title_; }
    void setTitle(const QString &title) { title_ = title; }         // empty: no header
    void setNeedLimitSize(bool limits) { needLimitSize_ = limits; } // to 240 x 480, from twelve items on
    void setSupportScreenMode(int mode) { supportScreenMode_ = mode; }
    // The maker's own, to tell its popups apart.
    int ipopType() const { return ipopType_; }
    void setIpopType(int type) { ipopType_ = type; }
    const QVariantMap &userInfo() const { return userInfo_; }
    void setUserInfo(const QVariantMap &userInfo) { userInfo_ = userInfo; }

    void showFromRect(const QRectF &anchor, UIView &in, Arrows direction = AnyDirection);
    void showFromRectWithView(const UIView &anchor, UIView &in, Arrows direction = AnyDirection);
    void showOnScreen(); // again, where it was

    void layout(); // sizes it for its items
    // For those with a text entry: it moves up while a keyboard is on the screen.
    void registerKeyboardObservers();
    void unregisterKeyboardObservers() { keyboard_.clear(); }

    int numberOfRows(UITableView &, int) override { return count(); }
    CellPtr cellForRow(UITableView &table, IndexPath path) override;
    double heightForHeader(UITableView &, int) override { return headerHeight(); }
    ViewPtr viewForHeader(UITableView &table, int) override;
    void didSelect(UITableView &, IndexPath path) override { choose(path.row); }

protected:
    virtual void layoutListview();
    virtual void layoutGridview();
    virtual void layoutCustom() {}
    virtual void choose(int index);                 // tells the delegate
    ViewPtr titleViewWithWidth(double width) const; // null without a title

private:
    int count() const { return static_cast<int>(data_.size()); }
    double headerHeight() const;
    void orientationStateChanged();

    Style style_;
    MenuColors colors_ = MenuColors::current();
    std::vector<RaPopupDescription> data_;
    std::weak_ptr<RaPopupDelegate> delegate_;
    QString title_;
    QVariantMap userInfo_;
    int ipopType_ = 0;
    int supportScreenMode_ = AnyScreenMode;
    bool needLimitSize_ = false;

    std::shared_ptr<UITableView> table_; // of a list
    QRectF popRect_;
    std::weak_ptr<UIView> popView_;
    Arrows popDirection_;
    double offsetY_ = 0;
    Observation orientation_;
    std::vector<Observation> keyboard_;
};
