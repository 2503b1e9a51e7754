#pragma once

#include "platform/ui/drawing/UIImage.h"
#include "platform/ui/window/Application.h"

#include <QColor>
#include <QFont>
#include <QMap>
#include <optional>

// The now-playing pages as a skin lays them out, in points: all that is needed to make their controls.

struct SkinRotation {
    QPointF anchor; // (0.5, 0.5) is the middle
    double degrees = 0;
};

struct SkinControl {
    QRectF portraitFrame;
    QRectF landscapeFrame;
    int zOrder = 0;
    std::optional<SkinRotation> transform; // it stands turned by so much
    std::optional<SkinRotation> animation; // it turns endlessly, by so much a second
};

struct SkinIcon : SkinControl {
    UIImage image;
};

struct SkinAlbumCover : SkinControl {
    UIImage defaultImage;
};

struct SkinLettering {
    QFont font;
    QColor color, shadowColor, glowColor; // invalid where the skin gives none
};

struct SkinText : SkinControl {
    SkinLettering lettering;
    Alignment alignment = Alignment::Center;
    bool showPrefix = false;
};

struct SkinButton : SkinControl {
    enum class Kind { Button, State2Button, RepeatButton };
    struct Face {
        UIImage normal, pressed;
    };

    Kind kind = Kind::Button;
    QList<Face> faces; // one; one for each of two states; one for each of four repeat modes
    UIImage disabled;
    bool showsTouch = false; // it has no pressed picture
};

struct SkinSlider : SkinControl {
    UIImage track, played, buffered, thumb, highlightedThumb;
    bool isVertical = false;
};

struct SkinLyric : SkinControl {
    SkinLettering normal, highlighted;
    std::optional<Alignment> alignment;
    bool showsTwoLines = false; // the karaoke display
};

// The controls go by their IDs.
struct PlayerPanelPage {
    int zOrder = 0;
    QList<SkinIcon> icons;
    QMap<QString, SkinAlbumCover> covers; // "AlbumCover", "MiniAlbumCover"
    QMap<QString, SkinText> texts;        // "Title", "Artist", "Album", "Played", "Duration"
    QMap<QString, SkinButton> buttons;    // "PlayPauseButton"...
    std::optional<SkinSlider> gauge;
    std::optional<SkinLyric> lyric;
};

struct PlayerPanel {
    QString author;
    QString version;
    QSize size{320, 480}; // as the file gives it
    QSizeF pageSize;      // the same in points; empty when the file gives none
    std::optional<QFont> defaultFont;
    UIImage background;
    Application::StatusBarStyle statusBarStyle = Application::StatusBarStyle::Light;
    QMap<QString, PlayerPanelPage> pages; // "Main", "Lyric", "Common"
};
