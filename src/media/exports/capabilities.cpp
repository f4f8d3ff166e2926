#include "media/exports/capabilities.h"

#include "core/process/tools.h"
#include "core/text.h"

#include <algorithm>

namespace vellamor::media
{

namespace
{

// As ffmpeg lists them: " V....D libx264   libx264 H.264 / AVC …".
bool has_encoder(const std::string& encoders, std::string_view name)
{
    return std::ranges::any_of(text::split(encoders, '\n'), [&](std::string_view line) {
        const auto words = text::split_white_space(line);
        return words.size() > 1 && words[1] == name;
    });
}

}

std::vector<Capability> export_capabilities()
{
    const auto ffmpeg = find_tool("ffmpeg");
    const auto encoders = ffmpeg ? ask_tool(*ffmpeg, {"-hide_banner", "-encoders"}) : std::nullopt;
    const bool can_export =
        encoders && has_encoder(encoders->output, "libx264") && has_encoder(encoders->output, "aac");
    return {
        {
            .id = "export.h264_aac",
            .label = "Exportación de vídeo (MP4)",
            .availability = can_export ? Availability::AVAILABLE : Availability::MISSING_REQUIREMENT,
            .note = can_export ? "Cada vídeo exportado se comprueba antes de darlo por bueno."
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
