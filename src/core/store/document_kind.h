#pragma once

#include "core/router.h"
#include "core/store/store.h"

#include <fmt/format.h>

// For the files beside the records, which say how each kind of document is stored:
//
//     const store::DocumentKind& document_kind(const Script*)
//     {
//         static const store::DocumentKind kind = store::describe<Script>({
//             .table = "scripts", .entity = EntityKind::SCRIPT, .plural = "scripts", .keys =
//             {"project_id"}});
//         return kind;
//     }
namespace vellamor::store
{

template <Record T>
struct NewDocumentKind {
    std::string_view table;
    EntityKind entity{};
    // Of the method that lists them, store.PLURAL. The page can't read what has none.
    std::string_view plural;
    std::vector<std::string_view> keys = {};
    std::string_view id = "id";
    // For tables that have a column for each member, and none for the whole.
    bool in_columns = false;
    std::string_view time = "updated_at";
    Trash trash = {};
    std::string_view called = to_text(entity);
    std::vector<Owner> belongs_to = {};
    std::vector<Detail> details = {};
    std::vector<std::string_view> paths = {};
    projects::IndexEntry (*index_entry)(const T& record) = nullptr;
};

std::string columns_as_json(const RecordType& record);

template <Record T>
DocumentKind describe(NewDocumentKind<T> wanted)
{
    DocumentKind kind = {.record = description<T>,
                         .table = wanted.table,
                         .entity = wanted.entity,
                         .keys = std::move(wanted.keys),
                         .id = wanted.id,
                         .body = wanted.in_columns ? columns_as_json(description<T>) : "data",
                         .time = wanted.time,
                         .trash = wanted.trash,
                         .called = wanted.called,
                         .belongs_to = std::move(wanted.belongs_to),
                         .details = std::move(wanted.details),
                         .paths = std::move(wanted.paths),
                         .index_entry = {},
                         .register_methods = {}};
    if (const auto entry = wanted.index_entry)
        kind.index_entry = [entry](const void* record) { return entry(*static_cast<const T*>(record)); };
    kind.register_methods = [entity = wanted.entity, plural = wanted.plural](Router& router) {
        if (plural.empty())
            return;
        router.add(fmt::format("store.{}", to_text(entity)),
                   [](AppContext& context, const IdArg& args) { return get<T>(context, args.id); });
        router.add(fmt::format("store.{}", plural),
                   [](AppContext& context, const StoreListArgs& args) { return list<T>(context, args); });
    };
    return kind;
}

}
