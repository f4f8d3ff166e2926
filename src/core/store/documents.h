#pragma once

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
    // What events, the search index and failures call it.
    std::string_view noun;
    std::string_view plural;
    std::vector<std::string_view> keys;
    std::string_view id = "id";

    std::optional<projects::IndexEntry> (*index_entry)(const void* record) = nullptr;
    // store.NOUN and store.PLURAL, with which the page reads them.
    void (*register_methods)(const DocumentKind& kind, Router& router) = nullptr;
};

std::span<const DocumentKind> document_kinds();
const DocumentKind& kind_of(const RecordType& record);

template <Record T>
const DocumentKind& kind_of()
{
    static const DocumentKind& kind = kind_of(description<T>);
    return kind;
}

}

}
