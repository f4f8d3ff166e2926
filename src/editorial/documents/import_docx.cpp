#include "editorial/documents/import_docx.h"

#include "core/error.h"
#include "core/text.h"
#include "domain/prose.h"

#include <pugixml.hpp>
#include <zip.h>

#include <algorithm>
#include <charconv>
#include <memory>

namespace vellamor::editorial
{

namespace
{

// The most that is ever unpacked.
constexpr std::size_t LARGEST_TEXT = 40 << 20;

constexpr char32_t UNKNOWN_SYMBOL = U'□';

// What the Symbol font shows for the codes from 0x20 on, and for those from 0xA0 on. A blank stands for the
// parts of large brackets, which mean nothing alone.
constexpr std::u32string_view SYMBOLS =
    U" !∀#∃%&∋()∗+,−./0123456789:;<=>?≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_ αβχδεφγηιϕκλµνοπθρστυϖωξψζ{|}∼";
constexpr std::u32string_view MORE_SYMBOLS =
    U"€ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…  ↵ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓◊〈®©™∑";
static_assert(SYMBOLS.size() == 0x7F - 0x20);
static_assert(MORE_SYMBOLS.size() == 0xE6 - 0xA0);

[[noreturn]] void refuse(std::string reason)
{
    throw AppError::invalid_input("El archivo no es un documento DOCX legible.")
        .with_detail(std::move(reason));
}

template <auto release>
struct Releaser {
    template <class T>
    void operator()(T* object) const
    {
        release(object);
    }
};

std::string document_xml(std::string_view bytes)
{
    constexpr const char* ENTRY = "word/document.xml";
    zip_error_t error;
    zip_error_init(&error);
    const auto reason = [&] {
        std::string text = zip_error_strerror(&error);
        zip_error_fini(&error);
        return text;
    };
    zip_source_t* source = zip_source_buffer_create(bytes.data(), bytes.size(), 0, &error);
    if (!source)
        refuse(reason());
    const std::unique_ptr<zip_t, Releaser<zip_discard>> archive(
        zip_open_from_source(source, ZIP_RDONLY, &error));
    if (!archive) {
        zip_source_free(source);
        refuse(reason());
    }
    const auto refuse_entry = [&] { refuse(zip_strerror(archive.get())); };

    zip_stat_t found;
    if (zip_stat(archive.get(), ENTRY, 0, &found) != 0)
        refuse_entry();
    if (found.size > LARGEST_TEXT)
        throw AppError::invalid_input("El documento es demasiado grande para importarlo.");
    const std::unique_ptr<zip_file_t, Releaser<zip_fclose>> entry(zip_fopen(archive.get(), ENTRY, 0));
    if (!entry)
        refuse_entry();
    std::string xml(found.size, '\0');
    std::size_t size = 0;
    while (size < xml.size()) {
        const zip_int64_t read = zip_fread(entry.get(), xml.data() + size, xml.size() - size);
        if (read < 0)
            refuse(zip_file_strerror(entry.get()));
        if (read == 0)
            break;
        size += static_cast<std::size_t>(read);
    }
    xml.resize(size);
    return xml;
}

std::string_view without_prefix(std::string_view name)
{
    return name.substr(name.find(':') + 1);
}

std::string_view attribute(pugi::xml_node node, std::string_view name)
{
    for (const pugi::xml_attribute candidate : node.attributes())
        if (without_prefix(candidate.name()) == name)
            return candidate.value();
    return {};
}

pugi::xml_node child(pugi::xml_node node, std::string_view name)
{
    return node.find_child(
        [&](pugi::xml_node candidate) { return without_prefix(candidate.name()) == name; });
}

class DocumentReader
{
public:
    ImportedText read(pugi::xml_node document)
    {
        for (pugi::xml_node node = document; node;) {
            if (enter(node) && node.first_child()) {
                node = node.first_child();
                continue;
            }
            while (node && !node.next_sibling()) {
                leave(node);
                node = node.parent();
            }
            leave(node);
            node = node.next_sibling();
        }
        if (has_unknown_symbols)
            result.warnings.emplace_back(
                "El documento usa símbolos que no se han podido leer: aparecen como □. "
                "Compáralos con el original.");
        return std::move(result);
    }

private:
    // Says whether what is inside matters.
    bool enter(pugi::xml_node node)
    {
        const std::string_view name = without_prefix(node.name());
        // The same once more for older programs, and what was moved elsewhere.
        if (name == "Fallback" || name == "moveFrom")
            return false;
        if (name == "p") {
            open.emplace_back();
        } else if (name == "r") {
            const pugi::xml_node properties = child(node, "rPr");
            is_raised = attribute(child(properties, "vertAlign"), "val") == "superscript";
            is_symbol_font = attribute(child(properties, "rFonts"), "ascii") == "Symbol";
        } else if (open.empty()) {
            return true;
        } else if (name == "t") {
            for (const pugi::xml_node part : node.children())
                add(text::to_characters(part.value()), is_symbol_font);
        } else if (name == "br" || name == "cr" || name == "tab") {
            open.back().text += ' ';
        } else if (name == "noBreakHyphen") {
            add(U"-", false);
        } else if (name == "sym") {
            add_symbol(attribute(node, "char"), attribute(node, "font") == "Symbol");
        } else if (name == "pStyle") {
            open.back().level = heading_level(attribute(node, "val"));
        }
        return true;
    }

