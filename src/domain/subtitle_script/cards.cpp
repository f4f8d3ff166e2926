#include "domain/subtitle_script/cards.h"

#include "core/text.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

namespace vellamor::subtitle_script
{

namespace
{

constexpr std::string_view FADE = "\\fad(180,180)";
constexpr std::size_t MOST_TITLE_LINES = 3;

// Line heights, in letter sizes.
constexpr double TITLE_LINE = 1.24;
constexpr double BODY_LINE = 1.32;
constexpr double BEFORE_BODY = 0.6;

std::optional<Lines> wrap_lines(std::string_view text, std::size_t longest, std::size_t most)
{
    Lines wrapped;
    for (const std::string_view paragraph : text::split(text, '\n')) {
        const auto words = text::split_white_space(paragraph);
        auto lines = layout_lines(words, longest, 2);
        if (!lines)
            lines = layout_lines(words, longest, 8);
        if (!lines)
            return {};
        wrapped.insert(wrapped.end(), lines->begin(), lines->end());
    }
    return wrapped.size() > most ? std::nullopt : std::optional(std::move(wrapped));
}

std::size_t characters_in(double width, double letter_size)
{
    return static_cast<std::size_t>(std::max(std::floor(width / (0.53 * letter_size)), 6.0));
}

Lines one_line(std::string_view text, std::size_t longest)
{
    std::string line = text::join(text::split_white_space(text), " ");
    line = text::first_characters(line, longest);
    return line.empty() ? Lines() : Lines{line};
}

}

CardLayout layout_card(const Frame& frame, double margin, double top, double bottom, CardForm form,
                       const CardText& text)
{
    const double frame_width = frame.width;
    const double frame_height = frame.height;
    const bool is_side = form == CardForm::SIDE;
    const bool beside = is_side && frame.is_landscape();
    const double usable = frame_width - 2 * margin;
    const double width = is_side ? (beside ? std::min(0.32 * frame_width, usable) : usable)
                                 : std::min(0.84 * frame_width, usable);
    const double left = beside ? frame_width - margin - width : (frame_width - width) / 2;
    const double available = std::max(bottom - top, 0.2 * frame_height);
    double size = is_side ? std::min(0.034 * frame_height, frame_width / 26)
                          : std::min(0.05 * frame_height, frame_width / 17);

    for (int attempt = 0; attempt < 10; ++attempt, size *= 0.9) {
        const double body_size = std::round((is_side ? 0.74 : 0.62) * size);
        const double padding = std::round(0.7 * size);
        const double bar_width = std::max(std::round(0.22 * size), 4.0);
        const double text_width = width - 3.2 * padding - bar_width;
        auto title = wrap_lines(text.title, characters_in(text_width, size), MOST_TITLE_LINES);
        auto body = wrap_lines(text.body, characters_in(text_width, body_size), is_side ? 6 : 4);
        if (!title || !body)
            continue;
        const double height = static_cast<double>(title->size()) * size * TITLE_LINE + 2 * padding +
                              (body->empty() ? 0 : BEFORE_BODY * body_size) +
                              static_cast<double>(body->size()) * body_size * BODY_LINE;
        if (height > available)
            continue;
        const double y = std::round(
            top + (is_side ? std::min(0.075 * frame_height, available - height) : (available - height) / 2));
        const double x = std::round(left);
        return {std::move(*title), std::move(*body), {x, y, x + std::round(width), y + std::round(height)},
                padding,           bar_width,        std::round(size),
                body_size};
    }
    size = std::max(std::round(size), 12.0);
    const double x = std::round(left);
    return {one_line(text.title, 40),
            one_line(text.body, 60),
            {x, std::round(top), x + std::round(width), std::round(top + available)},
            std::round(0.7 * size),
            4,
            size,
            std::round(0.7 * size)};
}

std::string card_events(const std::string& start, const std::string& end, const Frame& frame, CardForm form,
                        const CardLayout& layout, const VisualIdentity& visual)
{
    const double padding = layout.padding;
    const double left = layout.box.left;
    const bool is_full = form == CardForm::FULL;
    const Box background =
        is_full ? Box{0, 0, static_cast<double>(frame.width), static_cast<double>(frame.height)} : layout.box;
    const Box bar = {left + 0.8 * padding, layout.box.top + padding, left + 0.8 * padding + layout.bar_width,
                     layout.box.bottom - padding};
    std::string events =
        shape(0, start, end, visual.background_color, is_full ? 0 : 20, FADE, rectangle(background)) +
        shape(1, start, end, visual.primary_color, 0, FADE, rectangle(bar));

    double row = layout.box.top + padding;
    const auto write = [&](const Lines& lines, const std::string& font_name, double size, int bold,
                           double height) {
        for (const std::string& line : lines) {
            events +=
                fmt::format("Dialogue: 1,{},{},Card,,0,0,0,,{{\\an7\\pos({:.0f},{:.0f})\\fn{}\\fs{:.0f}\\b{}"
                            "\\1c{}&{}}}{}\n",
                            start, end, std::round(left + 1.6 * padding + layout.bar_width), row,
                            font(font_name), size, bold, inline_color(visual.text_color), FADE, escape(line));
            row += height * size;
        }
    };
    write(layout.title, visual.heading_font, layout.title_size, 1, TITLE_LINE);
    row += BEFORE_BODY * layout.body_size;
    write(layout.body, visual.body_font, layout.body_size, 0, BODY_LINE);
    return events;
}

}
