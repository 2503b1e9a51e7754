#pragma once

#include <QString>
#include <QVariantList>
#include <concepts>
#include <functional>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string_view>
#include <vector>

struct sqlite3;
struct sqlite3_stmt;

namespace library {

class Database;

// Stays inside the library: its operations answer their callers with plain results.
class DatabaseError : public std::runtime_error {
public:
    DatabaseError(int errorCode, const char *message) : std::runtime_error(message), code(errorCode) {}
    // The file itself is broken, or its disk has lost a part of it, as against busy, full or missing.
    [[nodiscard]] bool meansDamage() const noexcept;
    // The disk is full or read-only.
    [[nodiscard]] bool meansNoWriting() const noexcept;

    const int code; // SQLite's
};

// One SQL statement. Values are always bound, never written into its text.
class Statement {
public:
    Statement(const Database &database, const char *sql);

    // Binds all parameters in their order and makes the statement ready to run (again).
    template <class... Values>
    Statement &bind(const Values &...values) {
        reset();
        int index = 0;
        (bindAt(++index, values), ...);
        return *this;
    }
    // The same for a statement that was put together: texts, whole numbers and nulls.
    Statement &bindList(const QVariantList &values);
    // The present row of another statement.
    Statement &bindRow(const Statement &row);
    // The next row; false after the last one.
    bool step();
    // Runs a statement that has no rows to read.
    void run();
    // The first column of the first row, and the end of the reading; nothing without a row.
    [[nodiscard]] std::optional<qint64> first();
    // Ends the reading, which otherwise keeps writers out.
    void reset() noexcept;

    [[nodiscard]] int columnCount() const noexcept;
    // Columns of the present row, from 0. A null reads as 0 or as a null text.
    [[nodiscard]] qint64 int64(int column) const noexcept;
    [[nodiscard]] int integer(int column) const noexcept { return static_cast<int>(int64(column)); }
    [[nodiscard]] QString text(int column) const;
    [[nodiscard]] QByteArrayView utf8(int column) const noexcept; // until the next step
    [[nodiscard]] bool isNull(int column) const noexcept;
    [[nodiscard]] bool isText(int column) const noexcept;

private:
    struct Finalizer {
        void operator()(sqlite3_stmt *statement) const noexcept;
    };

    void bindAt(int index, const QString &text); // a null text as an empty one
    void bindAt(int index, std::nullptr_t);
    void bindInteger(int index, qint64 value);
    void bindAt(int index, std::integral auto value) { bindInteger(index, static_cast<qint64>(value)); }
    template <class Value>
    void bindAt(int index, const std::optional<Value> &value) {
        value ? bindAt(index, *value) : bindAt(index, nullptr);
    }
    void check(int result) const;

    std::unique_ptr<sqlite3_stmt, Finalizer> statement_;
};

// Several, for steps that belong together.
[[nodiscard]] std::vector<Statement> statements(const Database &database,
                                                std::initializer_list<QByteArray> texts);

// A connection to an SQLite file, for one thread at a time.
class Database {
public:
    enum class Access { Full, ReadOnly };

    // Full access makes the file when it is missing, and keeps others beside it; a statement waits up to 2
    // seconds for other connections. Reading alone needs nothing but the file, which nobody may write
    // meanwhile.
    explicit Database(const QString &path, Access access = Access::Full);

    // All of it as it is now, in a new file, which is on the disk then. Nobody waits for that.
    void copyTo(const QString &path) const;

    // Takes the rest of the log into the file, and begins the log anew. False while somebody reads in it.
    bool emptyLog();

    // Fixed statements, in order; nothing from outside is ever part of their text.
    void execute(const char *statements);

    // One statement with its values.
    template <class... Values>
    void run(const char *sql, const Values &...values) {
        Statement(*this, sql).bind(values...).run();
    }
    // The first column of the first row; nothing without a row.
    template <class... Values>
    std::optional<qint64> integer(const char *sql, const Values &...values) const {
        return Statement(*this, sql).bind(values...).first();
    }
    template <class... Values>
    std::optional<QString> text(const char *sql, const Values &...values) const {
        Statement statement(*this, sql);
        return statement.bind(values...).step() && !statement.isNull(0) ? std::optional(statement.text(0))
                                                                        : std::nullopt;
    }
    // Whether there is a row.
    template <class... Values>
    bool exists(const char *sql, const Values &...values) const {
        return Statement(*this, sql).bind(values...).step();
    }

    [[nodiscard]] qint64 lastInsertedId() const noexcept;
    [[nodiscard]] int changedRows() const noexcept; // by the last statement, its triggers left aside
    [[nodiscard]] bool isInTransaction() const noexcept;

protected:
    // Tells the table of each row that this connection writes.
    void watchRows(std::function<void(std::string_view table)> written);

private:
    friend class Statement;
    struct Closer {
        void operator()(sqlite3 *connection) const noexcept;
    };
    std::unique_ptr<std::function<void(std::string_view)>> rowWritten_;
    std::unique_ptr<sqlite3, Closer> connection_;
};

// A transaction, rolled back unless it is committed before the end of the scope.
class Transaction {
public:
    explicit Transaction(Database &database); // holds the write lock from here on
    ~Transaction();
    Transaction(const Transaction &) = delete;
    Transaction &operator=(const Transaction &) = delete;

    void commit();

private:
    Database &database_;
};

} // namespace library
