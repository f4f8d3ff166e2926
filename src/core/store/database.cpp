#include "core/store/database.h"

#include "core/error.h"
#include "core/finally.h"
#include "core/store/wanted_queries.h"

#include <SQLiteCpp/Database.h>
#include <SQLiteCpp/Statement.h>
#include <fmt/format.h>
#include <spdlog/spdlog.h>
#include <sqlite3.h>

#include <unordered_map>

namespace vellamor
{

namespace
{

constexpr std::size_t MOST_CONNECTIONS = 8;
constexpr std::chrono::seconds LONGEST_WAIT_FOR_A_CONNECTION{30};
constexpr int BUSY_TIMEOUT_MS = 10'000;

// Texts may be whole books, so they are not copied: they have to stay until the statement has run.
void bind_text(SQLite::Statement& statement, int index, const boost::json::string& text)
{
    if (text.find('\0') == text.npos)
        statement.bindNoCopy(index, text.c_str());
    else
        statement.bind(index, std::string(text));
}

void bind(SQLite::Statement& statement, int index, const Json& value)
{
    switch (value.kind()) {
    case boost::json::kind::null:
        statement.bind(index);
        break;
    case boost::json::kind::int64:
    case boost::json::kind::uint64:
        statement.bind(index, value.to_number<std::int64_t>());
        break;
    case boost::json::kind::double_:
        statement.bind(index, value.get_double());
        break;
    case boost::json::kind::string:
        bind_text(statement, index, value.get_string());
        break;
    default:
        throw AppError::internal("valor que no cabe en una celda");
    }
}

Json read(const SQLite::Column& column)
{
    switch (column.getType()) {
    case SQLITE_INTEGER:
        return column.getInt64();
    case SQLITE_FLOAT:
        return column.getDouble();
    case SQLITE_NULL:
        return nullptr;
    default:
        return Json(std::string_view(column.getText(), static_cast<std::size_t>(column.getBytes())));
    }
}

void read_cell(const SQLite::Column& column, const Type& type, void* target)
{
    // Documents go straight to their place, without a copy on the way.
    if (&type == &description<std::string> && column.isText())
        static_cast<std::string*>(target)->assign(column.getText(), column.getBytes());
    else
        type.read_cell(read(column), target);
}

// The column of each member, found once for all rows.
std::vector<std::optional<int>> columns_of(SQLite::Statement& statement, const RecordType& record)
{
    std::unordered_map<std::string_view, int> by_name;
    for (int column = 0; column < statement.getColumnCount(); ++column)
        by_name.emplace(statement.getColumnName(column), column);
    std::vector<std::optional<int>> columns;
    for (const Member& member : record.members()) {
        const auto found = by_name.find(member.name);
        if (found != by_name.end())
            columns.emplace_back(found->second);
        else if (member.may_be_absent())
            columns.emplace_back();
        else
            throw JsonError(fmt::format("missing field `{}`", member.name));
    }
    return columns;
}

void read_row(SQLite::Statement& statement, const RecordType& record,
              const std::vector<std::optional<int>>& columns, void* target)
{
    std::size_t index = 0;
    for (const Member& member : record.members()) {
        const auto column = columns[index++];
        if (!column)
            continue;
        const Json cell = read(statement.getColumn(*column));
        if (cell.is_null() && member.presence == Presence::DEFAULTED)
            continue;
        try {
            member.type->read_cell(cell, member.in(target));
        } catch (JsonError& error) {
            error.inside(member.name);
            throw;
        }
    }
}

// The database in which this thread is inside a transaction.
thread_local const WriterQueue* writing = nullptr;

thread_local const std::function<bool()>* wanted = nullptr;

int has_become_unwanted(void*)
{
    return wanted && !(*wanted)();
}

void run_announcements(const std::vector<std::function<void()>>& announcements)
{
    for (const auto& announce : announcements)
        try {
            announce();
        } catch (const std::exception& failure) {
            spdlog::error("no se ha podido anunciar un cambio guardado: {}", failure.what());
        }
}

}

class Connection
{
public:
    explicit Connection(const std::filesystem::path& path)
        : database(path.string(), SQLite::OPEN_READWRITE | SQLite::OPEN_CREATE | SQLite::OPEN_NOMUTEX,
                   BUSY_TIMEOUT_MS)
    {
        // Large sorts stay in memory: they are faster there, and leave nothing of the user's in files
        // elsewhere.
        database.exec("PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL; PRAGMA foreign_keys = ON; "
                      "PRAGMA temp_store = MEMORY");
        // Some milliseconds' work.
        constexpr int STEPS = 100'000;
        sqlite3_progress_handler(database.getHandle(), STEPS, has_become_unwanted, nullptr);
    }

