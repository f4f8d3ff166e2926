#pragma once

namespace vellamor
{

class Router;

}

namespace vellamor::editorial
{

// Texts for networks and mail. They are written, judged and exported here; nothing is published.
void register_publications(Router& router);

}
