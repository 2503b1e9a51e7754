/*
 * Turns an entry view into a rounded search field and gives short access to its text and colours.
 * The text is held twice, in the element handed over by init and in the text field, so setText
 * writes both while text() reads the element.
 */
#pragma once

#include "platform/core/Bundle.h"
#include "themes/SkinColors.h"
#include "ui-kit/entries/RaEntryView.h"

// The rounded field of the online search, 30 points high.
class OnlineSearchField : public RaEntryView {
public:
    void init() override {
        RaEntryView::init();
        setAutoresizing(Flexible::Width);
        entryBackground().setImage({});
        // Half of the 30 points of height, which makes both ends half circles.
        setCornerRadius(15);
        prepareForElement(std::make_shared<RaEntryElement>(RaEntryElement{
            .placeholder = Bundle::text("online search note"),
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
};
