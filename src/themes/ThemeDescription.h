#pragma once

#include "platform/ui/window/Application.h"
#include "themes/ThemePanels.h"
#include "themes/ThemeTypes.h"

class SkinElement;

// One skin as the screens see it, read from its "list/skin-list.xml". It never changes once it is built; what
// the file leaves out, or holds after a mistake, has its default.
class ThemeDescription {
public:
    ThemeDescription(const QString &themeName, SkinType type);
    ThemeDescription(const QString &themeName, SkinType type, const QByteArray &listFile);

    const QString &themeName() const { return themeName_; } // its folder's
    SkinType themType() const { return type_; }
    const QString &themeRootPath() const { return rootFilePath_; }

    Application::StatusBarStyle statusBarStyle() const { return statusBarStyle_; }
    // The mask over the background picture, and whether the picture shows through it.
    QColor backgroundColor() const { return backgroundColor_; }
    bool backgroundForAll() const { return backgroundForAll_; }

    const ListThemePanel &commonPanel() const { return common_; }
    const HomePanel &homePanel() const { return home_; }
    const TopBarPanel &topBarPanel() const { return topBar_; }
    const SubBarPanel &subBarPanel() const { return subBar_; }
    const SongListItemPanel &songListItemPanel() const { return songListItem_; }
    const CardPanel &cardPanel() const { return card_; }
    const PlayBarPanel &playBarPanel() const { return playBar_; }
    const MasterViewPanel *masterPanel() const { return master_.get(); } // null on a phone

    UIImage backgroundImage() const;
    UIImage backgroundThumbnail() const;
    UIImage musicCircleSeperatorLineHighlightedImage() const;

private:
    void readView(const SkinElement &view);
    ListThemePanel *panelNamed(const QString &id, ListThemePanel *otherwise);

    QString themeName_;
    SkinType type_;
    QString rootFilePath_;
    Application::StatusBarStyle statusBarStyle_ = Application::StatusBarStyle::Dark;
    QColor backgroundColor_;
    bool backgroundForAll_ = false;
    ListThemePanel common_{rootFilePath_};
    HomePanel home_{rootFilePath_, &common_};
    TopBarPanel topBar_{rootFilePath_, &common_};
    SubBarPanel subBar_{rootFilePath_, &common_};
    SongListItemPanel songListItem_{rootFilePath_, &common_};
    CardPanel card_{rootFilePath_, &common_};
    PlayBarPanel playBar_{rootFilePath_, &common_};
    std::unique_ptr<MasterViewPanel> master_;
};

using ThemePtr = std::shared_ptr<const ThemeDescription>;

// Gives the view the skin's mask colour as its background.
void setActiveTheme(UIView &view, const ThemeDescription &theme);
