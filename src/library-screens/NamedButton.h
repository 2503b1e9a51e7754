#pragma once

#include "platform/ui/controls/UIButton.h"

// A button that has a name even when it shows only a picture.
class NamedButton : public UIButton {
public:
    explicit NamedButton(QString name) : name_(std::move(name)) {}
    QString readableText() const override { return title().isEmpty() ? name_ : QString(); }

private:
    QString name_;
};
