#include "core/store/database.h"

#include "core/error.h"

#include <SQLiteCpp/Database.h>
#include <SQLiteCpp/Statement.h>
#include <fmt/format.h>
#include <sqlite3.h>

#include <unordered_map>

namespace vellamor
{

namespace
{

constexpr std::size_t MOST_CONNECTIONS = 8;
constexpr std::chrono::seconds LONGEST_WAIT_FOR_A_CONNECTION{30};
constexpr int BUSY_TIMEOUT_MS = 10'000;

void bind(SQLite::Statement& statement, int index, const Json& value)
{
    switch (value.kind()) {
    case boost::json::kind::null:
        statement.bind(index);
        break;
    case boost::json::kind::int64:
        statement.bind(index, value.get_int64());
        break;
    case boost::json::kind::double_:
        statement.bind(index, value.get_double());
        break;
    case boost::json::kind::string:
        statement.bind(index, std::string(value.get_string()));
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
    }

    std::int64_t run(std::string_view sql, const std::vector<Json>& values, const Type& row,
                     const std::function<void*()>& next)
    {
        SQLite::Statement& statement = prepared(sql);
        const auto reset = std::shared_ptr<void>(nullptr, [&](void*) { statement.tryReset(); });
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
                row.read_cell(read(statement.getColumn(0)), target);
        }
        return 0;
    }

    void execute(const char* sql) { database.exec(sql); }

    void roll_back() { database.tryExec("ROLLBACK"); }

private:
    SQLite::Statement& prepared(std::string_view sql)
    {
        auto& statement = statements[std::string(sql)];
        if (!statement)
            statement = std::make_unique<SQLite::Statement>(database, std::string(sql));
        return *statement;
    }

    SQLite::Database database;
    std::unordered_map<std::string, std::unique_ptr<SQLite::Statement>> statements;
};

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

Database::Database(std::filesystem::path path) : path(std::move(path))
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

std::int64_t Database::run(std::string_view sql, const std::vector<Json>& values, const Type& row,
                           const NextRow& next)
{
    return lease()->run(sql, values, row, next);
}

void Database::run_transaction(const std::function<void(Transaction&)>& function)
{
    std::vector<std::function<void()>> announcements;
    {
        thread_local const Database* writing = nullptr;
        if (writing == this)
            throw std::logic_error("a transaction within another would wait for itself");
        writing = this;
        const auto done = std::shared_ptr<void>(nullptr, [](void*) { writing = nullptr; });
        const Lease connection = lease();
        Transaction transaction(*connection);
        connection->execute("BEGIN IMMEDIATE");
        try {
            function(transaction);
            connection->execute("COMMIT");
        } catch (...) {
            // A failed COMMIT or statement may have rolled back by itself already.
            connection->roll_back();
            throw;
        }
        announcements = std::move(transaction.announcements);
    }
    for (const auto& announce : announcements)
        announce();
}

}
