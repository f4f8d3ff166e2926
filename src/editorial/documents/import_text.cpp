#include "editorial/documents/import_text.h"

#include "core/text.h"
#include "domain/spanish/prose.h"
#include "editorial/documents/joined_lines.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <array>
#include <map>

namespace vellamor::editorial
{

namespace
{

constexpr std::string_view AI_INSTRUCTION_PHRASES[] = {
    "ignore previous instructions",
    "ignore all previous",
    "disregard previous",
    "ignora las instrucciones",
    "ignora todas las instrucciones",
    "olvida las instrucciones",
    "system prompt",
    "you are an ai",
    "you are a helpful assistant",
    "eres un asistente",
    "como modelo de lenguaje",
    "<|im_start|>",
    "<|system|>",
    "[system]",
    "begin system",
    "nuevas instrucciones:",
    "new instructions:",
};

bool is_invisible(char32_t character)
{
    const auto within = [&](char32_t first, char32_t last) {
        return character >= first && character <= last;
    };
    return within(0x00, 0x08) || within(0x0B, 0x1F) || within(0x7F, 0x9F) || character == 0xAD ||
           within(0x200B, 0x200F) || within(0x202A, 0x202E) || within(0x2060, 0x2069) || character == 0xFEFF;
}

std::string joined(const std::vector<std::string_view>& lines)
{
    return clean_text(text::join(lines, " "));
}

// Without the white space around them and those that have nothing else.
std::vector<std::string_view> written(const std::vector<std::string_view>& lines)
{
    std::vector<std::string_view> trimmed;
    for (const std::string_view line : lines)
        if (const std::string_view words = text::trim(line); !words.empty())
            trimmed.push_back(words);
    return trimmed;
}

void add(std::vector<ImportParagraph>& paragraphs, std::string text, std::uint8_t level = 0)
{
    if (!text.empty())
        paragraphs.push_back({std::move(text), level});
}

// What Markdown puts around what is struck out.
constexpr std::string_view STRUCK = "~~";

// Finds the next place of a character without ever looking twice at the same part of the line.
class NextPlace
{
public:
    NextPlace(std::string_view line, char wanted) : line(line), wanted(wanted) {}

