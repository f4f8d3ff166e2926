#include "core/egress/egress.h"
#include "core/files.h"
#include "core/hash.h"
#include "core/text.h"

#include <fmt/format.h>

namespace vellamor
{

void EgressGate::download(EgressRequest request, const Download& download)
{
    // Always the same name, so that what a power cut leaves behind is written over.
    PendingFile file(download.target,
                     std::filesystem::path(download.target).replace_extension("descargando"));
    Sha256 hash;
    double received = 0;
    request.stop = download.job.token;
    request.sink = [&](const EgressResponse& head, std::string_view piece) {
        file.write(piece);
        hash.add(piece);
        received += static_cast<double>(piece.size());
        const auto total = text::to_number<double>(head.header("content-length").value_or(""));
        download.job.progress(total ? std::optional(received / std::max(*total, 1.0)) : std::nullopt,
                              "Descargando");
    };

    const EgressResponse response = send(request);
    if (!response.succeeded())
        throw AppError(ErrorCode::PROVIDER_ERROR, "No se ha podido descargar el archivo.")
            .with_detail(fmt::format("HTTP {}", response.status));
    const std::string digest = hash.digest();
    if (digest != text::lower(download.sha256))
        throw AppError(ErrorCode::INTEGRITY,
                       "El archivo descargado no coincide con su huella y se ha descartado.")
            .with_detail(fmt::format("esperado {}, obtenido {}", download.sha256, digest));
    file.put_in_place();
}

}
