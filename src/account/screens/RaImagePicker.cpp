/*
 * Takes a picture from the user's choice to a JPEG file in a chain of steps that each wait for the
 * one before: a question, the photo library, the square crop, then encoding and writing on a
 * background queue. The picker is held weakly throughout, so whoever starts it must keep it until
 * the delegate has been told. The screen is held weakly too and is looked up again when the crop
 * is to be shown.
 */
#include "account/screens/RaImagePicker.h"

#include "account/RaUser.h"
#include "account/screens/SquareCropController.h"
#include "foundation/device/DeviceFacts.h"
#include "platform/core/AtomicFile.h"
#include "platform/core/Bundle.h"
#include "platform/core/DispatchQueue.h"
#include "platform/ui/controllers/UIImagePicker.h"
#include "screen-framework/NavigationPopoverController.h"
#include "ui-kit/alerts/Questions.h"
#include "ui-kit/alerts/RaToast.h"

#include <QBuffer>
#include <QPainter>

namespace {

constexpr int AvatarPixels = 100;

struct SavedPicture {
    UIImage image;
    bool isWritten;
};

// Runs off the main queue and works on nothing but its arguments. An avatar is scaled to its fixed
// size and saved at quality 80, a cover keeps its size at quality 50. The JPEG is encoded in
// memory first, so a failed encoding leaves an earlier file untouched. With an empty path the
// encoding is skipped and just the image is returned.
SavedPicture savePicture(QImage square, ProfilePicture tag, const QString &path) {
    const bool isAvatar = tag == ProfilePicture::Avatar;
    if (isAvatar)
        square = square.scaled(AvatarPixels, AvatarPixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    // JPEG has no transparency, which would come out black.
    QImage opaque(square.size(), QImage::Format_RGB32);
    opaque.fill(Qt::white);
    // The painter is a temporary that ends with this statement, before the image is copied and
    // encoded.
    QPainter(&opaque).drawImage(opaque.rect(), square);
    QBuffer jpeg;
    return {UIImage(opaque), !path.isEmpty() && opaque.save(&jpeg, "JPEG", isAvatar ? 80 : 50) &&
                                 writeAtomically(path, jpeg.data())};
}

} // namespace

QString pathOf(ProfilePicture picture) {
    // Nothing is put between folder and name, so the folder must come with its closing separator.
    return RaUser::currentActiveUser().ensureUserFolder() +
           (picture == ProfilePicture::Avatar ? "avatar.jpg" : "cover.jpg");
}

QString RaImagePicker::title() const {
    return Bundle::text(tag_ == ProfilePicture::Avatar ? "ChangeAvatar" : "ChangeCover");
}

void RaImagePicker::showInViewController(std::weak_ptr<UIViewController> screen) {
    if (screen.expired())
        return;
    viewController_ = std::move(screen);
    // No value means that the user cancelled, and nothing happens; a null image means a photo that
    // could not be read.
    const auto picked = [this](const std::optional<UIImage> &photo) {
        if (photo && photo->isNull())
            RaToast::showWithText(Bundle::text("Picture Unreadable"));
        else if (photo)
            showCrop(*photo);
    };
    askToConfirm(title(), {}, Bundle::text("PhotoLibrary"), {weak(this), [this, picked] {
                                                                 UIImagePicker::pick({weak(this), picked});
                                                             }});
}

void RaImagePicker::showCrop(const UIImage &photo) {
    const auto screen = viewController_.lock();
    if (!screen)
        return;
    const auto crop = make<SquareCropController>(
        photo, title(), Deferred<const QImage &>(weak(this), [this](const QImage &square) { save(square); }));
    if (!deviceFacts().isPad)
        return screen->present(make<NBaseNavigationController>(crop), true);
    // The popover points at a strip without width down the middle of the screen: in an area of
    // 1024 by 768 it stands at x = 512 and is 768 high.
    const auto area = screen->view()->bounds();
    const auto popover = NavigationPopoverController::popoverControllerWithRootController(crop);
    popover->setContentSize({440, 480});
    popover->present({area.width() / 2, 0, 0, area.height()}, *screen->view(), Arrow::Left, true);
}

void RaImagePicker::save(const QImage &square) {
    const auto saved = [this](const SavedPicture &picture) {
        // Without a path no file was asked for, so its absence is no failure. The delegate gets
        // the image in either case.
        if (!picture.isWritten && !savedImageFilePath_.isEmpty())
            RaToast::showWithText(Bundle::text("Picture Not Saved"));
        if (const auto delegate = delegate_.lock())
            delegate->didFinishedPickingImage(picture.image,
                                              picture.isWritten ? savedImageFilePath_ : QString(), tag_);
    };
    // The work gets copies rather than the picker, which may go away meanwhile. The file can then
    // still be written, though nobody is told.
    DispatchQueue::global().async(
        [square, tag = tag_, path = savedImageFilePath_] { return savePicture(square, tag, path); },
        Deferred<SavedPicture>(weak(this), saved));
}
