#include "media/exports/capabilities.h"

#include "core/process/ffmpeg.h"

#include <algorithm>

namespace vellamor::media
{

std::vector<Capability> export_capabilities()
{
    const auto encoders = ffmpeg_encoders();
    const auto has = [&](std::string_view name) {
        return encoders && std::ranges::find(*encoders, name) != encoders->end();
    };
    const bool can_export = has("libx264") && has("aac");
    const bool is_silent = !encoders && find_tool("ffmpeg");
    return {
        {
            .id = "export.h264_aac",
            .label = "Exportación de vídeo (MP4)",
            .availability = can_export ? Availability::AVAILABLE : Availability::MISSING_REQUIREMENT,
            .note = can_export  ? "Cada vídeo exportado se comprueba antes de darlo por bueno."
                    : is_silent ? "FFmpeg está en este equipo, pero no ha respondido a tiempo: no se sabe si "
                                  "puede crear vídeos MP4."
                                : "El programa FFmpeg de este equipo no puede crear vídeos MP4: instala una "
                                  "versión completa, con libx264 y AAC.",
            .implementation = "ffmpeg/libx264+aac",
        },
        {
            .id = "encode.hw",
            .label = "Exportación con la tarjeta gráfica",
            .availability = Availability::UNSUPPORTED,
            .note = "Esta versión no usa la tarjeta gráfica al exportar.",
        },
        {
            .id = "reframe.subject",
            .label = "Encuadre automático de quien habla",
            .availability = Availability::UNSUPPORTED,
            .note = "El encuadre va centrado y se ajusta a mano en cada tramo.",
        },
        {
            .id = "mask.tracking",
            .label = "Máscaras que siguen solas a lo que tapan",
            .availability = Availability::DEGRADED,
            .note = "Las máscaras se mueven por donde tú les marcas, no solas. Hay que revisarlas todas "
                    "antes de exportar la versión final.",
            .implementation = "fotogramas clave manuales",
        },
    };
}

}
