#pragma once

#include "core/json.h"

#include <memory>

namespace vellamor::ai
{

// A JSON Schema, ready to be compared with. Fails if it is none.
class SchemaCheck
{
public:
    explicit SchemaCheck(const Json& schema);
    ~SchemaCheck();

    bool allows(const Json& value) const;
    // Where the value breaks it, without quoting the value; nothing when it doesn't.
    std::string violations(const Json& value) const;

private:
    struct Rules;
    std::unique_ptr<Rules> rules;
};

}
