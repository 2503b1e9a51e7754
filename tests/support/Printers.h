#pragma once

#include <QDebug>
#include <QRectF>
#include <QUrl>
#include <QVariant>
#include <ostream>

// A failed expectation shows Qt's values as qDebug does, not as bytes. Every test of the application has this
// among its precompiled headers.
template <class Value>
requires std::same_as<Value, QString> || std::same_as<Value, QByteArray> || std::same_as<Value, QUrl> ||
    std::same_as<Value, QVariant> || std::same_as<Value, QVariantMap> || std::same_as<Value, QPointF> ||
    std::same_as<Value, QSizeF> || std::same_as<Value, QRectF>
void PrintTo(const Value &value, std::ostream *stream) {
    *stream << QDebug::toString(value).toStdString();
}
