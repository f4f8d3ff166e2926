#include "editorial/documents/import_text.h"

#include "core/text.h"
#include "domain/spanish/prose.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>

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

void add(std::vector<ImportParagraph>& paragraphs, std::string text, std::uint8_t level = 0)
{
    if (!text.empty())
        paragraphs.push_back({std::move(text), level});
}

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

std::string without_tags(std::string_view line)
{
    NextPlace closing(line, '>');
    std::string result;
    for (std::size_t position = 0; position < line.size();) {
        if (line[position] == '<') {
            std::string_view name = line.substr(position + 1);
            if (name.starts_with('/'))
                name.remove_prefix(1);
            const bool is_tag =
                !name.empty() && ((name[0] >= 'a' && name[0] <= 'z') || (name[0] >= 'A' && name[0] <= 'Z'));
            if (const std::size_t end = is_tag ? closing.after(position) : line.npos; end != line.npos) {
                position = end + 1;
                continue;
            }
        }
        result += line[position++];
    }
    return result;
}

// The marks of bold, italic and code go. Between two figures they are none: "4,5*10^9" is a number.
std::string without_emphasis(std::string_view line)
{
    constexpr std::string_view MARKS[] = {"**", "__", "*", "_", "~~", "`"};
    const auto is_figure = [&](std::size_t place) {
        return place < line.size() && text::is_digit(line[place]);
    };
    std::string result;
    for (std::size_t position = 0; position < line.size();) {
        const auto mark = std::ranges::find_if(
            MARKS, [&](std::string_view candidate) { return line.substr(position).starts_with(candidate); });
        if (mark == std::end(MARKS)) {
            result += line[position++];
            continue;
        }
        const std::size_t end = position + mark->size();
        const bool between_blanks =
            line.substr(end).starts_with(' ') && position > 0 && line[position - 1] == ' ';
        const std::size_t distance = between_blanks ? 2 : 1;
        if (position >= distance && is_figure(position - distance) && is_figure(end + distance - 1))
            result += *mark;
        position = end;
    }
    return result;
}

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
        return std::move(result);
    }

private:
    void read_line(std::string_view line)
    {
        const std::string_view words = text::trim(line);
        if (words.starts_with("```")) {
            flush();
            in_code = !in_code;
        } else if (words.empty()) {
            flush();
        } else if (in_code) {
            pending.emplace_back(line);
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
            add(result.paragraphs, clean_text(without_emphasis(title)), static_cast<std::uint8_t>(hashes));
        } else if (is_item(head)) {
            flush();
            const std::size_t start = std::min(head.find_first_not_of("*+->0123456789."), head.size());
            add(result.paragraphs, clean_text(without_emphasis(text::trim(head.substr(start)))));
        } else {
            pending.push_back(without_emphasis(line));
        }
    }

    void flush()
    {
        add(result.paragraphs, joined({pending.begin(), pending.end()}));
        pending.clear();
    }

    ImportedText result;
    std::vector<std::string> pending;
    std::uint32_t links_removed = 0;
    bool in_code = false;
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
            add(paragraphs, joined(lines));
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
