/*
 * Finds and makes the application's folders, and can turn Documents into a link to a folder of the
 * user's. The home is chosen at the first request, or by setPath(), and kept under the lock; the
 * other paths are built on path() at each call. A real Documents gives way to a link only while it
 * holds no files.
 */
#include "platform/core/Home.h"

#include "platform/core/AtomicFile.h"

#include <QDir>
#include <QDirIterator>
#include <QFileInfo>
#include <QStandardPaths>
#include <atomic>
#include <filesystem>
#include <mutex>

namespace {

constexpr auto Anything = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;

std::mutex lock; // guards home
QString home;
std::atomic<bool> isOthers = false;

QString usualHome() {
    const auto chosen = qEnvironmentVariable("ORVAN_HOME");
    if (!chosen.isEmpty())
        return chosen;
    const auto data = qEnvironmentVariable("XDG_DATA_HOME"); // counts only as a whole path
    return (QDir::isAbsolutePath(data) ? data : QDir::homePath() + QStringLiteral("/.local/share")) +
           QStringLiteral("/orvan");
}

// Nobody looks where Documents leads: that disk may be asleep.
void create(const QString &path) {
    // The caller holds the lock. Cleaning drops a "/" at the end, which the functions that append
    // to home count on.
    home = QDir::cleanPath(QDir(path).absolutePath());
    QDir().mkpath(home + QStringLiteral("/Library/Caches"));
    if (const QString documents = home + QStringLiteral("/Documents"); !QFileInfo(documents).isSymLink())
        QDir().mkpath(documents);
}

} // namespace

QString Home::path() {
    const std::lock_guard guard(lock);
    if (home.isEmpty())
        create(usualHome());
    return home;
}

QString Home::documents() {
    return path() + QStringLiteral("/Documents");
}
QString Home::musicFolder() {
    const std::filesystem::path home = path().toStdString();
    std::error_code isNoLink; // Qt would look at the folder, too
    const auto folder = std::filesystem::read_symlink(home / "Documents", isNoLink);
    // An absolute target replaces home in this join, and a relative one counts from home. Reading
    // fails when Documents is no link.
    return isNoLink ? documents() : QString::fromStdString(home / folder);
}
QString Home::shownPath(const QString &path) {
    // The path must begin with documents(), as that many characters are cut off. If Documents
    // leads to /home/me/Music, its "/Jazz" becomes "~/Music/Jazz".
    const QString known = musicFolder() + path.mid(documents().size());
    const QString user = QDir::homePath();
    // The added slashes keep /home/me2 from passing for a folder in /home/me.
    return (known + u'/').startsWith(user + u'/') ? u'~' + known.mid(user.size()) : known;
}
void Home::leaveToOthers() noexcept {
    isOthers = true;
}
bool Home::isLeftToOthers() noexcept {
    return isOthers;
}
QString Home::library() {
    return path() + QStringLiteral("/Library");
}
QString Home::caches() {
    return path() + QStringLiteral("/Library/Caches");
}

void Home::setPath(const QString &path) {
    const std::lock_guard guard(lock);
    create(path);
}

bool Home::linkDocuments(const QString &folder) {
    const QFileInfo target(QFileInfo(folder).canonicalFilePath());
    const QFileInfo link(documents());
    const QString present = link.canonicalFilePath();
    if (!target.isDir() || !target.isReadable())
        return false;
    if (target.filePath() == present)
        return true;
    // A folder inside a real Documents would be removed together with it below.
    const bool isInside = !present.isEmpty() && target.filePath().startsWith(present + u'/');
    if (!link.isSymLink() && (isInside || documentsHaveOwnFiles()))
        return false;
    const QString made = link.filePath() + QStringLiteral(".new");
    QFile::remove(made);
    // The link is made first, so that a failure there leaves Documents as it was. A real folder
    // has to go before the rename, as a link can't take its place; by now it holds empty folders
    // at most.
    const bool isLinked = QFile::link(target.filePath(), made) &&
                          (link.isSymLink() || QDir(link.filePath()).removeRecursively()) &&
                          renameOver(made, link.filePath());
    if (!isLinked)
        QFile::remove(made);
    return isLinked;
}

bool Home::documentsHaveOwnFiles() {
    if (QFileInfo(documents()).isSymLink())
        return false;
    // Links count as files and aren't followed; folders that hold only folders count as nothing.
    for (QDirIterator entry(documents(), Anything, QDirIterator::Subdirectories); entry.hasNext();)
        if (const QFileInfo info = entry.nextFileInfo(); info.isSymLink() || !info.isDir())
            return true;
    return false;
}

void Home::linkDocumentsToDesktopMusic() {
    // A desktop without a folder for music names the user's home.
    const QDir music(QStandardPaths::writableLocation(QStandardPaths::MusicLocation));
    // Stricter than documentsHaveOwnFiles(): even an empty folder in Documents keeps it as it is.
    if (!QFileInfo(documents()).isSymLink() && QDir(documents()).isEmpty(Anything) && music != QDir::home())
        linkDocuments(music.path());
}
