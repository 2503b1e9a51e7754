/*
 * Loads the "name = value" lines into one table when the shared configuration is made, and answers
 * from that table afterwards. Each lookup and each change holds the table's lock, while host
 * builds on value to try more general names.
 */
#include "foundation/storage/ServiceConfiguration.h"

#include "platform/core/Bundle.h"
#include "platform/core/Home.h"
#include "platform/core/Singleton.h"
#include "platform/core/WholeFile.h"

#include <QFile>
#include <QHash>
#include <mutex>

namespace {

struct Configuration {
    Configuration();

    std::mutex lock; // guards values
    QHash<QString, QString> values;
};

Configuration::Configuration() {
    auto path = Home::path() + QStringLiteral("/services.conf");
    if (!QFile::exists(path))
        path = Bundle::pathForResource(QStringLiteral("services"), QStringLiteral("conf"));
    for (const auto &bytes : readWhole(path).split('\n')) {
        const auto line = QString::fromUtf8(bytes).trimmed();
        // The first "=" divides the line, so "a = b=c" gives "a" the value "b=c". A line without
        // one yields -1 and a line without a name 0; both are passed over.
        const auto middle = line.indexOf(u'=');
        if (middle > 0 && !line.startsWith(u'#'))
            values.insert(line.left(middle).trimmed(), line.mid(middle + 1).trimmed());
    }
}

} // namespace

QString ServiceConfiguration::value(const QString &name) {
    auto &[lock, values] = Singleton<Configuration>::get();
    const std::lock_guard guard(lock);
    return values.value(name, QStringLiteral(""));
}

QString ServiceConfiguration::host(const QString &name) {
    // Each call of value takes and releases the lock itself, so it must not be held here.
    QString address = value(name);
    if (address.isEmpty() && name.startsWith(u"online."))
        address = value(QStringLiteral("online.host"));
    if (address.isEmpty())
        address = value(QStringLiteral("all.host"));
    while (address.endsWith(u'/'))
        address.chop(1);
    return address;
}

void ServiceConfiguration::setValue(const QString &name, const QString &value) {
    auto &[lock, values] = Singleton<Configuration>::get();
    const std::lock_guard guard(lock);
    values.insert(name, value);
}
