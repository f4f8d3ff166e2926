#include "core/svg.h"

#include "core/text.h"

#include <pugixml.hpp>

#include <algorithm>

namespace vellamor
{

namespace
{

std::string local_name(std::string_view name)
{
    return text::lower(name.substr(name.find(':') + 1));
}

bool is_inside(std::string_view address)
{
    constexpr std::string_view PICTURES[] = {"data:image/png", "data:image/jpeg", "data:image/webp",
                                             "data:image/gif"};
    return address.empty() || address.starts_with('#') ||
           std::ranges::any_of(PICTURES, [&](std::string_view type) { return address.starts_with(type); });
}

// A backslash can stand for any letter.
bool is_harmless_style(std::string_view style)
{
    constexpr std::string_view ADDRESS = "url(";
    if (style.find('\\') != style.npos || style.find("@import") != style.npos)
        return false;
    for (std::size_t place = 0; (place = style.find(ADDRESS, place)) != style.npos;) {
        place += ADDRESS.size();
        std::string_view address = style.substr(place);
        address.remove_prefix(std::min(address.find_first_not_of("\"'"), address.size()));
        if (!is_inside(address))
            return false;
    }
    return true;
}

bool is_harmless(const pugi::xml_attribute& attribute)
{
    constexpr std::string_view ADDRESSES[] = {"href", "src", "base"};
    // Elements of a web page do more than draw.
    constexpr std::string_view WEB_PAGE = "http://www.w3.org/1999/xhtml";
    const std::string name = local_name(attribute.name());
    const std::string value = condensed(attribute.value());
    // Handlers and styles have no prefix; programs keep notes of their own under theirs.
    const bool has_prefix = std::string_view(attribute.name()).find(':') != std::string_view::npos;
    return value != WEB_PAGE && value.find("javascript:") == value.npos &&
           (std::ranges::find(ADDRESSES, name) == std::end(ADDRESSES) || is_inside(value)) &&
           (has_prefix || (!name.starts_with("on") && is_harmless_style(value)));
}

bool is_harmless_element(const pugi::xml_node& element)
{
    constexpr std::string_view ACTIVE[] = {"script", "foreignobject", "iframe",  "embed",   "object",
                                           "audio",  "video",         "handler", "listener"};
    if (std::ranges::find(ACTIVE, local_name(element.name())) != std::end(ACTIVE))
        return false;
    for (const pugi::xml_attribute attribute : element.attributes())
        if (!is_harmless(attribute))
            return false;
    return true;
}

bool is_harmless(const pugi::xml_node& node)
{
    switch (node.type()) {
    case pugi::node_element:
        return is_harmless_element(node);
    case pugi::node_pcdata:
    case pugi::node_cdata:
        return local_name(node.parent().name()) != "style" || is_harmless_style(condensed(node.value()));
    case pugi::node_doctype:
        // It can declare what is nowhere to be seen in the text.
        return std::string_view(node.value()).find('[') == std::string_view::npos;
    case pugi::node_pi:
        return local_name(node.name()) != "xml-stylesheet";
    default:
        return true;
    }
}

struct Judge : pugi::xml_tree_walker {
    bool for_each(pugi::xml_node& node) override { return is_harmless(node); }
};

// No XML has these, and readers disagree about what follows them.
bool has_control_characters(std::string_view text)
{
    return std::ranges::any_of(text, [](char character) {
        return static_cast<unsigned char>(character) < ' ' && character != '\t' && character != '\n' &&
               character != '\r';
    });
}

}

std::string condensed(std::string_view value)
{
    std::string letters = text::lower(value);
    std::erase_if(letters, [](char letter) { return static_cast<unsigned char>(letter) <= ' '; });
    return letters;
}

std::string escape_xml(std::string_view text)
{
    std::string result;
    for (const char letter : text) {
        if (letter == '&')
            result += "&amp;";
        else if (letter == '<')
            result += "&lt;";
        else if (letter == '>')
            result += "&gt;";
        else if (letter == '"')
            result += "&quot;";
        else
            result += letter;
    }
    return result;
}

std::unique_ptr<pugi::xml_document> read_svg(std::string_view bytes)
{
    auto document = std::make_unique<pugi::xml_document>();
    if (has_control_characters(bytes) || text::valid_utf8(bytes) != bytes ||
        !document->load_buffer(bytes.data(), bytes.size(), pugi::parse_full, pugi::encoding_utf8) ||
        local_name(document->document_element().name()) != "svg")
        return nullptr;
    return document;
}

SvgContent judge_svg(std::string_view bytes)
{
    const auto document = read_svg(bytes);
    if (!document)
        return SvgContent::NONE;
    Judge judge;
    return document->traverse(judge) ? SvgContent::DRAWING : SvgContent::ACTIVE;
}

}
