/*
 * Runs one program for all pages and talks with it in lines over its standard input and output. A
 * line holds percent-encoded words with spaces between them, the second being the number of the
 * page, by which hear finds whom to call. The first page starts the program; when the last has
 * been closed it rests for a while and is then ended. If it ends by itself, all who are still
 * listed hear so.
 */
#include "platform/ui/web/WebPage.h"

#include "platform/core/Home.h"
#include "platform/core/RunLoop.h"
#include "platform/core/Singleton.h"

#include <QCoreApplication>
#include <QHash>
#include <QProcess>
#include <QUrl>

namespace {

constexpr auto Rest = std::chrono::seconds(30); // before the program ends: the next page comes at once
constexpr int LongestEnd = 5000;                // ms

QString programPath() {
    return QCoreApplication::applicationDirPath() + QStringLiteral("/orvan-web");
}

class WebProgram {
public:
    ~WebProgram() {
        if (!process_)
            return;
        // Without this, waiting below could call hear or ended on an object that is being
        // destroyed.
        process_->disconnect();
        process_->closeWriteChannel(); // it stores what it has, and goes
        if (!process_->waitForFinished(LongestEnd))
            process_->kill();
    }

    int open(WebPage::Heard heard, WebPage::Heard files) {
        // A program that rests is kept by dropping the timer that would end it.
        rest_ = {};
        if (!process_)
            start();
        pages_[++lastPage_] = {std::move(heard), std::move(files)};
        return lastPage_;
    }
    int openFile(WebPage::Heard heard, int file) {
        pages_[file] = {std::move(heard), {}};
        return file;
    }
    void close(int page) { tell(page, {QStringLiteral("close")}); }
    // There must be at least one word, as the number goes in behind it. The encoding hides spaces
    // and line ends within a word: {"edit", "InsertText", "a b"} for page 3 is written as "edit 3
    // InsertText a%20b".
    void tell(int page, QStringList words) {
        if (!process_ || !pages_.contains(page))
            return;
        words.insert(1, QString::number(page));
        QByteArray line;
        for (const auto &word : std::as_const(words))
            line += (line.isEmpty() ? "" : " ") + QUrl::toPercentEncoding(word);
        process_->write(line + '\n');
    }

private:
    void start() {
        isWorking_ = false;
        process_ = std::make_unique<QProcess>();
        process_->setStandardErrorFile(QProcess::nullDevice());
        QObject::connect(
            process_.get(), &QProcess::readyReadStandardOutput, process_.get(), [this] { hear(); });
        QObject::connect(
            process_.get(), &QProcess::finished, process_.get(), [this] { ended(); });
        QObject::connect(process_.get(), &QProcess::errorOccurred, process_.get(),
                         [this](QProcess::ProcessError error) {
                             // Such a process never emits finished. The news waits for the run
                             // loop, because open lists its page only after start, and nobody
                             // would hear it before.
                             if (error == QProcess::FailedToStart)
                                 RunLoop::onMain({lifetime_, [this] { ended(); }});
                         });
        process_->start(programPath(), {Home::caches()});
    }

    void hear() {
        while (process_ && process_->canReadLine()) {
            QStringList words;
            for (const auto &word : process_->readLine().trimmed().split(' '))
                words.append(QString::fromUtf8(QByteArray::fromPercentEncoding(word)));
            isWorking_ = true;
            if (words.size() < 2)
                continue;
            // The number is taken out, so the page hears the other words alone. Its entry is
            // copied, so a callback may change pages_ while it runs.
            const int number = words.takeAt(1).toInt();
            if (words.first() == u"closed")
                closed(number);
            else if (const auto page = pages_.value(number); words.first() == u"file")
                page.files(words);
            else
                page.heard(words);
        }
    }

    // Comes as the program's answer to "close"; until then the page stays listed.
    void closed(int page) {
        pages_.remove(page);
        if (pages_.isEmpty())
            rest_ = RunLoop::after(Rest, [this] { end(); });
    }

    // Once released, the process finishes on its own and deletes itself, while open can already
    // start another. Disconnecting first keeps its end from being told to newer pages through
    // ended.
    void end() {
        if (auto *process = process_.release()) {
            process->disconnect();
            QObject::connect(process, &QProcess::finished, process, &QObject::deleteLater);
            process->closeWriteChannel();
        }
    }

    void ended() {
        if (auto *process = process_.release())
            process->deleteLater(); // it may be the one that is calling
        const QStringList news{isWorking_ ? QStringLiteral("gone") : QStringLiteral("missing")};
        // The table is emptied before anyone is told, so a listener can open a page at once: it
        // starts a new program and isn't told of the old one's end.
        for (const auto &page : std::exchange(pages_, {}))
            page.heard(news);
    }

    std::unique_ptr<QProcess> process_;
    bool isWorking_ = false; // it has said something
    struct Page {
        WebPage::Heard heard, files;
    };
    QHash<int, Page> pages_;
    int lastPage_ = 0;
    Timer rest_;
    Lifetime lifetime_;
};

WebProgram &program() {
    return Singleton<WebProgram>::get();
}

} // namespace

WebPage::WebPage(Heard heard, Heard files) : number_(program().open(std::move(heard), std::move(files))) {}

WebPage::WebPage(Heard heard, int file) : number_(program().openFile(std::move(heard), file)) {}

WebPage::~WebPage() {
    program().close(number_);
}

void WebPage::tell(const QStringList &words) {
    program().tell(number_, words);
}
