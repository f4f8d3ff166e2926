#include "editorial/assistance/proposals.h"

#include "core/store/store.h"
#include "core/text.h"
#include "domain/profiles.h"
#include "domain/script_text.h"
#include "domain/spanish/figures/amounts.h"
#include "editorial/assistance/prompts.h"
#include "editorial/documents/references.h"
#include "editorial/documents/script_export.h"
#include "editorial/language/ai_writing.h"
#include "editorial/language/audiences.h"

#include <boost/json.hpp>
#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>

namespace vellamor::editorial
{

namespace
{

struct Kind {
    AiTask task;
    std::string_view wanted;
};

// In the order of EditorialAiKind.
constexpr Kind KINDS[] = {
    {AiTask::HOOK_ALTERNATIVES, prompts::HOOK_ALTERNATIVES},
    {AiTask::REWRITE, prompts::REWRITE},
    {AiTask::SCRIPT_DRAFT, prompts::SCRIPT_DRAFT},
    {AiTask::HARD_QUESTIONS, prompts::HARD_QUESTIONS},
    {AiTask::COMMENT_REPLY, prompts::COMMENT_REPLY},
    {AiTask::PLATFORM_ADAPTATION, prompts::PLATFORM_ADAPTATION},
};

const Kind& kind_of(EditorialAiKind kind)
{
    return entry_of(KINDS, kind);
}

// The forms of the answers.
struct HooksOut {
    std::vector<std::string> hooks;
};
RECORD(HooksOut, hooks)

struct TextOut {
    std::string text;
};
RECORD(TextOut, text)

struct DraftOut {
    std::vector<DraftBlock> blocks;
};
RECORD(DraftOut, blocks)

struct QuestionOut {
    QuestionPersona persona{};
    std::string question;
    std::string answer_guidance;
    std::vector<std::string> source_ids;
};
RECORD(QuestionOut, persona, question, DEFAULTED(answer_guidance), DEFAULTED(source_ids))

struct QuestionsOut {
    std::vector<QuestionOut> questions;
};
RECORD(QuestionsOut, questions)

struct ReplyOut {
    std::string reply;
};
RECORD(ReplyOut, reply)

// All that the answer is judged by, as it was when it was asked for.
struct Asked {
    EditorialAiKind kind{};
    // What the answer may tell, or what it has to say in other words.
    std::string reference;
    std::string comment;
    // Nothing without a script.
    std::optional<std::vector<SourceRecord>> sources;
    std::optional<Adapter> adapter;
};

AppError no_provider()
{
    return AppError(ErrorCode::UNSUPPORTED, "No hay proveedor de IA configurado para esta tarea.")
        .with_recovery(
            "Puedes seguir con las herramientas sin conexión o conectar Vellamor Cloud en Ajustes › "
            "Vellamor Cloud.");
}

AppError unreadable(std::string detail)
{
    return AppError(ErrorCode::PROVIDER_ERROR,
                    "La propuesta de la IA no tenía el formato exigido y se ha descartado.")
        .with_detail(std::move(detail))
        .with_recovery(
            "Vuelve a intentarlo o usa las herramientas locales. No se ha aplicado ningún cambio.");
}

// The reason names the rule that it broke.
AppError discarded(std::string_view reason)
{
    return AppError(ErrorCode::PROVIDER_ERROR,
                    fmt::format("La propuesta de la IA se ha descartado: {}.", reason))
        .with_recovery(
            "Vuelve a intentarlo o usa las herramientas locales. No se ha aplicado ningún cambio.");
}

std::string told(const Script& script)
{
    std::string text =
        fmt::format("Título: {}\nAudiencia: {}\n\n", script.title, audience_name(script.audience));
    for (const auto& [words, scene, block] : scripts::passages(script))
        text += fmt::format("[{}] {}\n\n", block ? block_name(block->kind) : "Título del apartado", words);
    return text;
}

std::string voice_lines(AppContext& context)
{
    try {
        const BrandVoice voice = profiles::current(context.database).voice;
        std::string lines = voice_line(voice);
        if (!voice.forbidden_expressions.empty())
            lines += fmt::format("Expresiones que el autor no usa: {}.\n",
                                 fmt::join(voice.forbidden_expressions, "; "));
        return lines;
    } catch (const std::exception&) {
        // A damaged profile is no reason to refuse a proposal.
        return "";
    }
}

// Half as many tokens as characters, and some for the form around them. An answer that breaks off is lost,
// and paid.
std::uint32_t tokens_for(std::size_t characters)
{
    constexpr std::size_t FEWEST = 400;
    return static_cast<std::uint32_t>(std::max(FEWEST, characters / 2 + 200));
}

constexpr std::uint32_t LONG_ANSWER = 4000;

class RequestWriter
{
public:
    RequestWriter(AppContext& context, const EditorialAiPrepareArgs& args)
        : context(context), args(args), typed(text::trim(args.text.value_or("")))
    {
        asked.kind = args.kind;
        if (args.script_id)
            script = store::get<Script>(context, *args.script_id);
        request.task = kind_of(args.kind).task;
        request.system = fmt::format("{}\nTarea: {}\n", prompts::RULES, kind_of(args.kind).wanted);
        if (script)
            request.project_id = script->project_id;
    }

