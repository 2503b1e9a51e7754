#pragma once

#include "screen-framework/TabBarFrameController.h"

// The upload from a browser, and under a second tab the maker's page on uploading with other tools.
class UploadTabFrameController : public TabBarFrameController {
public:
    // Into Documents unless a folder is named. When there is no such page, the first tab stands alone.
    [[nodiscard]] static ScreenPtr screenFor(const QString &folder = {});

    explicit UploadTabFrameController(QString folder);

    void viewDidLoad() override;
    NavigationItemPtr navigationBarDescription() override;

    int numberOfTabs() const override { return 2; }
    TabBarButtonDescription cellForIndex(int index) const override;
    double indicatorWidth() const override { return 96; }

private:
    const QString uploadPath_;
};
