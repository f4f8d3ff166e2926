#include "brand/component.h"

#include "brand/files.h"
#include "brand/methods.h"
#include "brand/sheets/sheets.h"
#include "core/platform.h"
#include "core/process/tools.h"

namespace vellamor::brand
{

namespace
{

std::vector<Capability> capabilities()
{
    const bool has_ffmpeg = find_tool("ffmpeg").has_value();
    return {
        {
            .id = "brand.identity",
            .label = "Identidad de marca",
            .availability = Availability::AVAILABLE,
            .note = "Colores con el contraste medido, tipografías, monograma y hoja de marca. No se "
                    "comprueba si el nombre o el logotipo están registrados.",
            .implementation = "FreeType + pdf-lib",
        },
        {
            .id = "brand.exact_frame",
            .label = "Fotograma real de subtítulos y rótulo",
            .availability = has_ffmpeg ? Availability::AVAILABLE : Availability::MISSING_REQUIREMENT,
            .note = has_ffmpeg ? "La muestra se hace igual que una exportación de Montaje."
                               : "FFmpeg no está disponible: solo se muestra la vista previa aproximada.",
            .implementation = "FFmpeg + libass",
        },
    };
}

}

void register_component(AppContext& context, Router& router)
{
    tidy_files(context);
    const auto changes = std::make_shared<BrandChanges>();
    const auto uploads = std::make_shared<Uploads>(
        context.paths.root, UploadRules{.folder = "marca-subidas",
                                        .most_open = 16,
                                        .longest_pause = std::chrono::minutes(20),
                                        .when_busy = "Espera a que terminen y vuelve a intentarlo."});
    remove_unfinished_sheets(context);
    platform::register_capabilities(context, capabilities);

    register_methods(router, changes, uploads);
}

}
