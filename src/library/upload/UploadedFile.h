#pragma once

#include <QString>
#include <QTemporaryFile>

namespace library {

// A file on its way into the upload folder. It grows under a name that nobody sees and takes its place, and
// that of an older file of its name, when it is whole; until then it goes without a trace.
class UploadedFile {
public:
    // Only the last part of the name counts: it can't lead out of the folder. The size may be more than
    // comes.
    UploadedFile(const QString &folder, const QString &name, qint64 size);

    void write(QByteArrayView bytes);
    void finish();

    // Why it didn't get there, as the upload page knows it; empty when all is well.
    [[nodiscard]] const QByteArray &problem() const noexcept { return problem_; }

    // What uploads have left behind that the program didn't live to see the end of.
    static void removeLeftovers(const QString &folder);

private:
    void fail();

    const QString folder_;
    const QString name_;
    QTemporaryFile file_;
    QByteArray problem_;
};

} // namespace library