    void leave(pugi::xml_node node)
    {
        if (without_prefix(node.name()) != "p" || open.empty())
            return;
        ImportParagraph paragraph = std::move(open.back());
        open.pop_back();
        paragraph.text = clean_text(paragraph.text);
        if (!paragraph.text.empty())
            result.paragraphs.push_back(std::move(paragraph));
    }

    void add_symbol(std::string_view code, bool is_symbol_font)
    {
        unsigned value = 0;
        const auto [end, error] = std::from_chars(code.data(), code.data() + code.size(), value, 16);
        const bool is_number = error == std::errc() && end == code.data() + code.size();
        add(std::u32string(1, is_number ? static_cast<char32_t>(value) : UNKNOWN_SYMBOL), is_symbol_font);
    }

    // Fonts of symbols put them where Unicode leaves room for whatever one likes.
    void add(std::u32string characters, bool is_symbol_font)
    {
        constexpr char32_t FIRST = 0xF000;
        constexpr char32_t LAST = 0xF0FF;
        for (char32_t& character : characters) {
            if (character >= FIRST && character <= LAST) {
                character = is_symbol_font ? symbol(character - FIRST) : UNKNOWN_SYMBOL;
                has_unknown_symbols = has_unknown_symbols || character == UNKNOWN_SYMBOL;
            }
            if (is_raised)
                character = text::raised(character);
        }
        open.back().text += text::from_characters(characters);
    }

    static char32_t symbol(char32_t code)
    {
        const char32_t found = code >= 0x20 && code < 0x20 + SYMBOLS.size()        ? SYMBOLS[code - 0x20]
                               : code >= 0xA0 && code < 0xA0 + MORE_SYMBOLS.size() ? MORE_SYMBOLS[code - 0xA0]
                                                                                   : U' ';
        return found == U' ' && code != 0x20 ? UNKNOWN_SYMBOL : found;
    }

    // A text box stands inside the paragraph that it belongs to.
    std::vector<ImportParagraph> open;
    ImportedText result;
    bool is_raised = false;
    bool is_symbol_font = false;
    bool has_unknown_symbols = false;
};

}

ImportedText docx_text(std::string_view bytes)
{
    std::string xml = document_xml(bytes);
    pugi::xml_document document;
    const pugi::xml_parse_result read = document.load_buffer_inplace(
        xml.data(), xml.size(), pugi::parse_default | pugi::parse_ws_pcdata_single);
    if (!read)
        refuse(read.description());
    return DocumentReader().read(document.document_element());
}

std::uint8_t heading_level(std::string_view style)
{
    const std::string name = prose::lower_plain_vowels(style);
    if (name == "title" || name == "titulo" || name == "ttulo")
        return 1;
    for (const std::string_view prefix : {"heading", "titulo", "ttulo"}) {
        if (!name.starts_with(prefix))
            continue;
        std::string_view number = text::trim(std::string_view(name).substr(prefix.size()));
        if (number.starts_with('+'))
            number.remove_prefix(1);
        if (const auto level = text::to_number<std::uint8_t>(number))
            return std::clamp<std::uint8_t>(*level, 1, 6);
    }
    return 0;
}

}
