#pragma once

#include "library/records/MediaItem.h"
#include "platform/core/Observation.h"
#include "platform/ui/controllers/UIViewController.h"
#include "platform/ui/scrolling/UITableView.h"

class UIButton;
class UIPopoverController;

// The play queue: its songs with their hearts, over a strip of the player's controls. On the phone it is a
// sheet that slides up; it lives while it is shown.
//     make<RaPlayListController>()->popUp(*stack->view());
class RaPlayListController : public UIViewController, public UITableViewDelegate {
public:
    void popUp(UIView &over);
    void popDown();

    bool escapePressed() override;
    void viewDidLoad() override;
    void viewDidLayoutSubviews() override;

    int numberOfRows(UITableView &, int) override { return static_cast<int>(tableSource_.size()); }
    CellPtr cellForRow(UITableView &table, IndexPath path) override;
    void didSelect(UITableView &, IndexPath path) override;

protected:
    static constexpr QSizeF ContentSize{320, 480};

    virtual void close() { popDown(); }
    void closeWhenTurned(UIView &cover);
    void scrollToPlayingItem(bool animated);

private:
    void addHeader();
    void addControlStrip();
    void observePlayer();
    void applySkin();
    void initSource();
    void showPlayerState();
    void didTapHeart(const MediaItemPtr &song);
    void showCollectedAnimation(bool collected, const MediaItemPtr &song);
    std::optional<IndexPath> pathOf(const MediaItemPtr &song) const;
    QRectF shownSheetFrame();

    QList<MediaItemPtr> tableSource_;
    ViewPtr sheet_;
    ViewPtr header_;
    ViewPtr footer_;
    std::shared_ptr<UILabel> headerLabel_;
    std::shared_ptr<UITableView> table_;
    std::shared_ptr<UILabel> emptyTipsLabel_;
    std::shared_ptr<UIButton> playModeButton_, lastButton_, playButton_, nextButton_, expandButton_;
    bool animating_ = false;
    std::vector<Observation> observations_;
};

// The same in a popover that points at a button.
//     make<RaPlayListController_iPad>()->showInPopover(button);
class RaPlayListController_iPad : public RaPlayListController {
public:
    void showInPopover(UIView &anchor);

protected:
    void close() override;

private:
    std::weak_ptr<UIPopoverController> pop_;
};
