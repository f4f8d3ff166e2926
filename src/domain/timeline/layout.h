#pragma once

#include "domain/records/edls.h"
#include "domain/records/frame.h"

// How the recorded pictures of a piece stand in its frame before anybody moves them. The page works it out in
// the same way (ui/src/views/montaje/list); cases.json holds both to it.
namespace vellamor::timeline
{

struct Look {
    std::optional<NormRect> placement;
    MediaShape shape = MediaShape::RECTANGLE;
};

struct Layout {
    Look screen;
    Look camera;
    Frame frame;
};

// Without a recorded screen the camera fills the frame.
Layout layout(const Frame& frame, const std::optional<Frame>& screen);

// Where a picture stands that is seen as a whole, with bars beside it.
NormRect whole_in(const Frame& frame, const Frame& source);

// The picture in another frame. One that is seen as a whole stays whole there; what the user has placed
// otherwise stays as it is.
MediaItem laid_out_anew(MediaItem media, EdlTrackKind track, const Frame& source, const Layout& before,
                        const Layout& after);

}
