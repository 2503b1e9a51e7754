#include "ui-kit/entries/RaSearchBar.h"

#include "platform/core/Bundle.h"

void RaSearchBar::init() {
    UIView::init();
    constexpr double Margin = 10;
    entry_ = makeSearchEntry({Margin, Margin, std::max(0.0, bounds().width() - 2 * Margin), 30},
                             Bundle::text("online search note"), {});
    entry_->setAutoresizing(Flexible::Width);
    entry_->setTag(EntryTag);
    addSubview(entry_);
}

std::shared_ptr<RaEntryView> makeSearchEntry(const QRectF &frame, const QString &placeholder,
                                             std::weak_ptr<RaEntryElementDelegate> delegate) {
    auto entry = make<RaEntryView>(frame);
    entry->prepareForElement(make<RaEntryElement>(RaEntryElement{.placeholder = placeholder,
                                                                 .entryType = EntryType::Search,
                                                                 .returnKeyType = ReturnKey::Search,
                                                                 .delegate = std::move(delegate)}));
    entry->entryBackground().setImage(
        UIImage::named("onlinemusic_searchbar_background.png").resizable({16, 0, 16, 0}));
    return entry;
}
