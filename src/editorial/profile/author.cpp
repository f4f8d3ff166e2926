#include "editorial/profile/author.h"

#include "core/store/store.h"
#include "core/text.h"
#include "domain/identifiers.h"
#include "domain/merge.h"
#include "domain/profiles.h"
#include "domain/projects.h"
#include "domain/spanish/prose.h"

#include <algorithm>

namespace vellamor::editorial
{

namespace
{

bool is_same(const Affiliation& a, const Affiliation& b)
{
    const auto folded = [](const std::optional<std::string>& text) {
        return text ? std::optional(prose::lower_plain_vowels(*text)) : std::nullopt;
    };
    return folded(a.organization) == folded(b.organization) && folded(a.role) == folded(b.role) &&
           a.start_year == b.start_year && a.end_year == b.end_year;
}

// Says how many are new.
std::uint32_t add_affiliations(std::vector<Affiliation>& known, const std::vector<Affiliation>& found)
{
    const std::size_t before = known.size();
    for (const Affiliation& affiliation : found) {
        const auto is_it = [&](const Affiliation& other) { return is_same(other, affiliation); };
        if (text::trim(affiliation.organization).empty() || std::ranges::any_of(known, is_it))
            continue;
        known.push_back(affiliation);
        known.back().origin = DataOrigin::ORCID;
    }
    return static_cast<std::uint32_t>(known.size() - before);
}

}

BrandProfile save_profile(AppContext& context, const ProfileSaveArgs& args)
{
    return context.database.write([&](Transaction& transaction) {
        const std::string id = projects::current_identity(transaction).id;
        const bool is_stored = store::find(transaction, store::kind_of<BrandProfile>(), id).has_value();
        return profiles::update(context, transaction, [&](BrandProfile& profile) {
            BrandProfile edited =
                args.before ? join_changes(*args.before, args.profile, profile) : args.profile;
            // These have methods of their own.
            if (is_stored) {
                edited.focus_areas = std::move(profile.focus_areas);
                edited.onboarding_completed_at = std::move(profile.onboarding_completed_at);
            }
            profile = std::move(edited);
        });
    });
}

OrcidApplyResult apply_orcid(AppContext& context, const ApplyOrcidArgs& args)
{
    const OrcidImport& found = args.import_;
    const std::string orcid_id(text::trim(found.orcid_id));
    if (identifiers::normalize_orcid(orcid_id) != text::upper(orcid_id))
        throw AppError::invalid_input(
            "El identificador ORCID no es válido (formato 0000-0000-0000-0000 con dígito de control).");
    return context.database.write([&](Transaction& transaction) {
        OrcidApplyResult result = {.works_available = static_cast<std::uint32_t>(found.works.size())};
        result.profile = profiles::update(context, transaction, [&](BrandProfile& profile) {
            const std::string name(text::trim(found.full_name.value_or("")));
            if (args.apply_name && !name.empty())
                profile.full_name = name;
            if (args.apply_affiliations)
                result.affiliations_added = add_affiliations(profile.affiliations, found.affiliations);
        });
        store::update<Identity>(context, transaction, result.profile.identity_id,
                                [&](Identity& identity) { identity.orcid_id = orcid_id; });
        return result;
    });
}

}
