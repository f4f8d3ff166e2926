#pragma once

#include <boost/json/value.hpp>

#include <concepts>
#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

namespace vellamor
{

using Json = boost::json::value;

class TypeScript;

// How the values of one C++ type are read, written and named outside the program. Records are tables of
// these, so that the code that walks them exists once and not once for each record.
class Type
{
public:
    virtual void read(const Json& value, void* target) const = 0;
    virtual void write(std::string& text, const void* source) const = 0;
    virtual std::string typescript(TypeScript& declarations) const = 0;

    virtual bool is_optional() const { return false; }

    virtual bool is_none(const void*) const { return false; }

    // In a database cell, lists, maps and records are JSON text, and booleans are 0 and 1.
    virtual bool is_structured() const { return false; }

    virtual void read_cell(const Json& cell, void* target) const;
    virtual Json cell(const void* source) const;

protected:
    ~Type() = default;
};

template <class T>
struct Description;
template <class T>
inline constexpr Description<T> description{};

enum class Presence { BY_TYPE, DEFAULTED, LEFT_OUT };

struct Member {
    std::string_view name;
    const Type* type = nullptr;
    std::size_t offset = 0;
    Presence presence = Presence::BY_TYPE;

    constexpr Member() = default;

    constexpr Member(std::string_view identifier, const Type& type, std::size_t offset,
                     Presence presence = Presence::BY_TYPE)
        : name(identifier.ends_with('_') ? identifier.substr(0, identifier.size() - 1) : identifier),
          type(&type), offset(offset), presence(presence)
    {
    }

    bool may_be_absent() const { return presence != Presence::BY_TYPE || type->is_optional(); }

    const void* in(const void* record) const { return static_cast<const char*>(record) + offset; }

    void* in(void* record) const { return static_cast<char*>(record) + offset; }
};

template <class T>
concept Record = requires(const T* type)
{
    members_of(type);
};

template <class T>
concept Choice = requires(const T* type)
{
    choices_of(type);
};

template <class T>
concept Variant = requires(const T* type)
{
    alternatives_of(type);
};

class RecordType : public Type
{
public:
    virtual std::string_view name() const = 0;
    virtual std::span<const Member> members() const = 0;

    void read(const Json& value, void* target) const final;
    void write(std::string& text, const void* source) const final;
    std::string typescript(TypeScript& declarations) const final;

    bool is_structured() const final { return true; }

    // Without the braces, so that a variant can put its tag first.
    void write_members(std::string& text, const void* source, bool& first) const;

protected:
    ~RecordType() = default;
};

template <Record T>
struct Description<T> final : RecordType {
    std::string_view name() const override { return name_of(static_cast<const T*>(nullptr)); }

    std::span<const Member> members() const override { return members_of(static_cast<const T*>(nullptr)); }
};

class ChoiceType : public Type
{
public:
    virtual std::string_view name() const = 0;
    virtual std::span<const std::string_view> choices() const = 0;
    virtual void set(void* target, std::size_t index) const = 0;
    virtual std::size_t get(const void* source) const = 0;

    void read(const Json& value, void* target) const final;
    void write(std::string& text, const void* source) const final;
    std::string typescript(TypeScript& declarations) const final;

    std::size_t index_of(std::string_view choice) const;

protected:
    ~ChoiceType() = default;
};

template <Choice T>
struct Description<T> final : ChoiceType {
    std::string_view name() const override { return name_of(static_cast<const T*>(nullptr)); }

    std::span<const std::string_view> choices() const override
    {
        return choices_of(static_cast<const T*>(nullptr));
    }

    void set(void* target, std::size_t index) const override
    {
        *static_cast<T*>(target) = static_cast<T>(index);
    }

