#pragma once

#include "core/context.h"
#include "core/router.h"

namespace vellamor::analysis
{

// The text that is read aloud during a recording moves with the speaker's voice.
void register_prompter_methods(AppContext& context, Router& router);

}
