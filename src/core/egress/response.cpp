#include "core/egress/response.h"

#include "core/error.h"
#include "core/text.h"

namespace vellamor
{

std::optional<std::string> EgressResponse::header(std::string_view name) const
{
    const auto found = headers.find(name);
    return found == headers.end() ? std::nullopt : std::optional(found->second);
}

Json EgressResponse::json() const
{
    try {
        return parse_json(body);
    } catch (const JsonError& error) {
        throw AppError(ErrorCode::PROVIDER_ERROR,
                       "El proveedor ha devuelto una respuesta que no se puede leer.")
            .with_detail(error.what());
    }
}

std::string EgressResponse::text() const
{
    return text::valid_utf8(body);
}

}
