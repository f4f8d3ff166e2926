#include "domain/subtitle_script/piece_script.h"

#include "core/capitals.h"
#include "core/text.h"
#include "domain/subtitle_script/cards.h"
#include "domain/subtitle_script/emphasis.h"
#include "domain/subtitle_script/visual_style.h"
#include "domain/timeline/reading.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

namespace vellamor::subtitle_script
{

namespace
{

// How wide a letter is on average, in letter sizes.
constexpr double LETTER_WIDTH = 0.56;
constexpr double CAPITAL_WIDTH = 0.64;
// As they are drawn in a wide font: a size is that of the whole line, with what hangs below it.
constexpr double DRAWN_WIDTH = 0.46;
constexpr double DRAWN_CAPITAL_WIDTH = 0.55;

class PieceScript
{
public:
    PieceScript(const EditDecisionList& edl, const Frame& frame, const VisualIdentity& visual)
        : edl(edl), frame(frame), visual(visual), subtitles(visual.subtitle_style), width(frame.width),
          height(frame.height)
    {
        const SafeMargins margins = safe_margins(edl.aspect, frame, visual);
        margin = margins.side;
        top = margins.top;
        bottom = margins.bottom;
        usable = std::max(width - 2 * margin, 0.0);
        const double letter_width = subtitles.uppercase ? CAPITAL_WIDTH : LETTER_WIDTH;
        const double fitting = usable / (std::max<int>(subtitles.max_chars_per_line, 8) * letter_width);
        subtitle_size = std::round(
            std::max(std::min(std::clamp(subtitles.size_rel, 0.02, 0.12) * height, fitting), 12.0));
        const double drawn_width = subtitles.uppercase ? DRAWN_CAPITAL_WIDTH : DRAWN_WIDTH;
        subtitle_letters =
            static_cast<std::size_t>(std::max(std::floor(usable / (subtitle_size * drawn_width)), 1.0));
        title_size = std::min(std::round(0.058 * height), width / 14);
        lower_size = std::min(width / 22, std::max(std::round(0.03 * height), 18.0));
        citation_size = std::min(width / 30, std::max(std::round(0.021 * height), 16.0));
        subtitle_height = 0.015 * height + subtitle_size * std::max<int>(subtitles.max_lines, 1) * 1.3;
    }

    // That have room in a line of a subtitle.
    std::size_t subtitle_letters = 0;

    std::string write(bool burn_subtitles)
    {
        script = header_and_styles();
        for (const EdlTrack& track : edl.tracks) {
            if (track.hidden)
                continue;
            for (const EdlItem& item : track.items) {
                if (!item.enabled)
                    continue;
                if (const auto* subtitle = std::get_if<SubtitleItem>(&item.kind))
                    if (burn_subtitles && track.kind == EdlTrackKind::SUBTITLES)
                        add(2, item, "Sub", subtitle_text(item, *subtitle));
                if (const auto* title = std::get_if<TitleItem>(&item.kind))
                    add_title(item, *title);
                if (const auto* citation = std::get_if<CitationItem>(&item.kind))
                    add(4, item, "Cite", wrapped(citation->label, citation_size, citation_padding()));
            }
        }
        return std::move(script);
    }

private:
    struct Style {
        std::string_view name;
        std::string_view font_name;
        double size = 0;
        std::string fill;
        std::string outline_color;
        std::string back = "&H00000000";
        bool bold = false;
        bool boxed = false;
        double outline = 0;
        int alignment = 7;
        double side = 0;
        double vertical = 0;
    };

    static std::string to_line(const Style& style)
    {
        // With the last number, a line of Arabic runs from right to left up to its full stop.
        return fmt::format(
            "Style: {},{},{},{},&H000000FF,{},{},{},0,0,0,100,100,0,0,{},{},0,{},{},{},{},-1\n", style.name,
            font(style.font_name), style.size, style.fill, style.outline_color, style.back,
            style.bold ? -1 : 0, style.boxed ? 3 : 1, style.outline, style.alignment, style.side, style.side,
            style.vertical);
    }

