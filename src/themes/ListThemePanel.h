#pragma once

#include "platform/ui/drawing/UIImage.h"
#include "themes/StatusColors.h"

#include <QList>
#include <optional>

// The colours and pictures of one area of the screens. A skin may leave out anything: the panels of the
// single areas (ThemePanels.h) then fall back on the common one, and that on fixed colours.
class ListThemePanel {
public:
    // What the skin's file says. A pair of two missing colours is still a pair.
    struct Colors {
        using Pair = std::optional<StatusColors>;
        Pair background, topBar, subBar, bottomBar;
        Pair titleText, subTitleText, contentText, additionalText;
        QColor indicator, separator;
        QList<QColor> optionalColors; // in the file's order; each panel knows what its entries mean
        QList<StatusColors> optionalPairs;
    };

    explicit ListThemePanel(QString skinRootPath, const ListThemePanel *commonTheme = nullptr)
        : skinRootPath_(std::move(skinRootPath)), commonTheme_(commonTheme) {}
    virtual ~ListThemePanel() = default;
    ListThemePanel(const ListThemePanel &) = delete;
    ListThemePanel &operator=(const ListThemePanel &) = delete;

    virtual StatusColors backgroundColor() const { return own(&Colors::background); }
    StatusColors topBarColor() const { return own(&Colors::topBar); }
    StatusColors subBarColor() const { return own(&Colors::subBar); }
    StatusColors bottomBarColor() const { return own(&Colors::bottomBar); }
    virtual StatusColors titleTextColor() const { return own(&Colors::titleText); }
    virtual StatusColors subTitleTextColor() const { return own(&Colors::subTitleText); }
    virtual StatusColors contentTextColor() const { return own(&Colors::contentText); }
    virtual StatusColors additionalTextColor() const { return own(&Colors::additionalText); }
    QColor indicatorColor() const;
    QColor separatorColor() const;

    // Null where the skin has none.
    virtual UIImage backgroundImage() const { return {}; }
    virtual UIImage selectedBackgroundImage() const { return {}; }
    virtual UIImage indicatorImage() const { return {}; }

    // The skin's picture, else the application's.
    UIImage imageWithName(const QString &name) const;
    UIImage faceImageAtPostAdvanced() const { return imageWithName("btn_face"); }
    UIImage keyboardImageAtPostAdvanced() const { return imageWithName("btn_keyboard"); }
    UIImage sendImageAtPostAdvanced() const;

    // While the skin is read.
    Colors &colors() { return colors_; }
    void addOptionalColor(const QColor &color);
    void addOptionalStatusColor(const StatusColors &pair) { colors_.optionalPairs.append(pair); }
    void fillUndefinedColors();
    void setSkinGround(const QColor &ground) { skinGround_ = ground; } // of the common one

protected:
    using Role = Colors::Pair Colors::*;

    StatusColors own(Role role, const StatusColors &fallback = {}) const {
        return (colors_.*role).value_or(fallback);
    }
    StatusColors common(Role role) const { return commonTheme_ ? commonTheme_->own(role) : StatusColors{}; }
    StatusColors ownOrCommon(Role role) const { return own(role, common(role)); }
    QColor optionalColor(int index, const QColor &fallback) const {
        return colors_.optionalColors.value(index, fallback);
    }
    StatusColors optionalPair(const StatusColors &fallback) const {
        return colors_.optionalPairs.value(0, fallback);
    }
    UIImage listImage(const QString &name) const; // the skin's alone

private:
    UIImage drawnImage(const QString &name) const; // the application's, as this panel's ground needs it

    QString skinRootPath_;
    const ListThemePanel *commonTheme_;
    QColor skinGround_ = Qt::white; // behind all panels
    Colors colors_;
};
