#include "editorial/documents/pdf_lines.h"

#include "core/text.h"

#include <pugixml.hpp>

#include <algorithm>
#include <array>
#include <optional>
#include <string_view>

namespace vellamor::editorial
{

namespace
{

// pdftohtml enlarges the points of a page.
constexpr double ENLARGED = 1.5;

// Where a path leads, if it is made of straight lines: each of its parts with its corners.
std::vector<std::vector<std::array<double, 2>>> straight_parts(std::string_view path)
{
    std::vector<std::vector<std::array<double, 2>>> parts;
    std::optional<double> across;
    for (const std::string_view word : text::split_white_space(path)) {
        if (word == "M") {
            parts.emplace_back();
        } else if (const auto number = text::to_number<double>(word); number && !parts.empty()) {
            if (across)
                parts.back().push_back({*across, *number});
            across = across ? std::nullopt : number;
        } else if (word != "L" && word != "Z") {
            return {};
        }
    }
    return parts;
}

// "matrix(1,0,0,-1,142.9,95)"
std::array<double, 6> matrix_of(std::string_view transform)
{
    std::array<double, 6> matrix = {1, 0, 0, 1, 0, 0};
    const std::size_t start = transform.find('(');
    if (start == transform.npos)
        return matrix;
    std::size_t index = 0;
    for (const std::string_view number :
         text::split(transform.substr(start + 1, transform.find(')') - start - 1), ','))
        if (index < matrix.size())
            matrix[index++] = text::to_number<double>(text::trim(number)).value_or(0);
    return matrix;
}

void add_lines(pugi::xml_node path, std::vector<PdfLine>& lines)
{
    constexpr double THICKEST = 3;
    constexpr double SHORTEST = 4;
    const auto [a, b, c, d, e, f] = matrix_of(path.attribute("transform").value());
    for (const auto& part : straight_parts(path.attribute("d").value())) {
        if (part.size() < 2)
            continue;
        std::vector<double> across;
        std::vector<double> down;
        for (const auto& [x, y] : part) {
            across.push_back((a * x + c * y + e) * ENLARGED);
            down.push_back((b * x + d * y + f) * ENLARGED);
        }
        const auto [left, right] = std::ranges::minmax(across);
        const auto [top, bottom] = std::ranges::minmax(down);
        if (bottom - top <= THICKEST && right - left >= SHORTEST)
            lines.push_back({left, right, (top + bottom) / 2});
    }
}

struct PathsOfPage : pugi::xml_tree_walker {
    bool for_each(pugi::xml_node& node) override
    {
        // A diagram, whose lines say nothing of the text.
        constexpr std::size_t MOST = 1000;
        if (lines.size() > MOST)
            return false;
        // The shapes of letters stand in there.
        const auto is_drawn = [&] {
            for (pugi::xml_node above = node.parent(); above; above = above.parent())
                if (const std::string_view name = above.name(); name == "defs" || name == "clipPath")
                    return false;
            return true;
        };
        if (std::string_view(node.name()) == "path" && is_drawn())
            add_lines(node, lines);
        return true;
    }

    std::vector<PdfLine> lines;
};

}

std::vector<std::vector<PdfLine>> lines_in_drawing(const std::string& svg)
{
    pugi::xml_document document;
    document.load_buffer(svg.data(), svg.size());
    const pugi::xml_node drawing = document.child("svg");
    std::vector<pugi::xml_node> pages;
    for (const pugi::xml_node page : drawing.child("pageSet").children("page"))
        pages.push_back(page);
    if (pages.empty())
        pages.push_back(drawing);
    std::vector<std::vector<PdfLine>> lines;
    for (pugi::xml_node page : pages) {
        PathsOfPage paths;
        page.traverse(paths);
        lines.push_back(std::move(paths.lines));
    }
    return lines;
}

}