    std::string header_and_styles() const
    {
        static constexpr std::string_view WHITE = "&H00FFFFFF";
        static constexpr std::string_view BLACK = "&H00000000";
        static constexpr std::string_view SHADE = "&H90000000";
        const auto& box = subtitles.background_color;
        const LowerThirdStyle& lower = visual.lower_third_style;
        const double subtitle_outline = std::round(std::max(subtitle_size * 0.09, 2.0));
        const double lower_outline = lower_padding();
        const double citation_outline = citation_padding();
        const bool in_middle = subtitles.position == VerticalPosition::MIDDLE;
        // Titles leave the middle to subtitles that stand there.
        const int title_alignment = in_middle ? 8 : 5;
        const double title_margin = in_middle ? std::round(0.2 * height) : 0;
        const Style styles[] = {
            {"Sub", subtitles.font, subtitle_size, color(subtitles.color),
             box ? color(*box, 0x30) : color(subtitles.outline_color), std::string(SHADE), true,
             box.has_value(), subtitle_outline, subtitle_alignment(), margin,
             subtitle_margin(box ? subtitle_outline : 0)},
            {"Title", visual.heading_font, title_size, std::string(WHITE), std::string(BLACK),
             std::string(SHADE), true, false, std::round(std::max(title_size * 0.08, 2.0)), title_alignment,
             margin, title_margin},
            {"EndCard", visual.heading_font, title_size, std::string(WHITE), "&H20101114", std::string(BLACK),
             true, true, end_card_padding(), title_alignment, margin, title_margin},
            {"Lower", lower.font, lower_size, color(lower.text_color), color(lower.bar_color),
             std::string(BLACK), false, true, lower_outline, 1, margin + lower_outline, lower_margin()},
            {"Cite", visual.body_font, citation_size, std::string(WHITE), "&H40000000", std::string(BLACK),
             false, true, citation_outline, 7, margin + citation_outline, label_margin(citation_outline)},
            {"Card", visual.body_font, lower_size, color(visual.text_color), std::string(BLACK)},
            {"Chapter", visual.heading_font, lower_size, color(text_color_on(visual.primary_color)),
             color(visual.primary_color), std::string(BLACK), true, true, lower_outline, 9,
             margin + lower_outline, label_margin(lower_outline)},
        };
        std::string text = header(frame, "ScaledBorderAndShadow: yes\nYCbCr Matrix: TV.709\n");
        for (const Style& style : styles) {
            if (style.name == "Chapter")
                text += SHAPE_STYLE;
            text += to_line(style);
        }
        return text + std::string(EVENTS);
    }

    int subtitle_alignment() const
    {
        return subtitles.position == VerticalPosition::TOP      ? 8
               : subtitles.position == VerticalPosition::MIDDLE ? 5
                                                                : 2;
    }

    // Boxes are drawn around their text, and have to stay inside the safe margin too.
    double lower_padding() const { return std::round(lower_size * 0.35); }

    double citation_padding() const { return std::round(citation_size * 0.3); }

    double end_card_padding() const { return std::round(title_size * 0.5); }

    double subtitle_margin(double padding) const
    {
        if (subtitles.position == VerticalPosition::MIDDLE)
            return 0;
        return std::max(subtitles.position == VerticalPosition::TOP ? top : bottom, margin + padding);
    }

    double lower_margin() const
    {
        const bool above_subtitles = subtitles.position == VerticalPosition::BOTTOM;
        return bottom + std::max(std::round(0.13 * height),
                                 above_subtitles ? std::ceil(subtitle_height + lower_padding()) : 0.0);
    }

    double label_margin(double padding) const
    {
        const bool below_subtitles = subtitles.position == VerticalPosition::TOP;
        return std::max(top, margin + padding) + (below_subtitles ? std::ceil(subtitle_height) : 0);
    }

    std::string start_of(const EdlItem& item) const { return time(item.timeline.start_ns); }

    std::string end_of(const EdlItem& item) const
    {
        return time(std::min(item.timeline.end_ns, std::max<std::int64_t>(edl.duration_ns, 1)));
    }

    void add(int layer, const EdlItem& item, std::string_view style, std::string_view text)
    {
        script += fmt::format("Dialogue: {},{},{},{},,0,0,0,,{}\n", layer, start_of(item), end_of(item),
                              style, text);
    }

    std::size_t characters_in_line(double size, double padding) const
    {
        return static_cast<std::size_t>(
            std::max(std::floor((usable - 2 * padding) / (size * LETTER_WIDTH)), 8.0));
    }

    // What has no room gets smaller.
    std::string wrapped(std::string_view text, double size, double padding) const
    {
        const double room = 0.4 * height;
        for (double fitting = size;; fitting = std::round(0.9 * fitting)) {
            const std::string lines = wrap(text, characters_in_line(fitting, padding));
            const auto count = static_cast<double>(std::ranges::count(lines, '\n') + 1);
            if (count * fitting <= room || fitting < 12)
                return (fitting == size ? "" : fmt::format("{{\\fs{}}}", fitting)) + escape(lines);
        }
    }

    // A line that is much too long would get so small that nobody reads it. It is parted instead.
    std::string in_readable_lines(std::string_view text) const
    {
        const std::size_t longest = subtitle_letters * 3 / 2;
        std::vector<std::string> lines;
        for (const std::string_view line : text::split(text, '\n')) {
            const auto words = text::split_white_space(line);
            std::optional<Lines> parts;
            for (const std::size_t most : {std::size_t(2), words.size()})
                if (text::length(line) > longest && !parts)
                    parts = layout_lines(words, subtitle_letters, most);
            for (std::string& part : parts.value_or(Lines{std::string(line)}))
                lines.push_back(std::move(part));
        }
        return text::join({lines.begin(), lines.end()}, "\n");
    }

