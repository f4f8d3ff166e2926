/*
 * Reads a Word document into paragraphs with heading levels, with footnotes and endnotes behind
 * the paragraph that refers to them. docx_text opens the package with libzip, parses its parts
 * with pugixml and lets DocumentReader walk the body node by node, while Styles and Look tell
 * which characters a run really shows: raised figures, symbols of special fonts, hidden text. What
 * can't be put into a line with certainty gets a doubt mark, and settle_doubts gets the result at
 * the end. Nodes and string views point into the Part objects, so these must outlive the styles,
 * the notes and the reader.
 */
#include "editorial/documents/import_docx.h"

#include "core/error.h"
#include "core/text.h"
#include "domain/spanish/prose.h"
#include "editorial/documents/exported_script.h"
#include "editorial/documents/symbol_font.h"

#include <pugixml.hpp>
#include <zip.h>

#include <algorithm>
#include <charconv>
#include <map>
#include <memory>
#include <ranges>

namespace vellamor::editorial
{

namespace
{

// The most that is ever unpacked.
constexpr std::size_t LARGEST_TEXT = 40 << 20;

// The reason goes into the detail, while the sentence for the user stays the same.
[[noreturn]] void refuse(std::string reason)
{
    throw AppError::invalid_input("El archivo no es un documento DOCX legible.")
        .with_detail(std::move(reason));
}

// The releasing function is part of the type, so a unique_ptr with this deleter needs no function
// pointer of its own.
template <auto release>
struct Releaser {
    template <class T>
    void operator()(T* object) const
    {
        release(object);
    }
};

// An opened zip archive over bytes that it doesn't own: zip_source_buffer_create gets 0 for its
// free flag, so the caller must keep them until the Package is gone.
class Package
{
public:
    explicit Package(std::string_view bytes)
    {
        zip_error_t error;
        zip_error_init(&error);
        const auto reason = [&] {
            // Copied first, since zip_error_fini frees what the text may point to.
            std::string text = zip_error_strerror(&error);
            zip_error_fini(&error);
            return text;
        };
        zip_source_t* source = zip_source_buffer_create(bytes.data(), bytes.size(), 0, &error);
        if (!source)
            refuse(reason());
        archive.reset(zip_open_from_source(source, ZIP_RDONLY, &error));
        if (!archive) {
            // libzip takes over the source only when opening succeeds; after a failure it is still
            // ours to free.
            zip_source_free(source);
            refuse(reason());
        }
    }

    bool has(const char* name) const { return zip_name_locate(archive.get(), name, 0) >= 0; }

    std::string read(const char* name) const
    {
        const auto refuse_entry = [&] { refuse(zip_strerror(archive.get())); };
        zip_stat_t found;
        if (zip_stat(archive.get(), name, 0, &found) != 0)
            refuse_entry();
        // Tested against the size that the archive states, before memory is set aside for it. The
        // loop below can't write beyond that size, since it asks for no more than what is left of
        // xml.
        if (found.size > LARGEST_TEXT)
            throw AppError::invalid_input("El documento es demasiado grande para importarlo.");
        const std::unique_ptr<zip_file_t, Releaser<zip_fclose>> entry(zip_fopen(archive.get(), name, 0));
        if (!entry)
            refuse_entry();
        std::string xml(found.size, '\0');
        std::size_t size = 0;
        // zip_fread may give less than was asked, so reading goes on until the buffer is full. 0
        // means an early end; the unused rest is then cut off, or the parser would meet zero
        // bytes.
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

private:
    // zip_discard closes without writing, which is enough for an archive opened read-only.
    std::unique_ptr<zip_t, Releaser<zip_discard>> archive;
};

// "w:p" gives "p". Without a colon find gives npos, npos + 1 wraps to 0 and the whole name stays.
// XML lets each document choose its prefixes, so names are compared without them.
std::string_view without_prefix(std::string_view name)
{
    return name.substr(name.find(':') + 1);
}

// A missing attribute, an empty one and a null node give the same empty view.
std::string_view attribute(pugi::xml_node node, std::string_view name)
{
    for (const pugi::xml_attribute candidate : node.attributes())
        if (without_prefix(candidate.name()) == name)
            return candidate.value();
    return {};
}

// The first match, or a null node. pugixml lets a null node be asked for children and attributes,
// so these calls can be nested without tests.
pugi::xml_node child(pugi::xml_node node, std::string_view name)
{
    return node.find_child(
        [&](pugi::xml_node candidate) { return without_prefix(candidate.name()) == name; });
}

// What changes which characters a run shows. Nothing where its properties don't say.
struct Look {
    // For plain letters, and for all other characters.
    std::optional<FontKind> letters;
    std::optional<FontKind> others;
    // Here and below, false isn't the same as nothing: it undoes what a style underneath has set.
    std::optional<bool> is_raised;
    std::optional<bool> is_struck;
    std::optional<bool> is_hidden;

