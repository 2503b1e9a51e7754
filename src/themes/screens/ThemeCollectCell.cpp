/*
 * Builds the cell's views once in init and afterwards only changes their content and opacity in
 * show. The badge, the progress, the selection mark and the delete mark lie over the preview and
 * start out invisible. Callers tell show whether the cell still stands for the same item, which
 * decides whether the preview is kept and whether a change is animated.
 */
#include "themes/screens/ThemeCollectCell.h"

#include "platform/ui/views/UIImageView.h"
#include "platform/ui/views/UILabel.h"
#include "ui-kit/NetworkSwitch.h"
#include "ui-kit/controls/RaProgressView.h"
#include "ui-kit/helpers/ViewHelpers.h"

void ThemeCollectCell::init() {
    UICollectionReusableView::init();
    constexpr QRectF Preview(4, 4, 90, 140);
    // Centred on the preview: its middle is 19 + 30 = 49, as is 4 + 45.
    constexpr QRectF Badge(19, 119, 60, 20);
    const auto ground = contentView();
    const auto addPicture = [&](const QRectF &frame, const char *name) {
        const auto picture = ground->add<UIImageView>(frame, UIImage::named(name));
        picture->setAlpha(0);
        return picture;
    };
    skinPreview_ = ground->add<UIImageView>(Preview);
    skinPreview_->setContentMode(ContentMode::Fill);
    skinPreview_->setClipsToBounds(true);
    skinPreview_->setCornerRadius(6);
    skinPreview_->setBorder(0.5, QColor(128, 128, 128, 90));
    skinName_ = ground->add<UILabel>({4, 147, 90, 17}, systemFont(12), Qt::black, Alignment::Center);

    badge_ = addPicture(Badge, "theme_skinsize.png");
    badgeText_ = badge_->add<UILabel>({15, 0, 41, 20}, systemFont(11), Qt::white, Alignment::Center);
    badgeText_->setMinimumFontSize(8);
    progressGround_ = addPicture(Badge, "theme_progressbg.png");
    progress_ = progressGround_->add<RaProgressView>({7, 9, Badge.width() - 14, 2});
    progress_->setBackground(QColor(0, 0, 0, 120));
    progress_->setProgressColor(Qt::white);
    selectMark_ = addPicture({70, 120, 20, 20}, "theme_select.png");
    deleteMark_ = addPicture({77, 1, 20, 20}, "theme_delete.png");
}

// With keepsPreview the cell shows a new state of the same item, and the preview loads again only
// if its file differs. Without it the cell may have belonged to another item, so everything is set
// afresh.
void ThemeCollectCell::show(const Content &content, bool isEditing, const QColor &nameColor,
                            bool keepsPreview) {
    const auto before = std::exchange(content_, content);
    if (!keepsPreview || before.previewFile != content.previewFile)
        showPreview();
    // shrinkAway holds its end, so a reused cell would stay invisible if these were not removed.
    if (!keepsPreview) {
        removeAnimation("size");
        removeAnimation("fade");
    } else if (content.isInUse && !before.isInUse) {
        // The mark grows only on the change to being in use, not at each refresh.
        selectMark_->addAnimation("size", {LayerAnimation::Scale, {0, 1}, ChangeSeconds});
    }
    skinName_->setText(content.name);
    skinName_->setTextColor(nameColor);
    badgeText_->setText(content.offer.value_or(QString()));
    // An offer rests at 0 and anything else at 1, so a bar that stood at 0.9 fills up as it fades
    // out after the download.
    progress_->setProgress(content.progress.value_or(content.offer ? 0 : 1));
    // The badge gives way to the progress, which has the same place.
    badge_->setAlpha(content.offer && !content.progress ? 1 : 0);
    progressGround_->setAlpha(content.progress ? 1 : 0);
    selectMark_->setAlpha(content.isInUse ? 1 : 0);
    deleteMark_->setAlpha(isEditing && content.isDeletable ? 1 : 0);
}

void ThemeCollectCell::zoomIn() {
    addAnimation("size",
                 {.kind = LayerAnimation::Scale, .values = {2, 1}, .duration = 0.5, .curve = Curve::EaseOut});
}

// Shrinks and fades together, then holds size and opacity at 0 until show removes both animations.
// Without the hold the cell would reappear before the items are listed anew.
void ThemeCollectCell::shrinkAway() {
    LayerAnimation dwindle{
        .kind = LayerAnimation::Scale, .values = {1, 0}, .duration = ChangeSeconds, .holdEnd = true};
    addAnimation("size", dwindle);
    dwindle.kind = LayerAnimation::Alpha;
    addAnimation("fade", dwindle);
}

void ThemeCollectCell::showPreview() {
    // The size asked for is twice the 90 by 140 of the preview's frame.
    if (QFileInfo::exists(content_.previewFile))
        setImageWithContentsOfFile(*skinPreview_, content_.previewFile, {180, 280});
    else
        wifiOnly_setImageWithURL(*skinPreview_, content_.previewUrl, UIImage::named("theme_defaultskin.png"));
}