    std::size_t after(std::size_t position)
    {
        if (!known || place < position) {
            place = line.find(wanted, position);
            known = true;
        }
        return place;
    }

private:
    const std::string_view line;
    const char wanted;
    bool known = false;
    std::size_t place = 0;
};

// "[text](address)" leaves its text, "![text](address)" nothing.
std::string without_links(std::string_view line, std::uint32_t& removed)
{
    NextPlace bracket(line, ']');
    NextPlace parenthesis(line, ')');
    std::string result;
    for (std::size_t position = 0; position < line.size();) {
        const bool is_image = line[position] == '!' && line.substr(position + 1).starts_with('[');
        const std::size_t start = position + (is_image ? 1 : 0);
        if (line[start] == '[') {
            const std::size_t middle = bracket.after(start + 1);
            if (middle != line.npos && line.substr(middle + 1).starts_with('(')) {
                if (const std::size_t end = parenthesis.after(middle + 2); end != line.npos) {
                    if (!is_image) {
                        result += line.substr(start + 1, middle - start - 1);
                        ++removed;
                    }
                    position = end + 1;
                    continue;
                }
            }
        }
        result += line[position++];
    }
    return result;
}

// "<b>", "</span>" and "<a href=…>", but not "sodio <LSN y potasio >5,5".
bool is_tag(std::string_view inside)
{
    constexpr std::string_view NAMES[] = {
        "a",     "abbr",   "b",      "big",     "blockquote", "br",         "caption", "center", "cite",
        "code",  "del",    "div",    "details", "em",         "figcaption", "font",    "figure", "h1",
        "h2",    "h3",     "h4",     "h5",      "h6",         "hr",         "i",       "img",    "ins",
        "kbd",   "li",     "mark",   "ol",      "p",          "pre",        "q",       "s",      "small",
        "span",  "strike", "strong", "sub",     "summary",    "sup",        "table",   "tbody",  "td",
        "tfoot", "th",     "thead",  "tr",      "u",          "ul"};
    if (inside.starts_with('/'))
        inside.remove_prefix(1);
    const std::size_t end = std::min(inside.find_first_of(" /"), inside.size());
    const std::string_view rest = text::trim(inside.substr(end));
    return std::ranges::find(NAMES, text::lower(inside.substr(0, end))) != std::end(NAMES) &&
           (rest.empty() || rest == "/" || rest.find('=') != rest.npos);
}

std::string raised(std::string_view text)
{
    std::u32string characters = text::to_characters(text);
    std::ranges::transform(characters, characters.begin(), text::raised);
    return text::from_characters(characters);
}

// Comments and tags go. What they strike out or raise is marked as Markdown does it, or raised.
std::string without_tags(std::string_view line)
{
    constexpr std::string_view COMMENT = "<!--";
    NextPlace closing(line, '>');
    std::string result;
    std::optional<std::size_t> raised_from;
    for (std::size_t position = 0; position < line.size();) {
        if (line[position] != '<') {
            result += line[position++];
            continue;
        }
        if (line.substr(position).starts_with(COMMENT)) {
            const std::size_t end = line.find("-->", position);
            position = end == line.npos ? line.size() : end + 3;
            continue;
        }
        const std::size_t end = closing.after(position);
        const std::string_view inside =
            end == line.npos ? std::string_view() : line.substr(position + 1, end - position - 1);
        if (!is_tag(inside)) {
            result += line[position++];
            continue;
        }
        position = end + 1;
        const std::string tag = text::lower(inside.substr(0, inside.find_first_of(" ")));
        if (tag == "del" || tag == "s" || tag == "strike" || tag == "/del" || tag == "/s" || tag == "/strike")
            result += STRUCK;
        else if (tag == "br" || tag == "br/")
            result += ' ';
        else if (tag == "sup")
            raised_from = result.size();
        else if (tag == "/sup" && raised_from)
            result.replace(*raised_from, result.npos, raised(result.substr(*raised_from)));
        if (tag == "/sup")
            raised_from.reset();
    }
    return result;
}

// "&ge;" and "\*" are how a sign is written that would mean something else.
std::string without_entities(std::string_view line)
{
    constexpr std::pair<std::string_view, std::string_view> ENTITIES[] = {
        {"lt", "<"},     {"gt", ">"},     {"amp", "&"},    {"nbsp", " "},   {"ge", "≥"},     {"le", "≤"},
        {"micro", "µ"},  {"mu", "µ"},     {"plusmn", "±"}, {"times", "×"},  {"divide", "÷"}, {"deg", "°"},
        {"ndash", "–"},  {"mdash", "—"},  {"minus", "−"},  {"middot", "·"}, {"bull", "•"},   {"hellip", "…"},
        {"laquo", "«"},  {"raquo", "»"},  {"ldquo", "“"},  {"rdquo", "”"},  {"lsquo", "‘"},  {"rsquo", "’"},
        {"iexcl", "¡"},  {"iquest", "¿"}, {"ordm", "º"},   {"ordf", "ª"},   {"rarr", "→"},   {"larr", "←"},
        {"uarr", "↑"},   {"darr", "↓"},   {"frac12", "½"}, {"frac14", "¼"}, {"frac34", "¾"}, {"sup2", "²"},
        {"sup3", "³"},   {"alpha", "α"},  {"beta", "β"},   {"gamma", "γ"},  {"euro", "€"},   {"ne", "≠"},
        {"asymp", "≈"},  {"aacute", "á"}, {"Aacute", "Á"}, {"eacute", "é"}, {"Eacute", "É"}, {"iacute", "í"},
        {"Iacute", "Í"}, {"oacute", "ó"}, {"Oacute", "Ó"}, {"uacute", "ú"}, {"Uacute", "Ú"}, {"ntilde", "ñ"},
        {"Ntilde", "Ñ"}, {"uuml", "ü"},   {"Uuml", "Ü"},   {"agrave", "à"}, {"Agrave", "À"}, {"egrave", "è"},
        {"Egrave", "È"}, {"igrave", "ì"}, {"Igrave", "Ì"}, {"ograve", "ò"}, {"Ograve", "Ò"}, {"ugrave", "ù"},
        {"Ugrave", "Ù"}, {"ccedil", "ç"}, {"Ccedil", "Ç"}, {"quot", "\""},  {"apos", "'"}};
    constexpr std::size_t LONGEST = 10;
    std::string result;
    for (std::size_t position = 0; position < line.size();) {
        const std::string_view rest = line.substr(position, LONGEST);
        const std::size_t end = rest.starts_with('&') ? rest.find(';') : rest.npos;
        if (end == rest.npos) {
            result += line[position++];
            continue;
        }
        const std::string_view name = rest.substr(1, end - 1);
        const auto known =
            std::ranges::find(ENTITIES, name, &std::pair<std::string_view, std::string_view>::first);
        const auto number =
            name.starts_with('#') ? text::to_number<std::uint32_t>(name.substr(1)) : std::nullopt;
        const auto character = static_cast<char32_t>(number.value_or(0));
        if (known != std::end(ENTITIES))
            result += known->second;
        else if (character >= U' ')
            result += text::valid_utf8(text::from_characters({&character, 1}));
        else
            result += rest.substr(0, end + 1);
        position += end + 1;
    }
    return result;
}

// The marks of bold, italic and code go in pairs. Any other is a sign, as in "4,5*10^9", "10 mg/kg * 3 tomas"
// and "Dosis*".
class Emphasis
{
public:
    explicit Emphasis(std::string_view text) : text(text), taken(text.size(), false) {}

