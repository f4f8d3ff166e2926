#pragma once

#include "core/grey_picture.h"
#include "privacy/scanner.h"

#include <deque>
#include <memory>

namespace vellamor::privacy
{

// Follows places of a video by their looks: from the picture in which they were read through those after it
// and before it, until they are gone.
class FollowedPlaces
{
public:
    struct Place {
        // Whatever the caller knows it by.
        std::size_t id = 0;
        NormRect rect;
    };

    // Where one thing was in each picture that showed it, and all the places in which it was read.
    struct Path {
        std::vector<std::size_t> ids;
        std::vector<FrameTrackPoint> points;
        // Nobody knows when it came: the pictures before it weren't looked at.
        bool was_before = false;
        // It is still there in the last picture.
        bool goes_on = false;
    };

    FollowedPlaces();
    ~FollowedPlaces();

    // Every picture in its order, with what was read in it.
    void add(std::int64_t at_ns, const GreyPicture& picture, const std::vector<Place>& read);

    // Once all were added.
    std::vector<Path> paths();

private:
    struct Look;
    struct Followed;

    void follow(std::vector<Followed*> places, const Look& look, std::int64_t elapsed_ns) const;
    void begin(const std::vector<Place>& read);

    // The last ones, since what is read for the first time was there before.
    std::deque<std::shared_ptr<const Look>> looks;
    std::vector<Followed> followed;
    std::vector<Path> ended;
};

// The same path with as few points as tell it: between two of them it moves evenly.
std::vector<FrameTrackPoint> simplified(const std::vector<FrameTrackPoint>& points);

}