    // What other says wins, and where it is silent the value stays. Over a style that raises, a
    // run with "baseline" gives false, while a run that says nothing stays raised.
    void put_on_top(const Look& other)
    {
        const auto take = [](auto& mine, const auto& theirs) { mine = theirs ? theirs : mine; };
        take(letters, other.letters);
        take(others, other.others);
        take(is_raised, other.is_raised);
        take(is_struck, other.is_struck);
        take(is_hidden, other.is_hidden);
    }
};

Look look_of(pugi::xml_node properties)
{
    Look look;
    const auto font = [&](std::string_view use) {
        const std::string_view name = attribute(child(properties, "rFonts"), use);
        return name.empty() ? std::nullopt : std::optional(kind_of_font(name));
    };
    look.letters = font("ascii");
    look.others = font("hAnsi");
    // vertAlign goes before position, even when it says "baseline". Of the lifts, "6" raises,
    // while "-4" and "0" count as not raised.
    if (const auto align = attribute(child(properties, "vertAlign"), "val"); !align.empty())
        look.is_raised = align == "superscript";
    // Some lift the figures by hand.
    else if (const auto lift = attribute(child(properties, "position"), "val"); !lift.empty())
        look.is_raised = !lift.starts_with('-') && lift != "0";
    // The element alone, without val, switches on; "0", "false" and "off" switch off. Without the
    // element the field is left as it was.
    const auto take_switch = [&](std::string_view name, std::optional<bool>& is_on) {
        if (const pugi::xml_node found = child(properties, name)) {
            const std::string_view value = attribute(found, "val");
            is_on = value != "0" && value != "false" && value != "off";
        }
    };
    take_switch("strike", look.is_struck);
    take_switch("dstrike", look.is_struck);
    take_switch("vanish", look.is_hidden);
    return look;
}

// How the styles of a document look, by their ids.
class Styles
{
public:
    // Keys and nodes belong to the parsed document. Of two styles with the same id the first one
    // stays.
    explicit Styles(pugi::xml_node styles)
    {
        for (const pugi::xml_node node : styles.children())
            if (without_prefix(node.name()) == "style")
                known.emplace(attribute(node, "styleId"), node);
    }

    Look look(std::string_view id) const
    {
        // A bound on the chain, without which two styles based on each other would be followed for
        // ever.
        constexpr int DEEPEST = 12;
        std::vector<std::string_view> chain;
        for (auto style = known.find(id); style != known.end() && chain.size() < DEEPEST;
             style = known.find(attribute(child(style->second, "basedOn"), "val")))
            chain.push_back(style->first);
        // From the base up: if A is based on B, the chain is A, B, and B is put on first so that A
        // can override it. An unknown id gives an empty chain and so an empty Look.
        Look look;
        for (const std::string_view style : std::views::reverse(chain))
            look.put_on_top(own_look(style));
        return look;
    }

private:
    // Each is looked through once, however many runs have it.
    const Look& own_look(std::string_view id) const
    {
        // The id comes from the chain in look, so at() finds it. Entries of a map stay in place
        // when others are added, so the returned reference remains valid.
        const auto [look, is_new] = looks.try_emplace(id);
        if (is_new)
            look->second = look_of(child(known.at(id), "rPr"));
        return look->second;
    }

    std::map<std::string_view, pugi::xml_node> known;
    // Filled by const methods, so one Styles must not be used by two threads at once.
    mutable std::map<std::string_view, Look> looks;
};

// The notes at the foot of the pages or at the end, by their numbers.
using Notes = std::map<std::string_view, pugi::xml_node>;

// The ids and nodes still belong to the document of the list. A root without children gives no
// notes.
Notes notes_in(pugi::xml_node list)
{
    Notes notes;
    for (const pugi::xml_node note : list.children())
        // The lines above them are written like notes.
        if (attribute(note, "type").empty() || attribute(note, "type") == "normal")
            notes.emplace(attribute(note, "id"), note);
    return notes;
}

// Walks a tree and gathers its paragraphs; read moves them out, so a reader serves for one
// document. It borrows the styles and the patience but owns its notes, because add_note takes them
// out one by one.
class DocumentReader
{
public:
    DocumentReader(const Styles& styles, const Patience& patience, Notes footnotes = {}, Notes endnotes = {})
        : styles(styles), patience(patience), footnotes(std::move(footnotes)), endnotes(std::move(endnotes))
    {
    }

