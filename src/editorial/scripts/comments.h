#pragma once

namespace vellamor
{

class Router;

}

namespace vellamor::editorial
{

// What whoever reviews a script notes beside it. The script itself never changes by it.
void register_comments(Router& router);

}
