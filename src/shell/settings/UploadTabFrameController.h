#pragma once

#include "screen-framework/TitledTabsController.h"

// The upload from a browser, and under a second tab the maker's page on uploading with other tools.
class UploadTabFrameController : public TitledTabsController {
public:
    // Into Documents unless a folder is named. When there is no such page, the first tab stands alone.
    [[nodiscard]] static ScreenPtr screenFor(const QString &folder = {});
    explicit UploadTabFrameController(QString folder);

protected:
    std::vector<ScreenPtr> makeTabControllers() override;

private:
    const QString uploadPath_;
};