    std::vector<ImportParagraph> read(pugi::xml_node document)
    {
        // Depth first and without recursion, so deep nesting costs no stack. enter is called on
        // the way down, and leave once for each visited node, also where enter has had the inside
        // skipped.
        for (pugi::xml_node node = document;;) {
            // Spent for each node, those of the notes included, since their readers get the same
            // patience.
            patience.spend();
            if (enter(node) && node.first_child()) {
                node = node.first_child();
                continue;
            }
            while (node != document && !node.next_sibling()) {
                leave(node);
                node = node.parent();
            }
            leave(node);
            if (node == document)
                return std::move(paragraphs);
            node = node.next_sibling();
        }
    }

private:
    struct OpenParagraph : ImportParagraph {
        // They wait here until the paragraph closes, so that they come out behind its text.
        std::vector<ImportParagraph> notes;
    };

    // Says whether what is inside matters.
    bool enter(pugi::xml_node node)
    {
        const std::string_view name = without_prefix(node.name());
        // The same once more for older programs, and what was moved elsewhere.
        if (name == "Fallback" || name == "moveFrom")
            return false;
        if (name == "p") {
            open.emplace_back();
            paragraph_look = {};
        } else if (name == "r") {
            // Works out look, which then tells whether the run is hidden. If so, its text and its
            // note references are passed over.
            begin_run(child(node, "rPr"));
            // Nobody who reads the document sees it.
            return !look.is_hidden.value_or(false);
        } else if (open.empty()) {
            // The branches below write to open.back(). Outside a paragraph there is none, so nodes
            // are just passed through to reach the paragraphs inside.
            return true;
        } else if (name == "t") {
            for (const pugi::xml_node part : node.children())
                add(text::to_characters(part.value()));
        } else if (name == "cr" || (name == "br" && (attribute(node, "type").empty() ||
                                                     attribute(node, "type") == "textWrapping"))) {
            // A line break within the paragraph. Other breaks, such as those of a page or a
            // column, become a space below.
            open.back().text += '\n';
        } else if (name == "br" || name == "tab") {
            open.back().text += ' ';
        } else if (name == "footnoteReference") {
            add_note(footnotes, attribute(node, "id"));
        } else if (name == "endnoteReference") {
            add_note(endnotes, attribute(node, "id"));
        } else if (name == "noBreakHyphen") {
            open.back().text += '-';
        } else if (name == "sym") {
            add_symbol(attribute(node, "char"), kind_of_font(attribute(node, "font")));
        } else if (name == "pStyle") {
            // The properties of a paragraph stand before its runs, so begin_run finds this look
            // ready.
            open.back().level = heading_level(attribute(node, "val"));
            paragraph_look = styles.look(attribute(node, "val"));
        } else if (name == "object" ||
                   (name == "instrText" && text::trim(node.text().get()).starts_with("EQ "))) {
            // A formula that only its own program can read.
            add_unknown();
        } else if (without_prefix(node.parent().name()) != "r") {
            // Names are compared without their prefix, so a child of a run that happens to share a
            // name with a part of a formula isn't taken for one.
            enter_formula(node, name);
        }
        return true;
    }

    void leave(pugi::xml_node node)
    {
        const std::string_view name = without_prefix(node.name());
        if (!open.empty())
            leave_formula(node, name);
        if (name != "p" || open.empty())
            return;
        // A text box closes before the paragraph around it, so its text comes out first.
        OpenParagraph paragraph = std::move(open.back());
        open.pop_back();
        // A heading becomes a title of one line, so its breaks turn into spaces.
        if (paragraph.level > 0)
            std::ranges::replace(paragraph.text, '\n', ' ');
        paragraph.text = clean_text(paragraph.text);
        // A paragraph without text is dropped, but its notes still go on to the list.
        if (!paragraph.text.empty())
            paragraphs.push_back(std::move(paragraph));
        std::ranges::move(paragraph.notes, std::back_inserter(paragraphs));
    }

    // Each is told once, whatever refers to it.
    void add_note(Notes& notes, std::string_view id)
    {
        // extract takes the note out of the map, so a second reference to it finds nothing.
        const auto note = notes.extract(id);
        if (!note)
            return;
        std::vector<std::string_view> texts;
        // This reader gets no notes, so a reference inside a note is ignored and the recursion
        // ends here. The paragraphs of a note are joined into one, with line breaks between them.
        const auto read = DocumentReader(styles, patience).read(note.mapped());
        for (const ImportParagraph& paragraph : read)
            texts.push_back(paragraph.text);
        if (!texts.empty())
            open.back().notes.push_back({.text = text::join(texts, "\n"), .is_note = true});
    }

