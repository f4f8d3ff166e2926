#include "media/edls/palette.h"

#include "core/error.h"
#include "domain/ass/piece_script.h"
#include "domain/ass/visual_style.h"

namespace vellamor::media
{

VideoPalette video_palette(AppContext& context)
{
    const auto [visual, from_brand] = context.database.write(ass::author_style);
    return {.from_brand = from_brand,
            .accent = visual.primary_color,
            .card_background = visual.background_color,
            .card_text = visual.text_color,
            .chapter_text = std::string(ass::text_color_on(visual.primary_color)),
            .emphasis = ass::emphasis_color(visual),
            .subtitle_text = visual.subtitle_style.color,
            .subtitle_background = visual.subtitle_style.background_color,
            .lower_third_text = visual.lower_third_style.text_color,
            .lower_third_bar = visual.lower_third_style.bar_color};
}

std::string preview_texts(AppContext& context, const PreviewTextsArgs& args)
{
    const ass::Frame frame = {args.edl.width, args.edl.height};
    if (frame.shorter_side() < 16)
        throw AppError(ErrorCode::INVALID_INPUT, "El tamaño de la pieza no es válido.");
    return ass::piece_script(args.edl, frame, context.database.write(ass::author_style).visual,
                             args.edl.burn_subtitles);
}

}
