#pragma once

#include "core/context.h"
#include "domain/records/profiles.h"

// What the program knows of its author: the profile of the current identity.
namespace vellamor::profiles
{

// As it is stored. Until somebody changes it, what holds for an author who has said nothing yet.
BrandProfile current(Database& database);
BrandProfile current(Transaction& transaction);

// The only way to change it: nobody else's change is lost between the reading and the saving. Returns what
// was saved, by the rules that hold for every profile, or fails where it breaks them. The author's name
// becomes that of the identity too.
//
//     profiles::update(context, transaction, [&](BrandProfile& profile) { profile.occupation = occupation;
//     });
BrandProfile update(AppContext& context, Transaction& transaction,
                    const std::function<void(BrandProfile& profile)>& change);

}
