#pragma once

#include "core/store/documents.h"

namespace vellamor::store
{

// All of them, in the order of their tables.
std::vector<const DocumentKind*> document_kinds();

}
