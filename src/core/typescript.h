#pragma once

#include "core/type.h"

#include <functional>

namespace vellamor
{

// Collects the TypeScript declarations of the records that methods take and return. What a method returns
// always has every member; of what it takes, members with a default or none may be left out. A record that is
// used both ways and differs is declared twice, the second time with "Input" after its name.
class TypeScript
{
public:
    // All results come before the first argument.
    std::string result(const Type& type);
    std::string argument(const Type& type);
    std::string declarations() const;

    std::string record(const RecordType& type);
    std::string choice(const ChoiceType& type);
    std::string variant(const VariantType& type);

private:
    std::string declare(std::string_view name, const Type& type, const std::function<std::string()>& body);
    std::string member_list(const RecordType& type);

    bool for_arguments = false;
    // Two records of one name would be taken for one.
    std::map<std::string, const Type*, std::less<>> declared;
    std::map<std::string, std::string> results;
    std::map<std::string, std::string> arguments;
    std::map<std::string, std::string, std::less<>> argument_names;
};

}
