#pragma once

#include "core/context.h"

#include <string_view>

namespace vellamor::library
{

// The pieces of a restored copy that must be signed again, since another computer signed them. Remembered
// until somebody decides on them.
inline constexpr std::string_view SIGN_AGAIN =
    "id IN (SELECT again.value FROM settings, json_each(iif(json_valid(settings.value), settings.value, "
    "'{}'), "
    "'$.pieces') AS again WHERE settings.key = 'library.sign_again' AND NOT EXISTS (SELECT 1 FROM "
    "review_events "
    "WHERE piece_id = again.value AND review_events.created_at > settings.value ->> 'since'))";

// Returns how many there are, or nothing when the keychain wasn't unlocked and nobody can tell.
std::optional<std::uint32_t> note_signed_elsewhere(AppContext& context);

}
