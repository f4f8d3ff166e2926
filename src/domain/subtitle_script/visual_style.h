#pragma once

#include "core/store/database.h"
#include "domain/records/visual_identity.h"

namespace vellamor::subtitle_script
{

// For authors who have none yet.
const VisualIdentity& default_visual_identity();

struct AuthorStyle {
    VisualIdentity visual;
    bool from_brand = false;
};

AuthorStyle author_style(Transaction& transaction);

// Text that can be read on the colour.
std::string_view text_color_on(std::string_view background);
// The first of the brand's colours that stands out from the subtitles.
std::string emphasis_color(const VisualIdentity& visual);

}
