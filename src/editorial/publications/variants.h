#pragma once

#include "editorial/publications/storage.h"

namespace vellamor
{

class Router;

}

namespace vellamor::editorial
{

// Of a variant the publication that it was made from first; any other is its own.
ContentPiece find_original(Queries& database, const StoredPublication& publication);

void register_variants(Router& router);

}
