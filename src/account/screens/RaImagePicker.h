#pragma once

#include "platform/ui/controllers/UIViewController.h"
#include "platform/ui/drawing/UIImage.h"

enum class ProfilePicture { Avatar = 1000, Cover = 1001 };

// Where the current user's own copy of it lies.
[[nodiscard]] QString pathOf(ProfilePicture picture);

class RaImagePickerDelegate {
public:
    virtual ~RaImagePickerDelegate() = default;
    // The path is null unless the file has been written. Nothing comes of a choice that is cancelled.
    virtual void didFinishedPickingImage(const UIImage &image, const QString &filePath,
                                         ProfilePicture tag) = 0;
};

// Lets the user choose a photo and cut a square from it, and writes that as a JPEG file: an avatar with 100
// pixels a side, a cover as it was cut. The choice ends with the picker.
class RaImagePicker : public std::enable_shared_from_this<RaImagePicker> {
public:
    // Without a path nothing is written.
    RaImagePicker(ProfilePicture tag, QString savedImageFilePath,
                  std::weak_ptr<RaImagePickerDelegate> delegate)
        : tag_(tag), savedImageFilePath_(std::move(savedImageFilePath)), delegate_(std::move(delegate)) {}

    void showInViewController(std::weak_ptr<UIViewController> screen);

private:
    QString title() const;
    void showCrop(const UIImage &photo);
    void save(const QImage &square);

    ProfilePicture tag_;
    QString savedImageFilePath_;
    std::weak_ptr<RaImagePickerDelegate> delegate_;
    std::weak_ptr<UIViewController> viewController_;
};
