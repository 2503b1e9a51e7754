/*
 * Picks one sentence that tells why a song can't be played. The state of a file on disk is judged
 * first, then the engine's error, and for network errors the status code. The English sentence is
 * also the key given to Bundle, so a changed wording needs its translations changed too. Code and
 * detail are kept apart from it and added only when it is shown.
 */
#include "playback/player/FailureReason.h"

#include "decoders/wma/WmaTables.h"
#include "engine/core/EngineSettings.h"
#include "engine/http/HttpErrorDetail.h"
#include "platform/core/Bundle.h"
#include "platform/net/HttpRoute.h"

#include <QFileInfo>

FailureReason FailureReason::of(RaResult error, int statusCode, const QString &address) {
    const QFileInfo file(address);
    // A path such as /music/a.mp3 counts as a file. An address with :// or an empty one doesn't,
    // and is judged by error and status code.
    const bool isFile = !address.isEmpty() && !address.contains(QLatin1String("://"));
    if (isFile && !file.exists())
        return "there is no such file";
    if (file.isDir())
        return "this is a folder";
    if (isFile && !file.isReadable())
        return "you may not read it";
    switch (error) {
    case RaKErrNone: // a warning of the source, which has no code
        return "the media library doesn't give it";
    case RaKErrNotSupported:
        return "this kind of file can't be played";
    case RaKErrNoCodeTables:
        return ofCodeTables();
    case RaKErrNetworkFormat:
        return "this kind of file can't be played from the network";
    case RaKErrConnectionTimedOut:
        if (statusCode == 0)
            return "the connection broke off";
        [[fallthrough]];
    case RaKErrNetwork:
        if (statusCode == NotSecure)
            return "the server can't prove that it is the right one";
        if (statusCode == BadAnswer || statusCode == BadContentLength)
            return "the server's answer is no song";
        if (statusCode == ProxyWantsLogIn)
            return "the proxy wants a password";
        // AuMusicPlayer::decide sets this code when the service has answered without a web
        // address.
        if (statusCode == Gone)
            return "the service no longer has it";
        // Codes with a sentence of their own are tested before this range. Of the others, 0 and
        // those from ConnectFailed up get the last sentence.
        if (statusCode > 0 && statusCode < ConnectFailed)
            return {"the server doesn't give it", statusCode};
        return "the server can't be reached";
    case RaKErrConnectionClosed:
    case RaKErrReceiveFailed:
        return "the connection broke off";
    case RaKErrWriteFailed:
    case RaKErrCacheRefused:
        return "it can't be kept on the disk";
    case RaKErrResumeFailed:
        return "the sound output doesn't work";
    default:
        if (!isFile) // a log-in page, for one
            return "the server's answer is no song";
        return {"it is damaged, or no music", static_cast<int>(error)};
    }
}

FailureReason FailureReason::ofCodeTables() {
    const QString path = QString::fromStdString(WmaTablesPath.get());
    if (!QFileInfo::exists(path))
        return {"the code tables of WMA are missing", 0, path};
    return {"the code tables of WMA have a mistake", 0,
            path + QLatin1String(": ") + QString::fromStdString(WmaTables::read(path.toStdString()).problem)};
}

// A detail takes the place of the code. Nothing is lost, as the reasons with a detail have code 0.
QString FailureReason::inEnglish() const {
    return detail_.isEmpty() ? withCode(text_) : QStringLiteral("%1 (%2)").arg(text_, detail_);
}

QString FailureReason::inInterfaceLanguage() const {
    return withCode(Bundle::text(text_));
}

// With code 7 the text "it is damaged, or no music" ends in "(7)"; 0 means that there is no code
// to show.
QString FailureReason::withCode(const QString &text) const {
    return code_ == 0 ? text : QStringLiteral("%1 (%2)").arg(text).arg(code_);
}
