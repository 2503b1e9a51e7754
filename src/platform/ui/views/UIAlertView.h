#pragma once

#include "platform/ui/controls/UITextField.h"
#include "platform/ui/views/UILabel.h"

class UIButton;
class UIScrollView;

// A question or a message over everything else, until a button is pressed. Several lie one over the other;
// each lives while it is on the screen.
class UIAlertView : public UIView {
public:
    // Buttons count from 0, the cancel button first if there is one. Title and message may be null.
    UIAlertView(QString title, QString message, const QString &cancel, const QStringList &others = {});
    void init() override;

    struct Colors {
        QColor paper{249, 249, 249};
        QColor text = Qt::black;
        QColor action{0, 122, 255};
        QColor pressed{225, 225, 230};
        QColor line{205, 205, 210};
        QColor field = Qt::white;
    };

    QString message() const { return message_; }
    void setMessage(const QString &message);
    void setMessageAlignment(Alignment alignment);
    UITextField &addTextField(bool secure = false);
    UITextField *textField(int index) const; // null beyond the last

    // Return presses the only button, or the one beside the cancel button, and Escape the cancel button.
    // Where that one does something, others are named here.
    void setKeyButtons(int returnButton, int escapeButton);

    void onButton(Owner owner, std::function<void(int button)> action);
    void show();
    void dismiss(int button); // reports like a press

    bool escapePressed() override;
    bool returnPressed() override;
    void layoutSubviews() override;
    AccessibleElement accessibleElement() override;

protected:
    void setColors(const Colors &colors) { colors_ = colors; } // before init

private:
    void addButtons();
    void markReturnButton();
    double placeButtons(double top);

    QString title_;
    QString message_;
    QStringList buttons_;
    bool cancelable_;
    int returnButton_; // negative, like the next: none of them
    int escapeButton_;
    Colors colors_;
    Alignment messageAlignment_ = Alignment::Center;
    Owner owner_;
    std::function<void(int)> action_;

    ViewPtr panel_;
    std::shared_ptr<UILabel> titleLabel_;
    std::shared_ptr<UIScrollView> messageArea_;
    std::shared_ptr<UILabel> messageLabel_;
    std::vector<std::shared_ptr<UITextField>> fields_;
    std::vector<std::shared_ptr<UIButton>> buttonViews_;
    std::vector<ViewPtr> lines_;
};
