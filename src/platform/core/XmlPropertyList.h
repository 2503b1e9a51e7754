#pragma once

#include <QVariant>

QVariant readXmlPropertyList(const QByteArray &bytes);
QByteArray writeXmlPropertyList(const QVariant &value);
