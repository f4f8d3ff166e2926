#include "editorial/publications/methods.h"

#include "editorial/publications/against_original.h"
#include "editorial/publications/ai.h"
#include "editorial/publications/companions.h"
#include "editorial/publications/creation.h"
#include "editorial/publications/editing.h"
#include "editorial/publications/export.h"
#include "editorial/publications/listing.h"
#include "editorial/publications/platforms.h"
#include "editorial/publications/resting_sources.h"
#include "editorial/publications/review.h"
#include "editorial/publications/script_changes.h"
#include "editorial/publications/variants.h"

namespace vellamor::editorial
{

void register_publication_methods(AppContext& context, Router& router)
{
    offer_publication_texts(context);
    router.add("editorial.platform_specs",
               [](AppContext& context) { return platform_specs(context.database); });
    router.add("editorial.platform_specs_save", save_platform_specs);
    router.add("editorial.platform_specs_reset", reset_platform_specs);

    router.add("editorial.publication_kinds", list_publication_kinds);
    router.add("editorial.publications", list_publications);
    router.add("editorial.publications_find", find_in_publications);
    router.add("editorial.publication_create", create_publication);
    router.add("editorial.piece_write", write_planned_piece);
    router.add("editorial.publication_get", [](AppContext& context, const PublicationIdArg& args) {
        return get_publication(context, args.piece_id);
    });
    router.add("editorial.publication_save", save_publication);
    router.add("editorial.publication_set_kind", set_publication_kind);
    router.add("editorial.publication_set_deck", set_publication_deck);
    router.add("editorial.publication_cite_again", cite_again);
    router.add("editorial.publication_snapshot", keep_publication_version);
    router.add("editorial.publication_restore", restore_publication);

    router.add("editorial.publication_script_changes", script_changes);
    router.add("editorial.publication_script_accept", accept_script_changes);
    router.add("editorial.publications_behind", texts_behind_scripts);

    router.add("editorial.publication_variant_create", create_variant);
    router.add("editorial.publication_family", list_family);
    router.add("editorial.publication_variant_explain", explain_variant);
    router.add("editorial.publication_delete", delete_publication);

    router.add("editorial.publication_check", [](AppContext& context, const PublicationIdArg& args) {
        return context.database.write([&](Transaction& transaction) {
            return check_publication(
                transaction, view(transaction, open_publication(context, transaction, args.piece_id)));
        });
    });
    router.add("editorial.publication_gate", [](AppContext& context, const PublicationIdArg& args) {
        return look_at(context, args.piece_id).gate;
    });
    router.add("editorial.publication_set_status", set_publication_status);
    router.add("editorial.publication_unarchive", unarchive_publication);
    router.add("editorial.publication_export", export_publication);
    router.add("editorial.publication_export_save", save_export);

    router.add("editorial.publication_ai_status", ai_status);
    router.add("editorial.publication_ai_prepare", prepare_proposal);
    router.add("editorial.publication_ai_run", run_proposal);
}

}
