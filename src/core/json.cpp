#include "core/json.h"

#include <boost/json/basic_parser_impl.hpp>
#include <boost/json/monotonic_resource.hpp>
#include <boost/json/value_stack.hpp>

#include <algorithm>
#include <charconv>

namespace vellamor
{

void JsonError::inside(std::string_view place)
{
    const bool joined = path.empty() || path.front() == '[' || path.front() == '{';
    path = std::string(place) + (joined ? "" : ".") + path;
    text = message + " in `" + path + "`";
}

namespace
{

// Builds the tree as Boost's own parser does, but for its fractional numbers, whose last digit may be wrong.
struct TreeBuilder {
    using Text = boost::json::string_view;
    using Error = boost::json::error_code;

    static constexpr std::size_t max_object_size = boost::json::object::max_size();
    static constexpr std::size_t max_array_size = boost::json::array::max_size();
    static constexpr std::size_t max_key_size = boost::json::string::max_size();
    static constexpr std::size_t max_string_size = boost::json::string::max_size();

    boost::json::value_stack stack;

    bool on_document_begin(Error&) { return true; }

    bool on_document_end(Error&) { return true; }

    bool on_object_begin(Error&) { return true; }

    bool on_object_end(std::size_t size, Error&) { return stack.push_object(size), true; }

    bool on_array_begin(Error&) { return true; }

    bool on_array_end(std::size_t size, Error&) { return stack.push_array(size), true; }

    bool on_key_part(Text text, std::size_t, Error&) { return stack.push_chars(text), true; }

    bool on_key(Text text, std::size_t, Error&) { return stack.push_key(text), true; }

    bool on_string_part(Text text, std::size_t, Error&) { return stack.push_chars(text), true; }

    bool on_string(Text text, std::size_t, Error&) { return stack.push_string(text), true; }

    bool on_number_part(Text, Error&) { return true; }

    bool on_int64(std::int64_t number, Text, Error&) { return stack.push_int64(number), true; }

    bool on_uint64(std::uint64_t number, Text, Error&) { return stack.push_uint64(number), true; }

    // The text is whole, since all of the document is written at once. What is too big or small stays as it
    // is.
    bool on_double(double number, Text text, Error&)
    {
        std::from_chars(text.data(), text.data() + text.size(), number);
        return stack.push_double(number), true;
    }

    bool on_bool(bool value, Error&) { return stack.push_bool(value), true; }

    bool on_null(Error&) { return stack.push_null(), true; }

    bool on_comment_part(Text, Error&) { return true; }

    bool on_comment(Text, Error&) { return true; }
};

}

Json parse_json(std::string_view text)
{
    boost::json::parse_options options;
    options.max_depth = 127;
    boost::json::basic_parser<TreeBuilder> parser(options);
    // One block for the whole tree: a document is read once, turned into its record and dropped.
    auto& stack = parser.handler().stack;
    stack.reset(boost::json::make_shared_resource<boost::json::monotonic_resource>(text.size() * 2 + 1024));
    boost::json::error_code error;
    const std::size_t read = parser.write_some(false, text.data(), text.size(), error);
    if (!error && read < text.size())
        error = boost::json::error::extra_data;
    if (error)
        throw JsonError("invalid JSON: " + error.message());
    return stack.release();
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
