/*
 * Draws one queue row and reports taps on its heart. init builds the views once without colours;
 * setModel then fills in song, colours and heart state, and asks for a layout because the number's
 * width has changed. Nothing here watches the skin, the player or the favourites, so a change in
 * them shows after the next setModel.
 */
#include "player-screens/bars/RaPlayListCell.h"

#include "account/favourites/SongsCollector.h"
#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/controls/UIButton.h"
#include "themes/ThemeManage.h"

void RaPlayListCell::init() {
    UITableViewCell::init();
    setShowsSelection(false);
    selectedLine_ = add<UIView>({0, 0, 4, Height});
    favIcon_ = add<UIButton>({5, 5, 40, 40});
    // Hands out its own copy of the pointer: the handler may reload the table, which can give this
    // cell another song during the call.
    favIcon_->addTarget(weak(this), [this](UIControl &) { heartTapped(MediaItemPtr(model_)); });
    indexLabel_ = add<UILabel>({}, systemFont(15), QColor());
    titleLabel_ = add<UILabel>({}, systemFont(15), QColor());
    artistLabel_ = add<UILabel>({}, systemFont(12), QColor());
}

void RaPlayListCell::setModel(const MediaItemPtr &song, int index, bool isPlaying) {
    model_ = song;
    indexLabel_->setText(QString::number(index + 1) + ". ");
    titleLabel_->setText(song->title());
    artistLabel_->setText(song->artist());

    const auto colors = SkinColors::current();
    setBackground(isPlaying ? colors.selectedGround : colors.raisedGround);
    selectedLine_->setHidden(!isPlaying);
    selectedLine_->setBackground(colors.accent);
    indexLabel_->setTextColor(isPlaying ? colors.accent : colors.secondaryText);
    titleLabel_->setTextColor(isPlaying ? colors.accent : colors.text);
    artistLabel_->setTextColor(colors.secondaryText);

    const auto theme = currentTheme();
    favIcon_->setImage(theme->songListItemPanel().unLoveImage());
    favIcon_->setImage(theme->songListItemPanel().inLoveImage(), ControlState::Selected);
    favIcon_->setSelected(SongsCollector::sharedSongsCollector().isIncludeMediaItem(*song));
    setNeedsLayout();
}

AccessibleElement RaPlayListCell::accessibleElement() {
    auto element = UITableViewCell::accessibleElement();
    // The line's visibility doubles as the record of isPlaying; the cell keeps no separate flag.
    element.isSelected = !selectedLine_->hidden();
    return element;
}

void RaPlayListCell::layoutSubviews() {
    UITableViewCell::layoutSubviews();
    // Without an artist the 22 high title is centred in the row of 50: 14 + 22 + 14. With one, the
    // title covers 5 to 27 and the artist starts at 27.
    const double top = artistLabel_->text().isEmpty() ? 14 : 5;
    indexLabel_->setFrame(
        {50, top, std::ceil(textSize(indexLabel_->text(), indexLabel_->font()).width()) + 2, 22});
    // Title and artist start where the number ends. In a row 320 wide with a number frame of 20,
    // left is 70 and the width 320 - 70 - 12 = 238.
    const double left = indexLabel_->frame().right();
    const double width = bounds().width() - left - 12;
    titleLabel_->setFrame({left, top, width, 22});
    artistLabel_->setFrame({left, 27, width, 17});
}