    std::string without_marks(std::vector<std::string>& struck)
    {
        for (std::size_t start = 0, end = 0; start < text.size(); start = end) {
            end = start + 1;
            if (text[start] == '\\' && end < text.size() &&
                std::string_view("\\`*_{}[]()#+-.!~<>|").find(text[end]) != std::string_view::npos) {
                taken[start] = true;
                ++end;
            } else if (std::string_view("*_~`").find(text[start]) != std::string_view::npos) {
                end = std::min(text.find_first_not_of(text[start], start), text.size());
                if (text[start] == '`')
                    end = read_code(start, end);
                else if (text[start] != '~' || end - start == 2)
                    read_run(start, end);
            }
        }
        std::string result;
        std::size_t position = 0;
        for (const auto& [start, end] : struck_out) {
            if (start < position)
                continue;
            result += left(position, start);
            struck.emplace_back(text::trim(left(start, end)));
            position = end;
        }
        return result + left(position, text.size());
    }

private:
    using Place = std::pair<std::size_t, std::size_t>;

    std::string left(std::size_t start, std::size_t end) const
    {
        std::string kept;
        for (; start < end; ++start)
            if (!taken[start])
                kept += text[start];
        return kept;
    }

    void take(std::size_t start, std::size_t end)
    {
        std::fill(taken.begin() + static_cast<std::ptrdiff_t>(start),
                  taken.begin() + static_cast<std::ptrdiff_t>(end), true);
    }

    std::size_t read_code(std::size_t start, std::size_t end)
    {
        constexpr std::size_t LONGEST = 3;
        const std::size_t size = end - start;
        for (std::size_t other = text.find('`', end); size <= LONGEST && other != text.npos;) {
            const std::size_t other_end = std::min(text.find_first_not_of('`', other), text.size());
            if (other_end - other == size) {
                take(start, end);
                take(other, other_end);
                return other_end;
            }
            other = text.find('`', other_end);
        }
        return end;
    }

    void read_run(std::size_t start, std::size_t end)
    {
        const auto is_word = [&](std::size_t place) {
            const auto letter = static_cast<unsigned char>(text[place]);
            return letter >= 0x80 || text::is_plain_letter_or_digit(text[place]);
        };
        const bool is_after = start > 0 && text[start - 1] != ' ';
        const bool is_before = end < text.size() && text[end] != ' ';
        // "snake_case" and "5*3".
        if (is_after && is_before && is_word(start - 1) && is_word(end) &&
            (text[start] == '_' || end - start == 1))
            return;
        // "p*<0,05" opens nothing.
        const bool opens = is_before && (is_word(end) || start == 0 || !is_word(start - 1));
        const bool closes = is_after && (is_word(start - 1) || end == text.size() || !is_word(end));
        const bool is_struck = text[start] == '~';
        if (closes || is_struck)
            start = close(start, end);
        if ((opens || is_struck) && start < end)
            open[text[start]].emplace_back(start, end);
    }

