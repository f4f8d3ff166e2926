#include "brand/logos/import_checks.h"

#include "core/error.h"
#include "core/svg.h"
#include "core/text.h"
#include "core/whole_picture.h"
#include "domain/wording.h"

#include <fmt/format.h>
#include <pugixml.hpp>

#include <algorithm>
#include <cmath>
#include <set>

namespace vellamor::brand
{

namespace
{

using namespace std::string_view_literals;

constexpr std::string_view SVG = "http://www.w3.org/2000/svg";
constexpr std::string_view XLINK = "http://www.w3.org/1999/xlink";
constexpr int MOST_LEVELS = 64;

constexpr std::string_view ALLOWED[] = {
    "svg",
    "g",
    "defs",
    "symbol",
    "use",
    "path",
    "rect",
    "circle",
    "ellipse",
    "line",
    "polyline",
    "polygon",
    "text",
    "tspan",
    "linearGradient",
    "radialGradient",
    "stop",
    "clipPath",
    "mask",
    "pattern",
    "title",
    "desc",
    "style",
    "filter",
    "feGaussianBlur",
    "feOffset",
    "feMerge",
    "feMergeNode",
    "feColorMatrix",
    "feComposite",
    "feFlood",
    "feBlend",
    "feDropShadow",
    "feComponentTransfer",
    "feFuncR",
    "feFuncG",
    "feFuncB",
    "feFuncA",
    "feMorphology",
    "marker",
    "a",
    "switch",
    "feTurbulence",
    "feDisplacementMap",
};
constexpr std::string_view DRAWN[] = {"use",   "path",   "rect",    "line",    "text",
                                      "tspan", "circle", "ellipse", "polygon", "polyline"};
constexpr std::string_view WITH_TEXT[] = {"title", "desc", "text", "tspan", "style"};
constexpr std::string_view EXTERNAL[] = {"audio", "video", "iframe", "foreignObject"};

bool is_one_of(std::span<const std::string_view> names, std::string_view name)
{
    return std::ranges::find(names, name) != names.end();
}

AppError no_logo()
{
    return AppError::invalid_input("El archivo no es un SVG válido ni un PNG.")
        .with_recovery("Exporta el logotipo como SVG plano (sin efectos incrustados) o como PNG.");
}

AppError too_deep()
{
    return AppError::invalid_input("El SVG tiene demasiados niveles anidados y no se importa.");
}

// "svg:path" is a path if its prefix stands for SVG there.
struct Name {
    std::string_view prefix;
    std::string_view local;
};

Name split_name(std::string_view name)
{
    const auto colon = name.find(':');
    return colon == name.npos ? Name{"", name} : Name{name.substr(0, colon), name.substr(colon + 1)};
}

std::string_view space_of(pugi::xml_node node, std::string_view prefix)
{
    const std::string declaration = prefix.empty() ? "xmlns" : fmt::format("xmlns:{}", prefix);
    for (; node; node = node.parent())
        if (const auto declared = node.attribute(declaration.c_str()))
            return declared.value();
    return "";
}

bool is_svg(const pugi::xml_node& element)
{
    return space_of(element, split_name(element.name()).prefix) == SVG;
}

// Nothing that runs, and no address outside the file. A backslash can stand for any letter.
bool is_safe(std::string_view value)
{
    constexpr std::string_view FORBIDDEN[] = {
        "javascript:", "vbscript:", "data:", "expression(", "@import", "\\"};
    constexpr std::string_view ADDRESS = "url(";
    const std::string text = condensed(value);
    if (!calls_only_known(value) ||
        std::ranges::any_of(FORBIDDEN, [&](std::string_view part) { return text.find(part) != text.npos; }))
        return false;
    for (std::size_t place = 0; (place = text.find(ADDRESS, place)) != text.npos;) {
        place = text.find_first_not_of("\"'", place + ADDRESS.size());
        if (place == text.npos || text[place] != '#')
            return false;
    }
    return true;
}

std::vector<double> numbers_in(std::string_view text)
{
    std::string separated(text);
    std::ranges::replace(separated, ',', ' ');
    std::vector<double> numbers;
    for (const std::string_view word : text::split_white_space(separated)) {
        const auto number = text::to_number<double>(word);
        if (!number || !std::isfinite(*number))
            return {};
        numbers.push_back(*number);
    }
    return numbers;
}

std::string number(double value)
{
    return fmt::format("{}", std::round(value * 100) / 100 + 0.0);
}

struct Size {
    double x = 0;
    double y = 0;
    double width = 0;
    double height = 0;
};

Size size_of(const pugi::xml_node& root)
{
    const auto box = numbers_in(root.attribute("viewBox").value());
    if (box.size() == 4 && box[2] > 0 && box[3] > 0)
        return {box[0], box[1], box[2], box[3]};
    const auto length = [&](const char* name) {
        std::string_view value = text::trim(root.attribute(name).value());
        while (value.ends_with("px"))
            value.remove_suffix(2);
        const auto numbers = numbers_in(value);
        return numbers.size() == 1 ? numbers[0] : 0;
    };
    const Size size = {0, 0, length("width"), length("height")};
    if (!(size.width > 0 && size.height > 0))
        throw AppError::invalid_input("El SVG no declara su tamaño (atributo viewBox o ancho y alto).")
            .with_recovery("Vuelve a exportarlo indicando el tamaño de la mesa de trabajo.");
    return size;
}

// Writes a drawing anew, from what drawings consist of and from nothing else.
class Sanitiser
{
public:
    explicit Sanitiser(const Size& size) : size(size) {}

