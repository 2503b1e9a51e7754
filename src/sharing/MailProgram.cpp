#include "sharing/MailProgram.h"

#include "foundation/text/Format.h"
#include "platform/core/Bundle.h"
#include "platform/core/RunLoop.h"
#include "platform/ui/window/Application.h"

#include <QCoreApplication>
#include <QDir>
#include <QProcess>
#include <QTemporaryFile>
#include <QUrl>

namespace {

constexpr auto LongestStart = std::chrono::seconds(10);
constexpr int NoProgram = 3;

// The mail program may read it as late as when the mail is sent, and outlives this one: the system clears it
// away.
QString storedForLater(const UIImage &picture) {
    QTemporaryFile file(QDir::temp().filePath(QStringLiteral("orvan-XXXXXX") + QStringLiteral(".png")));
    file.setAutoRemove(false);
    const bool isStored =
        !picture.isNull() && file.open() && picture.pixels().save(&file, "PNG") && file.flush();
    return isStored ? file.fileName() : QString();
}

// An address carries text alone, so the picture stays behind.
bool openAddress(const QString &title, const QString &content) {
    return Application::openUrl(QUrl::fromEncoded("mailto:?subject=" + QUrl::toPercentEncoding(title) +
                                                  "&body=" + QUrl::toPercentEncoding(content)));
}

QString failure() {
    return stringWithFormat(Bundle::text("Share Failed"), {RaShare::nameOf(ShareTarget::Mail)});
}

} // namespace

void MailProgram::post(const RaShareModel &model, const Deferred<const QString &> &finished) {
    const QString title = model.title.simplified();
    QStringList arguments{"--utf8", "--subject", title, "--body", QString(model.content).remove(u'\r')};
    if (const QString picture = storedForLater(model.preview); !picture.isEmpty())
        arguments += {"--attach", picture};

    // It may run for as long as the mail program does, which doesn't end with it.
    auto *starter = new QProcess(QCoreApplication::instance());
    starter->setStandardInputFile(QProcess::nullDevice());
    starter->setStandardOutputFile(QProcess::nullDevice());
    starter->setStandardErrorFile(QProcess::nullDevice());
    QObject::connect(starter, &QProcess::finished, starter, [=, begin = RunLoop::now()](int code) {
        if (!QCoreApplication::instance())
            return; // this program has ended before
        const bool hasStarted = code == 0 || RunLoop::now() - begin > LongestStart;
        finished(hasStarted ? QString() : code == NoProgram ? Bundle::text("No Mail Program") : failure());
        starter->deleteLater();
    });
    QObject::connect(starter, &QProcess::errorOccurred, starter,
                     [=, content = model.content](QProcess::ProcessError error) {
                         if (error != QProcess::FailedToStart)
                             return;
                         finished(openAddress(title, content) ? QString() : failure());
                         starter->deleteLater();
                     });
    starter->start(QStringLiteral("xdg-email"), arguments);
}
