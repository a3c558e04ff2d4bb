// SQLite behind owning types: connections, statements, transactions, and failures as exceptions.
#pragma once

#include <concepts>
#include <cstdint>
#include <filesystem>
#include <memory>
#include <mutex>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

struct sqlite3;
struct sqlite3_stmt;

namespace AM_Sqlite {

struct sqlite_exception : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// One class for each primary result code.
namespace exceptions {
template <int resultCode>
struct withCode : sqlite_exception {
    using sqlite_exception::sqlite_exception;
};
using error = withCode<1>;
using internal = withCode<2>;
using perm = withCode<3>;
using abort = withCode<4>;
using busy = withCode<5>;
using locked = withCode<6>;
using nomem = withCode<7>;
using readonly = withCode<8>;
using interrupt = withCode<9>;
using ioerr = withCode<10>;
using corrupt = withCode<11>;
using notfound = withCode<12>;
using full = withCode<13>;
using cantopen = withCode<14>;
using protocol = withCode<15>;
using empty = withCode<16>;
using schema = withCode<17>;
using toobig = withCode<18>;
using constraint = withCode<19>;
using mismatch = withCode<20>;
using misuse = withCode<21>;
using nolfs = withCode<22>;
using auth = withCode<23>;
using format = withCode<24>;
using range = withCode<25>;
using notadb = withCode<26>;
}  // namespace exceptions

[[noreturn]] void throwForResultCode(int resultCode);

// Whether it tells of a damaged file, or of one that never was a database.
bool isDamage(const std::exception& error);

// The file name of a database that lives in memory only.
inline constexpr std::string_view inMemory = ":memory:";

// What lies at a connection's path by now. But for the first case, all that it writes is lost.
enum class FileState {
    present,
    missing,   // as while its disk is away
    replaced,  // by another file, as when the disk has come back
};

// Copies share one serialized connection, which any thread may use; it closes with its last holder.
// Every failure is traced with SQLite's own explanation, then thrown.
class Connection {
public:
    // Runs one statement or several; their rows are dropped.
    void execute(const std::string& statements) const;
    // How many rows the last statement inserted, changed or deleted. Within a transaction only.
    int changedRows() const;
    bool isReadOnly() const;
    FileState fileState() const;
    // The whole database as the bytes of a file.
    std::string serialize() const;

private:
    friend Connection openDatabase(const std::filesystem::path& file);
    friend class Statement;
    friend class Transaction;
    friend class WorkLimit;
    friend bool isHeldByAnother(const Connection& connection);
    struct Shared;

    sqlite3* handle() const;
    void check(int resultCode) const;

    std::shared_ptr<Shared> shared_;
};

// Creates a missing file. A statement waits up to two seconds for the writers of other connections.
Connection openDatabase(const std::filesystem::path& file);
// The same; and from now on, readers of the file go on while another connection writes, unless the
// disk lacks the shared memory for that.
Connection openSharedDatabase(const std::filesystem::path& file);

// A prepared statement, for one thread. The connection keeps it for the next one with its text.
class Statement {
public:
    Statement(const Connection& connection, std::string_view text);

    // Starts the statement anew, with integers, enums, texts or optionals as its parameters.
    template <typename... Values>
    Statement& with(const Values&... values) {
        reset();
        [[maybe_unused]] int index = 0;
        (bind(++index, values), ...);
        return *this;
    }
    // The same, and runs it to its end.
    template <typename... Values>
    void run(const Values&... values) {
        with(values...);
        while (step()) {
        }
    }

    // Parameters count from 1; nothing stands for NULL.
    void bind(int index, std::int64_t value);
    void bind(int index, std::floating_point auto value) { bindReal(index, value); }
    void bind(int index, std::string_view value);
    void bind(int index, const std::string& value) { bind(index, std::string_view(value)); }
    template <typename Enum>
    requires std::is_enum_v<Enum>
    void bind(int index, Enum value) { bind(index, static_cast<std::int64_t>(value)); }
    template <typename Value>
    void bind(int index, const std::optional<Value>& value) {
        value ? bind(index, *value) : bindNull(index);
    }
    void bindAll(const std::vector<std::string>& values);

    // True when a row has come, false at the end.
    bool step();
    // The first column of the next row, if there is a row.
    std::optional<std::int64_t> nextInt64();

    // Columns count from 0; NULL reads as 0 or as an empty text.
    bool isNull(int column) const;
    std::int64_t columnInt64(int column) const;
    std::string columnText(int column) const;

private:
    struct GiveBack {
        Connection connection;
        void operator()(sqlite3_stmt* statement) const;
    };

    void reset();
    void bindReal(int index, double value);
    void bindNull(int index);
    void check(int resultCode) const { statement_.get_deleter().connection.check(resultCode); }

    std::unique_ptr<sqlite3_stmt, GiveBack> statement_;
};

// Everything between construction and commit() happens, or nothing of it. It has the right to write
// from the start; other threads' transactions on the connection wait. May be nested.
class Transaction {
public:
    explicit Transaction(const Connection& connection);
    ~Transaction();
    Transaction(const Transaction&) = delete;
    Transaction& operator=(const Transaction&) = delete;

    void commit();

private:
    Connection connection_;
    std::unique_lock<std::recursive_mutex> lock_;
    bool isNested_ = false;
    bool isCommitted_ = false;
};

// Whether a transaction would have to wait for another thread or connection; never waits itself.
bool isHeldByAnother(const Connection& connection);

// While it lives, a statement that takes more than so many of SQLite's instructions throws
// exceptions::interrupt, on every machine alike. Other threads' calls on the connection wait.
class WorkLimit {
public:
    WorkLimit(const Connection& connection, int instructions);
    ~WorkLimit();
    WorkLimit(const WorkLimit&) = delete;
    WorkLimit& operator=(const WorkLimit&) = delete;

private:
    sqlite3* const handle_;
};

// The name may begin with a schema: "main.globals". The type is "table" or "index".
bool objectExists(const Connection& connection, std::string_view name, std::string_view type);
bool tableExists(const Connection& connection, std::string_view name);

// The first column of the first row; throws when there is none.
std::int64_t queryInt64(const Connection& connection, std::string_view text);

// Throws unless the file is a database whose pages are all sound.
void checkIntegrity(const Connection& connection);

// For texts within a quoted literal, and for those that must match themselves in a GLOB pattern.
std::string escapeQuotes(std::string_view text);
std::string escapeGlob(std::string_view text);

}  // namespace AM_Sqlite
