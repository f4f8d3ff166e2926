#pragma once

#include "core/store/store.h"

namespace vellamor::store
{

bool find_members(Queries& database, const DocumentKind& kind, const std::string& id, const RecordType& type,
                  void* members);

// At least two members of a stored document: those that Part has, under the names and types of the whole
// record's. The rest isn't read, which may be a whole book.
//
//     store::get_members<Script, ScriptOrigin>(transaction, id)
template <Record T, Record Part>
Part get_members(Queries& database, const std::string& id)
{
    Part members{};
    if (!find_members(database, kind_of<T>(), id, description<Part>, &members))
        throw missing(database, kind_of<T>(), id);
    return members;
}

}
