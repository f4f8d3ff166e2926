#pragma once

#include "core/router.h"

namespace vellamor::analysis
{

// What was said in a recording, and the models that hear it.
void register_speech_methods(AppContext& context, Router& router);

}
