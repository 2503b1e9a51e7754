/*
 * Sorts the many types a QVariant can hold into the few kinds a property list knows, so that both
 * formats treat a value alike.
 */
#include "platform/core/PropertyListTypes.h"

#include "platform/core/Values.h"

PropertyListType propertyListType(const QVariant &value) {
    // Asked first, because a null value can still carry a type that would match a case below.
    if (Values::isAbsent(value))
        return PropertyListType::Absent;
    switch (value.typeId()) {
    case QMetaType::Bool:
        return PropertyListType::Boolean;
    case QMetaType::Char:
    case QMetaType::SChar:
    case QMetaType::UChar:
    case QMetaType::Short:
    case QMetaType::UShort:
    case QMetaType::Int:
    case QMetaType::UInt:
    case QMetaType::Long:
    case QMetaType::LongLong:
        return PropertyListType::Integer;
    // Only these can exceed the signed 64-bit range. A UInt ends at 4294967295 and fits, so it
    // counts as Integer above.
    case QMetaType::ULong:
    case QMetaType::ULongLong:
        return PropertyListType::Unsigned;
    case QMetaType::Float:
    case QMetaType::Double:
        return PropertyListType::Real;
    case QMetaType::QDateTime:
        return PropertyListType::Date;
    case QMetaType::QByteArray:
        return PropertyListType::Data;
    case QMetaType::QString:
        return PropertyListType::Text;
    case QMetaType::QVariantList:
    case QMetaType::QStringList:
        return PropertyListType::List;
    case QMetaType::QVariantMap:
    case QMetaType::QVariantHash:
        return PropertyListType::Dictionary;
    default:
        return PropertyListType::None;
    }
}