    std::string write(const pugi::xml_node& root)
    {
        std::string svg;
        write_element(root, 0, svg);
        if (drawings == 0)
            throw AppError::invalid_input(
                "Tras quitar el contenido no admitido, el SVG no contiene ningún dibujo.")
                .with_recovery("Convierte el logotipo a trazados o impórtalo como PNG.");
        return svg + "\n";
    }

    std::vector<std::string> notes() const
    {
        std::vector<std::string> notes;
        const auto tell = [&](int count, std::string_view one, std::string_view many,
                              std::string_view end = ".") {
            if (count > 0)
                notes.push_back(fmt::format("Se {} quitado {}{}", count == 1 ? "ha" : "han",
                                            wording::count(count, one, many), end));
        };
        tell(scripts, "programa incrustado", "programas incrustados");
        tell(handlers, "acción al pulsar", "acciones al pulsar");
        tell(addresses, "enlace o recurso externo", "enlaces o recursos externos");
        tell(images, "imagen incrustada", "imágenes incrustadas", ": un logotipo SVG debe ser vectorial.");
        if (has_lost_styles)
            notes.emplace_back(
                "Se ha quitado una hoja de estilos con referencias externas; revisa los colores.");
        if (!others.empty())
            notes.push_back(
                fmt::format("Elementos no admitidos que se han quitado: {}.", fmt::join(others, ", ")));
        return notes;
    }

private:
    bool is_allowed(const pugi::xml_node& element, std::string_view name)
    {
        if (name == "style" && !is_safe_style(text_of(element))) {
            has_lost_styles = true;
            return false;
        }
        if (is_one_of(ALLOWED, name))
            return true;
        if (name == "script")
            ++scripts;
        else if (name == "image" || name == "feImage")
            ++images;
        else if (is_one_of(EXTERNAL, name))
            ++addresses;
        else if (name != "metadata")
            others.insert(std::string(name));
        return false;
    }

    static std::string text_of(const pugi::xml_node& element)
    {
        std::string text;
        for (const pugi::xml_node child : element.children())
            text += child.value();
        return text;
    }

    static bool is_safe_style(std::string_view style)
    {
        return is_safe(style) && condensed(style).find("@font-face") == std::string::npos &&
               style.find('<') == style.npos;
    }

    void write_element(const pugi::xml_node& element, int level, std::string& svg)
    {
        if (level > MOST_LEVELS)
            throw too_deep();
        const std::string_view name = split_name(element.name()).local;
        if (!is_svg(element) || !is_allowed(element, name))
            return;
        if (is_one_of(DRAWN, name))
            ++drawings;
        svg += fmt::format("<{}", name);
        if (level == 0)
            svg += fmt::format(R"( xmlns="{}" xmlns:xlink="{}" viewBox="{} {} {} {}" width="{}" height="{}")",
                               SVG, XLINK, number(size.x), number(size.y), number(size.width),
                               number(size.height), number(size.width), number(size.height));
        for (const pugi::xml_attribute attribute : element.attributes())
            write_attribute(element, attribute, level == 0, svg);
        std::string inside;
        for (const pugi::xml_node child : element.children()) {
            if (child.type() == pugi::node_element)
                write_element(child, level + 1, inside);
            else if ((child.type() == pugi::node_pcdata || child.type() == pugi::node_cdata) &&
                     is_one_of(WITH_TEXT, name))
                inside += escape_xml(child.value());
        }
        svg += inside.empty() ? "/>" : fmt::format(">{}</{}>", inside, name);
    }

