/*
 * Routes the foundation's sound playing to RingPlayer and sets the window icon from one named
 * picture.
 */
#include "look/JoinLook.h"

#include "foundation/FoundationServices.h"
#include "look/RingPlayer.h"
#include "platform/ui/drawing/UIImage.h"

#include <QGuiApplication>
#include <QIcon>
#include <QPixmap>

void joinLook() {
    foundationServices().playSound = [](const QString &path) { return RingPlayer::shared().play(path); };

    const auto picture = UIImage::named("application_icon");
    QIcon icon;
    // With a scale of 2, side 32 asks for a size of 16, so the pixels come to 32.
    for (const int side : {16, 24, 32, 48, 64, 128, 256})
        icon.addPixmap(QPixmap::fromImage(picture.resized(QSizeF(side, side) / picture.scale()).pixels()));
    QGuiApplication::setWindowIcon(icon);
}
