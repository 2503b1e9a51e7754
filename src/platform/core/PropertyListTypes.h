#pragma once

#include <QVariant>

// What both formats of a property list agree on.
enum class PropertyListType {
    Absent,
    Boolean,
    Integer,
    Unsigned,
    Real,
    Date,
    Data,
    Text,
    List,
    Dictionary,
    None
};

PropertyListType propertyListType(const QVariant &value);

// The greatest nesting depth; a deeper file counts as damaged.
constexpr int DeepestPropertyList = 512;
