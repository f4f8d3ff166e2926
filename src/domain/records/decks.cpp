#include "domain/records/decks.h"

#include "core/store/document_kind.h"
#include "core/text.h"
#include "domain/records/kinds.h"

namespace vellamor
{

namespace
{

class TextReader
{
public:
    void operator()(const TitleElement& title) { add(title.text); }

    void operator()(const TextElement& text) { add(text.text); }

    void operator()(const BulletsElement& bullets) { add_all(bullets.items); }

    void operator()(const FigureElement& figure)
    {
        add(figure.alt, TextRole::DESCRIPTION);
        add(figure.caption);
    }

    void operator()(const TableElement& table)
    {
        for (const auto& row : table.rows)
            add_all(row);
        add(table.caption);
    }

    void operator()(const QuoteElement& quote)
    {
        add(quote.text);
        add(quote.attribution, TextRole::LABEL);
    }

    void operator()(const ChartElement& chart)
    {
        add(chart.title);
        add_all(chart.categories, TextRole::LABEL);
        for (const ChartSeries& series : chart.series)
            add(series.name, TextRole::LABEL);
        add(chart.unit, TextRole::LABEL);
        add(chart.data_source_note, TextRole::LABEL);
    }

    void operator()(const CalloutElement& callout)
    {
        add(callout.label, TextRole::LABEL);
        add(callout.text);
    }

    void operator()(const BibliographyElement& bibliography) { add(bibliography.title, TextRole::LABEL); }

    void operator()(const ConflictsElement& conflicts) { add(conflicts.title, TextRole::LABEL); }

    void operator()(const ShapeElement&) {}

    std::vector<ElementText> texts;

private:
    void add(std::string_view text, TextRole role = TextRole::STATEMENT) { texts.push_back({text, role}); }

    void add_all(const std::vector<std::string>& all, TextRole role = TextRole::STATEMENT)
    {
        for (const std::string& text : all)
            add(text, role);
    }
};

}

std::vector<ElementText> texts_of(const ElementContent& content)
{
    TextReader reader;
    std::visit(reader, content);
    return std::move(reader.texts);
}

std::vector<std::string> cited_by(const ElementContent& content)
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

std::string plain_text(const Deck& deck)
{
    std::vector<std::string_view> lines;
    const auto add = [&](std::string_view text) {
        if (const auto line = text::trim(text); !line.empty())
            lines.push_back(line);
    };
    add(deck.title);
    add(deck.theme.footer_text);
    for (const Slide& slide : deck.slides) {
        add(slide.notes);
        for (const SlideElement& element : slide.elements)
            for (const ElementText& text : texts_of(element.content))
                add(text.text);
    }
    return text::join(lines, "\n");
}

const store::DocumentKind& document_kind(const Deck*)
{
    static const store::DocumentKind kind = store::describe<Deck>({
        .table = "decks",
        .entity = EntityKind::DECK,
        .plural = "",
        .keys = {"project_id", "title", "kind", "revision", "piece_id"},
        .called = "mazo de láminas",
        .belongs_to = {{"project_id", EntityKind::PROJECT}},
        .details = {{"deck_exports", "deck_id", {"path"}}},
        .paths = {"theme.logo_path", "slides.elements.content.image_path"},
        .index_entry =
            [](const Deck& deck) {
                return projects::IndexEntry{
                    .title = deck.title, .body = plain_text(deck), .project_id = deck.project_id};
            },
    });
    return kind;
}

const store::DocumentKind& document_kind(const DeckTemplate*)
{
    static const store::DocumentKind kind = store::describe<DeckTemplate>({
        .table = "deck_templates",
        .entity = EntityKind::DECK_TEMPLATE,
        .plural = "",
        .in_columns = true,
        .called = "plantilla",
        .paths = {"data.theme.logo_path", "data.slides.elements.content.image_path"},
    });
    return kind;
}

}
