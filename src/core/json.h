#pragma once

#include "core/type.h"

#include <stdexcept>

namespace vellamor
{

// Says what was missing or of the wrong kind, and where; never a value, which may be a secret typed into the
// wrong field.
class JsonError : public std::exception
{
public:
    explicit JsonError(std::string message) : message(std::move(message)), text(this->message) {}

    const char* what() const noexcept override { return text.c_str(); }

    // Called on the way out of nested values, innermost first.
    void inside(std::string_view place);

private:
    std::string message;
    std::string path;
    std::string text;
};

Json parse_json(std::string_view text);

// For what others write, of which only a few members matter: what stands at a JSON Pointer, if it is of the
// kind that is asked for. What is no list has no elements, and of its texts those count that are some.
const Json* member_at(const Json& value, std::string_view pointer);
std::span<const Json> elements_at(const Json& value, std::string_view pointer);
std::optional<std::string> text_at(const Json& value, std::string_view pointer);
std::vector<std::string> texts_at(const Json& value, std::string_view pointer);
std::uint32_t count_at(const Json& value, std::string_view pointer);

template <class T>
T from_value(const Json& value)
{
    T result{};
    description<T>.read(value, &result);
    return result;
}

template <class T>
T from_json(std::string_view text)
{
    return from_value<T>(parse_json(text));
}

template <class T>
std::string to_json(const T& value)
{
    std::string text;
    description<T>.write(text, &value);
    return text;
}

// Takes compact JSON; two blanks for each level, no line break at the end.
std::string indented(std::string_view json);

// For files that people may open.
template <class T>
std::string to_indented_json(const T& value)
{
    return indented(to_json(value));
}

// Members in byte order at every level: for texts whose hash is compared later.
std::string to_sorted_json(const Json& value);

template <class T>
std::string to_sorted_json(const T& value)
{
    return to_sorted_json(parse_json(to_json(value)));
}

}
