#include "core/store/store.h"

#include <fmt/format.h>

namespace vellamor::store
{

namespace
{

// Those that an owner may be of. One that may be of any kind is of one whose own owners are known.
std::vector<const DocumentKind*> kinds_of(const Owner& owner)
{
    auto kinds = document_kinds();
    std::erase_if(kinds, [&](const DocumentKind* kind) {
        return owner.kind
                   ? kind->entity != *owner.kind
                   : std::ranges::any_of(kind->belongs_to, [](const Owner& other) { return !other.kind; });
    });
    return kinds;
}

// In the trash itself, or belonging to what is.
std::string hidden_condition(const DocumentKind& kind)
{
    std::vector<std::string> conditions;
    if (!kind.trash.holds.empty())
        conditions.push_back(kind.trash.holds);
    std::string unowned;
    for (const Owner& owner : kind.belongs_to) {
        for (const DocumentKind* const other : kinds_of(owner))
            if (const std::string condition = hidden_condition(*other); !condition.empty())
                conditions.push_back(fmt::format("{}{} IN (SELECT id FROM {} WHERE {})", unowned, owner.key,
                                                 other->table, condition));
        unowned += fmt::format("{} IS NULL AND ", owner.key);
    }
    return fmt::format("{}", fmt::join(conditions, " OR "));
}

struct Conditions {
    std::string shown = "true";
    std::string hidden_ids;
};

// They only depend on how the kinds are described.
const Conditions& conditions_of(const DocumentKind& kind)
{
    static const auto all = [] {
        std::map<EntityKind, Conditions> all;
        for (const DocumentKind* const kind : document_kinds())
            if (const std::string hidden = hidden_condition(*kind); hidden.empty())
                all[kind->entity] = {};
            else
                all[kind->entity] = {.shown = fmt::format("({}) IS NOT TRUE", hidden),
                                     .hidden_ids =
                                         fmt::format("SELECT id FROM {} WHERE {}", kind->table, hidden)};
        return all;
    }();
    return all.at(kind.entity);
}

}

const std::string& shown(const DocumentKind& kind)
{
    return conditions_of(kind).shown;
}

const std::string& hidden_ids(const DocumentKind& kind)
{
    return conditions_of(kind).hidden_ids;
}

static bool is_in_trash(Queries& database, const DocumentKind& kind, const std::string& id)
{
    return !kind.trash.holds.empty() &&
           database.query_first<int>(
               fmt::format("SELECT 1 FROM {} WHERE id = ? AND ({})", kind.table, kind.trash.holds), id);
}

// What is said of the nearest owner that lies there.
static std::optional<AppError> owner_in_trash(Queries& database, const DocumentKind& kind,
                                              const std::string& id)
{
    for (const Owner& owner : kind.belongs_to) {
        const auto named = database.query_first<std::optional<std::string>>(
            fmt::format("SELECT {} FROM {} WHERE id = ?", owner.key, kind.table), id);
        if (!named || !*named)
            continue;
        for (const DocumentKind* const other : kinds_of(owner))
            if (auto notice = is_in_trash(database, *other, **named)
                                  ? other->trash.explain(database, **named)
                                  : owner_in_trash(database, *other, **named))
                return notice;
        return std::nullopt;
    }
    return std::nullopt;
}

AppError missing(Queries& database, const DocumentKind& kind, const std::string& id)
{
    AppError missing = AppError::not_found(kind.called);
    if (is_in_trash(database, kind, id)) {
        AppError reason = kind.trash.explain(database, id);
        missing.recovery = std::move(reason.message);
        missing.remedy = std::move(reason.remedy);
        return missing;
    }
    return owner_in_trash(database, kind, id).value_or(std::move(missing));
}

}
