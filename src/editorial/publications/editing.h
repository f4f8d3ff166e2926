#pragma once

namespace vellamor
{

class Router;

}

namespace vellamor::editorial
{

// What the page's editor does with a publication. Each answers with it as it is then.
void register_editing(Router& router);

}
