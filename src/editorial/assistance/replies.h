#pragma once

#include "domain/records/profiles.h"
#include "domain/records/sources.h"

namespace vellamor::editorial
{

CHOICE(CommentKind, PERSONAL_MEDICAL_QUESTION, GENERAL_QUESTION, DISAGREEMENT, MISINFORMATION, THANKS,
       HOSTILE, OTHER)

// A draft for the author, who copies it himself, and how to deal with the comment.
struct CommentReply {
    CommentKind kind{};
    // Empty where silence is best.
    std::string reply;
    std::string moderation;
    std::vector<std::string> references;
    std::vector<std::string> warnings;
    // "template", or the model that wrote it.
    std::string origin = "template";
};
RECORD(CommentReply, kind, reply, moderation, references, warnings, origin)

CommentKind classify_comment(std::string_view comment);

// The sources are those of the script that the reply may lean on, if there is one. Only of one that was
// reviewed does the reply say that it was checked.
CommentReply rule_reply(std::string_view comment, const std::optional<std::vector<SourceRecord>>& sources,
                        GrammaticalPerson person, bool is_reviewed = false);

}
