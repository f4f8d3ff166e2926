#include "evidence/services/markup.h"

#include "core/text.h"

#include <boost/algorithm/string/replace.hpp>
#include <fmt/format.h>

#include <algorithm>
#include <optional>

namespace vellamor::evidence
{

namespace
{

struct Tag {
    std::string name;
    bool is_end = false;
    std::size_t size = 0;
};

// The tag that begins there. A "<" before a figure is a sign, and so is one that nothing closes.
std::optional<Tag> tag_at(std::string_view text, std::size_t start)
{
    Tag tag;
    std::size_t at = start + 1;
    tag.is_end = at < text.size() && text[at] == '/';
    if (tag.is_end)
        ++at;
    const std::size_t end = text.find_first_of("<>", at);
    if (end == text.npos || text[end] == '<' || !text::is_plain_letter_or_digit(text[at]) ||
        text::is_digit(text[at]))
        return std::nullopt;
    tag.name = text::lower(text.substr(at, text.find_first_of(" \t\r\n/>", at) - at));
    tag.name.erase(0, tag.name.find(':') + 1);
    tag.size = end + 1 - start;
    return tag;
}

// Only these part words: "CO<sub>2</sub>" is one.
bool begins_a_line(std::string_view name)
{
    constexpr std::string_view NAMES[] = {"p",     "title", "sec", "abstract", "list", "list-item", "br",
                                          "break", "li",    "ul",  "ol",       "div",  "tr",        "td",
                                          "h1",    "h2",    "h3",  "h4",       "h5",   "h6"};
    return std::ranges::find(NAMES, name) != std::end(NAMES);
}

}

std::string raised(std::string_view text)
{
    std::u32string characters = text::to_characters(text);
    for (char32_t& character : characters) {
        const char32_t higher = text::raised(character);
        if (higher == character)
            return std::string(text);
        character = higher;
    }
    return text::from_characters(characters);
}

std::string on_one_line(std::string_view text)
{
    return text::join(text::split_white_space(text), " ");
}

std::string without_markup(std::string_view marked)
{
    // Some publishers write their tags as text.
    constexpr std::string_view WRITTEN_OUT[] = {"b",   "i", "u",  "em",     "strong", "sup",
                                                "sub", "p", "br", "italic", "bold"};
    std::string text(marked);
    if (text.find("&gt;") != text.npos)
        for (const std::string_view name : WRITTEN_OUT)
            for (const std::string_view slash : {"", "/"})
                boost::replace_all(text, fmt::format("&lt;{}{}&gt;", slash, name),
                                   fmt::format("<{}{}>", slash, name));
    std::string result;
    std::optional<std::size_t> raised_from;
    for (std::size_t at = 0; at < text.size();) {
        const auto tag = text[at] == '<' ? tag_at(text, at) : std::nullopt;
        if (!tag) {
            result += text[at++];
            continue;
        }
        at += tag->size;
        if (begins_a_line(tag->name)) {
            result += ' ';
        } else if (tag->name == "sup" && !tag->is_end) {
            raised_from = result.size();
        } else if (tag->name == "sup" && raised_from) {
            result.replace(*raised_from, result.npos, raised(result.substr(*raised_from)));
            raised_from.reset();
        }
    }
    boost::replace_all(result, "&lt;", "<");
    boost::replace_all(result, "&gt;", ">");
    boost::replace_all(result, "&amp;", "&");
    return on_one_line(result);
}

}
