#pragma once

#include "core/error.h"
#include "core/json.h"

// What an answer has to be before anybody sees it. One that fails is dropped whole, and no error quotes it.
namespace vellamor::ai
{

// For what is a service's fault and may go well the next time.
AppError provider_error(std::string message, std::string detail);

// The JSON document that the answer consists of, if it follows the schema and cites nothing but these
// sources.
Json verified_output(std::string_view answer, const Json& schema, const std::vector<std::string>& source_ids);

// The schema without what the services don't take, for their promise to follow it.
Json strict_schema(const Json& schema);

}
