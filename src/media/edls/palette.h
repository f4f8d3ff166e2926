#pragma once

#include "core/context.h"
#include "domain/records/edls.h"

namespace vellamor::media
{

// The colours in which the texts of a piece are drawn, so that the page can show them alike.
struct VideoPalette {
    bool from_brand = false;
    std::string accent;
    std::string card_background;
    std::string card_text;
    std::string chapter_text;
    std::string emphasis;
    std::string subtitle_text;
    std::optional<std::string> subtitle_background;
    std::string lower_third_text;
    std::string lower_third_bar;
};
RECORD(VideoPalette, from_brand, accent, card_background, card_text, chapter_text, emphasis, subtitle_text,
       subtitle_background, lower_third_text, lower_third_bar)

VideoPalette video_palette(AppContext& context);

struct SubtitleRoomArgs {
    AspectPreset aspect{};
    std::uint32_t width = 0;
    std::uint32_t height = 0;
};
RECORD(SubtitleRoomArgs, aspect, width, height)

// How many letters a line of a subtitle may have before it is drawn smaller.
std::uint32_t subtitle_room(AppContext& context, const SubtitleRoomArgs& args);

struct PreviewTextsArgs {
    EditDecisionList edl;
};
RECORD(PreviewTextsArgs, edl)

// The script by which a render draws the texts of the list, which need not be stored. The page draws its
// picture from it too, so that both break lines alike.
std::string preview_texts(AppContext& context, const PreviewTextsArgs& args);

}
