#pragma once

#include "platform/ui/controls/UIButton.h"
#include "themes/SkinColors.h"
#include "ui-kit/entries/RaEntryElement.h"

class SearchField;

// The bar over a song list: a search field, and on both sides of it the buttons of the present mode.
class SongListHeaderBar : public UIView, public RaEntryElementDelegate {
public:
    static constexpr double Height = 50;

    struct Button {
        QString title;
        const char *picture; // null: the title is shown
        Deferred<UIButton &> action;
    };

    void init() override;
    void setButtons(const std::vector<Button> &left, const std::vector<Button> &right); // each from its edge
    void setColors(const SkinColors &colors);

    Deferred<> searchBegan;
    Deferred<const QString &> searchChanged;
    Deferred<> searchDone;    // with Return
    bool isSearching() const; // the field is being edited
    void endSearch();

    void layoutSubviews() override;
    void RaEntryDidBeginEditingElement(RaEntryElement &) override { searchBegan(); }
    void RaEntryEditingChangedForElement(RaEntryElement &element) override {
        searchChanged(element.textValue);
    }
    void RaEntryShouldReturnForElement(RaEntryElement &) override { searchDone(); }

private:
    using Buttons = std::vector<std::shared_ptr<UIButton>>;
    void replace(Buttons &buttons, const std::vector<Button> &descriptions);

    std::shared_ptr<SearchField> searchEntry_;
    Buttons left_;
    Buttons right_;
    SkinColors colors_;
};
