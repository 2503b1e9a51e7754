#pragma once

#include "themes/SkinColors.h"
#include "ui-kit/entries/RaEntryView.h"

// The rounded field of a search, 30 points high.
class SearchField : public RaEntryView {
public:
    explicit SearchField(QString placeholder) : placeholder_(std::move(placeholder)) {}
    void init() override {
        RaEntryView::init();
        setAutoresizing(Flexible::Width);
        entryBackground().setImage({});
        setCornerRadius(15);
        prepareForElement(std::make_shared<RaEntryElement>(RaEntryElement{
            .placeholder = placeholder_,
            .entryType = EntryType::Search,
            .returnKeyType = ReturnKey::Search,
        }));
    }

    QString text() const { return element().textValue; }
    void setText(const QString &text) { // the delegate isn't told
        element().textValue = text;
        textField().setText(text);
    }

    void setColors(const SkinColors &colors) {
        setBackground(colors.raisedGround);
        setBorder(1, colors.separator);
        textField().setTextColor(colors.text);
    }

private:
    QString placeholder_;
};