    void write()
    {
        switch (args.kind) {
        case EditorialAiKind::HOOKS:
            write_hooks();
            break;
        case EditorialAiKind::REWRITE:
            write_rewrite();
            break;
        case EditorialAiKind::DRAFT:
            write_draft();
            break;
        case EditorialAiKind::HARD_QUESTIONS:
            write_questions();
            break;
        case EditorialAiKind::COMMENT_REPLY:
            write_reply();
            break;
        case EditorialAiKind::ADAPTATION:
            write_adaptation();
            break;
        }
        const std::string all = fmt::format("{}\n{}", wanted, voice_lines(context));
        request.instruction = std::string(text::trim(all));
    }

    AiRequest request;
    Asked asked;

private:
    const Script& needed_script() const
    {
        if (!script)
            throw AppError::invalid_input("Esta propuesta necesita un guion.");
        return *script;
    }

    Audience audience() const
    {
        return args.audience.value_or(script ? script->audience : Audience::GENERAL_PUBLIC);
    }

    void expect_text(const char* member, std::size_t characters)
    {
        request.output_schema = object_schema({{member, {{"type", "string"}}}}, {member});
        request.max_output_tokens = tokens_for(characters);
    }

    // A work that was retracted is no fact to write with.
    void offer(const std::vector<SourceRecord>& sources)
    {
        for (const SourceRecord& source : sources)
            if (!is_withdrawn(source)) {
                request.untrusted.push_back(source_section(source, true));
                request.source_ids.push_back(source.id);
            }
    }

    void write_hooks()
    {
        constexpr std::size_t USUAL_LENGTH = 2000;
        asked.reference = request.user = told(needed_script());
        if (const std::string topic(text::trim(args.topic.value_or(""))); !topic.empty())
            wanted = fmt::format("Tema en el que centrar los ganchos: {}", topic);
        request.output_schema = object_schema({{"hooks", list_schema({{"type", "string"}})}}, {"hooks"});
        request.max_output_tokens = tokens_for(USUAL_LENGTH);
    }

    void write_rewrite()
    {
        asked.reference = typed.empty() ? block_text() : typed;
        request.user = asked.reference;
        wanted = fmt::format("Audiencia: «{}».", audience_name(audience()));
        expect_text("text", text::length(asked.reference) * 13 / 10);
    }

    std::string block_text() const
    {
        needed_script();
        if (!args.block_id)
            throw AppError::invalid_input("Indica el bloque a reescribir.");
        for (const Scene& scene : script->scenes)
            for (const ScriptBlock& block : scene.blocks)
                if (block.id == *args.block_id) {
                    if (text::trim(block.text).empty())
                        throw AppError::invalid_input("El bloque está vacío.");
                    return block.text;
                }
        throw AppError::not_found("bloque");
    }

    void write_draft()
    {
        if (typed.empty())
            throw AppError::invalid_input("Escribe la idea o las notas de partida.");
        request.user = typed;
        std::vector<SourceRecord> sources;
        for (const std::string& id : args.source_ids)
            if (auto source = store::find<SourceRecord>(context, id))
                sources.push_back(std::move(*source));
        offer(sources);
        asked.reference = typed;
        for (const UntrustedSection& section : request.untrusted)
            asked.reference += "\n" + section.content;
        wanted = fmt::format("Audiencia: «{}».", audience_name(audience()));
        const Json kinds = one_of(
            {"HOOK", "CONTEXT", "THESIS", "EXPLANATION", "EVIDENCE_LIMITS", "CLOSING", "CALL_TO_ACTION"});
        request.output_schema = object_schema(
            {{"blocks", list_schema(object_schema({{"kind", kinds},
                                                   {"text", {{"type", "string"}}},
                                                   {"source_ids", citations_schema(request.source_ids)}},
                                                  {"kind", "text", "source_ids"}))}},
            {"blocks"});
        request.side_fields = {{"kind", "EXPLANATION"}};
        request.max_output_tokens = LONG_ANSWER;
    }

