#pragma once

namespace vellamor
{

class Router;

}

namespace vellamor::editorial
{

// The text that leaves the studio: to be copied, or as a file. Nothing blocked ever does, and what nobody has
// signed is marked as a draft.
void register_export(Router& router);

}
