#include "slides/decks/contents.h"

#include "core/json.h"
#include "core/text.h"

#include <fmt/format.h>

namespace vellamor::slides
{

namespace
{

std::vector<std::string> sources_of(const ElementContent& content)
{
    const auto one = [](const std::optional<std::string>& id) {
        return id ? std::vector{*id} : std::vector<std::string>();
    };
    if (const auto* quote = std::get_if<QuoteElement>(&content))
        return one(quote->source_id);
    if (const auto* chart = std::get_if<ChartElement>(&content))
        return one(chart->source_id);
    if (const auto* bibliography = std::get_if<BibliographyElement>(&content))
        return bibliography->source_ids;
    return {};
}

}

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

std::vector<DeckTextElement> statements(const Deck& deck)
{
    std::vector<DeckTextElement> found;
    std::uint32_t number = 0;
    for (const Slide& slide : deck.slides) {
        if (slide.hidden)
            continue;
        ++number;
        const auto add = [&](std::string_view element_id, std::string_view text,
                             std::vector<std::string> source_ids) {
            if (const auto trimmed = text::trim(text); !trimmed.empty())
                found.push_back({.slide_id = slide.id,
                                 .slide_number = number,
                                 .element_id = std::string(element_id),
                                 .text = std::string(trimmed),
                                 .source_ids = std::move(source_ids)});
        };
        for (const SlideElement& element : slide.elements)
            for (const ElementText& text : texts_of(element.content))
                if (text.is_statement)
                    add(element.id, text.text, sources_of(element.content));
        add("notas", slide.notes, {});
    }
    return found;
}

std::vector<std::string> cited_sources(const Deck& deck)
{
    std::vector<std::string> cited;
    for (const Slide& slide : deck.slides)
        for (const SlideElement& element : slide.elements)
            for (const std::string& id : sources_of(element.content))
                if (!slide.hidden && std::ranges::find(cited, id) == cited.end())
                    cited.push_back(id);
    return cited;
}

std::string text_to_scan(const Deck& deck)
{
    std::string text = plain_text(deck);
    for (const Slide& slide : deck.slides)
        if (const auto name = text::trim(slide.name); !name.empty())
            text.append("\n").append(name);
    // On a slide, a number reads the same with and without them.
    return text::visible(text);
}

std::string signed_content(const Deck& deck)
{
    return fmt::format("[{},{},{},{},{},{}]", to_json(deck.id), to_json(deck.title), to_json(deck.kind),
                       to_json(deck.format), to_json(deck.theme), to_json(deck.slides));
}

}
