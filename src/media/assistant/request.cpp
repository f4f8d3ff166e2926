#include "media/assistant/request.h"

#include "core/error.h"
#include "core/json.h"
#include "media/assistant/prompts.h"
#include "media/assistant/records.h"

#include <boost/json.hpp>
#include <fmt/format.h>

#include <algorithm>

namespace vellamor::media
{

namespace
{

constexpr std::int64_t MOST_OPERATIONS = 40;
// Forty operations with their reasons.
constexpr std::uint32_t MOST_TOKENS = 6000;

std::string seconds(std::int64_t time)
{
    return fmt::format("{:.2f}", static_cast<double>(time) / 1e9);
}

std::string span(const TimeRange& range)
{
    return fmt::format("{}–{}", seconds(range.start_ns), seconds(range.end_ns));
}

std::string describe(const KnownPiece& piece)
{
    std::string text =
        fmt::format("PIEZA: «{}». Duración: {} s. Formato de salida: {}×{}.\n", piece.edl.title,
                    seconds(piece.edl.duration_ns), piece.edl.width, piece.edl.height);
    if (!piece.author.empty())
        text += fmt::format("MARCA (nombre público): {}\n", piece.author);
    text += "\nTRANSCRIPCIÓN (identificador [inicio–fin en segundos] frase):\n";
    for (const PieceSentence& sentence : piece.sentences)
        text += fmt::format("{} [{}] {}\n", sentence.id, span(sentence.piece), sentence.text);
    if (!piece.markers.empty())
        text += "\nMARCADORES DE LA SESIÓN:\n";
    for (const PieceMarker& marker : piece.markers)
        text += fmt::format("[{}] {}\n", seconds(marker.at_ns), marker.label);
    if (!piece.cuts.empty()) {
        std::vector<std::string> cuts;
        std::ranges::transform(piece.cuts, std::back_inserter(cuts), seconds);
        text += fmt::format("\nCORTES YA HECHOS (segundos): {}\n", fmt::join(cuts, ", "));
    }
    if (piece.script)
        text += fmt::format("\nGUION VINCULADO:\n{}\n", *piece.script);
    if (!piece.screen.clicks.empty())
        text += "\nCLICS REGISTRADOS (identificador [segundo] posición x,y de 0 a 1):\n";
    for (const ScreenClick& click : piece.screen.clicks)
        if (const auto time = timeline::piece_time(piece.stretches, click.at_ns))
            text += fmt::format("{} [{}] x={:.2f} y={:.2f}\n", click.id, seconds(*time), click.x, click.y);
    return text;
}

UntrustedSection describe(const LinkedSource& linked)
{
    std::string text = fmt::format("{} · {}", linked.label, linked.source.title);
    for (const std::string& quote : linked.quotes)
        text += fmt::format("\nCita: «{}»", quote);
    for (const LinkedClaim& claim : linked.claims)
        if (!claim.was_cut)
            text += fmt::format("\nAfirmación enlazada{}: {}",
                                claim.piece ? fmt::format(" [{}]", span(*claim.piece)) : "", claim.text);
    return {fmt::format("fuente {}", linked.id), std::move(text)};
}

UntrustedSection describe_screen(const KnownPiece& piece)
{
    std::string text =
        "Texto leído en la pantalla por este equipo, quizá con errores (identificador [visible "
        "entre, en segundos] caja x,y,ancho,alto de 0 a 1 «texto»):\n";
    for (const ScreenElement& element : piece.screen.elements) {
        const auto start = edge_in_piece(piece.stretches, element.first_seen_ns);
        const auto end = edge_in_piece(piece.stretches, element.last_seen_ns);
        if (!start || !end)
            continue;
        const auto [x, y, width, height] = element.rect;
        text += fmt::format("{} [{}] {:.2f},{:.2f},{:.2f},{:.2f} «{}»\n", element.id, span({*start, *end}), x,
                            y, width, height,
                            element.sensitive ? "[posible dato personal: no se envía]" : element.text);
    }
    return {"mapa de pantalla", std::move(text)};
}

// Says nothing of lengths and counts. Services don't keep to them, and an answer that was paid for would be
// lost because one reason is too long: the reader and the review see to them.
Json answer_schema()
{
    const Json text = {{"type", "string"}};
    const Json number = {{"type", "number"}};
    const Json yes_or_no = {{"type", "boolean"}};
    const auto one_of = [](std::span<const std::string_view> choices) {
        return Json{{"type", "string"}, {"enum", boost::json::array(choices.begin(), choices.end())}};
    };
    const Json operation = {
        {"type", "object"},
        {"additionalProperties", false},
        {"required", boost::json::array{"type", "start_ms", "end_ms", "reason"}},
        {"properties",
         {{"type", one_of(choices_of(static_cast<const AssistantOpKind*>(nullptr)))},
          {"start_ms", number},
          {"end_ms", number},
          {"reason", text},
          {"title", text},
          {"body", text},
          {"variant", one_of(choices_of(static_cast<const ContextCardVariant*>(nullptr)))},
          {"style", one_of(choices_of(static_cast<const TransitionStyle*>(nullptr)))},
          {"duration_ms", number},
          {"words", {{"type", "array"}, {"items", text}}},
          {"source_ref", text},
          {"element_ref", text},
          {"click_ref", text},
          {"focus", yes_or_no},
          {"show_label", yes_or_no},
          {"scale", number}}}};
    return {{"type", "object"},
            {"additionalProperties", false},
            {"required", boost::json::array{"operations"}},
            {"properties", {{"operations", {{"type", "array"}, {"items", operation}}}}}};
}

}

AiRequest operations_request(const KnownPiece& piece, std::string project_id)
{
    const std::int64_t most =
        std::clamp<std::int64_t>(piece.edl.duration_ns / 4'000'000'000, 4, MOST_OPERATIONS);
    AiRequest request = {
        .project_id = std::move(project_id),
        .system =
            fmt::format("{}\n\nPropón como mucho {} operaciones de montaje para esta pieza de {} s. Usa "
                        "solo los identificadores dados (frases s…, fuentes f…, elementos e…, clics c…).",
                        prompts::EDITS, most, seconds(piece.edl.duration_ns)),
        .user = describe(piece),
        .untrusted = {},
        .instruction = {},
        .output_schema = answer_schema(),
        .side_fields = {{"reason", ""}},
        .source_ids = {},
        .max_output_tokens = MOST_TOKENS,
        .task = AiTask::EDIT_ASSISTANT};
    for (const LinkedSource& source : piece.sources)
        request.untrusted.push_back(describe(source));
    if (!piece.screen.elements.empty())
        request.untrusted.push_back(describe_screen(piece));
    return request;
}

std::vector<Operation> read_operations(const Json& answer)
{
    const Json* list = answer.is_object() ? answer.get_object().if_contains("operations") : nullptr;
    if (!list || !list->is_array())
        throw wrong_answer();
    std::vector<Operation> operations;
    for (const Json& item : list->get_array()) {
        if (static_cast<std::int64_t>(operations.size()) == MOST_OPERATIONS)
            break;
        try {
            operations.push_back(from_value<Operation>(item));
        } catch (const std::exception&) {
            operations.emplace_back();
        }
    }
    return operations;
}

AppError wrong_answer()
{
    return AppError(ErrorCode::PROVIDER_ERROR,
                    "La respuesta del proveedor no tiene el formato pedido y se ha descartado.")
        .with_recovery("Vuelve a intentarlo o usa el modo sin conexión.");
}

}
