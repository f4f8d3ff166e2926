#include "media/assistant/runs.h"

#include "core/error.h"
#include "core/store/store.h"
#include "domain/records/pieces.h"
#include "domain/services/ai_gateway.h"
#include "media/assistant/known_piece.h"
#include "media/assistant/request.h"
#include "media/assistant/rule_proposals.h"
#include "media/assistant/sent_piece.h"

namespace vellamor::media
{

namespace
{

// What was sent, for reading the answer.
using SentPiece = std::shared_ptr<const KnownPiece>;

AssistantRunResult result_of(AssistantMode mode, const EditDecisionList& edl, Reviewed reviewed)
{
    return {.mode = mode,
            .model = {},
            .edl_id = edl.id,
            .edl_revision = edl.revision,
            .proposals = std::move(reviewed.proposals),
            .rejected = std::move(reviewed.rejected),
            .notes = {}};
}

std::uint32_t count(std::size_t size)
{
    return static_cast<std::uint32_t>(size);
}

}

AssistantPrepareResult prepare_assistant(AppContext& context, const EdlIdArg& args)
{
    auto edl = store::get<EditDecisionList>(context, args.edl_id);
    const auto gateway = context.services.find<AiGateway>();
    if (!gateway)
        return {.reason =
                    "Vellamor Cloud no está conectado. El asistente funciona sin conexión con reglas del "
                    "equipo: propone menos, pero no envía nada.",
                .pending = {}};
    if (!gateway->route(AiTask::EDIT_ASSISTANT))
        return {.reason = "Vellamor Cloud no está conectado y ningún otro proveedor atiende el asistente de "
                          "montaje. Conéctalo en Ajustes › Vellamor Cloud o usa el modo sin conexión, que no "
                          "envía nada.",
                .pending = {}};
    auto piece = std::make_shared<KnownPiece>(know_piece(context, std::move(edl)));
    if (piece->sentences.empty())
        throw AppError(ErrorCode::NOT_FOUND, "Esta pieza no tiene transcripción en su tramo: el asistente no "
                                             "tiene con qué trabajar.")
            .with_recovery("Transcribe la sesión y vuelve a intentarlo.");
    const auto content = store::get<ContentPiece>(context, piece->edl.piece_id);
    add_screen(context, *piece);
    return {.available = true,
            .reason = {},
            .pending = gateway->prepare(operations_request(*piece, content.project_id), SentPiece(piece)),
            .sentences = count(piece->sentences.size()),
            .sources = count(piece->sources.size()),
            .screen_elements = count(piece->screen.elements.size()),
            .clicks = count(piece->screen.clicks.size())};
}

AssistantRunResult run_assistant(AppContext& context, const TokenArg& args)
{
    const auto [sent, response] = ask_ai<SentPiece>(context, args.token);
    if (!response.output)
        throw wrong_answer();
    auto operations = read_operations(*response.output);

    const KnownPiece& asked = *sent;
    KnownPiece present = know_piece(context, store::get<EditDecisionList>(context, asked.edl.id));
    // It was read for the question, and its texts and clicks keep the names that they have there.
    add_screen(context, present, asked.screen);
    const EditDecisionList edl = present.edl;
    const auto notes = present.notes;
    AssistantRunResult result =
        result_of(AssistantMode::AI, edl, review_answer(asked, std::move(present), std::move(operations)));
    result.model = response.model;
    if (edl.revision != asked.edl.revision)
        result.notes.emplace_back("La pieza ha cambiado mientras se esperaba la respuesta: las propuestas se "
                                  "han validado contra el montaje actual.");
    result.notes.insert(result.notes.end(), notes.begin(), notes.end());
    result.notes.emplace_back("Son propuestas: el asistente no ve la imagen, trabaja con lo que se dice.");
    return result;
}

AssistantRunResult run_assistant_offline(AppContext& context, const EdlIdArg& args)
{
    KnownPiece piece = know_piece(context, store::get<EditDecisionList>(context, args.edl_id));
    add_screen(context, piece);
    AssistantRunResult result =
        result_of(AssistantMode::OFFLINE, piece.edl, review_operations(piece, operations_by_rules(piece)));
    result.notes.emplace_back(
        "Modo sin conexión: propuestas por reglas del equipo (capítulos por cambio de tema, énfasis en "
        "términos de tu vocabulario y cifras, transiciones entre capítulos, rótulos donde ya hay "
        "afirmaciones "
        "enlazadas y tu nombre al inicio). No se proponen tarjetas de contexto ni cortes.");
    result.notes.insert(result.notes.end(), piece.notes.begin(), piece.notes.end());
    if (piece.sentences.empty())
        result.notes.emplace_back(
            "La pieza no tiene transcripción en su tramo: sin ella solo se pueden "
            "proponer el rótulo con tu nombre y, en tutoriales, los encuadres por clic.");
    return result;
}

}