    std::string subtitle_text(const EdlItem& item, const SubtitleItem& subtitle) const
    {
        const std::string text =
            in_readable_lines(subtitles.uppercase ? text::in_capitals(subtitle.text) : subtitle.text);
        const auto phrases = emphasised_phrases(edl, item.timeline);
        const std::string lines =
            phrases.empty() ? escape(text) : emphasise(text, phrases, emphasis_color(visual));
        std::size_t longest = 0;
        for (const std::string_view line : text::split(text, '\n'))
            longest = std::max(longest, text::length(line));
        if (longest <= subtitle_letters)
            return lines;
        const double share = static_cast<double>(subtitle_letters) / static_cast<double>(longest);
        return in_size(lines, std::max(std::floor(subtitle_size * share), 1.0));
    }

    // What ends an emphasis ends any other size too.
    static std::string in_size(std::string lines, double letter_size)
    {
        constexpr std::string_view END = "{\\r}";
        const std::string size = fmt::format("{{\\fs{}}}", letter_size);
        for (std::size_t end = lines.find(END); end != lines.npos;
             end = lines.find(END, end + END.size() + size.size()))
            lines.insert(end + END.size(), size);
        return size + lines;
    }

    void add_title(const EdlItem& item, const TitleItem& title)
    {
        if (title.style == "CHAPTER")
            return;
        if (title.style == "CHAPTER_LABEL")
            add(3, item, "Chapter", "{\\fad(150,150)}" + chapter_label(title.text));
        else if (title.style == "CONTEXT_CARD" || title.style == "CONTEXT_CARD_SIDE")
            add_card(item, title);
        else
            add_plain_title(item, title);
    }

    std::string chapter_label(std::string_view title) const
    {
        const std::size_t longest =
            std::min<std::size_t>(characters_in_line(lower_size, lower_padding()), 48);
        const std::string label = text::join(text::split_white_space(title), " ");
        if (text::length(label) <= longest)
            return escape(label);
        return escape(std::string(text::first_characters(label, longest - 1)) + "…");
    }

    // Cards leave the subtitles their place.
    void add_card(const EdlItem& item, const TitleItem& title)
    {
        double highest = top;
        double lowest = height - bottom;
        if (subtitles.position == VerticalPosition::BOTTOM)
            lowest -= subtitle_height;
        else if (subtitles.position == VerticalPosition::MIDDLE)
            lowest = 0.49 * height - subtitle_height / 2;
        else
            highest += subtitle_height;
        const CardForm form = title.style == "CONTEXT_CARD" ? CardForm::FULL : CardForm::SIDE;
        const CardLayout layout =
            layout_card(frame, margin, highest, lowest, form, {title.text, title.subtitle.value_or("")});
        script += card_events(start_of(item), end_of(item), frame, form, layout, visual);
    }

    void add_plain_title(const EdlItem& item, const TitleItem& title)
    {
        const bool is_lower = title.style == "LOWER_THIRD";
        const double size = is_lower ? lower_size : title_size;
        const double padding = is_lower                    ? lower_padding()
                               : title.style == "END_CARD" ? end_card_padding()
                                                           : 0;
        const bool has_subtitle = title.subtitle && !text::trim(*title.subtitle).empty();
        std::string text = wrapped(title.text, size, padding);
        if (is_lower) {
            text = "{\\b1}" + text;
            if (has_subtitle)
                text += "{\\b0}\\N" + wrapped(*title.subtitle, size, padding);
        } else if (has_subtitle) {
            const double smaller = std::round(size * 0.55);
            text += fmt::format("\\N{{\\fs{}\\b0}}{}", smaller, wrapped(*title.subtitle, smaller, padding));
        }
        add(3, item, is_lower ? "Lower" : title.style == "END_CARD" ? "EndCard" : "Title", text);
    }

    const EditDecisionList& edl;
    const Frame& frame;
    const VisualIdentity& visual;
    const SubtitleStyle& subtitles;
    const double width;
    const double height;
    double margin = 0;
    double top = 0;
    double bottom = 0;
    double usable = 0;
    double subtitle_size = 0;
    double title_size = 0;
    double lower_size = 0;
    double citation_size = 0;
    // With their distance to other texts.
    double subtitle_height = 0;
    std::string script;
};

}

SafeMargins safe_margins(AspectPreset aspect, const Frame& frame, const VisualIdentity& visual)
{
    const double margin = std::round(std::max(std::clamp(visual.safe_margin_pct, 3.0, 20.0) / 100, 0.06) *
                                     frame.shorter_side());
    if (aspect != AspectPreset::VERTICAL9X16)
        return {margin, margin, margin};
    return {margin, std::round(0.10 * frame.height), std::round(0.16 * frame.height)};
}

std::size_t letters_in_subtitle(AspectPreset aspect, const Frame& frame, const VisualIdentity& visual)
{
    return PieceScript({.aspect = aspect}, frame, visual).subtitle_letters;
}

std::string piece_script(const EditDecisionList& edl, const Frame& frame, const VisualIdentity& visual,
                         bool burn_subtitles)
{
    return PieceScript(edl, frame, visual).write(burn_subtitles);
}

}
