#pragma once

namespace vellamor
{

class Router;

}

namespace vellamor::slides
{

// What decks begin with: formats, themes, and decks that were kept for it.
void register_templates(Router& router);

}
