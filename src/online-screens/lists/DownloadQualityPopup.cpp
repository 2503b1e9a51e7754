/*
 * Offers one row for each downloadable file of a song and queues the one that is picked. offer()
 * first removes the files without an address from song_ itself, so a row number is also an index
 * into song_.url_info when choose() runs later. The two must therefore keep working on the same
 * list.
 */
#include "online-screens/lists/DownloadQualityPopup.h"

#include "foundation/text/Format.h"
#include "online-screens/lists/UserDownloads.h"
#include "platform/core/Bundle.h"
#include "ui-kit/alerts/RaToast.h"

void DownloadQualityPopup::offer(const QRectF &anchor, UIView &in) {
    song_.url_info.removeIf([](const OnlineMusicUrlInfoModel &file) { return file.url.isEmpty(); });
    if (song_.url_info.isEmpty()) {
        RaToast::showWithText(Bundle::text("Find No Download Url"));
        return;
    }
    // as_const keeps the loop from detaching the shared Qt list.
    for (const auto &file : std::as_const(song_.url_info))
        addItem(
            RaPopupDescription::descriptionWithTitle(UserDownloads::titleOf(file, isPlayingSong_ ? " " : ""),
                                                     UIImage::named("list_menu_download.png")));
    setTitle(song_.song_name);
    setNeedLimitSize(true);
    setSupportScreenMode(1); // its anchor moves when the window turns
    showFromRect(anchor, in);
}

void DownloadQualityPopup::choose(int index) {
    if (!isVisible())
        return;
    const auto &file = song_.url_info.at(index);
    // The toast depends on start() returning true, but the popup closes either way.
    if (UserDownloads::start(file, song_, origin_))
        RaToast::showWithText(stringWithFormat(
            Bundle::text("Downloading %@ - %@"),
            {song_.song_name, isPlayingSong_ ? file.type_description() : UserDownloads::titleOf(file, {})}));
    dismiss(true);
}
