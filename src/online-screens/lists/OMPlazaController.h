#pragma once

#include "online-screens/lists/OMSongsController.h"

// The music plaza: new songs, which the service publishes in versions. A pull down asks for the newest one,
// and a toast says when that may be worth it. The version is the id of the list that is played.
class OMPlazaController : public OMSongsController {
public:
    // It copies the list, whose id changes with each version.
    explicit OMPlazaController(const OnlineListPtr &list)
        : OMSongsController(std::make_shared<OnlineListInfoModel>(*list)) {}

    void viewDidLoad() override;
    void viewWillDisappear(bool animated) override;
    void willPullToRefresh() override { loadPage(1); }

protected:
    std::optional<OnlineRequest> requestForPage(int page) const override;
    void send(const OnlineRequest &request) override;
    void finishLoad(bool succeeded) override;
    bool pausesOnTap() const override { return true; }

private:
    void didGetPlaza(const PlazaAnswer &answer);

    Timer ttlTimer_;
};
