#include "domain/platforms.h"

#include "core/settings.h"

namespace vellamor
{

std::vector<PlatformTextSpec> default_platform_specs()
{
    constexpr std::string_view REVIEWED_ON = "2026-11-21";
    std::vector<PlatformTextSpec> specs = {
        {"linkedin", "LinkedIn", 3000, false, 3, true,
         "Límite por defecto de una publicación. Revísalo si la plataforma lo cambia.", ""},
        {"instagram", "Instagram (pie de foto)", 2200, false, 5, true,
         "Las primeras líneas son las que se ven sin desplegar.", ""},
        {"x", "X (publicación)", 280, false, 2, false,
         "Límite de la cuenta estándar. Las referencias van en una respuesta.", ""},
        {"x_thread", "X (hilo)", 280, true, 2, true,
         "Cada elemento respeta el límite; las referencias cierran el hilo.", ""},
        {"facebook", "Facebook", 5000, false, 3, true, "Límite práctico por defecto; el técnico es mayor.",
         ""},
        {"newsletter", "Newsletter", 0, false, 0, true, "Sin límite: prioriza la estructura con subtítulos.",
         ""},
        {"video_caption", "Texto acompañante del vídeo", 2200, false, 5, true,
         "Descripción que acompaña al vídeo exportado.", ""},
    };
    for (PlatformTextSpec& spec : specs)
        spec.reviewed_on = REVIEWED_ON;
    return specs;
}

std::vector<PlatformTextSpec> platform_specs(Queries& database)
{
    auto specs = settings::get<std::vector<PlatformTextSpec>>(database, PLATFORM_SPECS_SETTING);
    return specs && !specs->empty() ? *std::move(specs) : default_platform_specs();
}

}
