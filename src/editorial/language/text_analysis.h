#pragma once

namespace vellamor
{

class Router;

}

namespace vellamor::editorial
{

// What a text is like, and for whom.
void register_text_analysis(Router& router);

}
