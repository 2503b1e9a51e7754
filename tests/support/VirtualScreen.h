/*
 * Runs an Xvfb server for as long as the object lives and gives tests a way to start programs on
 * it, send input and see the picture. The constructor waits for the server to report its display,
 * then maps the file in which it keeps its screen, so pictures are read straight from memory. Each
 * program, xdotool included, goes through adopt() before it starts.
 */
#pragma once

#include <QFile>
#include <QImage>
#include <QProcess>
#include <QTemporaryDir>
#include <QtEndian>
#include <csignal>
#include <sys/prctl.h>
#include <unistd.h>

// An X server of one's own, without a window manager, for the real program.
class VirtualScreen {
public:
    explicit VirtualScreen(QSize size = {1280, 900}) : size_(size) {
        // Must precede start(), since it takes effect in the new child.
        endWithUs(server_);
        // With -displayfd the server picks a free display itself and writes its number to standard
        // output, here descriptor 1.
        server_.start("Xvfb",
                      {"-displayfd", "1", "-nolisten", "tcp", "-noreset", "-fbdir", folder_.path(), "-screen",
                       "0", QStringLiteral("%1x%2x24").arg(size_.width()).arg(size_.height())});
        // Output may arrive in pieces, so this goes on until a whole line is there; 60 seconds
        // without any is fatal.
        while (!server_.canReadLine())
            if (!server_.waitForReadyRead(60000))
                qFatal("Xvfb does not start: %s", server_.readAllStandardError().constData());
        display_ = u':' + QString::fromLatin1(server_.readLine().trimmed());
        frameBuffer_.open(QIODevice::ReadOnly);
        const uchar *file = frameBuffer_.map(0, frameBuffer_.size());
        // An XWD file: the length of its header, later the number of 12-byte colours that follow that.
        pixels_ = file + qFromBigEndian<quint32>(file) + 12 * qFromBigEndian<quint32>(file + 76);
    }
    ~VirtualScreen() { vanish(); }
    // A test may call this early; the destructor then finds nothing left to end. The wait lets the
    // server finish before its folder is removed.
    void vanish() {
        server_.terminate();
        server_.waitForFinished();
    }

    QString name() const { return display_; } // of the display
    // The process shows its windows here and nowhere else, and has no desktop or terminal around it.
    void adopt(QProcess &process, const QMap<QString, QString> &variables = {}) const {
        auto environment = QProcessEnvironment::systemEnvironment();
        for (const char *name : {"QT_QPA_PLATFORM", "QT_SCALE_FACTOR", "WAYLAND_DISPLAY"})
            environment.remove(name);
        environment.insert("DISPLAY", display_);
        environment.insert("XDG_RUNTIME_DIR", folder_.path());
        environment.insert("DBUS_SESSION_BUS_ADDRESS", "unix:path=" + folder_.filePath("no-bus"));
        // Applied last, so a caller can override anything set or removed above.
        for (auto at = variables.begin(); at != variables.end(); ++at)
            environment.insert(at.key(), at.value());
        process.setProcessEnvironment(environment);
        endWithUs(process);
    }

    QString xdotool(const QString &words) const {
        QProcess tool;
        adopt(tool);
        // Splits at every single space, so no argument can contain one.
        tool.start("xdotool", words.split(u' '));
        tool.waitForFinished();
        return QString::fromUtf8(tool.readAllStandardOutput()).trimmed();
    }

    QImage picture(const QRect &area = {}) const {
        // The inner image only looks at the mapped memory, which the server keeps changing; copy()
        // takes a picture that stays. A null area means the whole screen.
        return QImage(pixels_, size_.width(), size_.height(), QImage::Format_RGB32).copy(area);
    }

private:
    static void endWithUs(QProcess &process) {
        // Runs in the child before the program does: the kernel kills it when the thread that
        // started it ends, even after a crash, and setsid() detaches it from the terminal.
        process.setChildProcessModifier([] {
            prctl(PR_SET_PDEATHSIG, SIGKILL);
            setsid();
        });
    }

    const QSize size_;
    const QTemporaryDir folder_;
    QProcess server_;
    QString display_;
    // Declared after folder_, whose path it needs.
    QFile frameBuffer_{folder_.filePath("Xvfb_screen0")};
    const uchar *pixels_ = nullptr;
};
