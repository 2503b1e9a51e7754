/*
 * Builds the header of an online song list from three parts, stacked from top to bottom: cover,
 * details and switch row. init makes the first two only if the list has something for them, so
 * other methods check for null; the switch row is always made and starts hidden. Taps and the
 * switch go out through the Deferred members. sizeToFit and layoutSubviews take their heights from
 * the same helpers and so agree; the width has to be set before sizeToFit, since the details wrap
 * to it.
 */
#include "online-screens/lists/OnlineSonglistHeaderView.h"

#include "foundation/device/DeviceFacts.h"
#include "online/ServiceAddress.h"
#include "pictures/ImageProcessing.h"
#include "platform/core/Bundle.h"
#include "platform/core/DispatchQueue.h"
#include "platform/ui/controls/UIButton.h"
#include "platform/ui/controls/UISwitch.h"
#include "themes/ThemeManage.h"
#include "ui-kit/helpers/TextDrawing.h"
#include "ui-kit/scrolling/ContentLoadState.h"

namespace {

constexpr double HeaderTextMargin = 12;
constexpr double HeaderSwitchRowHeight = 44;
constexpr double HeaderArrowRoom = 28;

// Null for another kind of list and for no list at all.
const OnlineAlbumInfoModel *asAlbum(const OnlineListPtr &list) {
    return dynamic_cast<const OnlineAlbumInfoModel *>(list.get());
}

} // namespace

void OnlineSonglistHeaderView::init() {
    UIView::init();
    if (list_)
        addCover();
    // An album's language and date stand in the same label, so without a description they are not
    // shown either.
    if (list_ && !list_->details.isEmpty())
        addDetails();

    switchRow_ = add<UIView>({});
    switchRow_->setHidden(true);
    switchLabel_ = switchRow_->add<UILabel>({HeaderTextMargin, 0, 240, HeaderSwitchRowHeight}, systemFont(16),
                                            Qt::black, Alignment::Left, Bundle::text("Wi-Fi下自动离线歌单"));
    switch_ = switchRow_->add<UISwitch>({});
    switch_->addTarget(
        weak(this), [this](UIControl &) { autodownSwitched(switch_->on()); }, ControlEvent::ValueChanged);
    switchLine_ = switchRow_->add<UIView>({});

    // Needs the label and the line of the switch row, so it comes after they are made.
    loadColors();
    skin_ = Notices::kNotificationSkinChanged.observe([this] { loadColors(); });
}

void OnlineSonglistHeaderView::addCover() {
    const bool isPad = deviceFacts().isPad;
    cover_ = add<UIView>({});
    cover_->setClipsToBounds(true);
    // Each call adds a view on top of the earlier ones: backdrop, blurred copy, dark layer,
    // thumbnail. layOutCover relies on this order.
    const auto filling = [&](const UIImage &image) {
        const auto picture = cover_->add<UIImageView>(cover_->bounds(), image);
        picture->setContentMode(ContentMode::Fill);
        return picture;
    };
    filling(UIImage::named("online_list_backdrop"));
    blurred_ = filling({});
    // Invisible until showBlurred has a picture to fade in; the backdrop shows until then, and
    // stays if the picture can't be loaded.
    blurred_->setAlpha(0);
    filling({})->setBackground(QColor(0, 0, 0, 80)); // white texts stay readable on a light picture

    thumbnail_ = filling({});
    thumbnail_->setClipsToBounds(true);
    thumbnail_->setCornerRadius(isPad ? 8 : 5);
    thumbnail_->setImageUrl(ServiceAddress::fromReply(list_->picurlForOnlineListHeaderView()),
                            UIImage::named("grid_default.png"), [this](bool ok) {
                                if (ok)
                                    showBlurred(thumbnail_->image());
                            });

    title_ =
        cover_->add<UILabel>({}, systemFont(isPad ? 28 : 18, true), Qt::white, Alignment::Left, list_->title);
    // layOutCover measures the title with the same limit of two lines; change both together.
    title_->setNumberOfLines(2);
    subtitle_ = cover_->add<UILabel>({}, systemFont(isPad ? 15 : 12), QColor(255, 255, 255, 220));
    showSubtitle();
    downloadButton_ = cover_->add<UIButton>({});
    downloadButton_->setShowsTouch(true);
    downloadButton_->setBackgroundImage(UIImage::named("songlist_download_normal.png"));
    downloadButton_->addTarget(weak(this), [this](UIControl &) { downloadSongList(); });
    playButton_ = cover_->add<UIButton>({});
    playButton_->setShowsTouch(true);
    playButton_->addTarget(weak(this), [this](UIControl &) { playSongList(); });
    // Gives the button its first picture.
    setPlaying(false);
}

