#include "brand/component.h"

#include "brand/files.h"
#include "brand/imports.h"
#include "brand/kit/derivation.h"
#include "brand/kit/proposals.h"
#include "brand/kit/storage.h"
#include "brand/sheets/sheets.h"
#include "brand/video/frame.h"
#include "core/platform.h"
#include "core/process/tools.h"

namespace vellamor::brand
{

namespace
{

struct SeedArg {
    std::string seed;
};
RECORD(SeedArg, seed)

std::vector<Capability> capabilities()
{
    const bool has_ffmpeg = find_tool("ffmpeg").has_value();
    return {
        {
            .id = "brand.identity",
            .label = "Identidad de marca",
            .availability = Availability::AVAILABLE,
            .note =
                "Paleta con contraste WCAG medido, parejas IBM Plex, monograma SVG generado en este equipo y "
                "hoja de marca (PDF, SVG, PNG y tokens). No se comprueba la disponibilidad registral.",
            .implementation = "FreeType + pdf-lib",
        },
        {
            .id = "brand.exact_frame",
            .label = "Fotograma real de subtítulos y rótulo",
            .availability = has_ffmpeg ? Availability::AVAILABLE : Availability::MISSING_REQUIREMENT,
            .note = has_ffmpeg
                        ? "La muestra se quema con FFmpeg/libass, igual que una exportación de Montaje."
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
    register_uploads(router, "brand", uploads);
    register_imports(router, changes, uploads);
    register_sheets(context, router, uploads);
    platform::register_capabilities(context, capabilities);

    router.add("brand.get", brand_state);
    router.add("brand.save", [changes](AppContext& context, const SaveArgs& args) {
        return save(context, *changes, args);
    });
    router.add("brand.undo", [changes](AppContext& context) { return undo(context, *changes); });
    router.add("brand.restore", [changes](AppContext& context, const VersionArg& args) {
        return restore(context, *changes, args);
    });
    router.add("brand.history", history);
    router.add("brand.derive",
               [](AppContext& context, const KitArg& args) { return derive(context, args.kit); });
    router.add("brand.proposals",
               [](AppContext&, const SeedArg& args) { return propose_palettes(args.seed); });
    router.add("brand.video_frame", video_frame);
}

}
