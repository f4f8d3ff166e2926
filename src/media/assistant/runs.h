#pragma once

#include "core/context.h"
#include "media/assistant/records.h"
#include "media/edls/storage.h"

namespace vellamor::media
{

// Prepares the question to an AI; nothing is sent before the user has seen it.
AssistantPrepareResult prepare_assistant(AppContext& context, const EdlIdArg& args);
AssistantRunResult run_assistant(AppContext& context, const TokenArg& args);

// Proposals by rules, without sending anything.
AssistantRunResult run_assistant_offline(AppContext& context, const EdlIdArg& args);

}
