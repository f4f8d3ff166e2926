#pragma once

#include "core/error.h"
#include "core/records/entities.h"
#include "core/store/listing.h"
#include "core/store/search_index.h"

namespace vellamor
{

class Router;

namespace store
{

// A record that is nothing without another, and goes with it.
struct Owner {
    // The member that names the other one.
    std::string_view key;
    // Nothing where that may be of any kind.
    std::optional<EntityKind> kind;
};

// Rows of another table that say more about a record. They go with it.
struct Detail {
    std::string_view table;
    // The column that names the record. Empty where the rows belong to no single one, and stay.
    std::string_view key;
    std::vector<std::string_view> paths = {};
    // For a row that several records share: the member by which they name it. It goes with the last of them.
    std::string_view named_by = "";
};

// What lies in the trash is there, and nothing of it goes, but it is neither found nor listed. Nor is what
// belongs to it.
struct Trash {
    // A condition of SQL for the rows that lie there. Empty when none can.
    std::string holds = "";
    // What is said to whoever looks for one of them, or for something that belongs to it.
    AppError (*explain)(Queries& database, const std::string& id) = nullptr;
};

// All that is to be known of how one kind of record is stored. As a document its table has the columns id,
// data (the record as JSON), created_at and updated_at. By the keys its rows can be filtered: members of the
// record that the table repeats in columns of their names.
struct DocumentKind {
    const RecordType& record;
    std::string_view table;
    EntityKind entity{};
    std::vector<std::string_view> keys;
    std::string_view id = "id";
    // What a query takes for the record: the column data, or all columns where each member has its own.
    std::string body = "data";
    // The column by which lists are sorted.
    std::string_view time = "updated_at";
    Trash trash = {};
    // What the user reads when there is none.
    std::string_view called;
    // Of several owners, the first that the record names counts.
    std::vector<Owner> belongs_to = {};
    std::vector<Detail> details = {};
    // The members that hold the path of a file or folder: "root_dir", or "tracks.path" for one in a list.
    std::vector<std::string_view> paths = {};
    // Nothing when nobody searches for it.
    std::function<projects::IndexEntry(const void* record)> index_entry;
    // The methods with which the page reads them.
    std::function<void(Router& router)> register_methods;
};

// All of them, in the order of their tables: what is deleted or moved takes along what belongs to it,
// whatever that is. The core only knows that there are some; the floor above lists them.
std::vector<const DocumentKind*> document_kinds();

// A condition of SQL for the rows of the kind's table that can be found and listed. Whatever reads records
// otherwise than through the store asks for it too.
const std::string& shown(const DocumentKind& kind);
// A query for the ids of all others. Empty when there can be none.
const std::string& hidden_ids(const DocumentKind& kind);

template <Record T>
const DocumentKind& kind_of()
{
    return document_kind(static_cast<const T*>(nullptr));
}

template <Record T>
const std::string& shown()
{
    return shown(kind_of<T>());
}

}

}
