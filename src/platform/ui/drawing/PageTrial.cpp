/*
 * Runs both sides of a trial: the constructor starts a child process and pipes the page to it, and
 * run() is what that child does with it. The child answers by its exit code, and a crash or a kill
 * by the system counts as a failure just as a code other than 0 does.
 */
#include "platform/ui/drawing/PageTrial.h"

#include "platform/core/RunLoop.h"
#include "platform/ui/drawing/WebPage.h"

#include <QFile>
#include <QProcess>
#include <sys/resource.h>

namespace {

constexpr rlim_t MostSeconds = 3; // of work, however busy the machine is
constexpr rlim_t MostMemory = rlim_t{2} << 30;
// From some 8 million points on, the layout of a table never ends. At another width a page may be higher.
constexpr double HighestPage = 2e6;

QString trialProgram;

// With the hard limit as low as the soft one, the process can't raise it again without privileges.
void limit(__rlimit_resource resource, rlim_t amount) {
    const rlimit both{amount, amount};
    setrlimit(resource, &both);
}

} // namespace

void PageTrial::setProgram(const QString &path) {
    trialProgram = path;
}

PageTrial::PageTrial(const QByteArray &body, const QByteArray &contentType, double width, Done done)
    : done_(std::move(done)), process_(std::make_unique<QProcess>()) {
    if (trialProgram.isEmpty()) {
        report(true);
        return;
    }
    auto environment = QProcessEnvironment::systemEnvironment();
    environment.insert("QT_QPA_PLATFORM", "offscreen");
    process_->setProcessEnvironment(environment);
    process_->setStandardErrorFile(QProcess::nullDevice());
    QObject::connect(
        process_.get(), &QProcess::finished, process_.get(),
        [this](int code, QProcess::ExitStatus status) {
            report(status == QProcess::NormalExit && code == 0);
        });
    // QProcess emits no finished() when the start fails. Other errors are left to finished(), or a
    // crash would be reported twice.
    QObject::connect(process_.get(), &QProcess::errorOccurred, process_.get(),
                     [this](QProcess::ProcessError error) {
                         if (error == QProcess::FailedToStart)
                             report(false);
                     });
    process_->start(trialProgram, {Option, contentType, QString::number(width)});
    process_->write(body);
    // The child reads to the end of its input, which comes only with this.
    process_->closeWriteChannel();
}

PageTrial::~PageTrial() {
    // Before the kill, whose finished() would otherwise still call report().
    process_->disconnect();
    process_->kill();
    process_->waitForFinished();
}

// Later, since whoever hears of it may destroy the trial.
void PageTrial::report(bool passes) {
    RunLoop::onMain({lifetime_, [this, passes] { done_(passes); }});
}

int PageTrial::run(const QByteArray &contentType, double width) {
    // Set before the input is read, so that reading and parsing count too.
    limit(RLIMIT_CPU, MostSeconds);
    limit(RLIMIT_AS, MostMemory);
    limit(RLIMIT_CORE, 0);
    QFile input;
    if (!input.open(stdin, QIODevice::ReadOnly))
        return 1;
    WebPage page({}, input.readAll(), contentType, {});
    page.fitTo(width);
    return page.size().height() <= HighestPage ? 0 : 1;
}
