/*
 * Converts property lists to and from their binary form in memory.
 */
#pragma once

#include <QVariant>

constexpr char BinaryPropertyListMark[] = "bplist0";

QVariant readBinaryPropertyList(const QByteArray &bytes);
QByteArray writeBinaryPropertyList(const QVariant &value);
