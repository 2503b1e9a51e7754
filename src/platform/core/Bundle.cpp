/*
 * Gives access to what is built into the program below ":/": resource paths, the interface texts
 * and the property list. Whoever first asks for the language or a text makes chooseOnce read the
 * user default and load that language's whole column; setLanguage loads again. The lock covers the
 * language and its texts together, so no caller sees one without the other.
 */
#include "platform/core/Bundle.h"

#include "platform/core/PropertyList.h"
#include "platform/core/UserDefaults.h"

#include <QFile>
#include <QHash>
#include <QResource>
#include <mutex>

namespace {

const QString Simplified = QStringLiteral("zh-Hans");
const QString Traditional = QStringLiteral("zh-Hant");

std::mutex lock; // guards what follows
QString chosenLanguage;
QHash<QString, QString> texts; // of that language

// One line a text: key, zh-Hans, zh-Hant and further columns. The first line names them. A text's own line
// breaks are written \n.
QHash<QString, QString> readTexts(const QString &language) {
    QFile file(QStringLiteral(":/texts.tsv"));
    QHash<QString, QString> result;
    if (!file.open(QIODevice::ReadOnly))
        return result;
    // Column 0 is the key, so the simplified text is field 1 and the traditional one field 2.
    const int column = language == Traditional ? 2 : 1;
    file.readLine();
    while (!file.atEnd()) {
        // The line's own break must go before "\\n" is turned into real ones, or remove would take
        // those too.
        const auto fields =
            QString::fromUtf8(file.readLine()).remove(u'\n').replace("\\n", "\n").split(u'\t');
        if (fields.size() > column)
            result.insert(fields[0], fields[column]);
    }
    return result;
}

void choose(const QString &language) {
    // Anything else, such as "en" or the null string from an empty list, becomes simplified, so
    // chosenLanguage is never empty afterwards, which chooseOnce relies on.
    chosenLanguage = language == Traditional ? Traditional : Simplified;
    texts = readTexts(chosenLanguage);
}

// The caller must hold the lock.
void chooseOnce() {
    if (chosenLanguage.isEmpty())
        choose(UserDefaults::value(QStringLiteral("AppleLanguages")).toStringList().value(0));
}

} // namespace

// Not in a namespace: the macro declares the function that brings the resources into the program.
static void keepResources() {
    Q_INIT_RESOURCE(orvan);
}

QString Bundle::pathForResource(const QString &name, const QString &type, const QString &folder) {
    keepResources();
    auto path = u':' + (folder.isEmpty() ? QString() : u'/' + folder) + u'/' + name;
    if (!type.isEmpty())
        path += u'.' + type;
    return QFile::exists(path) ? path : QString();
}

QString Bundle::pathForLocalizedResource(const QString &name, const QString &type) {
    return pathForResource(name, type, language() + QStringLiteral(".lproj"));
}

QString Bundle::language() {
    keepResources();
    const std::lock_guard guard(lock);
    chooseOnce();
    return chosenLanguage;
}

void Bundle::setLanguage(const QString &language) {
    keepResources();
    const std::lock_guard guard(lock);
    choose(language);
}

QString Bundle::text(const QString &key) {
    keepResources();
    const std::lock_guard guard(lock);
    chooseOnce();
    return texts.value(key, key);
}

QVariantMap Bundle::information() {
    keepResources();
    // Read at the first call, when the resources are already registered, and kept from then on.
    static const auto stored = PropertyList::readDictionary(QStringLiteral(":/Info.plist"));
    return stored;
}
