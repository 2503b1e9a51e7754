#include "foundation/storage/ServiceConfiguration.h"

#include "platform/core/Bundle.h"
#include "platform/core/Home.h"

#include <QFile>
#include <QHash>
#include <mutex>

namespace {

std::mutex lock; // guards what follows
QHash<QString, QString> values;
bool isRead = false;

void readOnce() {
    if (std::exchange(isRead, true))
        return;
    QFile file(Home::path() + QStringLiteral("/services.conf"));
    if (!file.exists())
        file.setFileName(Bundle::pathForResource(QStringLiteral("services"), QStringLiteral("conf")));
    if (!file.open(QIODevice::ReadOnly))
        return;
    while (!file.atEnd()) {
        const auto line = QString::fromUtf8(file.readLine()).trimmed();
        const auto middle = line.indexOf(u'=');
        if (middle > 0 && !line.startsWith(u'#'))
            values.insert(line.left(middle).trimmed(), line.mid(middle + 1).trimmed());
    }
}

} // namespace

QString ServiceConfiguration::value(const QString &name) {
    const std::lock_guard guard(lock);
    readOnce();
    return values.value(name, QStringLiteral(""));
}

void ServiceConfiguration::setValue(const QString &name, const QString &value) {
    const std::lock_guard guard(lock);
    readOnce();
    values.insert(name, value);
}
