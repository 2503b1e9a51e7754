/*
 * Keeps hold of an album and, once the view loads, lays out its facts and description as text
 * under a fixed navigation title.
 */
#pragma once

#include "online/models/OnlineListInfoModel.h"
#include "platform/core/Bundle.h"
#include "screen-framework/NBaseFrameController.h"

class UITextView;

// All that the service says of an album, as a text.
class OnlineAlbumInfoController : public NBaseFrameController {
public:
    // The album must not be null, since viewDidLoad reads it unchecked.
    explicit OnlineAlbumInfoController(std::shared_ptr<OnlineAlbumInfoModel> album)
        : album_(std::move(album)) {}

    void viewDidLoad() override;
    void reloadViewWhenThemeChanged() override;
    NavigationItemPtr navigationBarDescription() override {
        return defaultNavigationDescription(Bundle::text("专辑介绍"));
    }

protected:
    void setNeedSetContentInset() override;

private:
    std::shared_ptr<OnlineAlbumInfoModel> album_;
    // Null until viewDidLoad has added it.
    std::shared_ptr<UITextView> textView_;
};
