#include "domain/records/reviews.h"

#include "core/store/document_kind.h"
#include "domain/records/kinds.h"

namespace vellamor
{

const store::DocumentKind& document_kind(const ReviewEvent*)
{
    static const store::DocumentKind kind = store::describe<ReviewEvent>({
        .table = "review_events",
        .entity = EntityKind::REVIEW_EVENT,
        .plural = "review_events",
        .keys = {"piece_id"},
        .called = "revisión",
        .belongs_to = {{"piece_id", EntityKind::PIECE}},
        .details = {{"evidence_review_decks", "review_event_id"},
                    {"evidence_signed_texts", "review_event_id"}},
    });
    return kind;
}

}
