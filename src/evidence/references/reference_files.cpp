#include "core/text.h"
#include "evidence/references/references.h"
#include "evidence/sources/checking.h"
#include "evidence/sources/texts.h"

#include <fmt/ranges.h>

#include <set>

// What programs that manage references read.
namespace vellamor::evidence
{

namespace
{

std::string in_one_line(std::string_view text)
{
    return text::join(text::split_white_space(text), " ");
}

bool has(const SourceRecord& source, SourceNotice notice)
{
    return std::ranges::find(source.notices, notice) != source.notices.end();
}

std::string day_of_check(const SourceRecord& source)
{
    return was_checked(source) ? std::string(text::first_characters(consulted_at(source), 10)) : "";
}

std::string year_of(const SourceRecord& source)
{
    return source.year ? std::to_string(*source.year) : "";
}

class RisEntry
{
public:
    void line(std::string_view tag, const std::optional<std::string>& value)
    {
        if (const std::string content = in_one_line(value.value_or("")); !content.empty())
            text += fmt::format("{}  - {}\r\n", tag, content);
    }

    std::string end() const { return text + "ER  - \r\n\r\n"; }

private:
    std::string text;
};

std::string ris_entry(const SourceRecord& source)
{
    RisEntry entry;
    entry.line("TY", has(source, SourceNotice::PREPRINT) ? "UNPB" : source.journal ? "JOUR" : "GEN");
    for (const Author& author : source.authors)
        entry.line("AU", author.given ? fmt::format("{}, {}", author.family, *author.given) : author.family);
    entry.line("TI", source.title);
    entry.line("JO", source.journal);
    entry.line("PY", year_of(source));
    entry.line("VL", source.volume);
    entry.line("IS", source.issue);
    entry.line("SP", source.pages);
    entry.line("DO", source.doi);
    entry.line("AN", source.pmid);
    entry.line("LA", source.language);
    entry.line("C2", source.pmcid);
    entry.line("UR", source.canonical_url);
    entry.line("Y2", day_of_check(source));
    entry.line("N1", verification_note(source));
    return entry.end();
}

std::string escape_latex(std::string_view text)
{
    std::string escaped;
    for (const char character : in_one_line(text)) {
        if (character == '\\')
            escaped += "\\textbackslash{}";
        else if (std::string_view("#$%&_").find(character) != std::string_view::npos)
            escaped += {'\\', character};
        else if (character != '{' && character != '}')
            escaped += character;
    }
    return escaped;
}

// An address is taken as it stands, and a brace in it would end the entry.
std::string without_braces(std::string_view address)
{
    std::string encoded;
    for (const char character : address)
        encoded += character == '{' ? "%7B" : character == '}' ? "%7D" : std::string(1, character);
    return encoded;
}

class BibtexKeys
{
public:
    // "perez2021eficacia", then "perez2021eficaciab". Programs drop an entry whose key they know.
    std::string key_of(const SourceRecord& source)
    {
        const std::string base = author_part(source) + year_of(source) + title_part(source);
        std::string key = base;
        for (unsigned repeat = 1; !taken.insert(key).second; ++repeat)
            key = base + letters(repeat);
        return key;
    }

private:
    static std::vector<std::string> key_words(std::string_view text)
    {
        std::vector<std::string> words = {""};
        for (const char character : lower_without_marks(text)) {
            if (text::is_plain_letter_or_digit(character))
                words.back() += character;
            else if (!words.back().empty())
                words.emplace_back();
        }
        return words;
    }

    static std::string author_part(const SourceRecord& source)
    {
        const std::string name =
            source.authors.empty()
                ? ""
                : fmt::format("{}", fmt::join(key_words(source.authors.front().family), ""));
        return name.empty() ? "anon" : name;
    }

    static std::string title_part(const SourceRecord& source)
    {
        constexpr std::size_t LONGEST_LEFT_OUT = 3;
        for (std::string& word : key_words(source.title))
            if (word.size() > LONGEST_LEFT_OUT)
                return std::move(word);
        return "ref";
    }

    // b for the first repeat, z for the 25th, then ba, bb…
    static std::string letters(unsigned repeat)
    {
        std::string written;
        for (; repeat > 0; repeat /= 26)
            written.insert(written.begin(), static_cast<char>('a' + repeat % 26));
        return written;
    }

    std::set<std::string> taken;
};

std::string bibtex_authors(const SourceRecord& source)
{
    std::vector<std::string> names;
    for (const Author& author : source.authors)
        names.push_back(author.given
                            ? fmt::format("{}, {}", escape_latex(author.family), escape_latex(*author.given))
                            // A name that is to be kept whole.
                            : fmt::format("{{{}}}", escape_latex(author.family)));
    return fmt::format("{}", fmt::join(names, " and "));
}

std::string bibtex_entry(const SourceRecord& source, std::string_view key)
{
    const bool is_article = source.journal && !has(source, SourceNotice::PREPRINT);
    std::string entry = fmt::format("@{}{{{},\n", is_article ? "article" : "misc", key);
    const auto field = [&](std::string_view name, std::string_view value) {
        if (!text::trim(value).empty())
            entry += fmt::format("  {} = {{{}}},\n", name, value);
    };
    field("author", bibtex_authors(source));
    field("title", fmt::format("{{{}}}", escape_latex(source.title)));
    field("journal", escape_latex(source.journal.value_or("")));
    field("year", year_of(source));
    field("volume", escape_latex(source.volume.value_or("")));
    field("number", escape_latex(source.issue.value_or("")));
    field("pages", escape_latex(source.pages.value_or("")));
    field("doi", without_braces(source.doi.value_or("")));
    field("pmid", without_braces(source.pmid.value_or("")));
    field("url", without_braces(source.canonical_url));
    field("urldate", day_of_check(source));
    field("note", escape_latex(verification_note(source)));
    return entry + "}\n\n";
}

}

std::string to_ris(const std::vector<SourceRecord>& sources)
{
    std::string list;
    for (const SourceRecord& source : sort_sources(sources))
        list += ris_entry(source);
    return list;
}

std::string to_bibtex(const std::vector<SourceRecord>& sources)
{
    BibtexKeys keys;
    std::string list;
    for (const SourceRecord& source : sort_sources(sources))
        list += bibtex_entry(source, keys.key_of(source));
    return list;
}

}
