#include "core/typescript.h"

#include <fmt/format.h>

#include <stdexcept>

namespace vellamor
{

std::string TypeScript::result(const Type& type)
{
    for_arguments = false;
    return type.typescript(*this);
}

std::string TypeScript::argument(const Type& type)
{
    for_arguments = true;
    return type.typescript(*this);
}

std::string TypeScript::declarations() const
{
    std::map<std::string, std::string> all = results;
    all.insert(arguments.begin(), arguments.end());
    std::string text;
    for (const auto& [name, body] : all)
        text += fmt::format("export type {} = {};\n\n", name, body);
    return text;
}

std::string TypeScript::declare(std::string_view type_name, const Type& type,
                                const std::function<std::string()>& body)
{
    const std::string name(type_name);
    if (declared.emplace(name, &type).first->second != &type)
        throw std::logic_error(fmt::format("two different types are called {}", name));
    if (!for_arguments) {
        if (const auto [entry, is_new] = results.try_emplace(name); is_new)
            entry->second = body();
        return name;
    }
    if (const auto decided = argument_names.find(name); decided != argument_names.end())
        return decided->second;
    // A record that holds itself meets this name while its body is written.
    argument_names[name] = name;
    std::string text = body();
    const auto result = results.find(name);
    if (result == results.end()) {
        arguments[name] = text;
    } else if (result->second != text) {
        argument_names[name] = name + "Input";
        arguments[name + "Input"] = body();
    }
    return argument_names[name];
}

std::string TypeScript::member_list(const RecordType& type)
{
    std::string text;
    for (const Member& member : type.members()) {
        const bool optional = for_arguments ? member.may_be_absent() : member.presence == Presence::LEFT_OUT;
        text +=
            fmt::format("    {}{}: {};\n", member.name, optional ? "?" : "", member.type->typescript(*this));
    }
    return text;
}

std::string TypeScript::record(const RecordType& type)
{
    if (type.members().empty())
        return "Record<string, never>";
    return declare(type.name(), type, [&] { return "{\n" + member_list(type) + "}"; });
}

std::string TypeScript::choice(const ChoiceType& type)
{
    return declare(type.name(), type,
                   [&] { return fmt::format("\"{}\"", fmt::join(type.choices(), "\" | \"")); });
}

std::string TypeScript::variant(const VariantType& type)
{
    return declare(type.name(), type, [&] {
        std::string text;
        for (const Alternative& alternative : type.alternatives())
            text += fmt::format("\n    | {{ {}: \"{}\" }}{}", type.tag_key(), alternative.tag,
                                alternative.type->members().empty() ? "" : " & " + record(*alternative.type));
        return text;
    });
}

}
