#pragma once

// A record is a plain struct that is described once; its JSON, its database rows and its TypeScript type
// all come from that description.
//
//     CHOICE(JobState, QUEUED, RUNNING, SUCCEEDED)
//
//     struct Job {
//         std::string id;
//         JobState state;
//         double progress = 0;
//         std::optional<std::string> step;
//     };
//     RECORD(Job, id, state, DEFAULTED(progress), step)
//
// A plain member must be present, a std::optional may be absent or null, a DEFAULTED one may be absent and
// then keeps its initialiser. LEFT_OUT marks an optional that is not written when it holds nothing. A member
// whose JSON name is a C++ keyword ends in an underscore, which the name leaves out: class_.
//
// What core keeps and names, but the floor above lists, is an open choice:
//
//     OPEN_CHOICE(EntityKind)                          in core
//     OPEN_CHOICE_VALUES(EntityKind, SCRIPT, CLAIM)    in a header above, written as for CHOICE
//     OPEN_CHOICE_TEXTS(EntityKind)                    in the .cpp beside that
//
//     VARIANT(Location, "type", (TEXT, TextLocation), (FRAME, FrameLocation))
//
// makes Location a std::variant of records whose key "type" names the alternative.
//
//     DOCUMENT(Script)
//
// says that records of this type are stored as documents. How, the file beside the record's header says, by
// defining the function that is declared here (see core/store/documents.h).
//
// These macros stand in the namespace of what they describe.

#include "core/type.h"

namespace vellamor::store
{

struct DocumentKind;

}

// clang-format off

#define VELLAMOR_PARENS ()
#define VELLAMOR_EXPAND(...)                                                                                 \
    VELLAMOR_EXPAND_3(VELLAMOR_EXPAND_3(VELLAMOR_EXPAND_3(VELLAMOR_EXPAND_3(__VA_ARGS__))))
#define VELLAMOR_EXPAND_3(...)                                                                               \
    VELLAMOR_EXPAND_2(VELLAMOR_EXPAND_2(VELLAMOR_EXPAND_2(VELLAMOR_EXPAND_2(__VA_ARGS__))))
#define VELLAMOR_EXPAND_2(...)                                                                               \
    VELLAMOR_EXPAND_1(VELLAMOR_EXPAND_1(VELLAMOR_EXPAND_1(VELLAMOR_EXPAND_1(__VA_ARGS__))))
#define VELLAMOR_EXPAND_1(...) __VA_ARGS__

// macro(context, item) for each item, joined by commas.
#define VELLAMOR_EACH(macro, context, ...)                                                                   \
    __VA_OPT__(VELLAMOR_EXPAND(VELLAMOR_EACH_STEP(macro, context, __VA_ARGS__)))
#define VELLAMOR_EACH_STEP(macro, context, item, ...)                                                        \
    macro(context, item) __VA_OPT__(, VELLAMOR_EACH_AGAIN VELLAMOR_PARENS(macro, context, __VA_ARGS__))
#define VELLAMOR_EACH_AGAIN() VELLAMOR_EACH_STEP

// Calls single(context, item), or pair(context, a, b) when the item is written as (a, b).
#define VELLAMOR_BY_FORM(single, pair, context, item)                                                        \
    VELLAMOR_SECOND(VELLAMOR_PROBE item, VELLAMOR_CALL_PAIR, VELLAMOR_CALL_SINGLE, ~)                        \
    (single, pair, context, item)
#define VELLAMOR_PROBE(...) ~, ~
#define VELLAMOR_SECOND(...) VELLAMOR_SECOND_(__VA_ARGS__)
#define VELLAMOR_SECOND_(first, second, third, ...) third
#define VELLAMOR_CALL_SINGLE(single, pair, context, item) single(context, item)
#define VELLAMOR_CALL_PAIR(single, pair, context, item)                                                      \
    VELLAMOR_CALL_PAIR_(pair, context, VELLAMOR_UNWRAP item)
#define VELLAMOR_UNWRAP(...) __VA_ARGS__
#define VELLAMOR_CALL_PAIR_(...) VELLAMOR_CALL_PAIR__(__VA_ARGS__)
#define VELLAMOR_CALL_PAIR__(pair, context, first, second) pair(context, first, second)

#define DEFAULTED(member) (member, ::vellamor::Presence::DEFAULTED)
#define LEFT_OUT(member) (member, ::vellamor::Presence::LEFT_OUT)

#define VELLAMOR_MEMBER(record, member) VELLAMOR_MEMBER_WITH(record, member, ::vellamor::Presence::BY_TYPE)
#define VELLAMOR_MEMBER_WITH(record, member, presence)                                                       \
    ::vellamor::Member(#member, ::vellamor::description<decltype(record::member)>, offsetof(record, member), \
                       presence)
#define VELLAMOR_MEMBER_ITEM(record, item)                                                                   \
    VELLAMOR_BY_FORM(VELLAMOR_MEMBER, VELLAMOR_MEMBER_WITH, record, item)

