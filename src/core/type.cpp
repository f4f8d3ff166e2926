#include "core/type.h"

#include "core/json.h"
#include "core/typescript.h"

#include <fmt/format.h>
#include <unicode/utf8.h>

#include <bit>
#include <charconv>
#include <cmath>
#include <cstring>
#include <utility>

namespace vellamor
{

namespace
{

std::string_view kind_of(const Json& value)
{
    switch (value.kind()) {
    case boost::json::kind::null:
        return "null";
    case boost::json::kind::bool_:
        return "boolean";
    case boost::json::kind::int64:
    case boost::json::kind::uint64:
        return "integer";
    case boost::json::kind::double_:
        return "fraction";
    case boost::json::kind::string:
        return "string";
    case boost::json::kind::array:
        return "list";
    case boost::json::kind::object:
        return "object";
    }
    return "value";
}

[[noreturn]] void wrong_type(const Json& found, std::string_view expected)
{
    throw JsonError(fmt::format("invalid type: {}, expected {}", kind_of(found), expected));
}

template <class T, class Place>
void read_inside(const Type& type, const Json& value, T* target, Place&& place)
{
    try {
        type.read(value, target);
    } catch (JsonError& error) {
        error.inside(place());
        throw;
    }
}

// How many of eight bytes stand for themselves in a JSON string, before the first that doesn't: a quote, a
// backslash, a control character or part of a longer one. Each of those turns its highest bit on.
int count_plain(const char* bytes)
{
    static_assert(std::endian::native == std::endian::little);
    constexpr std::uint64_t ONES = 0x0101010101010101;
    std::uint64_t word = 0;
    std::memcpy(&word, bytes, sizeof word);
    const std::uint64_t found =
        ((word ^ ONES * '"') - ONES) | ((word ^ ONES * '\\') - ONES) | (word - ONES * ' ') | word;
    return std::countr_zero(found & ONES * 0x80) / 8;
}

void write_string(std::string& text, std::string_view value)
{
    static constexpr char digits[] = "0123456789abcdef";
    text += '"';
    std::size_t written = 0;
    const auto length = static_cast<std::int32_t>(value.size());
    for (std::int32_t at = 0; at < length;) {
        if (length - at >= 8) {
            const int plain = count_plain(value.data() + at);
            at += plain;
            if (plain == 8)
                continue;
        }
        const auto byte = static_cast<unsigned char>(value[at]);
        if (byte >= 0x20 && byte < 0x80 && byte != '"' && byte != '\\') {
            ++at;
            continue;
        }
        const std::int32_t start = at;
        if (byte >= 0x80) {
            UChar32 character = 0;
            U8_NEXT(value.data(), at, length, character);
            if (character >= 0)
                continue;
        } else {
            ++at;
        }
        text.append(value, written, start - written);
        written = at;
        switch (byte) {
        case '"':
            text += "\\\"";
            break;
        case '\\':
            text += "\\\\";
            break;
        case '\n':
            text += "\\n";
            break;
        case '\r':
            text += "\\r";
            break;
        case '\t':
            text += "\\t";
            break;
        case '\b':
            text += "\\b";
            break;
        case '\f':
            text += "\\f";
            break;
        default:
            if (byte >= 0x80) {
                // Paths and tool output may hold bytes that are no UTF-8; the JSON must stay readable.
                text += "\xEF\xBF\xBD";
            } else {
                text += "\\u00";
                text += digits[byte >> 4];
                text += digits[byte & 15];
            }
        }
    }
    text.append(value, written);
    text += '"';
}

template <std::floating_point Number>
Number read_number(const Json& value)
{
    if (!value.is_number())
        wrong_type(value, "number");
    const auto number = static_cast<Number>(value.to_number<double>());
    // It would be written as null, and a document that holds it could never be read again.
    if (!std::isfinite(number))
        throw JsonError("invalid value: number out of range");
    return number;
}

template <std::floating_point Number>
void write_number(std::string& text, Number number)
{
    if (!std::isfinite(number)) {
        text += "null";
        return;
    }
    char buffer[32];
    const Number size = std::abs(number);
    const bool plain = size == 0 || (size >= 1e-5 && size < 1e16);
    const auto end = std::to_chars(buffer, std::end(buffer), number,
                                   plain ? std::chars_format::fixed : std::chars_format::scientific)
                         .ptr;
    const std::string_view written(buffer, end - buffer);
    text += written;
    if (plain && written.find('.') == std::string_view::npos)
        text += ".0";
}

void write_value(std::string& text, const Json& value)
{
    switch (value.kind()) {
    case boost::json::kind::null:
        text += "null";
        break;
    case boost::json::kind::bool_:
        text += value.get_bool() ? "true" : "false";
        break;
    case boost::json::kind::int64:
        write_integer(text, value.get_int64());
        break;
    case boost::json::kind::uint64:
        text += std::to_string(value.get_uint64());
        break;
    case boost::json::kind::double_:
        write_number(text, value.get_double());
        break;
    case boost::json::kind::string:
        write_string(text, value.get_string());
        break;
    case boost::json::kind::array: {
        text += '[';
        bool first = true;
        for (const Json& element : value.get_array()) {
            if (!std::exchange(first, false))
                text += ',';
            write_value(text, element);
        }
        text += ']';
        break;
    }
    case boost::json::kind::object: {
        text += '{';
        bool first = true;
        for (const auto& member : value.get_object()) {
            if (!std::exchange(first, false))
                text += ',';
            write_string(text, member.key());
            text += ':';
            write_value(text, member.value());
        }
        text += '}';
        break;
    }
    }
}

}

void Type::read_cell(const Json& cell, void* target) const
{
    if (is_structured() && cell.is_string())
        read(parse_json(cell.get_string()), target);
    else
        read(cell, target);
}

Json Type::cell(const void* source) const
{
    std::string text;
    write(text, source);
    if (is_structured())
        return Json(text);
    return parse_json(text);
}

std::int64_t read_integer(const Json& value, std::int64_t lowest, std::uint64_t highest)
{
    if (const auto* number = value.if_int64()) {
        if (*number >= lowest && (*number < 0 || static_cast<std::uint64_t>(*number) <= highest))
            return *number;
    } else if (const auto* large = value.if_uint64()) {
        if (*large <= highest)
            return static_cast<std::int64_t>(*large);
    } else {
        wrong_type(value, "integer");
    }
    throw JsonError(fmt::format("invalid value: integer out of range, expected {} to {}", lowest, highest));
}

void write_integer(std::string& text, std::int64_t number)
{
    char buffer[24];
    text.append(buffer, std::to_chars(buffer, std::end(buffer), number).ptr);
}

void Description<bool>::read(const Json& value, void* target) const
{
    if (!value.is_bool())
        wrong_type(value, "boolean");
    *static_cast<bool*>(target) = value.get_bool();
}

void Description<bool>::write(std::string& text, const void* source) const
{
    text += *static_cast<const bool*>(source) ? "true" : "false";
}

void Description<bool>::read_cell(const Json& cell, void* target) const
{
    *static_cast<bool*>(target) = read_integer(cell, INT64_MIN, INT64_MAX) != 0;
}

Json Description<bool>::cell(const void* source) const
{
    return *static_cast<const bool*>(source) ? 1 : 0;
}

void Description<double>::read(const Json& value, void* target) const
{
    *static_cast<double*>(target) = read_number<double>(value);
}

void Description<double>::write(std::string& text, const void* source) const
{
    write_number(text, *static_cast<const double*>(source));
}

void Description<float>::read(const Json& value, void* target) const
{
    *static_cast<float*>(target) = read_number<float>(value);
}

void Description<float>::write(std::string& text, const void* source) const
{
    write_number(text, *static_cast<const float*>(source));
}

void Description<std::string>::read(const Json& value, void* target) const
{
    if (!value.is_string())
        wrong_type(value, "string");
    *static_cast<std::string*>(target) = std::string_view(value.get_string());
}

void Description<std::string>::write(std::string& text, const void* source) const
{
    write_string(text, *static_cast<const std::string*>(source));
}

void Description<Json>::read(const Json& value, void* target) const
{
    *static_cast<Json*>(target) = value;
}

void Description<Json>::write(std::string& text, const void* source) const
{
    write_value(text, *static_cast<const Json*>(source));
}

void RecordType::read(const Json& value, void* target) const
{
    const auto* object = value.if_object();
    if (!object)
        wrong_type(value, name());
    // Members mostly come in declaration order, so the next one is tried before the key is looked up.
    const auto* next = object->begin();
    for (const Member& member : members()) {
        const Json* found = nullptr;
        if (next != object->end() && next->key() == member.name)
            found = &next->value();
        else if (const auto* entry = object->find(member.name); entry != object->end())
            next = entry, found = &entry->value();
        if (found) {
            ++next;
            if (!(found->is_null() && member.presence == Presence::LEFT_OUT))
                read_inside(*member.type, *found, member.in(target),
                            [&] { return std::string(member.name); });
        } else if (!member.may_be_absent()) {
            throw JsonError(fmt::format("missing field `{}`", member.name));
        }
    }
}

void RecordType::write_members(std::string& text, const void* source, bool& first) const
{
    for (const Member& member : members()) {
        const void* value = member.in(source);
        if (member.presence == Presence::LEFT_OUT && member.type->is_none(value))
            continue;
        if (!std::exchange(first, false))
            text += ',';
        text += '"';
        text += member.name;
        text += "\":";
        member.type->write(text, value);
    }
}

void RecordType::write(std::string& text, const void* source) const
{
    bool first = true;
    text += '{';
    write_members(text, source, first);
    text += '}';
}

std::string RecordType::typescript(TypeScript& declarations) const
{
    return declarations.record(*this);
}

std::size_t ChoiceType::index_of(std::string_view choice) const
{
    const auto texts = choices();
    for (std::size_t index = 0; index < texts.size(); ++index)
        if (texts[index] == choice)
            return index;
    throw JsonError(fmt::format("unknown variant, expected one of `{}`", fmt::join(texts, "`, `")));
}

void ChoiceType::read(const Json& value, void* target) const
{
    if (!value.is_string())
        wrong_type(value, name());
    set(target, index_of(value.get_string()));
}

void ChoiceType::write(std::string& text, const void* source) const
{
    write_string(text, choices()[get(source)]);
}

std::string ChoiceType::typescript(TypeScript& declarations) const
{
    return declarations.choice(*this);
}

void VariantType::read(const Json& value, void* target) const
{
    const auto* object = value.if_object();
    if (!object)
        wrong_type(value, name());
    const auto* tag = object->if_contains(tag_key());
    if (!tag)
        throw JsonError(fmt::format("missing field `{}`", tag_key()));
    if (!tag->is_string())
        wrong_type(*tag, "string");
    const auto known = alternatives();
    for (std::size_t index = 0; index < known.size(); ++index) {
        if (known[index].tag != std::string_view(tag->get_string()))
            continue;
        known[index].type->read(value, emplace(target, index));
        return;
    }
    std::vector<std::string_view> tags;
    for (const Alternative& alternative : known)
        tags.push_back(alternative.tag);
    throw JsonError(fmt::format("unknown variant, expected one of `{}`", fmt::join(tags, "`, `")));
}

void VariantType::write(std::string& text, const void* source) const
{
    const auto [index, value] = held(source);
    const Alternative& alternative = alternatives()[index];
    text += "{\"";
    text += tag_key();
    text += "\":\"";
    text += alternative.tag;
    text += '"';
    bool first = false;
    alternative.type->write_members(text, value, first);
    text += '}';
}

std::string VariantType::typescript(TypeScript& declarations) const
{
    return declarations.variant(*this);
}

void ListType::read(const Json& value, void* target) const
{
    const auto* array = value.if_array();
    if (!array)
        wrong_type(value, "list");
    resize(target, 0);
    auto* element_at = static_cast<char*>(resize(target, array->size()));
    for (std::size_t index = 0; index < array->size(); ++index, element_at += element_size())
        read_inside(element(), (*array)[index], element_at, [&] { return fmt::format("[{}]", index); });
}

void ListType::write(std::string& text, const void* source) const
{
    const auto [first, count] = elements(source);
    const auto* element_at = static_cast<const char*>(first);
    // A list of thousands isn't copied over and over while it grows: the first ones tell how long it will be.
    constexpr std::size_t FIRST = 32;
    const std::size_t start = text.size();
    text += '[';
    for (std::size_t index = 0; index < count; ++index, element_at += element_size()) {
        if (index == FIRST && count > 4 * FIRST)
            text.reserve(text.size() + (text.size() - start) * (count - FIRST) / FIRST * 9 / 8);
        if (index > 0)
            text += ',';
        element().write(text, element_at);
    }
    text += ']';
}

std::string ListType::typescript(TypeScript& declarations) const
{
    const std::string name = element().typescript(declarations);
    return name.find(' ') == std::string::npos ? name + "[]" : "(" + name + ")[]";
}

void MapType::read(const Json& value, void* target) const
{
    const auto* object = value.if_object();
    if (!object)
        wrong_type(value, "object");
    clear(target);
    for (const auto& member : *object)
        read_inside(element(), member.value(), insert(target, member.key()),
                    [] { return std::string("{}"); });
}

void MapType::write(std::string& text, const void* source) const
{
    text += '{';
    bool first = true;
    for (const auto& [key, value] : entries(source)) {
        if (!std::exchange(first, false))
            text += ',';
        write_string(text, key);
        text += ':';
        element().write(text, value);
    }
    text += '}';
}

std::string MapType::typescript(TypeScript& declarations) const
{
    return "Record<string, " + element().typescript(declarations) + ">";
}

std::pair<const Json*, const Json*> read_pair(const Json& value)
{
    const auto* array = value.if_array();
    if (!array || array->size() != 2)
        wrong_type(value, "list of two");
    return {&(*array)[0], &(*array)[1]};
}

}
