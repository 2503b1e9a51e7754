/*
 * Builds a table row from the skin's grounds and one content view, and passes theme, edit mode and
 * index on to that content. setSongContentView has to run before the other methods, which use the
 * views it stores without checking them.
 */
#include "library-screens/rows/SongTableViewCell.h"

#include "foundation/device/DeviceFacts.h"
#include "platform/core/Bundle.h"
#include "platform/ui/accessibility/AccessibleElement.h"
#include "themes/ThemePanels.h"
#include "ui-kit/cells/IndicatorView.h"

double SongTableViewCell::usualHeight() {
    return deviceFacts().isPad ? 44 : 60;
}

void SongTableViewCell::setSongContentView(std::shared_ptr<SongContentView> view) {
    setBackgroundView(make<UIView>(bounds()));
    indicatorView_ = make<IndicatorView>(bounds());
    setSelectedBackgroundView(indicatorView_);

    songContentView_ = std::move(view);
    songContentView_->setFrame(contentView()->bounds());
    songContentView_->setAutoresizing(Flexible::Width | Flexible::Height);
    contentView()->addSubview(songContentView_);
}

void SongTableViewCell::configWithTheme(const SongListItemPanel &panel) {
    indicatorView_->setIndicatorImage(panel.indicatorImage());
    indicatorView_->setIndicatorColor(panel.indicatorColor());
    indicatorView_->setBackground(panel.backgroundColor().highlightColor);
    // The index counts from 1, so rows 1, 3 and 5 take normal1BackgroundColor and rows 2 and 4 the
    // other.
    backgroundView()->setBackground(index() % 2 != 0 ? panel.normal1BackgroundColor()
                                                     : panel.normalBackgroundColor());
    songContentView_->setTitleTextColor(panel.titleTextColor());
    songContentView_->setSubTitleTextColor(panel.subTitleTextColor());
}

void SongTableViewCell::setEditing(bool editing) {
    UITableViewCell::setEditing(editing);
    // The content draws its own check mark and hides its tappable marks, so the cell's edit mode
    // alone is not enough.
    songContentView_->setEditing(editing);
}

AccessibleElement SongTableViewCell::accessibleElement() {
    auto element = UITableViewCell::accessibleElement();
    // In the song lists, markPlayingRow selects the row of the playing song, which is why
    // selection is announced as playing.
    if (selected()) // the bar at its edge shows it
        element.marks.push_back({Bundle::text("Picture_Playing"), bounds(), true});
    return element;
}
