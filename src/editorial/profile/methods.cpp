#include "editorial/profile/methods.h"

#include "core/store/store.h"
#include "domain/profiles.h"
#include "editorial/profile/author.h"
#include "editorial/profile/disclosures.h"
#include "editorial/profile/lines.h"
#include "editorial/profile/logo.h"

namespace vellamor::editorial
{

void register_profile_methods(Router& router)
{
    router.add("editorial.profile_get", [](AppContext& context) { return profiles::current(context); });
    router.add("editorial.profile_save", save_profile);
    router.add("editorial.profile_apply_orcid", apply_orcid);
    router.add("editorial.logo_import", import_logo);
    router.add("editorial.logo", current_logo);
    router.add("editorial.line_save", save_line);
    router.add("editorial.line_delete", delete_line);
    router.add("editorial.conflict_save", save_disclosure);
    router.add("editorial.conflict_delete", [](AppContext& context, const IdArg& args) {
        return store::remove<ConflictDisclosure>(context, args.id);
    });
}

}
