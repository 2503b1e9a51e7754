#pragma once

#include "foundation/statistics/collectors/SingleStatCollector.h"

// The side bar and what is chosen there.
namespace SidebarStatCollector {

constexpr SingleStatCollector::Page showSideBar{"sidebar", "home"};
constexpr SingleStatCollector::Page clickAvatar{"sidebar", "head"};
constexpr SingleStatCollector::Page showMusicCard{"sidebar", "musiccard"};
constexpr SingleStatCollector::Page showWifiUpload{"sidebar", "wifi"};
constexpr SingleStatCollector::Page switchPlayMode{"sidebar", "play-mode"};
constexpr SingleStatCollector::Page showAudioEffect{"sidebar", "audio-effect"};
constexpr SingleStatCollector::Page showSkinTheme{"sidebar", "skin"};
constexpr SingleStatCollector::Page showSleep{"sidebar", "sleep"};
constexpr SingleStatCollector::Page showSettings{"sidebar", "setting"};
constexpr SingleStatCollector::Page showApplication{"sidebar", "app"};
constexpr SingleStatCollector::Page showAbout{"sidebar", "about"};

} // namespace SidebarStatCollector
