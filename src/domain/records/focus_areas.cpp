#include "domain/records/focus_areas.h"

#include "core/store/document_kind.h"
#include "domain/records/kinds.h"

namespace vellamor
{

const store::DocumentKind& document_kind(const SearchStrategy*)
{
    static const store::DocumentKind kind = store::describe<SearchStrategy>({
        .table = "search_strategies",
        .entity = EntityKind::SEARCH_STRATEGY,
        .plural = "search_strategies",
        .keys = {"focus_area_id", "provider"},
        .called = "estrategia de búsqueda",
        .details = {{"novelty_strategy_state", "strategy_id"}, {"novelty_hits", "strategy_id"}},
    });
    return kind;
}

}
