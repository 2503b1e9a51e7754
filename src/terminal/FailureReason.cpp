#include "terminal/FailureReason.h"

#include <QFileInfo>

QString failureReason(RaResult error, const QString &address) {
    const QFileInfo file(address);
    const bool isFile = !address.contains(QLatin1String("://"));
    if (isFile && !file.exists())
        return QStringLiteral("there is no such file");
    if (isFile && file.isDir())
        return QStringLiteral("this is a folder");
    if (isFile && !file.isReadable())
        return QStringLiteral("you may not read it");
    switch (error) {
    case RaKErrNotSupported:
        return QStringLiteral("this kind of file can't be played");
    case RaKErrConnectionClosed:
    case RaKErrHttpTimedOut:
    case RaKErrNetwork:
    case RaKErrReceiveFailed:
    case RaKErrConnectionTimedOut:
        return QStringLiteral("the server can't be reached");
    case RaKErrBadReply:
        return QStringLiteral("the server doesn't give it");
    case RaKErrResumeFailed:
        return QStringLiteral("the sound output doesn't work");
    default:
        return QStringLiteral("it is damaged, or no music (%1)").arg(int(error));
    }
}
