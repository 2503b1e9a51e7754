#pragma once

#include "library/synchronization/DirectoryMoniter.h"
#include "platform/core/Observation.h"

// The library doesn't watch the folder of the downloads, where the program itself is at work. This has it
// look there when the user has been, who may delete songs by hand and take them out of the trash.
class DownloadFolder final : private DirectoryChangedDelegate {
public:
    DownloadFolder();
    ~DownloadFolder();

    void watch(); // again when there is a download: the first one makes the folder

private:
    void didChangeAtDirectory(const QString &directory, const QSet<FileAttribute> &changes) override;

    const DispatchQueue queue_;
    std::shared_ptr<DirectoryMoniter> moniter_;
    Observation musicFolder_;
};
