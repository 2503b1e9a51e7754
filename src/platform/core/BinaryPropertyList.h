#pragma once

#include <QVariant>

constexpr char binaryPropertyListMark[] = "bplist0";

QVariant readBinaryPropertyList(const QByteArray &bytes);
QByteArray writeBinaryPropertyList(const QVariant &value);
