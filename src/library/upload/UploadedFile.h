#pragma once

#include <QString>
#include <QTemporaryFile>

namespace library {

// A file being uploaded. It is written under a hidden temporary name and renamed, in the place of any older
// file, when it is complete; an incomplete one is deleted.
class UploadedFile {
public:
    // Only the last part of the name counts: it can't lead out of the folder.
    // The size may be more than comes.
    UploadedFile(const QString &folder, const QString &name, qint64 size);

    void write(QByteArrayView bytes);
    void finish();

    // The error code for the upload page; empty when all is well.
    [[nodiscard]] const QByteArray &problem() const noexcept { return problem_; }

    // Removes the temporary files of uploads that a crash or an exit cut short.
    static void removeLeftovers(const QString &folder);

private:
    [[nodiscard]] bool makeWay(const QString &path) const;
    void fail();

    const QString folder_;
    const QString name_;
    QTemporaryFile file_;
    QByteArray problem_;
};

} // namespace library
