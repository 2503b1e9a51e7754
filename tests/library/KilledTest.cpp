#include "LibraryFixture.h"

#include <QProcess>
#include <cstdio>

namespace {

constexpr char writerMark[] = "ORVAN_TEST_WRITES_UNTIL_KILLED";

// What the other process does: it writes songs into the library and a list, and names each one that the
// library has taken.
void writeUntilKilled(ListManager &manager) {
    const ListPtr favorites = manager.permanentListByPermanentListType(PermanentList::Favorite);
    ASSERT_TRUE(favorites);
    for (int number = favorites->itemCount;; ++number) {
        const auto song = std::make_shared<ConcreteMediaItem>();
        song->setItemWithId(0, LocationType::HomeRelative, QString::number(number), {}, {});
        song->setFilePath(QStringLiteral("/Documents/%1.mp3").arg(number));
        ASSERT_TRUE(manager.addNewMediaItem(song, nullptr, favorites));
        std::printf("taken %d\n", number);
        std::fflush(stdout);
    }
}

class Killed : public LibraryFixture {};

TEST_F(Killed, LosesNothingThatTheLibraryHasTaken) {
    if (qEnvironmentVariableIsSet(writerMark)) {
        Home::setPath(qEnvironmentVariable(writerMark));
        return writeUntilKilled(manager);
    }
    QStringList taken;
    for (const int untilKilled : {1, 13, 2, 40, 7}) {
        QProcess writer;
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert(QLatin1String(writerMark), home.path());
        writer.setProcessEnvironment(environment);
        writer.start(QStringLiteral("/proc/self/exe"), {QStringLiteral("--gtest_filter=Killed.*")});
        for (int count = 0; count < untilKilled;) {
            ASSERT_TRUE(writer.canReadLine() || writer.waitForReadyRead());
            while (writer.canReadLine())
                if (const QByteArray line = writer.readLine().trimmed(); line.startsWith("taken ")) {
                    taken.append(QString::fromLatin1(line.mid(6)));
                    ++count;
                }
        }
        writer.kill();
        writer.waitForFinished();

        ListManager next; // as the next start
        ASSERT_TRUE(next.ensureDBExecutable());
        const QStringList kept = titlesIn(*permanent(PermanentList::Favorite));
        for (const QString &title : taken)
            EXPECT_TRUE(kept.contains(title)) << title.toStdString();
    }
}

} // namespace
