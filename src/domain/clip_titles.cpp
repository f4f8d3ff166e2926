#include "domain/clip_titles.h"

#include <algorithm>

namespace vellamor::clips
{

void give_title(ClipCandidate& clip, std::string title)
{
    if (!clip.given_titles)
        clip.given_titles.emplace();
    clip.given_titles->push_back(title);
    clip.title = std::move(title);
}

std::optional<std::string> newer_title(const ClipCandidate& clip, const std::string& title)
{
    if (!clip.given_titles || std::ranges::find(*clip.given_titles, title) == clip.given_titles->end() ||
        clip.given_titles->back() == title)
        return {};
    return clip.given_titles->back();
}

}