    void write_questions()
    {
        request.user = told(needed_script());
        asked.sources = cited_sources(context, with_linked_sources(context, *script));
        offer(*asked.sources);
        const Json personas =
            one_of({"PATIENT", "CRITIC", "COLLEAGUE", "JOURNALIST", "SCIENTIFIC_COMMITTEE"});
        request.output_schema = object_schema(
            {{"questions",
              list_schema(object_schema({{"persona", personas},
                                         {"question", {{"type", "string"}}},
                                         {"answer_guidance", {{"type", "string"}}},
                                         {"source_ids", citations_schema(request.source_ids)}},
                                        {"persona", "question", "answer_guidance", "source_ids"}))}},
            {"questions"});
        request.side_fields = {{"persona", "CRITIC"}, {"answer_guidance", ""}};
        request.max_output_tokens = LONG_ANSWER;
    }

    void write_reply()
    {
        constexpr std::size_t LONGEST_REPLY = 900;
        if (typed.empty())
            throw AppError::invalid_input("Pega el comentario al que quieres responder.");
        asked.comment = typed;
        if (script) {
            asked.reference = told(*script);
            asked.sources = cited_sources(context, with_linked_sources(context, *script));
        }
        request.user = script ? asked.reference : "(El autor no ha indicado un guion de referencia.)";
        request.untrusted.push_back({"comentario", typed});
        expect_text("reply", LONGEST_REPLY);
    }

    void write_adaptation()
    {
        asked.reference = request.user = told(needed_script());
        asked.adapter.emplace(context, *script, args.platform.value_or("linkedin"));
        const std::uint32_t room = asked.adapter->room();
        wanted = fmt::format("Plataforma de destino: {}{}.", asked.adapter->platform().label,
                             room > 0 ? fmt::format(", con un máximo de {} caracteres", room) : "");
        expect_text("text", std::max<std::size_t>(room, text::length(request.user)));
    }

