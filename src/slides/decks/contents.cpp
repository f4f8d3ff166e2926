#include "slides/decks/contents.h"

#include <algorithm>

namespace vellamor::slides
{

std::vector<std::string> picture_paths(const Deck& deck)
{
    std::vector<std::string> paths;
    if (deck.theme.logo_path)
        paths.push_back(*deck.theme.logo_path);
    for (const Slide& slide : deck.slides)
        for (const SlideElement& element : slide.elements)
            if (const auto* figure = std::get_if<FigureElement>(&element.content);
                figure && figure->image_path)
                paths.push_back(*figure->image_path);
    return paths;
}

std::vector<std::string> cited_sources(const Deck& deck)
{
    std::vector<std::string> cited;
    for (const Slide& slide : deck.slides)
        for (const SlideElement& element : slide.elements)
            for (const std::string& id : cited_by(element.content))
                if (!slide.hidden && std::ranges::find(cited, id) == cited.end())
                    cited.push_back(id);
    return cited;
}

}
