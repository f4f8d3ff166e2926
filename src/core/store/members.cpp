#include "core/store/members.h"

#include <fmt/format.h>

namespace vellamor::store
{

bool find_members(Queries& database, const DocumentKind& kind, const std::string& id, const RecordType& type,
                  void* members)
{
    std::vector<std::string> paths;
    for (const Member& member : type.members())
        paths.push_back(fmt::format("'$.{}'", member.name));
    const auto found = database.query_first<std::string>(
        fmt::format("SELECT json_extract({}, {}) FROM {} WHERE id = ? AND {}", kind.body,
                    fmt::join(paths, ", "), kind.table, shown(kind)),
        id);
    if (!found)
        return false;
    Json document = boost::json::object();
    const Json values = parse_json(*found);
    for (std::size_t index = 0; index < paths.size(); ++index)
        document.get_object().emplace(type.members()[index].name, values.at(index));
    decode(kind, type, to_json(document), members);
    return true;
}

}
