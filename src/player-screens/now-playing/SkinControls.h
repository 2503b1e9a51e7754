#pragma once

#include "platform/ui/controls/UIButton.h"
#include "themes/PlayerPanel.h"
#include "ui-kit/BaseView.h"

// The controls of the now-playing pages, each made from what the skin says of it.
namespace skin {

class Button : public UIButton, public ZOrder, public ViewRotationFrame {
public:
    explicit Button(SkinButton look) : look_(std::move(look)) {}
    void init() override;

protected:
    int face() const { return face_; }
    void showFace(int face); // one that the skin hasn't is blank

private:
    const SkinButton look_;
    int face_ = 0;
};

// Its owner sets its state; it never changes by itself.
class State2Button : public Button {
public:
    using Button::Button;
    bool switchState() const { return face() == 1; }
    void setSwitchState(bool on) { showFace(on ? 1 : 0); }
};

// Shows the mode that is in force, which its target changes.
class RepeatButton : public Button {
public:
    using Button::Button;
    int repeatMode() const { return face(); }
    void setRepeatMode(int mode) { showFace(mode); }
};

class Icon : public UIImageView, public ZOrder, public ViewRotationFrame {
public:
    using UIImageView::UIImageView;

    QColor foregroundColor() const { return foregroundColor_; }
    void setForegroundColor(const QColor &color); // laid over the picture

protected:
    void paintOverChildren(QPainter &painter) override;

private:
    QColor foregroundColor_;
};

// One line. While it is too long for its place it swings between its start and its end.
class Text : public BaseView, public ViewRotationFrame {
public:
    explicit Text(SkinText look) : look_(std::move(look)) {}
    void init() override;
    void setFrame(const QRectF &frame) override;
    void didMoveToWindow() override { start(); }
    AccessibleElement accessibleElement() override;

    void setText(const QString &text);     // the same one too begins again at its start
    void setPrefix(const QString &prefix); // shown where the skin asks for one
    void setFont(const QFont &font);
    void start();
    void stop(); // back at its start, until it gets another text or size
    QRectF contentRect() const { return content_->frame(); }

private:
    void step();

    const SkinText look_;
    QString text_;
    QString prefix_;
    std::shared_ptr<UILabel> shadow_;
    std::shared_ptr<UILabel> content_;
    bool isReturning_ = false;
    Timer scrollTimer_;
};

} // namespace skin
