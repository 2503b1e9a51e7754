#include "foundation/application/RaLog.h"

#include "foundation/application/RaCrantab.h"
#include "foundation/storage/StorageRoots.h"
#include "platform/core/Bundle.h"

#include <QDebug>

namespace {

QString timeStamp() {
    return RunLoop::date().toString(u"yyyy-MM-dd-HH:mm:ss");
}

} // namespace

RaLog::RaLog() {
    initLogFile();
    reopening_ = RaCrantab::shared().setCrantab([this](const QString &) { initLogFile(); }, "",
                                                RaCrantab::DidResumeActive);
}

RaLog::~RaLog() {
    RaCrantab::shared().cancelCrantab(reopening_);
}

void RaLog::initLogFile() {
    const auto folder = dataFolderPath() + QStringLiteral("/Log");
    const auto name = QStringLiteral("/RaLOG-%1.txt").arg(RunLoop::date().toString(u"yyyy-MM-dd"));
    const auto build = Bundle::information().value(QStringLiteral("CFBundleVersion")).toString();

    const std::lock_guard guard(lock_);
    logFile_.close();
    logFile_.setFileName(folder + name);
    ensureDirectoryExists(folder);
    const bool couldWrite =
        std::exchange(canWrite_, logFile_.open(QIODevice::Append | QIODevice::Unbuffered));
    if (!canWrite_ && couldWrite)
        qWarning("There is no log, since %s can't be written: %s", qUtf8Printable(logFile_.fileName()),
                 qUtf8Printable(logFile_.errorString()));
    write(QStringLiteral("----------------%1 启动日志----%2------------\n").arg(timeStamp(), build));
}

QString RaLog::fileName() const {
    const std::lock_guard guard(lock_);
    return logFile_.fileName();
}

void RaLog::logToFile(const QString &message) {
    const std::lock_guard guard(lock_);
    write(timeStamp() + QStringLiteral(": ") + message + u'\n');
}

void RaLog::write(const QString &text) {
    if (canWrite_)
        logFile_.write(text.toUtf8());
}
