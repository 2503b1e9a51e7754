#pragma once

#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

// While it lives, a script of its own stands for what starts the desktop's mail program.
class PretendedMailer {
public:
    explicit PretendedMailer(const QByteArray &script = "exit 0") {
        install(script);
        qputenv("PATH", QFile::encodeName(folder_.path()) + ':' + path_);
    }
    ~PretendedMailer() { qputenv("PATH", path_); }
    PretendedMailer(const PretendedMailer &) = delete;
    PretendedMailer &operator=(const PretendedMailer &) = delete;

    void install(const QByteArray &script) const {
        QFile file(filePath("xdg-email"));
        EXPECT_TRUE(file.open(QFile::WriteOnly) && file.write("#!/bin/sh\n" + script + '\n') > 0);
        file.setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    }
    QString filePath(const QString &name) const { return folder_.filePath(name); } // beside the script

private:
    const QTemporaryDir folder_;
    const QByteArray path_ = qgetenv("PATH");
};
