/*
 * Wraps SQLite's C calls so that each result code that matters becomes a DatabaseError, thrown
 * through fail(). A Database owns the connection, and a Statement compiles its text on it, takes
 * values by position, and is stepped row by row until it resets itself at the end. Columns can be
 * read only between a step() that returned true and the next step or reset. A Transaction spans a
 * group of writes and rolls them back at its end unless commit() has succeeded.
 */
#include "library/database/Database.h"

#include <QFile>
#include <QScopeGuard>
#include <QUrl>
#include <sqlite3.h>

namespace library {

namespace {

constexpr int BusyTimeoutMilliseconds = 2000;

// The connection keeps only the message of its latest call, so this has to run before anything
// else uses it. Without a connection, the text is the general one for the code.
[[noreturn]] void fail(sqlite3 *connection, int result) {
    throw DatabaseError(result, connection ? sqlite3_errmsg(connection) : sqlite3_errstr(result));
}

// afterLastCharStr(text, separator): what follows the last separator, or the whole text.
void afterLastCharStr(sqlite3_context *context, int, sqlite3_value **values) {
    if (sqlite3_value_type(values[0]) != SQLITE_TEXT || sqlite3_value_type(values[1]) != SQLITE_TEXT)
        return sqlite3_result_null(context);
    const auto bytes = [](sqlite3_value *value) {
        const auto *text = reinterpret_cast<const char *>(sqlite3_value_text(value));
        return QByteArrayView(text, sqlite3_value_bytes(value));
    };
    const auto text = bytes(values[0]);
    const auto separator = bytes(values[1]);
    // Only the separator's first byte counts. For "/music/a.mp3" and "/" the last index is 6, so
    // the rest begins at 7: "a.mp3". Where it is missing, -1 + 1 = 0 keeps the whole text.
    const QByteArrayView rest =
        separator.isEmpty() ? QByteArrayView() : text.sliced(text.lastIndexOf(separator[0]) + 1);
    // A null pointer would make the result NULL instead of an empty text. SQLite has to copy the
    // bytes, as they belong to the argument.
    sqlite3_result_text(context, rest.isEmpty() ? "" : rest.data(), static_cast<int>(rest.size()),
                        SQLITE_TRANSIENT);
}

} // namespace

bool DatabaseError::meansDamage() const noexcept {
    // The low byte is the general kind: SQLITE_IOERR_READ is 266, and 266 & 0xff is 10,
    // SQLITE_IOERR. Since other I/O errors share that kind, the two that count as damage are
    // compared with the whole code.
    const int kind = code & 0xff;
    return kind == SQLITE_CORRUPT || kind == SQLITE_NOTADB || code == SQLITE_IOERR_CORRUPTFS ||
           code == SQLITE_IOERR_READ;
}

bool DatabaseError::meansNoWriting() const noexcept {
    const int kind = code & 0xff;
    return kind == SQLITE_FULL || (kind == SQLITE_IOERR && !meansDamage()) || kind == SQLITE_CANTOPEN ||
           kind == SQLITE_READONLY;
}

Statement::Statement(const Database &database, const char *sql) {
    sqlite3_stmt *statement = nullptr;
    const int result = sqlite3_prepare_v2(database.connection_.get(), sql, -1, &statement, nullptr);
    statement_.reset(statement);
    if (result != SQLITE_OK)
        fail(database.connection_.get(), result);
}

Statement &Statement::bindList(const QVariantList &values) {
    // SQLite refuses to bind while a statement is between rows. A reset keeps former bindings, so
    // a parameter beyond the end of the list still has its old value.
    reset();
    int index = 0;
    for (const auto &value : values)
        if (value.typeId() == QMetaType::QString)
            bindAt(++index, value.toString());
        else if (!value.isValid())
            bindAt(++index, nullptr);
        else
            bindInteger(++index, value.toLongLong());
    return *this;
}

Statement &Statement::bindRow(const Statement &row) {
    reset();
    // Columns count from 0 but parameters from 1. The values keep their SQLite types, and the
    // other statement must be standing on a row.
    for (int column = 0; column < row.columnCount(); ++column)
        check(sqlite3_bind_value(statement_.get(), column + 1,
                                 sqlite3_column_value(row.statement_.get(), column)));
    return *this;
}

bool Statement::step() {
    const int result = sqlite3_step(statement_.get());
    if (result == SQLITE_ROW)
        return true;
    if (result != SQLITE_DONE)
        fail(sqlite3_db_handle(statement_.get()), result);
    // Ends the statement's hold on the database, and lets it be bound and run again.
    reset();
    return false;
}

void Statement::run() {
    while (step()) {
    }
}

std::optional<qint64> Statement::first() {
    // Read before the reset, which ends the row. A NULL comes out as 0; only a missing row gives
    // nothing.
    const auto value = step() ? std::optional(int64(0)) : std::nullopt;
    reset();
    return value;
}

void Statement::reset() noexcept {
    sqlite3_reset(statement_.get());
}

int Statement::columnCount() const noexcept {
    return sqlite3_column_count(statement_.get());
}

qint64 Statement::int64(int column) const noexcept {
    return sqlite3_column_int64(statement_.get(), column);
}

QString Statement::text(int column) const {
    const auto bytes = utf8(column);
    if (!bytes.isNull())
        return QString::fromUtf8(bytes);
    // SQLite gives a null pointer for an empty text as well as for NULL, so the column's type has
    // to tell them apart.
    return isNull(column) ? QString() : QStringLiteral("");
}

QByteArrayView Statement::utf8(int column) const noexcept {
    // As a blob, a text comes without the copy that would end it with a zero.
    const auto *text = static_cast<const char *>(sqlite3_column_blob(statement_.get(), column));
    return {text, sqlite3_column_bytes(statement_.get(), column)};
}

bool Statement::isNull(int column) const noexcept {
    return sqlite3_column_type(statement_.get(), column) == SQLITE_NULL;
}

bool Statement::isText(int column) const noexcept {
    return sqlite3_column_type(statement_.get(), column) == SQLITE_TEXT;
}

void Statement::bindAt(int index, const QString &text) {
    const auto bytes = text.toUtf8();
    check(sqlite3_bind_text(statement_.get(), index, bytes.constData(), static_cast<int>(bytes.size()),
                            SQLITE_TRANSIENT));
}

void Statement::bindAt(int index, std::nullptr_t) {
    check(sqlite3_bind_null(statement_.get(), index));
}

void Statement::bindInteger(int index, qint64 value) {
    check(sqlite3_bind_int64(statement_.get(), index, value));
}

void Statement::check(int result) const {
    if (result != SQLITE_OK)
        fail(sqlite3_db_handle(statement_.get()), result);
}

void Statement::Finalizer::operator()(sqlite3_stmt *statement) const noexcept {
    sqlite3_finalize(statement);
}

std::vector<Statement> statements(const Database &database, std::initializer_list<QByteArray> texts) {
    std::vector<Statement> all;
    // All are compiled before any is run, so none can name a table that an earlier one would
    // create.
    for (const QByteArray &text : texts)
        all.emplace_back(database, text);
    return all;
}

Database::Database(const QString &path, Access access) {
    sqlite3 *connection = nullptr;
    const bool isReadOnly = access == Access::ReadOnly;
    // Encoding turns a "?" in the path into "%3F", so that only the last one begins the options.
    // An immutable file is read without locks and without its log, which is why
    // Connections::open() first checks that the log is empty.
    const QByteArray name =
        isReadOnly ? QUrl::fromLocalFile(path).toEncoded() + "?immutable=1" : QFile::encodeName(path);
    const int flags = // the extended codes tell a lost page from a full disk
        SQLITE_OPEN_NOMUTEX | SQLITE_OPEN_EXRESCODE |
        (isReadOnly ? SQLITE_OPEN_READONLY | SQLITE_OPEN_URI : SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE);
    const int result = sqlite3_open_v2(name.constData(), &connection, flags, nullptr);
    // SQLite usually hands out a connection even when opening fails; it is owned first, so that it
    // is closed after fail() has read its message.
    connection_.reset(connection);
    if (result != SQLITE_OK)
        fail(connection, result);
    sqlite3_busy_timeout(connection, BusyTimeoutMilliseconds);
    sqlite3_create_function(connection, "afterLastCharStr", 2, SQLITE_UTF8 | SQLITE_DETERMINISTIC, nullptr,
                            afterLastCharStr, nullptr, nullptr);
}

void Database::copyTo(const QString &path) const {
    const Database copy(path);
    sqlite3_backup *const pages =
        sqlite3_backup_init(copy.connection_.get(), "main", connection_.get(), "main");
    // -1 copies all pages in one step, so each one is read, and an unreadable one shows in the
    // result.
    const int result = pages ? sqlite3_backup_step(pages, -1) : SQLITE_ERROR;
    sqlite3_backup_finish(pages);
    if (result != SQLITE_DONE)
        fail(nullptr, result);
}

bool Database::emptyLog() {
    // With no patience, a reader in the way makes the checkpoint answer 1 at once instead of
    // holding up the writers that wait for mergeLog(). The guard restores the timeout even if the
    // query throws.
    sqlite3_busy_timeout(connection_.get(), 0);
    const auto patience =
        qScopeGuard([this] { sqlite3_busy_timeout(connection_.get(), BusyTimeoutMilliseconds); });
    return integer("PRAGMA wal_checkpoint(TRUNCATE)") == 0;
}

void Database::execute(const char *statements) {
    const int result = sqlite3_exec(connection_.get(), statements, nullptr, nullptr, nullptr);
    if (result != SQLITE_OK)
        fail(connection_.get(), result);
}

qint64 Database::lastInsertedId() const noexcept {
    return sqlite3_last_insert_rowid(connection_.get());
}

int Database::changedRows() const noexcept {
    return sqlite3_changes(connection_.get());
}

bool Database::isInTransaction() const noexcept {
    return !sqlite3_get_autocommit(connection_.get());
}

void Database::watchRows(std::function<void(std::string_view)> written) {
    // SQLite keeps the bare address of the function, so it lives on the heap, where it stays put
    // when the Database is moved.
    rowWritten_ = std::make_unique<std::function<void(std::string_view)>>(std::move(written));
    sqlite3_update_hook(
        connection_.get(),
        [](void *watch, int, const char *, const char *table, sqlite3_int64) {
            (*static_cast<std::function<void(std::string_view)> *>(watch))(table);
        },
        rowWritten_.get());
}

void Database::Closer::operator()(sqlite3 *connection) const noexcept {
    // Statements may outlive the Database: this form puts off the real closing until the last of
    // them is finalized.
    sqlite3_close_v2(connection);
}

Transaction::Transaction(Database &database) : database_(database) {
    // Takes the write lock at the start, where the busy timeout applies. A transaction that began
    // by reading could be refused at its first write.
    database.execute("BEGIN IMMEDIATE TRANSACTION;");
}

Transaction::~Transaction() {
    // Nothing is open after a commit, or when SQLite has rolled back by itself, as it may on a
    // full disk; a second rollback would be an error.
    if (!database_.isInTransaction())
        return;
    try {
        database_.execute("ROLLBACK TRANSACTION;");
    } catch (const DatabaseError &) { // the connection's end rolls back what is left
    }
}

void Transaction::commit() {
    // If this fails and leaves the transaction open, the destructor rolls it back.
    database_.execute("COMMIT TRANSACTION;");
}

} // namespace library
