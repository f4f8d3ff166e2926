#pragma once

namespace vellamor
{

class Router;

}

namespace vellamor::editorial
{

// The outlines from which scripts begin.
void register_templates(Router& router);

}
