/*
 * Turns a tree of QVariants into the bytes of a binary property list and back. Reading starts at
 * the trailer, which leads to the offset table, and follows references down from the top object,
 * parsing an object when it is first referred to. Writing first collects the encoded objects in a
 * vector, where an object's index is its number, and only then can tell how wide references and
 * offsets must be. Both ways go no deeper than DeepestPropertyList and give up the whole result at
 * the first object they cannot handle.
 */
#include "platform/core/BinaryPropertyList.h"

#include "platform/core/PropertyListTypes.h"

#include <QDateTime>
#include <QHash>
#include <QTimeZone>
#include <QtEndian>
#include <algorithm>
#include <bit>
#include <cmath>
#include <vector>

// The file: a mark of eight bytes, the objects, a table of their offsets and a trailer of 32 bytes. An object
// begins with a byte of kind and size; lists and dictionaries refer to their members by number.
namespace {

// The high four bits of an object's first byte. The low four hold its size, the size's power of
// two, or for Simple one of the values below.
enum Kind : quint8 {
    Simple = 0x0,
    Integer = 0x1,
    Real = 0x2,
    Date = 0x3,
    Data = 0x4,
    Ascii = 0x5,
    Utf16 = 0x6,
    List = 0xa,
    Dictionary = 0xd,
};
enum SimpleValue : quint8 { Null = 0, False = 8, True = 9 };

constexpr qsizetype MarkSize = 8;
constexpr qsizetype TrailerSize = 32;

// Dates count from the beginning of 2001; these are the first moments of the years 1 and 10000.
const QDateTime Epoch(QDate(2001, 1, 1), QTime(0, 0), QTimeZone::utc());
constexpr double Earliest = -63114076800.0;
constexpr double Latest = 252423993600.0;

// Reads one file held in memory. It only refers to the bytes, so they must outlive it. A check
// that fails on an object sets damaged_, which is never cleared and ends the loops and the
// recursion; read() then drops what was built so far.
class Reader {
public:
    explicit Reader(const QByteArray &bytes) : bytes_(bytes) {}

    QVariant read() {
        const auto end = bytes_.size() - TrailerSize;
        // A shorter file has no room for an object between mark and trailer.
        if (end <= MarkSize)
            return {};
        const auto offsetSize = number(end + 6, 1);
        referenceSize_ = static_cast<qsizetype>(number(end + 7, 1));
        const auto count = number(end + 8, 8);
        const auto top = number(end + 16, 8);
        const auto table = number(end + 24, 8);
        // The count is compared by division because count * offsetSize could overflow. With end at
        // 110, table at 100 and offsets of 2 bytes, at most 5 objects pass. This also bounds the
        // resize below by the size of the file, and top >= count refuses an empty table.
        if (offsetSize < 1 || offsetSize > 8 || referenceSize_ < 1 || referenceSize_ > 8 ||
            table > static_cast<quint64>(end) || count > (static_cast<quint64>(end) - table) / offsetSize ||
            top >= count)
            return {};
        // Objects may lie only before the table, so has() measures against its start and not
        // against the trailer.
        end_ = static_cast<qsizetype>(table);
        objects_.resize(count);
        for (quint64 i = 0; i < count; ++i)
            objects_[i].offset =
                number(static_cast<qsizetype>(table + i * offsetSize), static_cast<qsizetype>(offsetSize));
        const auto result = object(top, 0);
        return damaged_ ? QVariant() : result;
    }

private:
    // An object that several others refer to is read once. Its weight is what it would come to written out: a
    // small file may not stand for more than memory holds.
    struct Object {
        enum class Step { Unread, Reading, Read } step = Step::Unread;
        quint64 offset = 0;
        quint64 weight = 1;
        QVariant value;
    };
    static constexpr quint64 GreatestWeight = 16'000'000;

    // Reads the high byte first, without a bounds check: callers test the range beforehand. The
    // bytes 01 2C give 1 << 8 | 44 = 300.
    quint64 number(qsizetype at, qsizetype size) const {
        quint64 result = 0;
        for (qsizetype i = 0; i < size; ++i)
            result = result << 8 | static_cast<quint8>(bytes_[at + i]);
        return result;
    }

    // Lets callers fail in one expression. A stored null is an invalid QVariant too, so only the
    // flag tells the two apart.
    QVariant damaged() {
        damaged_ = true;
        return {};
    }

    // Subtracts instead of adding, so that a huge size from the file cannot wrap around and pass.
    bool has(qsizetype at, quint64 size) const {
        return at <= end_ && size <= static_cast<quint64>(end_ - at);
    }