// The table is a template so that a header costs next to nothing where nobody reads or writes its records.
#define RECORD(record, ...)                                                                                  \
    inline std::string_view name_of(const record*) { return #record; }                                       \
    template <class T = record>                                                                              \
    std::span<const ::vellamor::Member> members_of(const record*)                                            \
    {                                                                                                        \
        static const ::vellamor::Member members[] = {                                                        \
            VELLAMOR_EACH(VELLAMOR_MEMBER_ITEM, T, __VA_ARGS__) __VA_OPT__(, )::vellamor::Member()};         \
        return std::span(members).first(std::size(members) - 1);                                             \
    }

#define VELLAMOR_CHOICE_NAME(choice, name) name
#define VELLAMOR_CHOICE_NAME_OF_PAIR(choice, name, text) name
#define VELLAMOR_CHOICE_NAME_ITEM(choice, item)                                                              \
    VELLAMOR_BY_FORM(VELLAMOR_CHOICE_NAME, VELLAMOR_CHOICE_NAME_OF_PAIR, choice, item)
#define VELLAMOR_CHOICE_TEXT(choice, name) #name
#define VELLAMOR_CHOICE_TEXT_OF_PAIR(choice, name, text) text
#define VELLAMOR_CHOICE_TEXT_ITEM(choice, item)                                                              \
    VELLAMOR_BY_FORM(VELLAMOR_CHOICE_TEXT, VELLAMOR_CHOICE_TEXT_OF_PAIR, choice, item)

#define VELLAMOR_CHOICE_VALUES(texts, choice, ...)                                                           \
    enum class choice { VELLAMOR_EACH(VELLAMOR_CHOICE_NAME_ITEM, choice, __VA_ARGS__) };                     \
    [[maybe_unused]] consteval std::size_t count_of(const choice*)                                           \
    {                                                                                                        \
        return std::initializer_list<std::string_view>{                                                      \
            VELLAMOR_EACH(VELLAMOR_CHOICE_TEXT_ITEM, choice, __VA_ARGS__)}                                   \
            .size();                                                                                         \
    }                                                                                                        \
    [[maybe_unused]] inline std::span<const std::string_view> texts(const choice*)                           \
    {                                                                                                        \
        static constexpr std::string_view all[] = {                                                          \
            VELLAMOR_EACH(VELLAMOR_CHOICE_TEXT_ITEM, choice, __VA_ARGS__)};                                  \
        return all;                                                                                          \
    }

// A value whose text is no identifier is written as a pair: (WIDE, "16:9").
#define CHOICE(choice, ...)                                                                                  \
    VELLAMOR_CHOICE_VALUES(choices_of, choice, __VA_ARGS__)                                                  \
    [[maybe_unused]] inline std::string_view name_of(const choice*) { return #choice; }

#define OPEN_CHOICE(choice)                                                                                  \
    enum class choice;                                                                                       \
    inline std::string_view name_of(const choice*) { return #choice; }                                       \
    std::span<const std::string_view> choices_of(const choice*);

#define OPEN_CHOICE_VALUES(choice, ...) VELLAMOR_CHOICE_VALUES(texts_of, choice, __VA_ARGS__)
#define OPEN_CHOICE_TEXTS(choice)                                                                            \
    std::span<const std::string_view> choices_of(const choice* kind) { return texts_of(kind); }

#define VELLAMOR_ALTERNATIVE_TYPE(variant, tag, type) type
#define VELLAMOR_ALTERNATIVE_TYPE_ITEM(variant, item)                                                        \
    VELLAMOR_BY_FORM(VELLAMOR_CHOICE_NAME, VELLAMOR_ALTERNATIVE_TYPE, variant, item)
#define VELLAMOR_ALTERNATIVE(variant, tag, type) ::vellamor::Alternative{#tag, &::vellamor::description<type>}
#define VELLAMOR_ALTERNATIVE_ITEM(variant, item)                                                             \
    VELLAMOR_BY_FORM(VELLAMOR_CHOICE_NAME, VELLAMOR_ALTERNATIVE, variant, item)

#define VARIANT(name, key, ...)                                                                              \
    using name = std::variant<VELLAMOR_EACH(VELLAMOR_ALTERNATIVE_TYPE_ITEM, name, __VA_ARGS__)>;             \
    inline std::string_view name_of(const name*) { return #name; }                                           \
    inline std::string_view tag_key_of(const name*) { return key; }                                          \
    template <class T = name>                                                                                \
    std::span<const ::vellamor::Alternative> alternatives_of(const name*)                                    \
    {                                                                                                        \
        static constexpr ::vellamor::Alternative alternatives[] = {                                          \
            VELLAMOR_EACH(VELLAMOR_ALTERNATIVE_ITEM, T, __VA_ARGS__)};                                       \
        return alternatives;                                                                                 \
    }

#define DOCUMENT(record) const ::vellamor::store::DocumentKind& document_kind(const record*);

// clang-format on
