#include "core/json.h"

#include <boost/json/monotonic_resource.hpp>
#include <boost/json/parser.hpp>

#include <algorithm>

namespace vellamor
{

void JsonError::inside(std::string_view place)
{
    const bool joined = path.empty() || path.front() == '[' || path.front() == '{';
    path = std::string(place) + (joined ? "" : ".") + path;
    text = message + " in `" + path + "`";
}

Json parse_json(std::string_view text)
{
    boost::json::parse_options options;
    options.max_depth = 127;
    boost::json::parser parser({}, options);
    // One block for the whole tree: a document is read once, turned into its record and dropped.
    parser.reset(boost::json::make_shared_resource<boost::json::monotonic_resource>(text.size() * 2 + 1024));
    boost::system::error_code error;
    parser.write(text.data(), text.size(), error);
    if (error)
        throw JsonError("invalid JSON: " + error.message());
    return parser.release();
}

const Json* member_at(const Json& value, std::string_view pointer)
{
    boost::system::error_code error;
    return value.find_pointer(pointer, error);
}

std::optional<std::string> text_at(const Json& value, std::string_view pointer)
{
    const Json* member = member_at(value, pointer);
    return member && member->is_string() ? std::optional(std::string(member->get_string())) : std::nullopt;
}

std::span<const Json> elements_at(const Json& value, std::string_view pointer)
{
    const Json* member = member_at(value, pointer);
    if (!member || !member->is_array())
        return {};
    return {member->get_array().data(), member->get_array().size()};
}

std::vector<std::string> texts_at(const Json& value, std::string_view pointer)
{
    std::vector<std::string> texts;
    for (const Json& element : elements_at(value, pointer))
        if (element.is_string())
            texts.emplace_back(element.get_string());
    return texts;
}

std::uint32_t count_at(const Json& value, std::string_view pointer)
{
    const Json* member = member_at(value, pointer);
    if (!member || !member->is_int64() || member->get_int64() < 0)
        return 0;
    return static_cast<std::uint32_t>(std::min<std::int64_t>(member->get_int64(), UINT32_MAX));
}

namespace
{

void sort_members(Json& value)
{
    if (auto* array = value.if_array()) {
        for (Json& element : *array)
            sort_members(element);
    } else if (auto* object = value.if_object()) {
        std::vector<std::pair<std::string, Json>> members;
        for (auto& member : *object) {
            sort_members(member.value());
            members.emplace_back(member.key(), std::move(member.value()));
        }
        std::ranges::sort(members, {}, &std::pair<std::string, Json>::first);
        object->clear();
        for (auto& [key, member] : members)
            object->emplace(key, std::move(member));
    }
}

}

std::string indented(std::string_view json)
{
    std::string text;
    std::size_t depth = 0;
    const auto new_line = [&] { text.append(1, '\n').append(2 * depth, ' '); };
    const auto opens = [](char character) { return character == '{' || character == '['; };
    const auto closes = [](char character) { return character == '}' || character == ']'; };
    bool in_string = false;
    for (std::size_t at = 0; at < json.size(); ++at) {
        const char character = json[at];
        if (in_string) {
            text += character;
            if (character == '\\')
                text += json[++at];
            else if (character == '"')
                in_string = false;
            continue;
        }
        if (closes(character)) {
            --depth;
            if (!opens(json[at - 1]))
                new_line();
        }
        text += character;
        if (character == '"') {
            in_string = true;
        } else if (character == ':') {
            text += ' ';
        } else if (character == ',') {
            new_line();
        } else if (opens(character)) {
            ++depth;
            if (!closes(json[at + 1]))
                new_line();
        }
    }
    return text;
}

std::string to_sorted_json(const Json& value)
{
    Json sorted = value;
    sort_members(sorted);
    return to_json(sorted);
}

}
