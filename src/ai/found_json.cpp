#include "ai/found_json.h"

#include <algorithm>

namespace vellamor::ai
{

namespace
{

// From its bracket to the one that closes it, as strict JSON has it. Nothing when it breaks off.
struct Excerpt {
    std::string json;
    std::size_t end = 0;
};

std::optional<Excerpt> excerpt_at(std::string_view text, std::size_t start)
{
    Excerpt excerpt;
    std::string open;
    bool in_text = false;
    for (std::size_t at = start; at < text.size(); ++at) {
        const char character = text[at];
        if (in_text) {
            // A line's end within a text has to be written as a sign.
            if (character == '\n' || character == '\r' || character == '\t') {
                excerpt.json += character == '\n' ? "\\n" : character == '\t' ? "\\t" : "";
                continue;
            }
            excerpt.json += character;
            if (character == '\\' && at + 1 < text.size())
                excerpt.json += text[++at];
            else
                in_text = character != '"';
            continue;
        }
        if (character == '}' || character == ']') {
            const std::size_t last = excerpt.json.find_last_not_of(" \n\r\t");
            if (last != excerpt.json.npos && excerpt.json[last] == ',')
                excerpt.json.erase(last, 1);
            if (open.empty() || open.back() != character)
                return std::nullopt;
            open.pop_back();
        } else if (character == '{' || character == '[') {
            open += character == '{' ? '}' : ']';
        }
        in_text = character == '"';
        excerpt.json += character;
        if (open.empty()) {
            excerpt.end = at + 1;
            return excerpt;
        }
    }
    return std::nullopt;
}

}

std::vector<Json> json_within(std::string_view text)
{
    // Each may be followed to the text's end in vain.
    constexpr int MOST_ATTEMPTS = 50;
    std::vector<std::pair<std::size_t, Json>> found;
    std::size_t start = 0;
    for (int attempt = 0; attempt < MOST_ATTEMPTS && (start = text.find_first_of("{[", start)) != text.npos;
         ++attempt) {
        const auto excerpt = excerpt_at(text, start);
        ++start;
        if (!excerpt)
            continue;
        try {
            found.emplace_back(excerpt->json.size(), parse_json(excerpt->json));
            start = excerpt->end;
        } catch (const JsonError&) {
            // "Aquí tienes [el borrador]: {…}"
        }
    }
    std::ranges::stable_sort(found, std::ranges::greater(), &std::pair<std::size_t, Json>::first);
    std::vector<Json> values;
    for (auto& [size, value] : found)
        // "Según la fuente [1]" is no answer.
        if (size * 2 >= found.front().first)
            values.push_back(std::move(value));
    return values;
}

}
