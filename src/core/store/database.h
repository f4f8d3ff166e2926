#pragma once

#include "core/json.h"

#include <condition_variable>
#include <filesystem>
#include <functional>
#include <memory>
#include <mutex>
#include <type_traits>

namespace SQLite
{
class Database;
class Statement;
}

namespace vellamor
{

struct Cell {
    std::string_view column;
    Json value;
};

// What can be asked of a connection. Values are bound by their type: records, lists and maps as JSON text,
// choices as their text. Rows come back as records, read by column name, or as single values.
class Queries
{
public:
    template <class T, class... Values>
    std::vector<T> query(std::string_view sql, const Values&... values)
    {
        std::vector<T> rows;
        run(sql, {cell(values)...}, description<T>, [&]() -> void* { return &rows.emplace_back(); });
        return rows;
    }

    template <class T, class... Values>
    std::optional<T> query_first(std::string_view sql, const Values&... values)
    {
        auto rows = query<T>(sql, values...);
        return rows.empty() ? std::nullopt : std::optional<T>(std::move(rows.front()));
    }

    // Returns the number of rows changed.
    template <class... Values>
    std::int64_t execute(std::string_view sql, const Values&... values)
    {
        return run(sql, {cell(values)...});
    }

    // Writes every member of the record into the column of its name.
    template <Record T>
    void insert(std::string_view table, const T& record)
    {
        insert(table, cells(description<T>, &record), {});
    }

    // A row that has the same value in the key column is updated instead; it keeps its created_at.
    template <Record T>
    void insert_or_update(std::string_view table, const T& record, std::string_view key = "id")
    {
        insert(table, cells(description<T>, &record), key);
    }

    void insert_or_update(std::string_view table, const std::vector<Cell>& row, std::string_view key = "id")
    {
        insert(table, row, key);
    }

protected:
    // Gives the place for the next row, or null when nobody wants it.
    using NextRow = std::function<void*()>;

    virtual ~Queries() = default;
    virtual std::int64_t run(std::string_view sql, const std::vector<Json>& values, const Type& row,
                             const NextRow& next) = 0;

private:
    template <class T>
    static Json cell(const T& value)
    {
        if constexpr (std::is_convertible_v<const T&, std::string_view>)
            return Json(std::string_view(value));
        else
            return description<T>.cell(&value);
    }

    std::int64_t run(std::string_view sql, const std::vector<Json>& values);
    void insert(std::string_view table, const std::vector<Cell>& row, std::string_view key);
    static std::vector<Cell> cells(const RecordType& type, const void* record);
};

class Connection;

// One BEGIN IMMEDIATE. What others should hear of is told after the commit.
class Transaction final : public Queries
{
public:
    void execute_script(std::string_view sql);

    // What fails there is logged: the caller has written what he wanted to write.
    void after_commit(std::function<void()> announce) { announcements.push_back(std::move(announce)); }

private:
    friend class Writer;

    explicit Transaction(Connection& connection) : connection(connection) {}

    std::int64_t run(std::string_view sql, const std::vector<Json>& values, const Type& row,
                     const NextRow& next) override;

    Connection& connection;
    std::vector<std::function<void()>> announcements;
};

// Lets one writer in after the other, in the order in which they came.
class WriterQueue
{
public:
    class Turn
    {
    public:
        explicit Turn(WriterQueue& queue);
        ~Turn();
        Turn(const Turn&) = delete;
        Turn& operator=(const Turn&) = delete;

    private:
        WriterQueue& queue;
    };

private:
    std::mutex mutex;
    std::condition_variable next_came;
    std::uint64_t last_number = 0;
    std::uint64_t served = 1;
};

// Queries that can also write in transactions.
class Writer : public Queries
{
public:
    // What reads, decides and writes belongs in one of these: nobody else writes meanwhile. It is committed
    // when the function returns and rolled back when it throws. Inside, only the transaction may be asked:
    // anything else would read what was there before, or wait for itself, and so fails at once.
    template <class Function>
    auto write(Function&& function)
    {
        using Result = std::invoke_result_t<Function, Transaction&>;
        if constexpr (std::is_void_v<Result>) {
            run_transaction([&](Transaction& transaction) { function(transaction); });
        } else {
            std::optional<Result> result;
            run_transaction([&](Transaction& transaction) { result.emplace(function(transaction)); });
            return std::move(*result);
        }
    }

protected:
    explicit Writer(std::shared_ptr<WriterQueue> queue) : queue(std::move(queue)) {}

    virtual void use_connection(const std::function<void(Connection&)>& use) = 0;

    const std::shared_ptr<WriterQueue> queue;

private:
    void run_transaction(const std::function<void(Transaction&)>& function);
    std::int64_t run(std::string_view sql, const std::vector<Json>& values, const Type& row,
                     const NextRow& next) final;
};

// A pool of connections to one file. Each call outside a transaction is a statement of its own.
class Database final : public Writer
{
public:
    explicit Database(std::filesystem::path path);
    ~Database() override;

private:
    friend class OwnConnection;
    using Lease = std::unique_ptr<Connection, std::function<void(Connection*)>>;

    Lease lease();
    void use_connection(const std::function<void(Connection&)>& use) override;

    const std::filesystem::path path;
    std::mutex mutex;
    std::condition_variable returned;
    std::vector<std::unique_ptr<Connection>> idle;
    std::size_t open = 0;
};

// One connection for a task that changes its settings or attaches other files. It goes with the task, and
// what was changed with it.
//
//     OwnConnection connection(context.database);
//     connection.execute("ATTACH ? AS backup", path);
//     connection.write([](Transaction& transaction) { … });
class OwnConnection final : public Writer
{
public:
    explicit OwnConnection(const Database& database);
    ~OwnConnection() override;

private:
    void use_connection(const std::function<void(Connection&)>& use) override { use(*connection); }

    const std::unique_ptr<Connection> connection;
};

}
