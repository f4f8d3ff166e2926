#include "privacy/detector/marked_texts.h"

#include "core/files.h"

namespace vellamor::privacy
{

namespace
{

// "el único cartero de Valdelinares", where "otro" else is a passport or a number plate: that somebody may be
// known by it, only a person can tell.
bool is_story(std::string_view kind, std::string_view datum)
{
    static const Pattern word(R"( \p{Ll}{2} )");
    return kind == "otro" && word.occurs_in(datum);
}

MarkedText read_marks(std::string_view source)
{
    static const Pattern mark(R"( \{ ( [^:{}]+ ) : ( [^{}]+ ) \} )");
    MarkedText marked;
    std::size_t position = 0;
    for (const Match& match : mark.find_all(source)) {
        marked.text += source.substr(position, match[0].start - position);
        const std::size_t start = marked.text.size();
        marked.text += match[2].of(source);
        marked.data.push_back(
            {is_story(match[1].of(source), match[2].of(source)) ? "?" : std::string(match[1].of(source)),
             {start, marked.text.size()}});
        position = match[0].end;
    }
    marked.text += source.substr(position);
    return marked;
}

}

std::vector<MarkedText> read_marked_texts(const std::filesystem::path& path)
{
    const std::string file = read_file(path);
    std::vector<MarkedText> texts;
    std::string_view rest = file;
    std::size_t writer = 0;
    while (!rest.empty()) {
        const std::size_t end = std::min(rest.find("\n%%"), rest.size());
        texts.push_back(read_marks(rest.substr(0, end)));
        texts.back().writer = writer;
        rest.remove_prefix(end);
        writer += rest.starts_with("\n%%%");
        rest.remove_prefix(std::min(rest.find('\n', 1), rest.size() - 1) + 1);
    }
    return texts;
}

}