void OnlineSonglistHeaderView::showBlurred(const UIImage &picture) {
    // Small, since nothing of it stays sharp.
    const auto blur = [picture] { return blurryImageWithBlurLevel(transformMaxLength(picture, 200), 0.1); };
    // The work runs on a background queue with its own copy of the picture and touches no view.
    // The result is tied to a weak pointer, since the header may be gone by then.
    DispatchQueue::global().async(blur, {weak(this), [this](const UIImage &blurred) {
                                             blurred_->setImage(blurred);
                                             UIView::animate(1, [&] { blurred_->setAlpha(1); });
                                         }});
}

void OnlineSonglistHeaderView::addDetails() {
    const auto *album = asAlbum(list_);
    details_ = add<UILabel>({}, systemFont(14), Qt::black, Alignment::Left,
                            album ? Bundle::text("语言:%1 发行日期:%2").arg(album->lang, album->time) +
                                        u'\n' + album->details
                                  : list_->details);
    // The limit also goes into detailsHeight, where it caps the height that an album's text may
    // take.
    details_->setNumberOfLines(album ? 2 : 0); // an album has a screen for the rest
    detailsLine_ = add<UIView>({});
    if (!album)
        return;
    detailsButton_ = add<UIButton>({});
    detailsButton_->setImage(UIImage::named("Arrow.png"));
    detailsButton_->setContentAlignment(Alignment::Right);
    detailsButton_->addTarget(weak(this), [this](UIControl &) { detailClicked(); });
}

void OnlineSonglistHeaderView::showSubtitle() {
    // The subtitle exists only with a cover, and the cover only with a list, so this check also
    // guards list_ below.
    if (!subtitle_)
        return;
    // An album shows its singer, another list its time. If that is empty, a count of 30 gives the
    // text with 30 in it, while a count of 0 leaves the line blank.
    const QString own = asAlbum(list_) ? asAlbum(list_)->singer_name : list_->time;
    subtitle_->setText(own.isEmpty() && list_->count != 0 ? Bundle::text("共%1首歌").arg(list_->count) : own);
}

void OnlineSonglistHeaderView::setPlaying(bool playing) {
    if (playButton_)
        playButton_->setBackgroundImage(
            UIImage::named(playing ? "songlist_pause_normal.png" : "songlist_play_normal.png"));
}

void OnlineSonglistHeaderView::setAutoDownloadSwitch(std::optional<bool> on) {
    switchRow_->setHidden(!on);
    // Sets the switch only when its state differs, and a missing value counts as off.
    if (switch_->on() != on.value_or(false))
        switch_->setOn(on.value_or(false));
    // The row adds 44 to the height when it is seen, so the frame has to follow.
    sizeToFit();
}

// Runs from init, on a change of skin and when the view moves to a window. The cover's texts are
// left out: they are light on a darkened picture in every skin.
void OnlineSonglistHeaderView::loadColors() {
    const auto colors = loadStateColors(*this);
    switchLabel_->setTextColor(colors.text);
    switchLine_->setBackground(colors.separator);
    // The line is made together with the details, so one check serves for both.
    if (details_) {
        details_->setTextColor(colors.text);
        detailsLine_->setBackground(colors.separator);
    }
}

double OnlineSonglistHeaderView::coverHeight() const {
    return !cover_ ? 0 : deviceFacts().isPad ? 300 : 150;
}