    void write_attribute(const pugi::xml_node& element, const pugi::xml_attribute& attribute, bool is_root,
                         std::string& svg)
    {
        const auto [prefix, local] = split_name(attribute.name());
        const std::string_view value = attribute.value();
        if (local.size() > 1 && text::lower(local.substr(0, 2)) == "on") {
            ++handlers;
            return;
        }
        const bool is_own_size = is_root && (local == "viewBox" || local == "width" || local == "height");
        const bool is_link = !prefix.empty() && local == "href" && space_of(element, prefix) == XLINK;
        if (prefix == "xmlns" || local == "xmlns" || is_own_size ||
            (!prefix.empty() && prefix != "xml" && !is_link))
            return;
        if (local == "href" ? !text::trim(value).starts_with('#')
                            : !is_plain_text(local) && !is_safe(value)) {
            ++addresses;
            return;
        }
        svg += fmt::format(" {}=\"{}\"", is_link ? "xlink:href"sv : std::string_view(attribute.name()),
                           escape_xml(bounded(split_name(element.name()).local, local, value)));
    }

    // What would keep a program busy for minutes.
    static std::string bounded(std::string_view element, std::string_view name, std::string_view value)
    {
        constexpr double MOST_OCTAVES = 8;
        constexpr double MOST_RADIUS = 64;
        const double most = element == "feTurbulence" && name == "numOctaves" ? MOST_OCTAVES
                            : element == "feMorphology" && name == "radius"   ? MOST_RADIUS
                                                                              : 0;
        if (most == 0)
            return std::string(value);
        std::vector<std::string> numbers;
        for (const double number : numbers_in(value))
            numbers.push_back(fmt::format("{}", std::clamp(number, 0.0, most)));
        return fmt::format("{}", fmt::join(numbers, " "));
    }

    const Size size;
    int scripts = 0;
    int handlers = 0;
    int addresses = 0;
    int images = 0;
    int drawings = 0;
    bool has_lost_styles = false;
    std::set<std::string> others;
};

CheckedLogo check_svg(std::string_view contents)
{
    while (contents.starts_with("\xEF\xBB\xBF"))
        contents.remove_prefix(3);
    const auto document = read_svg(contents);
    if (!document)
        throw no_logo();
    for (const pugi::xml_node node : document->children())
        if (node.type() == pugi::node_doctype)
            throw AppError::invalid_input(
                "El SVG declara un DTD (entidades), que puede ocultar contenido activo, y no se importa.")
                .with_recovery("Vuelve a exportarlo como «SVG plano» u «optimizado» desde tu programa de "
                               "dibujo.");
    const pugi::xml_node root = document->document_element();
    if (split_name(root.name()).local != "svg" || !is_svg(root))
        throw no_logo();
    const Size size = size_of(root);
    Sanitiser sanitiser(size);
    std::string drawing = sanitiser.write(root);
    // Of what is left, which may be used more than once.
    const auto left = read_svg(drawing);
    if (!left)
        throw no_logo();
    require_drawable(*left);
    const auto pixels = [](double length) {
        return static_cast<std::uint32_t>(std::clamp(std::round(length), 1.0, 100000.0));
    };
    return {.format = "SVG",
            .contents = std::move(drawing),
            .width = pixels(size.width),
            .height = pixels(size.height),
            .notes = sanitiser.notes()};
}

CheckedLogo check_png(std::string_view contents)
{
    constexpr std::uint32_t LONGEST_SIDE = 8192;
    if (contents.size() < 24 || contents.substr(12, 4) != "IHDR")
        throw AppError::invalid_input("El archivo no es una imagen PNG válida.");
    const auto side = [&](std::size_t place) {
        std::uint32_t value = 0;
        for (std::size_t index = 0; index < 4; ++index)
            value = value << 8 | static_cast<unsigned char>(contents[place + index]);
        return value;
    };
    const CheckedLogo logo = {
        .format = "PNG", .contents = still_picture(contents), .width = side(16), .height = side(20)};
    const auto is_fine = [](std::uint32_t length) { return length >= 1 && length <= LONGEST_SIDE; };
    if (!is_fine(logo.width) || !is_fine(logo.height))
        throw AppError::invalid_input("El PNG tiene unas dimensiones no admitidas (máx. 8192 px por lado).");
    return logo;
}

}

CheckedLogo check_logo(std::string_view contents)
{
    return contents.starts_with("\x89PNG\r\n\x1A\n") ? check_png(contents) : check_svg(contents);
}

}
