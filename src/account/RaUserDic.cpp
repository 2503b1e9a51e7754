#include "account/RaUserDic.h"

#include "platform/core/Values.h"

void RaUserDicBase::addParam(const QVariant &value, const QString &key, bool isRequired) {
    if (Values::isAbsent(value))
        paramDic_.remove(key);
    else
        paramDic_.insert(key, value);
    if (isRequired)
        requiredParamKeySet_.append(key);
}

QVariant RaUserDicBase::getParamForKey(const QString &key) const {
    return paramDic_.value(key, QStringLiteral("null"));
}

QVariantMap RaUserDicBase::errInfo() const {
    QVariantMap missing;
    for (const QString &key : requiredParamKeySet_)
        if (!paramDic_.contains(key))
            missing.insert(key, QStringLiteral("值为空"));
    return missing;
}

QString RaUserDicBase::description() const {
    QStringList lines;
    for (const auto &[key, value] : paramDic_.asKeyValueRange()) {
        const bool isSecret = key.contains(u"password") || key.contains(u"token");
        lines.append(key + QStringLiteral(" = ") + (isSecret ? QStringLiteral("***") : value.toString()));
    }
    return lines.join(u'\n');
}