    std::int64_t run(std::string_view sql, const std::vector<Json>& values, const Type& row,
                     const std::function<void*()>& next)
    {
        SQLite::Statement& statement = *prepared(sql).statement;
        const Finally reset([&] {
            statement.tryReset();
            statement.clearBindings();
        });
        for (std::size_t index = 0; index < values.size(); ++index)
            bind(statement, static_cast<int>(index) + 1, values[index]);
        if (statement.getColumnCount() == 0)
            return statement.exec();

        const auto* record = dynamic_cast<const RecordType*>(&row);
        const auto columns = record ? columns_of(statement, *record) : std::vector<std::optional<int>>();
        while (statement.executeStep()) {
            void* target = next();
            if (!target)
                continue;
            if (record)
                read_row(statement, *record, columns, target);
            else
                read_cell(statement.getColumn(0), row, target);
        }
        return 0;
    }

    bool only_reads(std::string_view sql) { return prepared(sql).only_reads; }

    void execute(const char* sql) { database.exec(sql); }

    // Whoever closes a connection that seems to be the only one writes its log into the file, which takes a
    // while.
    void leave_the_log_to_others()
    {
        sqlite3_db_config(database.getHandle(), SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 1, nullptr);
    }

    void roll_back() { database.tryExec("ROLLBACK"); }

private:
    struct Prepared {
        std::unique_ptr<SQLite::Statement> statement;
        bool only_reads = false;
    };

    Prepared& prepared(std::string_view sql)
    {
        Prepared& entry = statements[std::string(sql)];
        if (!entry.statement) {
            entry.statement = std::make_unique<SQLite::Statement>(database, std::string(sql));
            entry.only_reads = leaves_all_as_it_is(sql);
        }
        return entry;
    }

    // The library keeps its own statement to itself, so this takes one more, once for each text.
    bool leaves_all_as_it_is(std::string_view sql)
    {
        // SQLite takes it for a write. It writes another file, perhaps for minutes.
        if (sql.starts_with("VACUUM INTO "))
            return true;
        sqlite3_stmt* statement = nullptr;
        sqlite3_prepare_v2(database.getHandle(), sql.data(), static_cast<int>(sql.size()), &statement,
                           nullptr);
        const bool only_reads = sqlite3_stmt_readonly(statement) != 0;
        sqlite3_finalize(statement);
        return only_reads;
    }

