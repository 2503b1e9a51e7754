#pragma once

#include "platform/audio/PulseServer.h"

#include <QProcess>
#include <QTemporaryDir>
#include <cstdint>
#include <list>
#include <string>
#include <vector>

// A sound server of the tests' own, with a speaker that nobody hears. The program's connection leads to it
// from then on.
class SoundServer {
public:
    SoundServer();
    ~SoundServer();

    void start();
    void end();
    void hang(bool hangs); // it takes no sound and answers nobody

    // Adds another speaker and plays there; the number takes it away again.
    std::uint32_t plugIn(const std::string &name, const std::string &properties);
    void unplug(std::uint32_t number);

    void beginCall(); // as a telephone program does
    void endCall();

    std::vector<std::uint32_t> streams(); // the numbers of all that play
    int killStreams();                    // answers how many

    void record(); // from now on, what the speaker plays
    std::vector<std::int16_t> recorded() const;

    std::shared_ptr<PulseServer> connection;

private:
    void configure(const QString &folder, const QString &name, const char *text);
    static void run(QProcess &process, const QString &program, const QStringList &arguments = {});
    void playOn(const std::string &name); // with the connection locked
    void waitFor(pa_stream *stream);      // likewise
    void endRecording();

    QTemporaryDir folder_;
    QProcess bus_;
    std::list<QProcess> programs_; // the last one is what the connection leads to
    pa_stream *call_ = nullptr;
    pa_stream *recorder_ = nullptr;
    std::vector<std::int16_t> recorded_; // guarded by the connection
};
