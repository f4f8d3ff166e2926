#include "media/edls/palette.h"

#include "core/error.h"
#include "domain/subtitle_script/piece_script.h"
#include "domain/subtitle_script/visual_style.h"

namespace vellamor::media
{

VideoPalette video_palette(AppContext& context)
{
    const auto [visual, from_brand] = context.database.write(subtitle_script::author_style);
    return {.from_brand = from_brand,
            .accent = visual.primary_color,
            .card_background = visual.background_color,
            .card_text = visual.text_color,
            .chapter_text = std::string(subtitle_script::text_color_on(visual.primary_color)),
            .emphasis = subtitle_script::emphasis_color(visual),
            .subtitle_text = visual.subtitle_style.color,
            .subtitle_background = visual.subtitle_style.background_color,
            .lower_third_text = visual.lower_third_style.text_color,
            .lower_third_bar = visual.lower_third_style.bar_color};
}

std::uint32_t subtitle_room(AppContext& context, const SubtitleRoomArgs& args)
{
    return static_cast<std::uint32_t>(
        subtitle_script::letters_in_subtitle(args.aspect, {args.width, args.height},
                                             context.database.write(subtitle_script::author_style).visual));
}

std::string preview_texts(AppContext& context, const PreviewTextsArgs& args)
{
    const Frame frame = {args.edl.width, args.edl.height};
    if (frame.shorter_side() < 16)
        throw AppError(ErrorCode::INVALID_INPUT, "El tamaño de la pieza no es válido.");
    return subtitle_script::piece_script(args.edl, frame,
                                         context.database.write(subtitle_script::author_style).visual,
                                         args.edl.burn_subtitles);
}

}
