/*
 * Lets the user choose a file and decodes it on the global queue, so a large picture doesn't hold
 * up the window.
 */
#include "platform/ui/controllers/UIImagePicker.h"

#include "platform/core/DispatchQueue.h"
#include "platform/ui/controllers/FileChooser.h"
#include "platform/ui/drawing/ImageDecoding.h"

namespace {

// Filled even when nothing could be decoded, which tells that case from a cancelled choice.
std::optional<UIImage> readPickedPhoto(const QString &path) {
    return UIImage(decodeImageFile(path).pixels());
}

} // namespace

void UIImagePicker::pick(Deferred<std::optional<UIImage>> finished) {
    FileChooser::choosePicture({Unowned,
                                [finished = std::move(finished)](const QString &path) {
                                    if (path.isEmpty())
                                        return finished(std::nullopt);
                                    DispatchQueue::global().async([path] { return readPickedPhoto(path); },
                                                                  finished);
                                }});
}