double OnlineSonglistHeaderView::detailsWidth() const {
    // A width of 375 leaves 351 for the text, or 323 beside an album's arrow. The lower bound
    // keeps the width positive while the view has none yet.
    return std::max(1.0, bounds().width() - 2 * HeaderTextMargin - (detailsButton_ ? HeaderArrowRoom : 0));
}

double OnlineSonglistHeaderView::detailsHeight() const {
    if (!details_)
        return 0;
    const auto font = details_->font();
    const auto text =
        textSize(details_->text(), font, {detailsWidth(), details_->numberOfLines() * lineHeight(font)});
    return std::ceil(text.height()) + 20;
}

void OnlineSonglistHeaderView::sizeToFit() {
    const double height =
        coverHeight() + detailsHeight() + (switchRow_->hidden() ? 0 : HeaderSwitchRowHeight);
    // Only the height changes; place and width stay as they were given.
    setFrame({frame().topLeft(), QSizeF(frame().width(), height)});
}

void OnlineSonglistHeaderView::layoutSubviews() {
    const double width = bounds().width();
    if (cover_)
        layOutCover({width, coverHeight()});
    // Without details this has no height and its bottom is the cover's, so the switch row closes
    // up. With a cover of 150 and details of 54, the line lies at 203 and the switch row starts at
    // 204.
    const QRectF details(0, coverHeight(), width, detailsHeight());
    if (details_) {
        details_->setFrame({HeaderTextMargin, details.top(), detailsWidth(), details.height()});
        detailsLine_->setFrame({0, details.bottom() - 1, width, 1});
    }
    // The button covers the whole text, so a tap anywhere on it counts; the inset on the right
    // keeps the arrow off the edge.
    if (detailsButton_)
        detailsButton_->setFrame(details.adjusted(0, 0, -HeaderTextMargin, 0));
    switchRow_->setFrame({0, details.bottom(), width, HeaderSwitchRowHeight});
    switch_->setCenter({width - HeaderTextMargin - switch_->bounds().width() / 2, HeaderSwitchRowHeight / 2});
    // Placed in the switch row's own coordinates, like the switch.
    switchLine_->setFrame({0, HeaderSwitchRowHeight - 1, width, 1});
}

// The texts hang on the picture's top edge, the buttons stand on its bottom edge.
void OnlineSonglistHeaderView::layOutCover(const QSizeF &size) {
    const double playSide = deviceFacts().isPad ? 45 : 36; // on a phone two lines of title stand above it
    constexpr double BetweenButtons = 12;
    cover_->setFrame({{}, size});
    // The layers below the thumbnail fill the cover; the views from the thumbnail on get frames of
    // their own. A full-size layer therefore has to be added before the thumbnail.
    for (const auto &layer : cover_->subviews()) {
        if (layer == thumbnail_)
            break;
        layer->setFrame(cover_->bounds());
    }
    // On a phone the cover is 150 high, so the margin is 21, the thumbnail 108 and the texts start
    // at 144. In a width of 375 they get 210.
    const double margin = std::round(size.height() * 0.14);
    const double side = size.height() - 2 * margin;
    thumbnail_->setFrame({margin, margin, side, side});

    const double left = margin + side + std::round(margin * 0.7);
    const double width = std::max(1.0, size.width() - left - margin);
    // Measured rather than fixed, so the subtitle moves up under a title of one line.
    const double titleHeight = std::ceil(calcLabelSize(title_->text(), title_->font(), 2, width).height());
    title_->setFrame({left, margin, width, titleHeight});
    subtitle_->setFrame({left, margin + titleHeight + std::round(margin / 6), width,
                         std::ceil(lineHeight(subtitle_->font()))});
    // With those numbers the play button stands at 318, from 93 down to 129, level with the
    // thumbnail's bottom edge; the download button stands at 270.
    const QRectF play(size.width() - margin - playSide, margin + side - playSide, playSide, playSide);
    playButton_->setFrame(play);
    downloadButton_->setFrame(play.translated(-playSide - BetweenButtons, 0));
}