    // Gives the value of the object with this number and parses it on first use. The reference
    // into objects_ survives the recursion because the vector keeps its size once read() has set
    // it up.
    QVariant object(quint64 index, int depth) {
        if (damaged_ || index >= objects_.size() || depth > DeepestPropertyList)
            return damaged();
        auto &result = objects_[index];
        if (result.step == Object::Step::Reading)
            return damaged(); // it is inside itself
        if (result.step == Object::Step::Unread) {
            result.step = Object::Step::Reading;
            result.value = parse(result, depth);
            result.step = Object::Step::Read;
        }
        return result.value;
    }

    // Takes the object itself besides its depth, so that member() can add to its weight while its
    // lists and dictionaries are read.
    QVariant parse(Object &self, int depth) {
        if (self.offset < MarkSize || self.offset >= static_cast<quint64>(end_))
            return damaged();
        auto at = static_cast<qsizetype>(self.offset);
        const auto head = static_cast<quint8>(bytes_[at++]);
        const auto kind = head >> 4;
        quint64 size = head & 15;

        if (kind == Simple)
            return size == True || size == False ? QVariant(size == True)
                   : size == Null                ? QVariant()
                                                 : damaged();
        // Here the low bits are an exponent: 0x13 is an integer of 1 << 3 = 8 bytes. scalar()
        // refuses widths that it cannot hold.
        if (kind == Integer || kind == Real || kind == Date)
            return has(at, 1ULL << size) ? scalar(kind, at, 1 << size) : damaged();

        if (size == 15) { // too large for the head: an integer follows
            const auto width = has(at, 1) ? number(at, 1) : 0;
            if (width >> 4 != Integer || (width & 15) > 3 || !has(at + 1, 1ULL << (width & 15)))
                return damaged();
            // The bytes 5F 10 14 begin a text of 20 characters: 0x10 announces an integer of one
            // byte, 0x14 is the count, and the position moves on by 2.
            size = number(at + 1, 1 << (width & 15));
            at += 1 + (1 << (width & 15));
        }
        // An object that fits has no more characters or members than the file has bytes. The limit
        // keeps the cast below and the later products with 2 and referenceSize_ from overflowing.
        if (size > static_cast<quint64>(bytes_.size()))
            return damaged();
        const auto length = static_cast<qsizetype>(size);
        switch (kind) {
        case Data:
            return has(at, size) ? QVariant(QByteArray(bytes_.constData() + at, length)) : damaged();
        case Ascii:
            return has(at, size) ? QVariant(QString::fromLatin1(bytes_.constData() + at, length)) : damaged();
        case Utf16: {
            // The size counts UTF-16 units, of two bytes each.
            if (!has(at, size * 2))
                return damaged();
            QString text(length, Qt::Uninitialized);
            qFromBigEndian<char16_t>(bytes_.constData() + at, length, text.data());
            return text;
        }
        case List: {
            QVariantList list;
            // The length is not tested as a whole: member() checks the place of each reference,
            // and the first damage ends the loop.
            for (qsizetype i = 0; i < length && !damaged_; ++i)
                list.append(member(self, at, i, depth));
            return list;
        }
        case Dictionary: {
            QVariantMap map;
            // All references to keys come first, then those to the values. With 3 entries and
            // references of one byte, the first value's lies 3 bytes after the first key's. A key
            // that comes twice keeps its last value.
            for (qsizetype i = 0; i < length && !damaged_; ++i) {
                const auto key = member(self, at, i, depth);
                if (key.typeId() != QMetaType::QString)
                    return damaged();
                map.insert(key.toString(), member(self, at, length + i, depth));
            }
            return map;
        }
        default:
            return damaged();
        }
    }

    // Follows one reference, a level deeper, and adds the member's weight to the parent's. A list
    // that names one number ten times weighs 1 + 10 = 11; a list that names that list ten times
    // weighs 1 + 110 = 111, though the file holds only three objects.
    QVariant member(Object &parent, qsizetype references, qsizetype number, int depth) {
        const auto at = references + number * referenceSize_;
        if (!has(at, static_cast<quint64>(referenceSize_)))
            return damaged();
        const auto index = this->number(at, referenceSize_);
        const auto value = object(index, depth + 1);
        // Must come before the weight is looked up, since a refused index may lie outside
        // objects_.
        if (damaged_)
            return {};
        parent.weight += objects_[index].weight;
        return parent.weight > GreatestWeight ? damaged() : value;
    }

