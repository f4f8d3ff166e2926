#pragma once

#include <string>

namespace vellamor::app
{

// The text of ui/src/api/contracts.ts: what the page may call, and with what.
std::string page_contracts();

}