    AppContext& context;
    const EditorialAiPrepareArgs& args;
    const std::string typed;
    std::optional<Script> script;
    // What is asked for this time, besides the usual.
    std::string wanted;
};

std::string written_text(std::string_view text)
{
    if (!has_words(text))
        throw discarded("venía sin texto");
    return std::string(text::trim(text));
}

ScriptDraft judge_draft(DraftOut answer, const Asked& asked, const std::string& model)
{
    ScriptDraft draft{.model = model};
    std::string all;
    for (DraftBlock& block : answer.blocks) {
        if (!has_words(block.text))
            continue;
        all += block.text + "\n";
        draft.blocks.push_back(std::move(block));
    }
    if (draft.blocks.empty())
        throw discarded("el borrador venía vacío");
    draft.unsupported_numbers = unsupported_figures(all, asked.reference);
    return draft;
}

// Whether it speaks of figures that neither the script nor its sources give.
bool tells_new_figures(const HardQuestion& question, const Asked& asked)
{
    std::string known = asked.reference;
    for (const SourceRecord& source : *asked.sources)
        known += fmt::format("\n{}\n{}", source.title, source.abstract_text.value_or(""));
    return !unsupported_figures(fmt::format("{}\n{}", question.question, question.answer_guidance), known)
                .empty();
}

ScriptQuestions judge_questions(const QuestionsOut& answer, const Asked& asked, const std::string& model)
{
    ScriptQuestions result{.model = model};
    for (const QuestionOut& asks : answer.questions) {
        if (!has_words(asks.question))
            continue;
        HardQuestion question{.persona = asks.persona,
                              .question = std::string(text::trim(asks.question)),
                              .about_sentence = {},
                              .block_id = {},
                              .answer_guidance = std::string(text::trim(asks.answer_guidance)),
                              .origin = model};
        for (const std::string& id : asks.source_ids)
            if (const auto source = std::ranges::find(*asked.sources, id, &SourceRecord::id);
                source != asked.sources->end())
                question.references.push_back(format_reference(*source));
        // What no source says is backed by none.
        if (tells_new_figures(question, asked))
            question.references.clear();
        if (!question.references.empty()) {
            question.support = QuestionSupport::CITED;
            question.source_ids = asks.source_ids;
        }
        result.questions.push_back(std::move(question));
    }
    if (result.questions.empty())
        throw discarded("no traía ninguna pregunta");
    return result;
}

ScriptReply judge_reply(const ReplyOut& answer, const Asked& asked, const std::string& model)
{
    CommentReply reply = rule_reply(asked.comment, asked.sources, GrammaticalPerson::FIRST);
    reply.reply = written_text(answer.reply);
    reply.origin = model;
    const auto figures = unsupported_figures(reply.reply, asked.reference);
    if (!figures.empty())
        reply.warnings.push_back(
            fmt::format("La propuesta incluye cifras que no están en tu guion ({}): compruébalas o quítalas.",
                        fmt::join(figures, ", ")));
    if (reply.kind == CommentKind::HOSTILE)
        reply.warnings.emplace_back("El comentario parece hostil: la recomendación es no responder.");
    return {std::move(reply), model};
}

}

PendingAiRequest prepare_script_proposal(AppContext& context, const EditorialAiPrepareArgs& args)
{
    const auto gateway = context.services.find<AiGateway>();
    if (!gateway || !gateway->route(kind_of(args.kind).task))
        throw no_provider();
    RequestWriter writer(context, args);
    writer.write();
    return gateway->prepare(std::move(writer.request), std::move(writer.asked));
}

EditorialAiResult run_script_proposal(AppContext& context, const TokenArg& args)
{
    if (!context.services.find<AiGateway>())
        throw no_provider();
    const auto [asked, response] = ask_ai<Asked>(context, args.token);
    const std::string& model = response.model;
    switch (asked.kind) {
    case EditorialAiKind::HOOKS: {
        auto hooks =
            score_ai_hooks(read_answer<HooksOut>(response, unreadable).hooks, model, asked.reference);
        if (hooks.empty())
            throw discarded("no traía ningún gancho");
        sort_hooks(hooks);
        return ScriptHooks{std::move(hooks), model};
    }
    case EditorialAiKind::REWRITE: {
        const std::string text = written_text(read_answer<TextOut>(response, unreadable).text);
        require_rewritten(text, asked.reference);
        return ScriptRewrite{asked.reference, text, check_variant(asked.reference, text), model};
    }
    case EditorialAiKind::DRAFT:
        return judge_draft(read_answer<DraftOut>(response, unreadable), asked, model);
    case EditorialAiKind::HARD_QUESTIONS:
        return judge_questions(read_answer<QuestionsOut>(response, unreadable), asked, model);
    case EditorialAiKind::COMMENT_REPLY:
        return judge_reply(read_answer<ReplyOut>(response, unreadable), asked, model);
    case EditorialAiKind::ADAPTATION:
        break;
    }
    const std::string text = written_text(read_answer<TextOut>(response, unreadable).text);
    return ScriptAdaptation{asked.reference,
                            text,
                            check_variant(asked.reference, text),
                            asked.adapter->platform().id,
                            asked.adapter->adapt(text),
                            model};
}

EditorialAiAvailability script_ai_status(AppContext& context)
{
    using enum EditorialAiKind;
    constexpr std::string_view OFFLINE = "Modo sin conexión: no se envía nada fuera del equipo. Plantillas, "
                                         "legibilidad, estilo y ganchos por reglas "
                                         "siguen disponibles.";
    constexpr std::string_view CONNECTED = "Vellamor Cloud disponible para propuestas de texto. Antes de "
                                           "enviar verás el texto exacto y se comprobará si "
                                           "parece contener datos de pacientes.";
    constexpr std::string_view MISSING = "Sin proveedor de IA configurado. Todo el Escritorio funciona con "
                                         "plantillas y reglas locales; puedes añadir un "
                                         "proveedor en Ajustes.";

    const auto gateway = context.services.find<AiGateway>();
    const bool is_offline = context.egress.is_offline();
    EditorialAiAvailability status;
    bool has_any = false;
    for (const EditorialAiKind kind : {HOOKS, REWRITE, DRAFT, HARD_QUESTIONS, COMMENT_REPLY, ADAPTATION}) {
        const auto provider = gateway ? gateway->route(kind_of(kind).task) : std::optional<ProviderSummary>();
        EditorialAiKindAvailability& task = status.tasks.emplace_back(
            EditorialAiKindAvailability{.kind = kind, .available = provider.has_value()});
        if (provider) {
            task.provider_label = provider->label;
            task.model = provider->model;
        } else {
            task.note = is_offline ? OFFLINE : MISSING;
        }
        has_any = has_any || provider;
    }
    status.available = has_any && !is_offline;
    status.note = is_offline ? OFFLINE : has_any ? CONNECTED : MISSING;
    return status;
}

}
