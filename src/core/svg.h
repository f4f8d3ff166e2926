#pragma once

#include <memory>
#include <string>
#include <string_view>

namespace pugi
{

class xml_document;

}

namespace vellamor
{

enum class SvgContent {
    // It is no picture at all.
    NONE,
    // Nothing but a drawing.
    DRAWING,
    // Also what runs, or asks for things outside the file.
    ACTIVE,
};

// Fails for a drawing that would freeze the window.
SvgContent judge_svg(std::string_view bytes);

// With comments, instructions and declarations. Null for what is no XML that all programs read alike, and for
// what is no SVG.
std::unique_ptr<pugi::xml_document> read_svg(std::string_view bytes);
// Fails for what is nested too deep, or draws too much in the end: what is defined once can be used again and
// again.
void require_drawable(const pugi::xml_document& document);
// A value as whoever follows an address or reads a style sheet takes it: blanks between the letters don't
// count, nor does their case.
std::string condensed(std::string_view value);
// Whether a style, or an attribute that is read like one, calls nothing but what is known to stay in the
// file: image-set() and others fetch pictures.
bool calls_only_known(std::string_view style);
// Attributes of which a program shows the text, and nothing more.
bool is_plain_text(std::string_view attribute);
// A text as it stands in an XML file, also between quotes.
std::string escape_xml(std::string_view text);

}
