#pragma once

namespace vellamor
{

class Router;

}

namespace vellamor::editorial
{

// Drafts, rewrites, adaptations and openings by an AI. Each comes back as a proposal: nothing is applied
// here.
void register_publication_ai(Router& router);

}
