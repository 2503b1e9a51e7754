#pragma once

#include "online/models/OnlineListInfoModel.h"
#include "platform/core/Observation.h"
#include "platform/ui/views/UIView.h"

#include <optional>

class UIButton;
class UIImageView;
class UILabel;
class UISwitch;

// The header of an online song list: its picture over a blurred copy, with title and buttons that play and
// download it; what the service says of it; and the switch for the automatic offline copy. Without a list it
// has only that switch. It chooses its own height.
class OnlineSonglistHeaderView : public UIView {
public:
    explicit OnlineSonglistHeaderView(OnlineListPtr list) : list_(std::move(list)) {}
    void init() override;

    Deferred<> playSongList;
    Deferred<> downloadSongList;
    Deferred<> detailClicked; // of an album
    Deferred<bool> autodownSwitched;

    void setAutoDownloadSwitch(std::optional<bool> on); // none: the row is gone
    void setPlaying(bool playing);
    void showSubtitle(); // again, when the list has learnt its count

    void sizeToFit() override;
    void layoutSubviews() override;
    void didMoveToWindow() override { loadColors(); }

private:
    void addCover();
    void addDetails();
    void showBlurred(const UIImage &picture);
    void layOutCover(const QSizeF &size);
    void loadColors();
    double coverHeight() const;
    double detailsHeight() const;
    double detailsWidth() const;

    OnlineListPtr list_;
    ViewPtr cover_;
    std::shared_ptr<UIImageView> blurred_;
    std::shared_ptr<UIImageView> thumbnail_;
    std::shared_ptr<UILabel> title_;
    std::shared_ptr<UILabel> subtitle_;
    std::shared_ptr<UIButton> playButton_;
    std::shared_ptr<UIButton> downloadButton_;
    std::shared_ptr<UILabel> details_;
    std::shared_ptr<UIButton> detailsButton_;
    ViewPtr detailsLine_;
    ViewPtr switchRow_;
    std::shared_ptr<UILabel> switchLabel_;
    std::shared_ptr<UISwitch> switch_;
    ViewPtr switchLine_;
    Observation skin_;
};
