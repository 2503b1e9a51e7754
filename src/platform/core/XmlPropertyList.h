/*
 * Reads and writes XML property lists; reading is either strict or, for dictionaries, keeps what
 * stands before the first damage.
 */
#pragma once

#include <QVariant>

QVariant readXmlPropertyList(const QByteArray &bytes);
QVariantMap readableXmlPropertyList(const QByteArray &bytes);
/* Empty when the value, or one inside it, can't be written. */
QByteArray writeXmlPropertyList(const QVariant &value);
