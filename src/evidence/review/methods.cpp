/*
 * Connects the review with the rest of the program: it offers clearance and signatures to other
 * components, starts watching for changes, and adds the evidence methods to the router. One set of
 * signing keys, made from the context, is shared by the handlers that need it.
 */
#include "evidence/review/methods.h"

#include "domain/records/arguments.h"
#include "domain/services/export_hooks.h"
#include "evidence/demo.h"
#include "evidence/dossier/dossier.h"
#include "evidence/references/references.h"
#include "evidence/review/all_texts.h"
#include "evidence/review/approved_elsewhere.h"
#include "evidence/review/clearance.h"
#include "evidence/review/finding_places.h"
#include "evidence/review/signed_decks.h"
#include "evidence/review/signing.h"
#include "evidence/review/watching.h"

namespace vellamor::evidence
{

void register_review(AppContext& context, Router& router)
{
    const auto keys = std::make_shared<SigningKeys>(context);
    offer_clearance(keys);
    offer_signatures(keys);
    recognise_signed_decks(context);
    watch_reviews(context);
    // The handlers capture the shared pointer by value, because the local one ends with this
    // function while they are called later.
    router.add("evidence.review_piece",
               [keys](AppContext&, const PieceArg& args) { return review_piece(*keys, args); });
    router.add("evidence.piece_finding_resolve", [keys](AppContext&, const PieceFindingResolveArgs& args) {
        return resolve_piece_finding(*keys, args);
    });
    router.add("evidence.sign", [keys](AppContext&, const SignArgs& args) { return sign(*keys, args); });
    // Functions that need no keys are registered as they are.
    router.add("evidence.piece_decks", piece_decks);
    router.add("evidence.finding_places", finding_places);
    router.add("evidence.whole_text", whole_text);
    router.add("evidence.sources_name", name_sources);
    // Clearance is asked for a record, not an id, so the piece is read first.
    router.add("evidence.export_clearance", [](AppContext& context, const PieceArg& args) {
        return review_clearance(context, read_content(context, args.piece_id).piece);
    });
    // Reviews the piece anew on every call, so the references follow its present state.
    router.add("evidence.companion_references", [keys](AppContext&, const PieceArg& args) {
        return companions_of(review_now(*keys, args.piece_id, ClaimsWork::JUDGE));
    });
    router.add("evidence.references_export", export_references);
    router.add("evidence.dossier_export",
               [keys](AppContext&, const DossierExportArgs& args) { return export_dossier(*keys, args); });
    router.add("evidence.dev_seed_demo", seed_demo);
}

}