    void begin_run(pugi::xml_node properties)
    {
        // From the weakest to the strongest: the style of the paragraph, the style of the run,
        // then what the run says itself. Another order would let a style override direct
        // formatting.
        look = paragraph_look;
        look.put_on_top(styles.look(attribute(child(properties, "rStyle"), "val")));
        look.put_on_top(look_of(properties));
        // Struck text is kept, with a doubt mark before it.
        if (look.is_struck.value_or(false) && !open.empty())
            doubt();
    }

    // Formulas have their figures in places of their own, which a line of text doesn't have.
    void enter_formula(pugi::xml_node node, std::string_view name)
    {
        if (name == "sup") {
            // A count and not a flag, because exponents can stand within exponents.
            ++raised;
        } else if (name == "num" || name == "den") {
            if (name == "den")
                open.back().text += '/';
            // Taken after the slash, so that a parenthesis around the denominator opens behind it.
            parts.push_back(open.back().text.size());
        } else if (name == "d" && child(node, "e")) {
            open.back().text += bracket(node, "begChr", "(");
        } else if (name == "rad" || name == "nary" || name == "m" || name == "eqArr" || name == "limLow" ||
                   name == "limUpp" || name == "bar" || name == "acc" || name == "sPre") {
            // A line can't show how these are laid out. The mark stands before their contents,
            // which are still read.
            add_unknown();
        }
    }

    void leave_formula(pugi::xml_node node, std::string_view name)
    {
        if (name == "sup" && raised > 0) {
            --raised;
        } else if ((name == "num" || name == "den") && !parts.empty()) {
            // For a + 1 over 2 the numerator starts at 0 and holds "a+1". The sign gets it
            // parentheses, and with the denominator the text is "(a+1)/2"; without them it would
            // read as a plus one half. A part without such signs or spaces stays bare.
            std::string& text = open.back().text;
            const std::size_t start = std::min(parts.back(), text.size());
            parts.pop_back();
            if (std::string_view(text).substr(start).find_first_of(" +-/*") != std::string_view::npos)
                text.insert(start, "(").append(")");
        } else if (name == "d" && child(node, "e")) {
            open.back().text += bracket(node, "endChr", ")");
        }
    }

    static std::string bracket(pugi::xml_node node, std::string_view which, std::string_view usual)
    {
        // A bracket that is told as empty stays empty, as where only one side has a brace. The
        // usual one is for where nothing is told.
        const pugi::xml_node told = child(child(node, "dPr"), which);
        return std::string(told ? attribute(told, "val") : usual);
    }

    void doubt() { open.back().text += text::from_characters({&DOUBT, 1}); }

    void add_unknown()
    {
        doubt();
        open.back().text += text::from_characters({&UNKNOWN_SYMBOL, 1});
    }

    void add_symbol(std::string_view code, FontKind font)
    {
        // Hexadecimal without "0x": "F061" gives 0xF061. An empty code, or one with something left
        // over, counts as unknown.
        unsigned value = 0;
        const auto [end, error] = std::from_chars(code.data(), code.data() + code.size(), value, 16);
        if (error != std::errc() || end != code.data() + code.size())
            return add_unknown();
        // The font is for this one character. The rest of look stays in force, so a symbol in a
        // raised run is raised too.
        const Look before = look;
        look.letters = look.others = font;
        add(std::u32string(1, static_cast<char32_t>(value)));
        look = before;
    }

    // A letter that a font of symbols shows is none.
    void add(const std::u32string& characters)
    {
        for (const char32_t character : characters) {
            // Private codes repeat those of the font from 0xF000 on: 0xF0B0 becomes 0xB0, which
            // isn't below 0x80 and so takes the font in others.
            const bool is_private = is_private_symbol(character);
            const char32_t code = is_private ? character - 0xF000 : character;
            FontKind font = (code < 0x80 ? look.letters : look.others).value_or(FontKind::LETTERS);
            // There they mean the same whichever of the two was set.
            if (is_private && font == FontKind::LETTERS)
                font = look.letters == FontKind::SYMBOLS || look.others == FontKind::SYMBOLS
                           ? FontKind::SYMBOLS
                           : FontKind::PICTURES;
            // Characters above 0xFF and those of ordinary fonts are what they seem. The rest are
            // looked up by their code in the symbol font, and a code without a known symbol is
            // marked as unknown instead of being guessed.
            if (code > 0xFF || font == FontKind::LETTERS || text::is_white_space(code))
                add_shown(character);
            else if (shown_symbol(code, font) == UNKNOWN_SYMBOL)
                add_unknown();
            else if (!is_private && std::u32string_view(U"µ×÷").find(code) != std::u32string_view::npos)
                // Whoever typed these meant them, whatever the font makes of them.
                add_shown(character, true);
            else
                add_shown(shown_symbol(code, font));
        }
    }

