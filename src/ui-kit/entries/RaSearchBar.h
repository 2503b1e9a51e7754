#pragma once

#include "ui-kit/entries/RaEntryView.h"

// A round search field with the words that ask for a song, a singer or an album.
class RaSearchBar : public UIView {
public:
    static constexpr int EntryTag = 1001;

    void init() override;
    RaEntryView &searchEntry() const { return *entry_; }

    // The owner's own; the bar doesn't read them.
    QString placehold;
    QString textValue;

private:
    std::shared_ptr<RaEntryView> entry_;
};

// A search field alone, for headers that place it themselves.
std::shared_ptr<RaEntryView> makeSearchEntry(const QRectF &frame, const QString &placeholder,
                                             std::weak_ptr<RaEntryElementDelegate> delegate);
