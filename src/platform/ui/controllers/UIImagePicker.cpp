#include "platform/ui/controllers/UIImagePicker.h"

#include "platform/core/Bundle.h"
#include "platform/core/DispatchQueue.h"
#include "platform/ui/drawing/ImageDecoding.h"
#include "platform/ui/window/UIWindow.h"

#include <QFileDialog>
#include <QStandardPaths>

namespace {

std::function<std::optional<UIImage>()> pretendedChooser;

std::optional<UIImage> readPickedPhoto(const QString &path) {
    return UIImage(decodeImageFile(path).pixels());
}

} // namespace

void UIImagePicker::pick(Deferred<std::optional<UIImage>> finished) {
    if (pretendedChooser)
        return RunLoop::onMain({Unowned, std::bind_front(finished, pretendedChooser())});
    auto *window = UIWindow::keyWindow();
    const auto pictures = QStandardPaths::writableLocation(QStandardPaths::PicturesLocation);
    auto *chooser = new QFileDialog(window ? &window->surface() : nullptr, Bundle::text("Choose Picture"),
                                    QFileInfo::exists(pictures) ? pictures : QDir::homePath(),
                                    Bundle::text("Picture Files") + " (*.jpg *.jpeg *.png *.bmp *.gif)");
    chooser->setFileMode(QFileDialog::ExistingFile);
    chooser->setAttribute(Qt::WA_DeleteOnClose);
    QObject::connect(
        chooser, &QDialog::rejected, [finished] { finished(std::nullopt); });
    QObject::connect(chooser, &QFileDialog::fileSelected, [finished](const QString &path) {
        DispatchQueue::global().async([path] { return readPickedPhoto(path); }, finished);
    });
    chooser->open();
}

void UIImagePicker::pretend(std::function<std::optional<UIImage>()> choose) {
    pretendedChooser = std::move(choose);
}
