#include "core/svg.h"

#include "core/error.h"
#include "core/text.h"

#include <pugixml.hpp>

#include <algorithm>
#include <unordered_map>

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
           (has_prefix || (!name.starts_with("on") && is_harmless_style(value) &&
                           (is_plain_text(name) || calls_only_known(attribute.value()))));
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
        return local_name(node.parent().name()) != "style" ||
               (is_harmless_style(condensed(node.value())) && calls_only_known(node.value()));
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

AppError too_complex()
{
    return AppError::invalid_input("El SVG es demasiado complejo y no se importa.");
}

// Of a path or a polygon: each takes as long to draw as a small element. "1.5.5-3" are three numbers.
std::uint64_t points_in(std::string_view drawing)
{
    std::uint64_t numbers = 0;
    bool is_inside = false;
    bool has_point = false;
    for (const char letter : drawing) {
        const bool is_digit = letter >= '0' && letter <= '9';
        const bool begins = (is_digit && !is_inside) || (letter == '.' && (!is_inside || has_point));
        numbers += begins;
        has_point = letter == '.' || (has_point && is_digit);
        is_inside = is_digit || letter == '.';
    }
    return numbers / 2;
}

// How many elements are drawn in the end: what is defined once can be used again and again, also by what is
// used itself.
class DrawnElements
{
public:
    explicit DrawnElements(const pugi::xml_node& root) { find_ids(root); }

    std::uint64_t count(const pugi::xml_node& element, int level = 0)
    {
        constexpr int MOST_LEVELS = 256;
        constexpr std::uint64_t MOST_ELEMENTS = 50000;
        constexpr std::uint64_t UNKNOWN = 0;
        // A filter looks at every pixel.
        constexpr std::uint64_t FILTER = 500;
        // The engine looks at a line's letters again and again.
        constexpr std::uint64_t LETTER = 20;
        if (level > MOST_LEVELS)
            throw too_complex();
        const auto [known, is_new] = counts.emplace(element.internal_object(), UNKNOWN);
        // What uses itself is not drawn.
        if (!is_new)
            return known->second;
        std::uint64_t count = std::string_view(element.name()).find("fe") == 0 ? FILTER : 1;
        const auto add = [&](std::uint64_t more) {
            count += more;
            if (count > MOST_ELEMENTS)
                throw too_complex();
        };
        add(points_in(element.attribute("d").value()) + points_in(element.attribute("points").value()));
        for (const pugi::xml_node child : element.children())
            if (child.type() == pugi::node_element)
                add(this->count(child, level + 1));
            else if (local_name(element.name()) == "text" || local_name(element.name()) == "tspan")
                add(LETTER * std::string_view(child.value()).size());
        for (const pugi::xml_attribute attribute : element.attributes())
            if (const auto used = by_id.find(reference(attribute)); used != by_id.end())
                add(this->count(used->second, level + 1));
        counts[element.internal_object()] = count;
        return count;
    }

private:
    void find_ids(const pugi::xml_node& root)
    {
        struct Walker : pugi::xml_tree_walker {
            std::unordered_map<std::string, pugi::xml_node>* found = nullptr;

            bool for_each(pugi::xml_node& node) override
            {
                if (const auto id = node.attribute("id"))
                    found->emplace(id.value(), node);
                return true;
            }
        } walker;

        walker.found = &by_id;
        pugi::xml_node(root).traverse(walker);
    }

    // The id that "#a" or "url(#a)" names.
    static std::string reference(const pugi::xml_attribute& attribute)
    {
        const std::string_view value = attribute.value();
        const bool is_address = local_name(attribute.name()) == "href";
        const auto begin = is_address ? value.find('#') : value.find("url(");
        const auto hash = begin == value.npos ? begin : value.find('#', begin);
        if (hash == value.npos)
            return "";
        const std::string_view rest = value.substr(hash + 1);
        return std::string(is_address ? text::trim(rest) : rest.substr(0, rest.find_first_of("\"') ")));
    }

    std::unordered_map<std::string, pugi::xml_node> by_id;
    std::unordered_map<const void*, std::uint64_t> counts;
};

}

std::string condensed(std::string_view value)
{
    std::string letters = text::lower(value);
    std::erase_if(letters, [](char letter) { return static_cast<unsigned char>(letter) <= ' '; });
    return letters;
}

bool calls_only_known(std::string_view style)
{
    constexpr std::string_view KNOWN[] = {
        "url",        "rgb",          "rgba",     "hsl",         "hsla",      "hwb",        "lab",
        "lch",        "oklab",        "oklch",    "color",       "color-mix", "calc",       "min",
        "max",        "clamp",        "var",      "translate",   "rotate",    "scale",      "skew",
        "translatex", "translatey",   "scalex",   "scaley",      "skewx",     "skewy",      "matrix",
        "blur",       "brightness",   "contrast", "drop-shadow", "grayscale", "hue-rotate", "invert",
        "opacity",    "sepia",        "saturate", "polygon",     "circle",    "ellipse",    "inset",
        "path",       "cubic-bezier", "steps",    "not",         "nth-child", "nth-of-type"};
    const std::string text = text::lower(style);
    for (std::size_t place = 0; (place = text.find('(', place)) != text.npos; ++place) {
        const auto before =
            text.find_last_not_of("abcdefghijklmnopqrstuvwxyz0123456789-_", place - (place > 0));
        const std::size_t begin = before == text.npos ? 0 : before + 1;
        if (begin < place && std::ranges::find(KNOWN, text.substr(begin, place - begin)) == std::end(KNOWN))
            return false;
    }
    return true;
}

bool is_plain_text(std::string_view attribute)
{
    constexpr std::string_view TEXTS[] = {"id", "class", "name", "title", "lang", "version"};
    return std::ranges::find(TEXTS, attribute) != std::end(TEXTS) || attribute.starts_with("aria-") ||
           attribute.starts_with("data-");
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

void require_drawable(const pugi::xml_document& document)
{
    const pugi::xml_node root = document.document_element();
    DrawnElements(root).count(root);
}

SvgContent judge_svg(std::string_view bytes)
{
    const auto document = read_svg(bytes);
    if (!document)
        return SvgContent::NONE;
    Judge judge;
    if (!document->traverse(judge))
        return SvgContent::ACTIVE;
    require_drawable(*document);
    return SvgContent::DRAWING;
}

}
