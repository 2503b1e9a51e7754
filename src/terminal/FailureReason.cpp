/*
 * Turns an engine error into words for the listener, looking at the disk before the error code.
 * For an address without "://", a missing, closed or folder path decides the answer, whatever
 * error the engine gave.
 */
#include "terminal/FailureReason.h"

#include "engine/http/HttpErrorDetail.h"

#include <QFileInfo>

QString failureReason(RaResult error, int statusCode, const QString &address) {
    const QFileInfo file(address);
    const bool isFile = !address.contains(QLatin1String("://"));
    // A missing file is not readable either, so this test has to come before the one for
    // permission.
    if (isFile && !file.exists())
        return QStringLiteral("there is no such file");
    if (isFile && file.isDir())
        return QStringLiteral("this is a folder");
    if (isFile && !file.isReadable())
        return QStringLiteral("you may not read it");
    switch (error) {
    case RaKErrNotSupported:
        return QStringLiteral("this kind of file can't be played");
    case RaKErrNetworkFormat:
        return QStringLiteral("this kind of file can't be played from the network");
    case RaKErrNetwork:
        if (statusCode == NotSecure)
            return QStringLiteral("the server can't prove that it is the right one");
        if (statusCode == BadAnswer || statusCode == BadContentLength)
            return QStringLiteral("the server's answer is no song");
        // The special codes above are ruled out by now. A status of 0 or less, or from
        // ConnectFailed upwards, counts as no answer and gets the last text of this case.
        if (statusCode > 0 && statusCode < ConnectFailed)
            return QStringLiteral("the server doesn't give it (%1)").arg(statusCode);
        return QStringLiteral("the server can't be reached");
    case RaKErrConnectionClosed:
    case RaKErrReceiveFailed:
        return QStringLiteral("the connection broke off");
    case RaKErrWriteFailed:
    case RaKErrCacheRefused:
        return QStringLiteral("it can't be kept on the disk");
    case RaKErrResumeFailed:
        return QStringLiteral("the sound output doesn't work");
    default:
        return QStringLiteral("it is damaged, or no music (%1)").arg(static_cast<int>(error));
    }
}
