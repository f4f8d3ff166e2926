#pragma once

#include "core/records/entities.h"
#include "core/store/listing.h"
#include "core/store/search_index.h"

namespace vellamor
{

class Router;

namespace store
{

// How one kind of record is stored as a document. Every table has the columns id, data (the record as JSON),
// created_at and updated_at. By the keys its rows can be filtered: members of the record that the table
// repeats in columns of their names.
struct DocumentKind {
    const RecordType& record;
    std::string_view table;
    EntityKind entity{};
    std::vector<std::string_view> keys;
    std::string_view id = "id";
    // What a query takes for the record: the column data, or all columns where each member has its own.
    std::string body = "data";
    // Nothing when nobody searches for it.
    std::function<projects::IndexEntry(const void* record)> index_entry;
    // The methods with which the page reads them.
    std::function<void(Router& router)> register_methods;
};

template <Record T>
const DocumentKind& kind_of()
{
    return document_kind(static_cast<const T*>(nullptr));
}

}

}
