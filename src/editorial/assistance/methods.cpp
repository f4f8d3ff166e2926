#include "editorial/assistance/methods.h"

#include "core/platform.h"
#include "core/store/store.h"
#include "core/text.h"
#include "domain/profiles.h"
#include "editorial/assistance/proposals.h"
#include "editorial/documents/references.h"

namespace vellamor::editorial
{

namespace
{

struct ScriptAdaptArgs {
    std::string script_id;
    std::string platform;
};
RECORD(ScriptAdaptArgs, script_id, platform)

struct EditorialCommentReplyArgs {
    std::string comment;
    std::optional<std::string> script_id;
};
RECORD(EditorialCommentReplyArgs, comment, script_id)

PreparedQuestions ask_about(AppContext& context, const IdArg& args)
{
    const Script script = with_linked_sources(context, store::get<Script>(context, args.id));
    return hard_questions(script, store::list_by<Claim>(context, "script_id", script.id),
                          cited_sources(context, script), !script_conflicts(context, script).empty());
}

CommentReply reply(AppContext& context, const EditorialCommentReplyArgs& args)
{
    if (text::trim(args.comment).empty())
        throw AppError::invalid_input("Pega el comentario al que quieres responder.");
    const auto person = profiles::current(context.database).voice.grammatical_person;
    if (!args.script_id)
        return rule_reply(args.comment, std::nullopt, person);
    const Script script = with_linked_sources(context, store::get<Script>(context, *args.script_id));
    const bool was_reviewed = is_reviewed(context, script);
    CommentReply reply = rule_reply(args.comment, cited_sources(context, script), person, was_reviewed);
    if (!was_reviewed && !reply.references.empty())
        reply.warnings.emplace_back(
            "Nadie ha confirmado que tus fuentes digan lo que afirmas: compruébalo antes de citarlas.");
    return reply;
}

std::vector<Capability> capabilities()
{
    return {{.id = "editorial.text_tools",
             .label = "Herramientas de texto locales",
             .availability = Availability::AVAILABLE,
             .note =
                 "Legibilidad en español, «Suena a IA», ganchos por reglas, adaptaciones por plataforma y "
                 "preguntas difíciles funcionan también sin conexión.",
             .implementation = "reglas deterministas"}};
}

}

void register_assistance_methods(AppContext& context, Router& router)
{
    platform::register_capabilities(context, capabilities);
    router.add("editorial.hard_questions", ask_about);
    router.add("editorial.comment_reply", reply);
    router.add("editorial.adapt", [](AppContext& context, const ScriptAdaptArgs& args) {
        return Adapter(context, store::get<Script>(context, args.script_id), args.platform).adapt();
    });
    router.add("editorial.lost_support", [](AppContext& context, const IdArg& args) {
        return lost_support(context, store::get<Script>(context, args.id));
    });
    router.add("editorial.ai_status", script_ai_status);
    router.add("editorial.ai_prepare", prepare_script_proposal);
    router.add("editorial.ai_run", run_script_proposal);
}

}
