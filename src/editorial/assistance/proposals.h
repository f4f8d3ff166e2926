#pragma once

#include "domain/services/ai_gateway.h"
#include "domain/spanish/variant_check.h"
#include "editorial/assistance/adaptation.h"
#include "editorial/assistance/questions.h"
#include "editorial/assistance/replies.h"
#include "editorial/language/openings.h"

namespace vellamor::editorial
{

CHOICE(EditorialAiKind, HOOKS, REWRITE, DRAFT, HARD_QUESTIONS, COMMENT_REPLY, ADAPTATION)

// Each kind reads only some of them.
struct EditorialAiPrepareArgs {
    EditorialAiKind kind{};
    std::optional<std::string> script_id;
    std::optional<std::string> block_id;
    std::optional<std::string> text;
    std::optional<std::string> topic;
    std::optional<Audience> audience;
    std::optional<std::string> platform;
    std::vector<std::string> source_ids;
};
RECORD(EditorialAiPrepareArgs, kind, script_id, block_id, text, topic, audience, platform,
       DEFAULTED(source_ids))

struct DraftBlock {
    ScriptBlockKind kind{};
    std::string text;
    std::vector<std::string> source_ids;
};
RECORD(DraftBlock, kind, text, source_ids)

struct ScriptHooks {
    std::vector<HookScore> hooks;
    std::string model;
};
RECORD(ScriptHooks, hooks, model)

struct ScriptRewrite {
    std::string original;
    std::string text;
    VariantCheck check;
    std::string model;
};
RECORD(ScriptRewrite, original, text, check, model)

struct ScriptDraft {
    std::vector<DraftBlock> blocks;
    // Neither notes nor sources have them.
    std::vector<std::string> unsupported_numbers;
    std::string model;
};
RECORD(ScriptDraft, blocks, unsupported_numbers, model)

struct ScriptQuestions {
    std::vector<HardQuestion> questions;
    std::string model;
};
RECORD(ScriptQuestions, questions, model)

struct ScriptReply {
    CommentReply reply;
    std::string model;
};
RECORD(ScriptReply, reply, model)

struct ScriptAdaptation {
    std::string original;
    std::string text;
    VariantCheck check;
    std::string platform;
    // The text as it would go out, with references and declarations.
    PlatformAdaptation adaptation;
    std::string model;
};
RECORD(ScriptAdaptation, original, text, check, platform, adaptation, model)

VARIANT(EditorialAiResult, "type", (HOOKS, ScriptHooks), (REWRITE, ScriptRewrite), (DRAFT, ScriptDraft),
        (HARD_QUESTIONS, ScriptQuestions), (COMMENT_REPLY, ScriptReply), (ADAPTATION, ScriptAdaptation))

struct EditorialAiKindAvailability {
    EditorialAiKind kind{};
    bool available = false;
    std::optional<std::string> provider_label;
    std::optional<std::string> model;
    // What the user can do without one.
    std::optional<std::string> note;
};
RECORD(EditorialAiKindAvailability, kind, available, provider_label, model, note)

struct EditorialAiAvailability {
    bool available = false;
    std::vector<EditorialAiKindAvailability> tasks;
    std::string note;
};
RECORD(EditorialAiAvailability, available, tasks, note)

EditorialAiAvailability script_ai_status(AppContext& context);

// What an AI proposes for a script: nothing is applied here. An answer is judged by the script as it was when
// the request was made.
PendingAiRequest prepare_script_proposal(AppContext& context, const EditorialAiPrepareArgs& args);
EditorialAiResult run_script_proposal(AppContext& context, const TokenArg& args);

}
