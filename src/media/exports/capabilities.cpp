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
            .label = "Exportación MP4 H.264 + AAC",
            .availability = can_export ? Availability::AVAILABLE : Availability::MISSING_REQUIREMENT,
            .note = can_export
                        ? "Render por software con libx264 y AAC nativo de FFmpeg, validado con ffprobe tras "
                          "cada exportación."
                        : "El FFmpeg instalado no incluye libx264 o AAC: instala una compilación de FFmpeg "
                          "con ambos codificadores.",
            .implementation = "ffmpeg/libx264+aac",
        },
        {
            .id = "encode.hw",
            .label = "Codificación por hardware",
            .availability = Availability::UNSUPPORTED,
            .note = "Esta versión exporta siempre por software (libx264) para que el resultado sea "
                    "reproducible. La aceleración por hardware no está implementada.",
        },
        {
            .id = "reframe.subject",
            .label = "Reencuadre automático por sujeto",
            .availability = Availability::UNSUPPORTED,
            .note =
                "No implementado: el encuadre es centrado por defecto y se ajusta a mano con el recorte de "
                "cada elemento.",
        },
        {
            .id = "mask.tracking",
            .label = "Seguimiento automático de máscaras",
            .availability = Availability::DEGRADED,
            .note = "Las máscaras siguen una trayectoria por fotogramas clave que defines tú; no hay "
                    "seguimiento automático del objeto. Toda máscara exige revisión manual antes de una "
                    "exportación final.",
            .implementation = "fotogramas clave manuales",
        },
    };
}

}