    QVariant scalar(int kind, qsizetype at, int size) {
        if (kind == Integer) {
            if (size == 16) // only ever used for what 8 signed bytes don't hold
                return number(at, 8) == 0 ? QVariant(number(at + 8, 8)) : damaged();
            // Shorter integers have no sign, so a single FF is 255, while eight bytes do: eight
            // times FF is -1.
            return size <= 8 ? QVariant(static_cast<qlonglong>(number(at, size))) : damaged();
        }
        double real = 0;
        if (size == 8)
            real = std::bit_cast<double>(number(at, 8));
        else if (size == 4)
            real = static_cast<double>(std::bit_cast<float>(static_cast<quint32>(number(at, 4))));
        else
            return damaged();
        if (kind == Real)
            return real;
        // Written this way round, the test refuses NaN as well. The range also keeps the
        // milliseconds below within 64 bits.
        if (!(real >= Earliest && real < Latest))
            return damaged();
        return Epoch.addMSecs(std::llround(real * 1000));
    }

    const QByteArray &bytes_;
    qsizetype end_ = 0; // of the objects
    qsizetype referenceSize_ = 1;
    std::vector<Object> objects_;
    bool damaged_ = false;
};

// Builds one file. add() turns values into entries of objects_ that name their members by index,
// and write() lays them out. A container takes its index before its members do, so the outermost
// value is number 0.
class Writer {
public:
    QByteArray write(const QVariant &value) {
        if (!add(value, 0))
            return {};
        // Each reference is less than the count, so a width that holds the count holds them all.
        const auto referenceSize = bytesFor(objects_.size());
        QByteArray out(BinaryPropertyListMark);
        out += '0';
        std::vector<quint64> offsets;
        for (const auto &object : objects_) {
            offsets.push_back(static_cast<quint64>(out.size()));
            out += object.bytes;
            for (const auto member : object.members)
                append(out, member, referenceSize);
        }
        const auto table = static_cast<quint64>(out.size());
        // The table lies after the objects, so the width of its own offset is enough for theirs.
        const auto offsetSize = bytesFor(table);
        for (const auto offset : offsets)
            append(out, offset, offsetSize);
        // Six zero bytes, two widths and three numbers of 8 bytes make up the 32 bytes that read()
        // expects.
        out.append(6, '\0').append(static_cast<char>(offsetSize)).append(static_cast<char>(referenceSize));
        append(out, objects_.size(), 8);
        append(out, 0, 8);
        append(out, table, 8);
        return out;
    }

private:
    // The bytes are the head and any plain contents. Members stay apart as indexes, because the
    // width of a reference is unknown until all objects exist.
    struct Object {
        QByteArray bytes;
        std::vector<std::size_t> members = {};
    };

    // Gives only powers of two, since an integer's head stores the exponent: 255 takes 1 byte, 256
    // takes 2, 65536 takes 4 and 2^32 takes 8.
    static int bytesFor(quint64 number) {
        return number < 1U << 8 ? 1 : number < 1U << 16 ? 2 : number >> 32 ? 8 : 4;
    }

    static void append(QByteArray &out, quint64 number, int size) {
        for (int shift = (size - 1) * 8; shift >= 0; shift -= 8)
            out += static_cast<char>(number >> shift);
    }

    // A 15 in the low bits means that the size follows as an integer, so 14 is the largest that
    // fits in the head. Text of 20 ASCII characters begins with 5F 10 14.
    static QByteArray head(Kind kind, quint64 size) {
        if (size < 15)
            return QByteArray(1, static_cast<char>(kind << 4 | static_cast<int>(size)));
        return QByteArray(1, static_cast<char>(kind << 4 | 15)) + integer(size);
    }

    // A negative number arrives with its top bit set and so takes 8 bytes, the width that scalar()
    // reads with a sign: -1 becomes 13 and eight times FF.
    static QByteArray integer(quint64 number) {
        const int size = bytesFor(number);
        QByteArray bytes(1, static_cast<char>(Integer << 4 | std::countr_zero(static_cast<unsigned>(size))));
        append(bytes, number, size);
        return bytes;
    }

    // The 3 is the exponent of 1 << 3 = 8 bytes.
    static QByteArray real(Kind kind, double number) {
        QByteArray bytes(1, static_cast<char>(kind << 4 | 3));
        append(bytes, std::bit_cast<quint64>(number), 8);
        return bytes;
    }

    // A single character outside ASCII makes the whole text take two bytes for each UTF-16 unit.
    static QByteArray text(const QString &text) {
        if (std::all_of(text.begin(), text.end(), [](QChar c) { return c < QChar(0x80); }))
            return head(Ascii, static_cast<quint64>(text.size())) + text.toLatin1();
        auto bytes = head(Utf16, static_cast<quint64>(text.size()));
        for (const QChar c : text)
            append(bytes, c.unicode(), 2);
        return bytes;
    }

