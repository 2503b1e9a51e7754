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

// Lists and dictionaries within each other; deeper ones are taken for damaged.
constexpr int deepestPropertyList = 512;
