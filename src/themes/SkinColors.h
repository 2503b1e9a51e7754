#pragma once

#include <QColor>

class ThemeDescription;

// The few colours of a skin that any screen can be painted with, so that it reads well in a light skin and in
// a dark one. All are opaque. Ask again after kNotificationSkinChanged; UIImage::tinted colours an icon.
struct SkinColors {
    QColor text;
    QColor secondaryText;  // second lines, hints, quiet icons
    QColor accent;         // links, marks, what is switched on; also as the ground of a button
    QColor onAccent;       // text on that
    QColor warning;        // failure, deleting
    QColor ground;         // a screen
    QColor raisedGround;   // cards, menus, alerts, fields
    QColor controlGround;  // a quiet button or field on either
    QColor selectedGround; // a pressed or chosen row
    QColor separator;
    bool isDark = false;

    [[nodiscard]] static SkinColors current();
    [[nodiscard]] static SkinColors of(const ThemeDescription &theme);
    // For screens that stay white whatever the skin is.
    [[nodiscard]] static SkinColors light();
};

// As it looks on that ground: a dark one calls for light text and pictures.
[[nodiscard]] bool looksDark(const QColor &color, const QColor &ground);
