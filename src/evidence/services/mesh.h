#pragma once

#include "domain/services/bibliography.h"
#include "evidence/services/requests.h"

namespace vellamor::evidence::mesh
{

HeadingsAnswer search(Requests& requests, const std::string& term, std::uint32_t max_results,
                      const Patience& patience);

}
