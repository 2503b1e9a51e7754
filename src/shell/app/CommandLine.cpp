/*
 * Sorts the program's arguments into the fields of CommandLine and writes some of them out again.
 * read() first decodes each argument, then takes the words from the front, so that an option can
 * also take the word after it; what is no option is gathered in songs. Only at the end is a single
 * entry there moved to folder or address.
 */
#include "shell/app/CommandLine.h"

#include "shell/app/RaResponser.h"

#include <QFileInfo>

CommandLine CommandLine::read(std::span<const char *const> arguments) {
    QStringList words;
    for (const char *argument : arguments) {
        const QString word = QFile::decodeName(argument);
        const QUrl address(word); // file managers name files so
        words.append(address.isLocalFile() ? address.toLocalFile() : word);
    }

    CommandLine wanted;
    while (!words.isEmpty()) {
        const QString word = words.takeFirst();
        if (word == u"--help" || word == u"-h") {
            wanted.asksForHelp = true;
        } else if (word == u"--idiom" || word.startsWith(u"--idiom=")) {
            // Both --idiom=phone and --idiom phone give phone. With nothing after it the name is
            // empty, which sets mistake below and leaves the pad's layout.
            const QString name = word.contains(u'=') ? word.section(u'=', 1)
                                 : words.isEmpty()   ? QString()
                                                     : words.takeFirst();
            wanted.idiom = name == u"phone" ? Idiom::Phone : Idiom::Pad;
            if (name != u"phone" && name != u"pad")
                wanted.mistake = QStringLiteral("The idiom is pad or phone.");
        } else if (word == u"-session" && !words.isEmpty()) {
            wanted.session = words.takeFirst().toLatin1();
        } else if (word.startsWith(u"--") && !QFileInfo::exists(word)) {
            wanted.mistake = QStringLiteral("There is no option %1.").arg(word);
        } else {
            wanted.songs.append(word);
        }
    }
    if (wanted.songs.size() != 1)
        return wanted;
    const QFileInfo only(wanted.songs.first());
    // takeFirst() empties songs, so that only one of the three fields is filled. What exists on
    // the disk goes before an address of the same spelling.
    if (only.isDir())
        wanted.folder = wanted.songs.takeFirst();
    else if (!only.exists() && !RaResponser::getURLNameWithScheme(QUrl(only.filePath()).scheme()).isNull())
        wanted.address = QUrl(wanted.songs.takeFirst());
    return wanted;
}

QStringList CommandLine::forSession(const QString &name) const {
    const QString layout = idiom == Idiom::Phone ? QStringLiteral("phone") : QStringLiteral("pad");
    return {QStringLiteral("--idiom"), layout, QStringLiteral("-session"), name};
}

QList<QUrl> CommandLine::addresses() const {
    QList<QUrl> all;
    if (!address.isEmpty())
        all.append(address);
    // A relative name counts from the working directory, which the URL wouldn't carry, so it is
    // made absolute first.
    for (const QString &song : songs)
        all.append(QUrl::fromLocalFile(QFileInfo(song).absoluteFilePath()));
    return all;
}
