/*
 * Keeps titles, title colors, pictures and backgrounds in maps under the integer value of a state.
 * Reading goes through find(), so the getters return what a state would show, not only what was
 * set for it. Writing ends in stateChanged(), which brings the two views up to date. These views
 * exist only once init() has run.
 */
#pragma once

#include "platform/ui/controls/UIControl.h"
#include "platform/ui/views/UIImageView.h"
#include "platform/ui/views/UILabel.h"

#include <map>

// A title, a picture or both, over a picture that fills the button. Each state may have its own; the normal
// ones stand in for what is missing.
class UIButton : public UIControl {
public:
    void init() override;

    QString title(ControlStates state = {}) const { return find(titles_, state); }
    void setTitle(const QString &title, ControlStates state = {});
    void setTitleColor(const QColor &color, ControlStates state = {});
    UIImage image(ControlStates state = {}) const { return find(images_, state); }
    void setImage(const UIImage &image, ControlStates state = {});
    UIImage backgroundImage(ControlStates state = {}) const { return find(backgrounds_, state); }
    void setBackgroundImage(const UIImage &image, ControlStates state = {});

    // Text and color set on the label itself last until the next stateChanged(), which writes the
    // button's own over them. The font stays.
    UILabel &titleLabel() { return *label_; }
    QMarginsF titleInsets() const { return titleInsets_; }
    void setTitleInsets(const QMarginsF &insets);
    void setImageInsets(const QMarginsF &insets);
    void setContentAlignment(Alignment alignment);
    bool showsTouch() const { return showsTouch_; }
    void setShowsTouch(bool shows) { showsTouch_ = shows; } // a glow under the finger

    AccessibleElement accessibleElement() override;
    void layoutSubviews() override;
    void sizeToFit() override;

protected:
    void stateChanged() override;
    void paintContent(QPainter &painter) override;
    void paintOverChildren(QPainter &painter) override;
    QRectF contentExtent() const override;

private:
    template <class T>
    using PerState = std::map<int, T>;

    // Tries the state itself, then the state without the highlight, then the normal one. Selected
    // and highlighted thus falls back to selected, while selected and disabled goes straight to
    // normal. Where that is missing too, the result is a default value.
    template <class T>
    static T find(const PerState<T> &values, ControlStates state) {
        for (const auto wanted : {state, state & ~ControlStates(ControlState::Highlighted), ControlStates()})
            if (const auto value = values.find(wanted.toInt()); value != values.end())
                return value->second;
        return {};
    }
    // An empty value is stored like any other and then hides the normal one.
    template <class T>
    void set(PerState<T> &values, const T &value, ControlStates state) {
        values[state.toInt()] = value;
        stateChanged();
    }
    QString nameIn(ControlStates state) const;
    QSizeF titleSize() const;
    bool dims(const PerState<UIImage> &images) const; // no picture of its own for its present state

    PerState<QString> titles_;
    PerState<QColor> colors_;
    PerState<UIImage> images_;
    PerState<UIImage> backgrounds_;
    std::shared_ptr<UILabel> label_;
    std::shared_ptr<UIImageView> picture_;
    QMarginsF titleInsets_;
    QMarginsF imageInsets_;
    Alignment alignment_ = Alignment::Center;
    bool showsTouch_ = false;
};