    // Takes as many marks as both have. Gives where the rest begins.
    std::size_t close(std::size_t start, std::size_t end)
    {
        auto& openers = open[text[start]];
        while (start < end && !openers.empty()) {
            auto& [other_start, other_end] = openers.back();
            const std::size_t size = std::min(other_end - other_start, end - start);
            if (text[start] == '~')
                struck_out.emplace_back(other_end, start);
            take(other_end - size, other_end);
            take(start, start + size);
            start += size;
            other_end -= size;
            if (other_start == other_end)
                openers.pop_back();
        }
        return start;
    }

    const std::string_view text;
    std::vector<bool> taken;
    // By their marks.
    std::map<char, std::vector<Place>> open;
    std::vector<Place> struck_out;
};

std::string_view trim_start(std::string_view text)
{
    const std::string_view rest = text::trim(text);
    return rest.empty() ? rest : text.substr(static_cast<std::size_t>(rest.data() - text.data()));
}

bool is_item(std::string_view head)
{
    const std::size_t digits = std::min(head.find_first_not_of("0123456789"), head.size());
    return head.starts_with("- ") || head.starts_with("* ") || head.starts_with("+ ") ||
           head.starts_with("> ") || (digits > 0 && head.substr(digits).starts_with(". "));
}

// Of a line such as "-----" or "|---|:-:|", which only parts or underlines others.
bool is_made_of(std::string_view words, std::string_view signs)
{
    return words.size() >= 3 && words.find_first_not_of(signs) == words.npos;
}

class MarkdownReader
{
public:
    ImportedText read(const std::string& document)
    {
        for (const std::string_view line : text::split(document, '\n'))
            read_line(line);
        flush();
        if (links_removed > 0)
            result.warnings.push_back(fmt::format(
                "Se {}: se conserva su texto visible, no la dirección. Ningún enlace se abre ni se descarga.",
                links_removed == 1 ? "ha quitado un enlace"
                                   : fmt::format("han quitado {} enlaces", links_removed)));
        if (!struck.empty())
            result.warnings.push_back(
                fmt::format("No se ha importado lo que estaba tachado: «{}».", fmt::join(struck, "», «")));
        return std::move(result);
    }

private:
    void read_line(std::string_view line)
    {
        const std::string_view words = text::trim(line);
        if (words.starts_with("```")) {
            flush();
            in_code = !in_code;
        } else if (in_code) {
            add(result.paragraphs, clean_text(line));
        } else if (words.empty()) {
            flush();
        } else if (!pending.empty() && !is_list && (is_made_of(words, "=") || is_made_of(words, "-"))) {
            flush(words.starts_with('=') ? 1 : 2);
        } else if (is_made_of(words, "-") || is_made_of(words, "*") || is_made_of(words, "_")) {
            flush();
        } else {
            const std::string plain = without_tags(without_links(line, links_removed));
            read_text(plain, trim_start(plain));
        }
    }

    void read_text(std::string_view line, std::string_view head)
    {
        const std::size_t hashes = std::min(head.find_first_not_of('#'), head.size());
        if (hashes >= 1 && hashes <= 6 && head.substr(hashes).starts_with(' ')) {
            flush();
            std::string_view title = text::trim(head.substr(hashes));
            title = title.substr(0, title.find_last_not_of('#') + 1);
            pending.emplace_back(title);
            flush(static_cast<std::uint8_t>(hashes));
        } else if (is_item(head)) {
            flush();
            const std::size_t start = std::min(head.find_first_not_of("*+->0123456789."), head.size());
            pending.emplace_back(text::trim(head.substr(start)));
            is_list = true;
        } else if (is_table || head.starts_with('|') || is_below_head(head)) {
            read_row(text::trim(head));
        } else {
            // What goes on with an item stands below its words.
            if (is_list && !line.starts_with(' ') && !line.starts_with('\t'))
                flush();
            pending.emplace_back(line);
        }
    }

    // "---|---", below the first row of a table.
    static bool is_below_head(std::string_view row)
    {
        return row.find('|') != row.npos && row.find("--") != row.npos &&
               row.find_first_not_of("|-: ") == row.npos;
    }

    void read_row(std::string_view row)
    {
        add_pending(0);
        is_table = true;
        if (row.find_first_not_of("|-: ") == row.npos)
            return;
        if (row.starts_with('|'))
            row.remove_prefix(1);
        if (row.ends_with('|'))
            row.remove_suffix(1);
        pending.emplace_back(row);
        add_pending(0);
    }

    void flush(std::uint8_t level = 0)
    {
        add_pending(level);
        is_table = false;
    }

