/*
 * Appends lines to a text file named after the day. The constructor and the registered task both
 * go through initLogFile, which picks the path, forgets the warnings seen and queues a header.
 * Later messages keep that path until the next header, even past midnight. lock_ covers the path
 * and the set of warnings, while a serial queue does the disk work and so keeps the lines in
 * order.
 */
#include "foundation/application/RaLog.h"

#include "foundation/application/RaCrantab.h"
#include "foundation/storage/StorageRoots.h"
#include "platform/core/Bundle.h"
#include "platform/core/Warning.h"

#include <QFile>
#include <QFileInfo>

namespace {

QString timeStamp() {
    return RunLoop::date().toString(u"yyyy-MM-dd-HH:mm:ss");
}

void append(const QString &path, const QString &text) {
    ensureDirectoryExists(QFileInfo(path).path());
    QFile file(path);
    if (file.open(QIODevice::Append))
        file.write(text.toUtf8());
}

} // namespace

RaLog::RaLog() {
    initLogFile();
    reopening_ = RaCrantab::shared().setCrantab([this](const QString &) { initLogFile(); }, "",
                                                RaCrantab::DidResumeActive);
    observingWarnings_ = Notices::ProgramWarned.observe([this](const QString &warning) {
        if (isNew(warning))
            logToFile(warning);
    });
}

RaLog::~RaLog() {
    RaCrantab::shared().cancelCrantab(reopening_);
}

void RaLog::initLogFile() {
    const auto build = Bundle::information().value(QStringLiteral("CFBundleVersion")).toString();
    const std::lock_guard guard(lock_);
    logFile_ =
        dataFolderPath() + QStringLiteral("/Log/RaLOG-%1.txt").arg(RunLoop::date().toString(u"yyyy-MM-dd"));
    warnings_.clear();
    // write takes no lock of its own, as std::mutex can't be locked twice by one thread; whoever
    // calls it holds lock_.
    write(QStringLiteral("----------------%1 启动日志----%2------------\n").arg(timeStamp(), build));
}

QString RaLog::fileName() const {
    const std::lock_guard guard(lock_);
    return logFile_;
}

void RaLog::logToFile(const QString &message) {
    const std::lock_guard guard(lock_);
    write(timeStamp() + QStringLiteral(": ") + message + u'\n');
}

// Test and insertion share one lock, so of two threads with the same warning just one gets true.
bool RaLog::isNew(const QString &warning) {
    const std::lock_guard guard(lock_);
    const bool isKnown = warnings_.contains(warning);
    warnings_.insert(warning);
    return !isKnown;
}

void RaLog::write(const QString &text) {
    // The block has its own copy of the path, so text queued before a change of day still lands in
    // the older file, and the block runs without lock_.
    writing_.async([path = logFile_, text] { append(path, text); });
}
