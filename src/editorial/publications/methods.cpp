#include "editorial/publications/methods.h"

#include "core/router.h"
#include "editorial/publications/ai.h"
#include "editorial/publications/creation.h"
#include "editorial/publications/editing.h"
#include "editorial/publications/export.h"
#include "editorial/publications/listing.h"
#include "editorial/publications/platforms.h"
#include "editorial/publications/review.h"
#include "editorial/publications/storage.h"
#include "editorial/publications/variants.h"

namespace vellamor::editorial
{

void register_publications(Router& router)
{
    router.add("editorial.publication_get", [](AppContext& context, const PublicationIdArg& args) {
        return get_publication(context, args.piece_id);
    });
    register_platforms(router);
    register_listing(router);
    register_creation(router);
    register_editing(router);
    register_variants(router);
    register_review(router);
    register_export(router);
    register_publication_ai(router);
}

}
