#include "editorial/language/methods.h"

#include "core/records/arguments.h"
#include "core/store/store.h"
#include "domain/script_text.h"
#include "domain/spanish/variant_check.h"
#include "editorial/language/conflicts.h"
#include "editorial/language/openings.h"
#include "editorial/language/text_analysis.h"

namespace vellamor::editorial
{

namespace
{

struct VariantCheckArgs {
    std::string original;
    std::string variant;
};
RECORD(VariantCheckArgs, original, variant)

struct EditorialHookScoreArgs {
    std::string text;
};
RECORD(EditorialHookScoreArgs, text)

VariantCheck check_against_original(AppContext& context, const IdArg& args)
{
    const Script variant = store::get<Script>(context.database, args.id);
    if (!variant.variant_of)
        throw AppError::invalid_input("Este guion no es una variante de otro.");
    const Script original = store::get<Script>(context.database, *variant.variant_of);
    return check_variant(scripts::text_with_titles(original), scripts::text_with_titles(variant),
                         original.title);
}

}

void register_language_methods(Router& router)
{
    router.add("editorial.analyze_text", analyze_text);
    router.add("editorial.audiences", [](AppContext&) { return audience_profiles(); });
    router.add("editorial.variant_check", [](AppContext&, const VariantCheckArgs& args) {
        return check_variant(args.original, args.variant);
    });
    router.add("editorial.script_variant_check", check_against_original);
    router.add("editorial.hooks_generate", generate_hooks);
    router.add("editorial.hook_score",
               [](AppContext&, const EditorialHookScoreArgs& args) { return score_hook(args.text, "user"); });
    router.add("editorial.conflicts_match", find_conflicts);
}

}
