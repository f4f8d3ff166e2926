#pragma once

#include "media/render/layers.h"

namespace vellamor::media
{

// The picture of a layer without what the masks hide. They lie on the pictures
// rather than on the frame: each format shows other parts of a picture, and a crossfade shows some of it
// while its mask has ended already.
std::string hide_masked(GraphWriter& writer, const Draft& draft, const Layer& layer,
                        const std::string& picture);

}