    std::size_t get(const void* source) const override
    {
        return static_cast<std::size_t>(*static_cast<const T*>(source));
    }
};

template <Choice T>
std::string_view to_text(T choice)
{
    return choices_of(static_cast<const T*>(nullptr))[static_cast<std::size_t>(choice)];
}

// What a table with one entry for each value of a choice, in its order, has for one of them. A table that
// lacks one, or has one too many, doesn't compile.
template <Choice T, class Entry, std::size_t SIZE>
constexpr Entry& entry_of(Entry (&table)[SIZE], T choice)
{
    static_assert(SIZE == count_of(static_cast<const T*>(nullptr)),
                  "The table needs one entry for each value of the choice, in its order.");
    return table[static_cast<std::size_t>(choice)];
}

template <Choice T>
T choice_from_text(std::string_view text)
{
    return static_cast<T>(description<T>.index_of(text));
}

struct Alternative {
    std::string_view tag;
    const RecordType* type = nullptr;
};

class VariantType : public Type
{
public:
    virtual std::string_view name() const = 0;
    virtual std::string_view tag_key() const = 0;
    virtual std::span<const Alternative> alternatives() const = 0;
    virtual void* emplace(void* target, std::size_t index) const = 0;
    virtual std::pair<std::size_t, const void*> held(const void* source) const = 0;

    void read(const Json& value, void* target) const final;
    void write(std::string& text, const void* source) const final;
    std::string typescript(TypeScript& declarations) const final;

    bool is_structured() const final { return true; }

protected:
    ~VariantType() = default;
};

template <Variant T>
struct Description<T> final : VariantType {
    std::string_view name() const override { return name_of(static_cast<const T*>(nullptr)); }

    std::string_view tag_key() const override { return tag_key_of(static_cast<const T*>(nullptr)); }

    std::span<const Alternative> alternatives() const override
    {
        return alternatives_of(static_cast<const T*>(nullptr));
    }

    void* emplace(void* target, std::size_t index) const override
    {
        return emplace(*static_cast<T*>(target), index, std::make_index_sequence<std::variant_size_v<T>>());
    }

    std::pair<std::size_t, const void*> held(const void* source) const override
    {
        const T& variant = *static_cast<const T*>(source);
        return {variant.index(),
                std::visit([](const auto& value) -> const void* { return &value; }, variant)};
    }

private:
    template <std::size_t... indexes>
    static void* emplace(T& variant, std::size_t index, std::index_sequence<indexes...>)
    {
        void* value = nullptr;
        ((index == indexes ? void(value = &variant.template emplace<indexes>()) : void()), ...);
        return value;
    }
};

template <>
struct Description<bool> final : Type {
    void read(const Json& value, void* target) const override;
    void write(std::string& text, const void* source) const override;

    std::string typescript(TypeScript&) const override { return "boolean"; }

    void read_cell(const Json& cell, void* target) const override;
    Json cell(const void* source) const override;
};

template <>
struct Description<double> final : Type {
    void read(const Json& value, void* target) const override;
    void write(std::string& text, const void* source) const override;

    std::string typescript(TypeScript&) const override { return "number"; }
};

// Written with the digits that tell it from its neighbours among the 32-bit numbers: 0.93.
template <>
struct Description<float> final : Type {
    void read(const Json& value, void* target) const override;
    void write(std::string& text, const void* source) const override;

    std::string typescript(TypeScript&) const override { return "number"; }
};

template <>
struct Description<std::string> final : Type {
    void read(const Json& value, void* target) const override;
    void write(std::string& text, const void* source) const override;

    std::string typescript(TypeScript&) const override { return "string"; }
};

// Any JSON value, for the few places whose form belongs to somebody else.
template <>
struct Description<Json> final : Type {
    void read(const Json& value, void* target) const override;
    void write(std::string& text, const void* source) const override;

    std::string typescript(TypeScript&) const override { return "unknown"; }

    bool is_structured() const override { return true; }
};

std::int64_t read_integer(const Json& value, std::int64_t lowest, std::uint64_t highest);
void write_integer(std::string& text, std::int64_t number);

template <std::integral T>
struct Description<T> final : Type {
    void read(const Json& value, void* target) const override
    {
        *static_cast<T*>(target) = static_cast<T>(read_integer(
            value, std::numeric_limits<T>::min(), static_cast<std::uint64_t>(std::numeric_limits<T>::max())));
    }

    void write(std::string& text, const void* source) const override
    {
        write_integer(text, static_cast<std::int64_t>(*static_cast<const T*>(source)));
    }

    std::string typescript(TypeScript&) const override { return "number"; }
};

template <class T>
struct Description<std::optional<T>> final : Type {
    void read(const Json& value, void* target) const override
    {
        auto& optional = *static_cast<std::optional<T>*>(target);
        if (value.is_null())
            optional.reset();
        else
            description<T>.read(value, &optional.emplace());
    }

