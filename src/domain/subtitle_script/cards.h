#pragma once

#include "domain/records/visual_identity.h"
#include "domain/subtitle_script/line_layout.h"
#include "domain/subtitle_script/writing.h"

namespace vellamor::subtitle_script
{

// A card fills the frame, or stands at its side.
enum class CardForm { FULL, SIDE };

struct CardText {
    std::string title;
    std::string body;
};

struct CardLayout {
    Lines title;
    Lines body;
    Box box;
    double padding = 0;
    double bar_width = 0;
    double title_size = 0;
    double body_size = 0;
};

// Between the top and the bottom, in letters as large as the text allows.
CardLayout layout_card(const Frame& frame, double margin, double top, double bottom, CardForm form,
                       const CardText& text);

std::string card_events(const std::string& start, const std::string& end, const Frame& frame, CardForm form,
                        const CardLayout& layout, const VisualIdentity& visual);

}
