#include "core/egress/egress.h"
#include "core/files.h"
#include "core/hash.h"
#include "core/text.h"

#include <fmt/format.h>

#include <mutex>
#include <thread>

namespace vellamor
{

namespace
{

// Tells how far a download has come, and when nothing more comes.
class DownloadProgress
{
public:
    explicit DownloadProgress(const JobHandle& job)
        : job(job), watching([this](const std::stop_token& stop) { watch(stop); })
    {
    }

    void add(double bytes, const std::optional<double>& total)
    {
        const std::lock_guard lock(mutex);
        received += bytes;
        fraction = total ? std::optional(received / std::max(*total, 1.0)) : std::nullopt;
        last_piece = std::chrono::steady_clock::now();
        job.progress(fraction, "Descargando");
    }

private:
    void watch(const std::stop_token& stop)
    {
        constexpr std::chrono::seconds LONGEST_SILENCE(5);
        constexpr std::chrono::seconds BETWEEN_LOOKS(1);
        try {
            while (true) {
                sleep_until(std::chrono::steady_clock::now() + BETWEEN_LOOKS, stop);
                const std::lock_guard lock(mutex);
                if (std::chrono::steady_clock::now() - last_piece > LONGEST_SILENCE)
                    job.progress(fraction, "El servicio no responde por ahora");
            }
        } catch (const AppError&) {
            // The download has ended.
        }
    }

    const JobHandle& job;
    std::mutex mutex;
    double received = 0;
    std::optional<double> fraction;
    Deadline last_piece = std::chrono::steady_clock::now();
    std::jthread watching;
};

}

void EgressGate::download(EgressRequest request, const Download& download)
{
    // Always the same name, so that what a power cut leaves behind is written over.
    PendingFile file(download.target,
                     std::filesystem::path(download.target).replace_extension("descargando"));
    Sha256 hash;
    DownloadProgress progress(download.job);
    request.stop = download.job.token;
    request.sink = [&](const EgressResponse& head, std::string_view piece) {
        file.write(piece);
        hash.add(piece);
        progress.add(static_cast<double>(piece.size()),
                     text::to_number<double>(head.header("content-length").value_or("")));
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
