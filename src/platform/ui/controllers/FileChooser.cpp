/*
 * Asks the user for a path and passes it to the callback without blocking. Both choices first try
 * isPretended(), which answers in the dialogue's place when pretendedChooser is set. Otherwise
 * makeChooser() builds the dialogue over the key window, and open() connects its two outcomes and
 * shows it. Previews are decoded, and the folder given to chooseFolder() is looked up, on the
 * global queue.
 */
#include "platform/ui/controllers/FileChooser.h"

#include "platform/core/Bundle.h"
#include "platform/core/DispatchQueue.h"
#include "platform/ui/drawing/ImageDecoding.h"
#include "platform/ui/window/ActivationToken.h"
#include "platform/ui/window/UIWindow.h"

#include <QFileDialog>
#include <QGridLayout>
#include <QLabel>
#include <QStandardPaths>

namespace {

std::function<QString(bool)> pretendedChooser;

// Shows the picture whose name is selected, beside Qt's list of names.
class Preview : public QLabel {
public:
    Preview(QFileDialog &chooser, QGridLayout &widgets) {
        setFixedWidth(Side);
        setAlignment(Qt::AlignCenter);
        // Takes a new column after the last, over the full height. The layout also makes the
        // chooser the label's parent, which deletes it in the end.
        widgets.addWidget(this, 0, widgets.columnCount(), widgets.rowCount(), 1);
        chooser.resize(chooser.width() + Side, chooser.height());
        connect(&chooser, &QFileDialog::currentChanged, this, &Preview::showPicture);
    }

private:
    void showPicture(const QString &path) {
        // A fresh Lifetime drops the answer still on its way for an earlier name, so a slow
        // picture can't replace the one selected after it.
        reading_ = {};
        clear();
        // In device pixels: at a ratio of 2 this is 480 by 480, and the ratio set on the finished
        // picture brings it back to 240 on the screen.
        const QSize pixels = QSize(Side, Side) * devicePixelRatio();
        DispatchQueue::global().async(
            [path, pixels] {
                const QImage picture = decodeImageFile(path, pixels).pixels();
                return picture.isNull()
                           ? picture
                           : picture.scaled(pixels, Qt::KeepAspectRatio, Qt::SmoothTransformation);
            },
            Deferred<QImage>(reading_, [this](QImage picture) {
                picture.setDevicePixelRatio(devicePixelRatio());
                setPixmap(QPixmap::fromImage(picture));
            }));
    }

    static constexpr int Side = 240;
    Lifetime reading_;
};

// In front of the window, without waiting for the answer.
void open(QFileDialog &chooser, const Deferred<const QString &> &finished) {
    chooser.setAttribute(Qt::WA_DeleteOnClose);
    QObject::connect(
        &chooser, &QDialog::rejected, [finished] { finished({}); });
    QObject::connect(&chooser, &QFileDialog::fileSelected,
                     [finished](const QString &path) { finished(path); });
    // A Wayland desktop doesn't know that its own dialogue belongs to the window, which may come to lie over
    // it and must not look frozen then.
    if (isOnWayland()) {
        chooser.show();
        // Qt sets this attribute when a native dialogue stands in for its own widget. That one
        // stays as shown; Qt's own is hidden again, so that open() can make it modal to the
        // window.
        if (chooser.testAttribute(Qt::WA_DontShowOnScreen))
            return;
        chooser.hide();
    }
    chooser.open();
}

QString existing(const QString &folder) {
    return QFileInfo::exists(folder) ? folder : QDir::homePath();
}

QFileDialog &makeChooser(const QString &title, const QString &folder, const QString &filter = {}) {
    auto *window = UIWindow::keyWindow();
    return *new QFileDialog(window ? &window->surface() : nullptr, title, folder, filter);
}

bool isPretended(bool wantsFolder, const Deferred<const QString &> &finished) {
    // The capture runs the chooser at once; only its answer goes through the run loop.
    if (pretendedChooser)
        RunLoop::onMain({Unowned, [finished, path = pretendedChooser(wantsFolder)] { finished(path); }});
    return pretendedChooser != nullptr;
}

} // namespace

void FileChooser::choosePicture(const Deferred<const QString &> &finished) {
    if (isPretended(false, finished))
        return;
    auto &chooser = makeChooser(Bundle::text("Choose Picture"),
                                existing(QStandardPaths::writableLocation(QStandardPaths::PicturesLocation)),
                                Bundle::text("Picture Files") + " (*.jpg *.jpeg *.png *.bmp *.gif)");
    chooser.setFileMode(QFileDialog::ExistingFile);
    if (auto *widgets = qobject_cast<QGridLayout *>(chooser.layout())) // the desktop's own has none here
        new Preview(chooser, *widgets);
    open(chooser, finished);
}

void FileChooser::chooseFolder(const QString &title, const QString &present,
                               const Deferred<const QString &> &finished) {
    if (isPretended(true, finished))
        return;
    // Runs after the look-up, so the key window is the one at that time, not the one when
    // chooseFolder() was called.
    const auto ask = [title, finished](const QString &folder) {
        auto &chooser = makeChooser(title, folder);
        chooser.setFileMode(QFileDialog::Directory);
        chooser.setOption(QFileDialog::ShowDirsOnly);
        open(chooser, finished);
    };
    // Its disk may be asleep.
    DispatchQueue::global().async([present] { return existing(present); }, Deferred<QString>(Unowned, ask));
}

void FileChooser::pretend(std::function<QString(bool wantsFolder)> choose) {
    pretendedChooser = std::move(choose);
}
