#include "domain/sessions/film_form.h"

#include <fmt/format.h>

#include <cmath>

namespace vellamor::sessions
{

void take_form(Track& track, const ProbedFile& file)
{
    FilmForm form = track.film.value_or(FilmForm());
    if (const ProbedStream* picture = file.stream("video"); picture && picture->width && picture->height) {
        std::tie(track.width, track.height) = picture->shown_size();
        form.colors = picture->color_transfer;
    }
    track.film = std::move(form);
}

bool has_many_colors(const Track& track)
{
    return track.film && (track.film->colors == "arib-std-b67" || track.film->colors == "smpte2084");
}

std::string shown_picture(const Track& track, std::uint32_t highest)
{
    if (!track.film || !track.width || !track.height)
        return "null";
    std::uint32_t width = *track.width;
    std::uint32_t height = *track.height;
    if (height > highest) {
        width = 2 * static_cast<std::uint32_t>(std::lround(0.5 * width * highest / height));
        height = highest;
    }
    std::string filters = fmt::format("scale={}:{},setsar=1", width, height);
    // White is as bright as paper, and what shines brighter is still told apart. Such films have the colours
    // of BT.2020, whether or not they say so.
    if (has_many_colors(track))
        filters += fmt::format(",setparams=color_primaries=bt2020:color_trc={}:colorspace=bt2020nc,"
                               "zscale=t=linear:npl=203,format=gbrpf32le,zscale=p=bt709,"
                               "tonemap=mobius:param=0.75:desat=0,zscale=t=bt709:m=bt709:r=tv,format=yuv420p",
                               track.film->colors);
    return filters;
}

std::string heard_stream(const Track& track)
{
    return fmt::format("a:{}", track.film ? track.film->sound : 0);
}

}
