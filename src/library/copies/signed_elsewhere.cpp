/*
 * Notes which pieces were approved elsewhere, with the moment of noting, in the setting that
 * SIGN_AGAIN reads, and returns their number.
 */
#include "library/copies/signed_elsewhere.h"

#include "core/error.h"
#include "core/settings.h"
#include "core/time.h"
#include "domain/services/signatures.h"

#include <spdlog/spdlog.h>

namespace vellamor::library
{

namespace
{

struct SignAgain {
    std::string since;
    std::vector<std::string> pieces;
};
RECORD(SignAgain, since, pieces)

}

std::optional<std::uint32_t> note_signed_elsewhere(AppContext& context)
{
    const auto signatures = context.services.find<Signatures>();
    if (!signatures)
        return std::nullopt;
    try {
        // A review event created after this moment takes its piece out of what SIGN_AGAIN selects.
        const SignAgain again = {.since = now_rfc3339(), .pieces = signatures->pieces_approved_elsewhere()};
        settings::set(context, "library.sign_again", again);
        return static_cast<std::uint32_t>(again.pieces.size());
    } catch (const std::exception& failure) {
        // The caller gets nothing instead of an exception.
        spdlog::warn("no se ha podido comprobar quién firmó las piezas restauradas: {}",
                     to_app_error(failure).text());
        return std::nullopt;
    }
}

}