    void write(std::string& text, const void* source) const override
    {
        const auto& optional = *static_cast<const std::optional<T>*>(source);
        if (optional)
            description<T>.write(text, &*optional);
        else
            text += "null";
    }

    std::string typescript(TypeScript& declarations) const override
    {
        return description<T>.typescript(declarations) + " | null";
    }

    bool is_optional() const override { return true; }

    bool is_none(const void* source) const override { return !*static_cast<const std::optional<T>*>(source); }

    void read_cell(const Json& cell, void* target) const override
    {
        auto& optional = *static_cast<std::optional<T>*>(target);
        if (cell.is_null())
            optional.reset();
        else
            description<T>.read_cell(cell, &optional.emplace());
    }

    Json cell(const void* source) const override
    {
        const auto& optional = *static_cast<const std::optional<T>*>(source);
        return optional ? description<T>.cell(&*optional) : Json();
    }
};

class ListType : public Type
{
public:
    virtual const Type& element() const = 0;
    virtual std::size_t element_size() const = 0;
    virtual void* resize(void* target, std::size_t size) const = 0;
    virtual std::pair<const void*, std::size_t> elements(const void* source) const = 0;

    void read(const Json& value, void* target) const final;
    void write(std::string& text, const void* source) const final;
    std::string typescript(TypeScript& declarations) const final;

    bool is_structured() const final { return true; }

protected:
    ~ListType() = default;
};

template <class T>
struct Description<std::vector<T>> final : ListType {
    static_assert(!std::same_as<T, bool>, "the packed elements of vector<bool> have no address");
    using List = std::vector<T>;

    const Type& element() const override { return description<T>; }

    std::size_t element_size() const override { return sizeof(T); }

    void* resize(void* target, std::size_t size) const override
    {
        static_cast<List*>(target)->resize(size);
        return static_cast<List*>(target)->data();
    }

    std::pair<const void*, std::size_t> elements(const void* source) const override
    {
        const List& list = *static_cast<const List*>(source);
        return {list.data(), list.size()};
    }
};

class MapType : public Type
{
public:
    virtual const Type& element() const = 0;
    virtual void clear(void* target) const = 0;
    virtual void* insert(void* target, std::string_view key) const = 0;
    virtual std::vector<std::pair<std::string_view, const void*>> entries(const void* source) const = 0;

    void read(const Json& value, void* target) const final;
    void write(std::string& text, const void* source) const final;
    std::string typescript(TypeScript& declarations) const final;

    bool is_structured() const final { return true; }

protected:
    ~MapType() = default;
};

template <class T>
struct Description<std::map<std::string, T>> final : MapType {
    using Map = std::map<std::string, T>;

    const Type& element() const override { return description<T>; }

    void clear(void* target) const override { static_cast<Map*>(target)->clear(); }

    void* insert(void* target, std::string_view key) const override
    {
        return &(*static_cast<Map*>(target))[std::string(key)];
    }

    std::vector<std::pair<std::string_view, const void*>> entries(const void* source) const override
    {
        std::vector<std::pair<std::string_view, const void*>> entries;
        for (const auto& [key, value] : *static_cast<const Map*>(source))
            entries.emplace_back(key, &value);
        return entries;
    }
};

std::pair<const Json*, const Json*> read_pair(const Json& value);

// Written as a list of two.
template <class A, class B>
struct Description<std::pair<A, B>> final : Type {
    void read(const Json& value, void* target) const override
    {
        auto& pair = *static_cast<std::pair<A, B>*>(target);
        const auto [first, second] = read_pair(value);
        description<A>.read(*first, &pair.first);
        description<B>.read(*second, &pair.second);
    }

    void write(std::string& text, const void* source) const override
    {
        const auto& pair = *static_cast<const std::pair<A, B>*>(source);
        text += '[';
        description<A>.write(text, &pair.first);
        text += ',';
        description<B>.write(text, &pair.second);
        text += ']';
    }

    std::string typescript(TypeScript& declarations) const override
    {
        return "[" + description<A>.typescript(declarations) + ", " +
               description<B>.typescript(declarations) + "]";
    }

    bool is_structured() const override { return true; }
};

}