    void add_shown(char32_t character, bool is_doubtful = false)
    {
        // text::raised gives back the same character where it has no small form. If that is one of
        // the signs listed here it gets a doubt mark; others pass without one.
        if (raised > 0 || look.is_raised.value_or(false)) {
            const char32_t small = text::raised(character);
            // "10" and a small "4,5" would read as one number.
            is_doubtful = is_doubtful || (small == character && std::u32string_view(U".,/*×x").find(
                                                                    character) != std::u32string_view::npos);
            character = small;
        }
        if (is_doubtful)
            doubt();
        open.back().text += text::from_characters({&character, 1});
    }

    const Styles& styles;
    const Patience& patience;
    // This and the next one shrink as add_note takes notes out.
    Notes footnotes;
    Notes endnotes;
    // A text box stands inside the paragraph that it belongs to.
    std::vector<OpenParagraph> open;
    std::vector<ImportParagraph> paragraphs;
    // From the style of the paragraph; begin_run starts from it for each run.
    Look paragraph_look;
    Look look;
    // How many exponents of a formula one is in.
    int raised = 0;
    // Where the parts of its fractions begin.
    std::vector<std::size_t> parts;
};

// A part of the package, which keeps its text as long as somebody reads it.
class Part
{
public:
    // A part that isn't there is read as an element without children, so the optional ones need no
    // tests later: they yield no styles, no notes and no description.
    Part(const Package& package, const char* name) : xml(package.has(name) ? package.read(name) : "<none/>")
    {
        // pugixml parses inside xml and its nodes point there, so xml must not change afterwards.
        // parse_ws_pcdata_single keeps a text that is just a space; without it the words on either
        // side would run together.
        const pugi::xml_parse_result read = document.load_buffer_inplace(
            xml.data(), xml.size(), pugi::parse_default | pugi::parse_ws_pcdata_single);
        if (!read)
            refuse(read.description());
    }

    pugi::xml_node root() const { return document.document_element(); }

private:
    // Declared before document, so that it is destroyed after it.
    std::string xml;
    pugi::xml_document document;
};

}

ImportedText docx_text(std::string_view bytes, const Patience& patience)
{
    constexpr const char* TEXT = "word/document.xml";
    const Package package(bytes);
    // The body is the one part that must be there.
    if (!package.has(TEXT))
        refuse("no word/document.xml");
    const Part body(package, TEXT);
    const Part styles_part(package, "word/styles.xml");
    const Part footnotes(package, "word/footnotes.xml");
    const Part endnotes(package, "word/endnotes.xml");
    const Part about(package, "docProps/core.xml");
    const Styles styles(styles_part.root());
    ImportedText result{
        .paragraphs = DocumentReader(styles, patience, notes_in(footnotes.root()), notes_in(endnotes.root()))
                          .read(body.root())};
    // The description has to equal the mark, not just contain it. Without one the text is empty
    // and this is false.
    result.is_own_script = std::string_view(child(about.root(), "description").text().get()) == WORD_MARK;
    settle_doubts(result);
    return result;
}

std::uint8_t heading_level(std::string_view style)
{
    // Made lower case and plain first, so that "Título" and "titulo" meet the same tests. A bare
    // title has level 1.
    const std::string name = prose::lower_plain_vowels(style);
    if (name == "title" || name == "titulo" || name == "ttulo")
        return 1;
    for (const std::string_view prefix : {"heading", "titulo", "ttulo"}) {
        if (!name.starts_with(prefix))
            continue;
        std::string_view number = text::trim(std::string_view(name).substr(prefix.size()));
        if (number.starts_with('+'))
            number.remove_prefix(1);
        // "Heading 2" gives 2, "Heading 9" is brought down to 6 and "Heading 0" up to 1. Without a
        // readable number the other prefixes are tried, and what matches none is ordinary text, 0.
        if (const auto level = text::to_number<std::uint8_t>(number))
            return std::clamp<std::uint8_t>(*level, 1, 6);
    }
    return 0;
}

}
