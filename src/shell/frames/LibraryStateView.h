#pragma once

#include "platform/ui/views/UIView.h"
#include "shell/frames/LibraryWatch.h"

class NBaseFrameController;
class TabBarFrameController;
class UIButton;
class UIImageView;
class UILabel;
class UIProgressView;

// Lies over the list of local songs. While there are none it tells how music gets in; while the folder is
// being read, how far that has come; and while the library is being rescued, that it is.
class LibraryStateView : public UIView {
public:
    // Over the first page of the local music's tabs.
    static void addTo(TabBarFrameController &localMusic);

    explicit LibraryStateView(std::weak_ptr<NBaseFrameController> page) : page_(std::move(page)) {}
    void init() override;
    void layoutSubviews() override;
    bool pointInside(QPointF point) const override;

private:
    void addWelcome();
    std::shared_ptr<UIButton> addButton(const char *titleKey, std::function<void()> action);
    void layOutWelcome();
    const std::shared_ptr<UIButton> &mainButton() const;
    void lookAtMusicFolder();
    void tellOfMusicFolder();
    void loadThemeElements();
    void show(const LibraryWatch::State &state);
    void openWifiUpload();

    std::weak_ptr<NBaseFrameController> page_;
    ViewPtr welcome_;
    std::shared_ptr<UIImageView> icon_;
    std::shared_ptr<UILabel> headline_;
    std::shared_ptr<UILabel> advice_;
    std::shared_ptr<UILabel> folder_;
    std::shared_ptr<UILabel> uses_;
    std::shared_ptr<UIButton> openButton_;
    std::shared_ptr<UIButton> wifiButton_;
    std::shared_ptr<UIButton> chooseButton_;
    ViewPtr work_;
    std::shared_ptr<UILabel> workLabel_;
    std::shared_ptr<UIProgressView> progress_;
    bool canReadFolder_ = true;
    Observation skin_;
    Observation musicFolder_;
    LibraryWatch library_{[this](const LibraryWatch::State &state) { show(state); }};
};