    SQLite::Database database;
    std::unordered_map<std::string, Prepared> statements;
};

WantedQueries::WantedQueries(std::function<bool()> are_wanted)
    : are_wanted(std::move(are_wanted)), outer(std::exchange(wanted, &this->are_wanted))
{
}

WantedQueries::~WantedQueries()
{
    wanted = outer;
}

std::int64_t Queries::run(std::string_view sql, const std::vector<Json>& values)
{
    return run(sql, values, description<Json>, [] { return nullptr; });
}

std::vector<Cell> Queries::cells(const RecordType& type, const void* record)
{
    std::vector<Cell> row;
    for (const Member& member : type.members())
        row.push_back({member.name, member.type->cell(member.in(record))});
    return row;
}

void Queries::insert(std::string_view table, const std::vector<Cell>& row, std::string_view key)
{
    std::vector<std::string> columns;
    std::vector<std::string> updates;
    std::vector<Json> values;
    for (const auto& [column, value] : row) {
        columns.push_back(fmt::format("\"{}\"", column));
        values.push_back(value);
        if (column != key && column != "created_at")
            updates.push_back(fmt::format("\"{0}\" = excluded.\"{0}\"", column));
    }
    std::string sql = fmt::format("INSERT INTO {} ({}) VALUES ({})", table, fmt::join(columns, ", "),
                                  fmt::join(std::vector<char>(columns.size(), '?'), ", "));
    if (!key.empty())
        sql += fmt::format(" ON CONFLICT ({}) DO UPDATE SET {}", key, fmt::join(updates, ", "));
    run(sql, values);
}

void Transaction::execute_script(std::string_view sql)
{
    connection.execute(std::string(sql).c_str());
}

std::int64_t Transaction::run(std::string_view sql, const std::vector<Json>& values, const Type& row,
                              const NextRow& next)
{
    return connection.run(sql, values, row, next);
}

WriterQueue::Turn::Turn(WriterQueue& queue) : queue(queue)
{
    std::unique_lock lock(queue.mutex);
    const std::uint64_t number = ++queue.last_number;
    queue.next_came.wait(lock, [&] { return queue.served == number; });
}

WriterQueue::Turn::~Turn()
{
    {
        const std::lock_guard lock(queue.mutex);
        ++queue.served;
    }
    queue.next_came.notify_all();
}

std::int64_t Writer::run(std::string_view sql, const std::vector<Json>& values, const Type& row,
                         const NextRow& next)
{
    if (writing == queue.get())
        throw std::logic_error("inside a transaction only the transaction itself may be asked");
    std::int64_t changed = 0;
    bool only_reads = false;
    const auto run_it = [&](Connection& connection) { changed = connection.run(sql, values, row, next); };
    use_connection([&](Connection& connection) {
        only_reads = connection.only_reads(sql);
        if (only_reads)
            run_it(connection);
    });
    // Whoever waits for his turn to write keeps no connection from those who read.
    if (!only_reads) {
        const WriterQueue::Turn turn(*queue);
        use_connection(run_it);
    }
    return changed;
}

void Writer::run_transaction(const std::function<void(Transaction&)>& function)
{
    if (writing == queue.get())
        throw std::logic_error("a transaction within another would wait for itself");
    std::vector<std::function<void()>> announcements;
    const auto run_it = [&](Connection& connection) {
        const auto* const outer = std::exchange(writing, queue.get());
        const Finally done([&] { writing = outer; });
        Transaction transaction(connection);
        connection.execute("BEGIN IMMEDIATE");
        try {
            function(transaction);
            connection.execute("COMMIT");
        } catch (...) {
            // A failed COMMIT or statement may have rolled back by itself already.
            connection.roll_back();
            throw;
        }
        announcements = std::move(transaction.announcements);
    };
    {
        const WriterQueue::Turn turn(*queue);
        use_connection(run_it);
    }
    run_announcements(announcements);
}

Database::Database(std::filesystem::path path)
    : Writer(std::make_shared<WriterQueue>()), path(std::move(path))
{
    // Opened at once, so that a file that is no database is noticed at the start.
    lease();
}

Database::~Database() = default;

Database::Lease Database::lease()
{
    const auto give_back = [this](Connection* connection) {
        const std::lock_guard lock(mutex);
        idle.emplace_back(connection);
        returned.notify_one();
    };
    std::unique_lock lock(mutex);
    const auto available = [this] { return !idle.empty() || open < MOST_CONNECTIONS; };
    if (!returned.wait_for(lock, LONGEST_WAIT_FOR_A_CONNECTION, available))
        throw AppError(ErrorCode::DATABASE, "Error en la base de datos local.")
            .with_detail("ninguna conexión libre");
    if (!idle.empty()) {
        auto connection = std::move(idle.back());
        idle.pop_back();
        return {connection.release(), give_back};
    }
    ++open;
    lock.unlock();
    try {
        return {new Connection(path), give_back};
    } catch (...) {
        lock.lock();
        --open;
        returned.notify_one();
        throw;
    }
}

void Database::use_connection(const std::function<void(Connection&)>& use)
{
    use(*lease());
}

OwnConnection::OwnConnection(const Database& database)
    : Writer(database.queue), connection(std::make_unique<Connection>(database.path))
{
    connection->leave_the_log_to_others();
}

OwnConnection::~OwnConnection() = default;

}
