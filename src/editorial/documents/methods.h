#pragma once

#include "core/context.h"
#include "core/router.h"

namespace vellamor::editorial
{

// Scripts come from documents and go into documents.
void register_document_methods(AppContext& context, Router& router);

}
