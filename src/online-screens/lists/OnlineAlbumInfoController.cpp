/*
 * Shows an album's title, singer, language, release date and description in one read-only text
 * view. The text is set once, on load; a theme change only recolours it and an inset change only
 * moves it.
 */
#include "online-screens/lists/OnlineAlbumInfoController.h"

#include "foundation/statistics/collectors/SingleStatCollector.h"
#include "platform/core/Bundle.h"
#include "platform/ui/controls/UITextView.h"

void OnlineAlbumInfoController::viewDidLoad() {
    NBaseFrameController::viewDidLoad();
    textView_ = contentView()->add<UITextView>({});
    textView_->setEditable(false);
    textView_->setBackground({});
    textView_->setTextColor(colors().text);
    // Filled in one arg call, so a "%2" inside a title stays as it is.
    textView_->setText(QStringLiteral("%1 %2\n\n%3\n\n%4")
                           .arg(album_->title, album_->singer_name,
                                Bundle::text("语言:%1 发行日期:%2").arg(album_->lang, album_->time),
                                album_->details));
    // The text view was added with an empty frame; this gives it the first real one.
    setNeedSetContentInset();
    SingleStatCollector::showPage(QStringLiteral("albuminfo"), statModule());
}

void OnlineAlbumInfoController::reloadViewWhenThemeChanged() {
    NBaseFrameController::reloadViewWhenThemeChanged();
    textView_->setTextColor(colors().text);
}

void OnlineAlbumInfoController::setNeedSetContentInset() {
    NBaseFrameController::setNeedSetContentInset();
    if (textView_)
        textView_->setFrame(freeArea().adjusted(12, 12, -12, 0));
}