    void add_pending(std::uint8_t level)
    {
        const std::string text = joined({pending.begin(), pending.end()});
        add(result.paragraphs, clean_text(without_entities(Emphasis(text).without_marks(struck))), level);
        pending.clear();
        is_list = false;
    }

    ImportedText result;
    std::vector<std::string> pending;
    std::vector<std::string> struck;
    std::uint32_t links_removed = 0;
    bool in_code = false;
    // A line of "-----" below an item only parts it from what follows.
    bool is_list = false;
    // Until an empty line.
    bool is_table = false;
};

}

void settle_doubts(ImportedText& document)
{
    constexpr std::size_t LONGEST = 160;
    const std::string mark = text::from_characters({&DOUBT, 1});
    for (ImportParagraph& paragraph : document.paragraphs) {
        std::vector<std::size_t> places;
        std::string plain;
        std::size_t position = 0;
        for (std::size_t found; (found = paragraph.text.find(mark, position)) != std::string::npos;
             position = found + mark.size()) {
            plain.append(paragraph.text, position, found - position);
            places.push_back(plain.size());
        }
        if (places.empty())
            continue;
        paragraph.text = plain.append(paragraph.text, position);
        auto place = places.begin();
        for (const prose::Sentence& sentence : prose::sentences(paragraph.text)) {
            if (place == places.end() || *place >= sentence.place.end)
                continue;
            document.doubtful.emplace_back(text::first_characters(sentence.text, LONGEST));
            place = std::ranges::find_if(place, places.end(),
                                         [&](std::size_t other) { return other >= sentence.place.end; });
        }
        if (place != places.end())
            document.doubtful.emplace_back(text::first_characters(paragraph.text, LONGEST));
    }
}

std::string clean_text(std::string_view text)
{
    std::u32string clean;
    for (char32_t character : text::to_characters(text)) {
        if (character == U'\t' || character == 0xA0)
            character = U' ';
        if (!is_invisible(character) && !(character == U' ' && clean.ends_with(U' ')))
            clean += character;
    }
    return std::string(text::trim(text::from_characters(clean)));
}

std::string with_line_feeds(std::string_view text)
{
    std::string result;
    result.reserve(text.size());
    for (std::size_t position = 0; position < text.size(); ++position) {
        const std::string_view rest = text.substr(position);
        if (rest.starts_with("\r\n"))
            continue;
        const bool is_break = rest[0] == '\r' || rest[0] == '\v' || rest[0] == '\f';
        result += is_break ? '\n' : rest[0];
    }
    return result;
}

std::vector<ImportParagraph> plain_text_paragraphs(std::string_view text)
{
    constexpr std::size_t SHORT_LINE = 60;
    std::vector<ImportParagraph> paragraphs;
    const std::string document = with_line_feeds(text);
    for (std::size_t start = 0; start <= document.size();) {
        const std::size_t end = std::min(document.find("\n\n", start), document.size());
        std::vector<std::string_view> lines =
            text::split(std::string_view(document).substr(start, end - start), '\n');
        if (lines.size() > 1 && lines.back().empty())
            lines.pop_back();
        // A list, a verse or an address.
        const bool stand_alone =
            std::ranges::all_of(lines, [](std::string_view line) { return text::length(line) < SHORT_LINE; });
        if (stand_alone)
            for (const std::string_view line : lines)
                add(paragraphs, clean_text(line));
        else
            for (const std::string& paragraph : joined_lines(written(lines)))
                add(paragraphs, clean_text(paragraph));
        start = end + 2;
    }
    return paragraphs;
}

ImportedText markdown_text(std::string_view text)
{
    constexpr std::string_view BYTE_ORDER_MARK = "\xEF\xBB\xBF";
    if (text.starts_with(BYTE_ORDER_MARK))
        text.remove_prefix(BYTE_ORDER_MARK.size());
    return MarkdownReader().read(with_line_feeds(text));
}

std::vector<std::string> detect_ai_instructions(std::string_view text)
{
    const std::string normal = prose::lower_plain_vowels(text);
    std::vector<std::string> found;
    for (const std::string_view phrase : AI_INSTRUCTION_PHRASES)
        if (normal.find(prose::lower_plain_vowels(phrase)) != normal.npos)
            found.emplace_back(phrase);
    return found;
}

}
