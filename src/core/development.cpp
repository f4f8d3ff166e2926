#include "core/development.h"

#include <cstdlib>

namespace vellamor
{

void require_development(const AppContext& context)
{
    if (!context.dev_mode || !std::getenv("VELLAMOR_EGRESS_ALLOW_LOOPBACK"))
        throw AppError(ErrorCode::UNSUPPORTED, "Solo disponible en el servidor de desarrollo.");
}

}