    // Equal texts share one object, whether they are keys or values: a thousand dictionaries with
    // the same keys hold each key once.
    std::size_t addText(const QString &string) {
        const auto known = texts_.constFind(string);
        if (known != texts_.constEnd())
            return *known;
        objects_.push_back({text(string)});
        texts_.insert(string, objects_.size() - 1);
        return objects_.size() - 1;
    }

    // The number of the new object.
    std::optional<std::size_t> add(const QVariant &value, int depth) {
        // The reader counts depth in the same way from 0, so nothing is written that it would
        // refuse as too deep.
        if (depth > DeepestPropertyList)
            return std::nullopt;
        switch (propertyListType(value)) {
        case PropertyListType::Text:
            return addText(value.toString());
        case PropertyListType::List:
            return list(value.toList(), depth);
        case PropertyListType::Dictionary:
            return dictionary(value.toMap(), depth);
        case PropertyListType::Boolean:
            objects_.push_back({QByteArray(1, value.toBool() ? True : False)});
            break;
        case PropertyListType::Integer:
            objects_.push_back({integer(static_cast<quint64>(value.toLongLong()))});
            break;
        case PropertyListType::Unsigned:
            objects_.push_back({unsignedInteger(value.toULongLong())});
            break;
        case PropertyListType::Real:
            objects_.push_back({real(Real, value.toDouble())});
            break;
        case PropertyListType::Date:
            objects_.push_back({real(Date, static_cast<double>(Epoch.msecsTo(value.toDateTime())) / 1000)});
            break;
        case PropertyListType::Data:
            objects_.push_back(
                {head(Data, static_cast<quint64>(value.toByteArray().size())) + value.toByteArray()});
            break;
        // An absent value gets here only from the top, as list() and dictionary() leave out absent
        // members. A value of type None fails the whole write wherever it stands.
        case PropertyListType::Absent:
        case PropertyListType::None:
            return std::nullopt;
        }
        return objects_.size() - 1;
    }

    static QByteArray unsignedInteger(quint64 number) {
        // Eight bytes are read with a sign, so from 2^63 on a number needs 16 bytes, of which the
        // first eight are zero.
        if (number >> 63 == 0)
            return integer(number);
        QByteArray bytes(1, static_cast<char>(Integer << 4 | 4));
        append(bytes, 0, 8);
        append(bytes, number, 8);
        return bytes;
    }

    std::optional<std::size_t> list(const QVariantList &values, int depth) {
        const auto self = objects_.size();
        // Takes the number before the members take theirs. The entry is filled in by index at the
        // end, because the vector may move while members are added.
        objects_.emplace_back();
        std::vector<std::size_t> members;
        for (const auto &value : values) {
            if (propertyListType(value) == PropertyListType::Absent)
                continue;
            const auto member = add(value, depth + 1);
            if (!member)
                return std::nullopt;
            members.push_back(*member);
        }
        // Within braces the head is made before the members are moved away, so it still sees their
        // number.
        objects_[self] = {head(List, members.size()), std::move(members)};
        return self;
    }

    std::optional<std::size_t> dictionary(const QVariantMap &values, int depth) {
        const auto self = objects_.size();
        objects_.emplace_back();
        std::vector<std::size_t> keys;
        std::vector<std::size_t> members;
        for (auto entry = values.begin(); entry != values.end(); ++entry) {
            if (propertyListType(*entry) == PropertyListType::Absent)
                continue;
            keys.push_back(addText(entry.key()));
            const auto member = add(*entry, depth + 1);
            if (!member)
                return std::nullopt;
            members.push_back(*member);
        }
        // Taken before the values are appended: the head counts entries, while the object holds
        // two references for each.
        const auto count = keys.size();
        keys.insert(keys.end(), members.begin(), members.end());
        objects_[self] = {head(Dictionary, count), std::move(keys)};
        return self;
    }

    std::vector<Object> objects_;
    QHash<QString, std::size_t> texts_; // written once each
};

} // namespace

// An invalid QVariant means damaged bytes, or a file whose top object is null.
QVariant readBinaryPropertyList(const QByteArray &bytes) {
    return Reader(bytes).read();
}

// Empty when the value, or a member that is not absent, cannot be written or lies too deep.
QByteArray writeBinaryPropertyList(const QVariant &value) {
    return Writer().write(value);
}
