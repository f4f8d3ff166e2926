#pragma once

#include "core/context.h"
#include "domain/records/scripts.h"
#include "editorial/publications/records.h"

// A text that was made from a script, and what was changed there since.
namespace vellamor::editorial
{

struct ChangedSentence {
    // As the text still has it.
    std::string here;
    // What stands in the script in its place. Empty where nothing does.
    std::string there;
};
RECORD(ChangedSentence, here, there)

struct ScriptChanges {
    std::optional<std::string> script_id;
    std::string script_title;
    std::vector<ChangedSentence> sentences;
};
RECORD(ScriptChanges, script_id, script_title, sentences)

// What the script says now is what the text is compared with from now on.
void remember_script(Transaction& transaction, const std::string& piece_id, const Script& script);

ScriptChanges script_changes(AppContext& context, const PublicationIdArg& args);
// Of all texts that still say what their scripts don't any more.
std::vector<std::string> texts_behind_scripts(AppContext& context);
// The author leaves it as it is.
ScriptChanges accept_script_changes(AppContext& context, const PublicationIdArg& args);

}
