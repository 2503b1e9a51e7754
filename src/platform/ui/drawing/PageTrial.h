#pragma once

#include "platform/core/Deferred.h"

#include <QString>

class QProcess;

// Whether the text layout can cope with a page. A page of a few lines can keep it busy for hours, or crash
// it, and nothing can interrupt it: so the program is started once more, with hardly any time and memory,
// only to lay the page out. A trial that is destroyed reports nothing.
class PageTrial {
public:
    static constexpr char Option[] = "--try-page"; // with which the program is started for a trial

    using Done = Deferred<bool>; // whether the page can be shown
    PageTrial(const QByteArray &body, const QByteArray &contentType, double width, Done done);
    ~PageTrial();

    // The other program's part. Answers its exit code.
    static int run(const QByteArray &contentType, double width);

    // Whom to start. While nobody is named, as in most tests, every page passes.
    static void setProgram(const QString &path);

private:
    void report(bool passes);

    const Done done_;
    std::unique_ptr<QProcess> process_;
    Lifetime lifetime_;
};
