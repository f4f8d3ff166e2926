#include "editorial/publications/ai_request.h"

#include "core/text.h"
#include "domain/profiles.h"
#include "domain/records/ideas.h"
#include "domain/records/sources.h"
#include "domain/records/transcripts.h"
#include "domain/script_text.h"
#include "editorial/language/ai_writing.h"
#include "editorial/language/audiences.h"
#include "editorial/publications/creation.h"
#include "editorial/publications/platforms.h"
#include "editorial/publications/prompts.h"
#include "editorial/publications/storage.h"
#include "editorial/publications/units.h"

#include <boost/json.hpp>
#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <cmath>

namespace vellamor::editorial
{

namespace
{

constexpr std::string_view TASKS[] = {prompts::DRAFT, prompts::REWRITE, prompts::ADAPTATION,
                                      prompts::OPENINGS};

std::vector<std::string> summary_headings()
{
    std::vector<std::string> headings;
    for (const PublicationUnit& unit : default_units(PieceKind::RESEARCH_SUMMARY))
        headings.push_back(*unit.heading);
    return headings;
}

std::string at_most(std::string_view what, std::uint32_t limit)
{
    return limit > 0 ? fmt::format(" {} de hasta {} caracteres.", what, limit) : "";
}

std::string up_to(std::uint32_t limit)
{
    return limit > 0 ? fmt::format(", hasta {} caracteres", limit) : "";
}

std::string maximum(std::uint64_t limit)
{
    return limit > 0 ? fmt::format(" Máximo {} caracteres.", limit) : "";
}

// References and disclosure need room too.
std::uint64_t own_share(const PublicationRules& rules)
{
    return std::uint64_t{rules.max_chars} * 4 / 5;
}

// A new text has to name the limits of the evidence. An adaptation says what its original says.
std::string format_instruction(const PublicationRules& rules, bool is_adaptation)
{
    const auto limits = [&](std::string_view wanted) { return is_adaptation ? "" : wanted; };
    constexpr std::uint32_t NUMBER = 7;
    switch (rules.kind) {
    case PieceKind::THREAD:
        return fmt::format(
            "Formato: hilo. Devuelve entre 3 y 12 elementos en `units`, una idea por elemento, sin "
            "numerarlos.{} Abre con la idea principal{}.",
            at_most("Cada elemento", rules.unit_max_chars > NUMBER ? rules.unit_max_chars - NUMBER : 0),
            limits(" y dedica un elemento a los límites de la evidencia"));
    case PieceKind::NEWSLETTER:
        return fmt::format("Formato: newsletter. Devuelve `subject` (asunto{}), `preheader` "
                           "(preencabezado{}) y entre 2 y 5 secciones en `units`, cada una con subtítulo "
                           "(`heading`) y texto.",
                           up_to(rules.subject_max_chars), up_to(rules.preheader_max_chars));
    case PieceKind::CAROUSEL:
        return fmt::format("Formato: copy de carrusel. Devuelve entre 4 y {} láminas en `units`; la primera "
                           "es la portada (titular y, como mucho, una línea).{}{} Una idea por lámina{}.",
                           rules.max_units, at_most("Titular (`heading`)", rules.heading_max_chars),
                           at_most("Texto (`text`)", rules.unit_max_chars),
                           limits(" y una lámina para los límites de la evidencia"));
    case PieceKind::RESEARCH_SUMMARY:
        return fmt::format("Formato: resumen de investigación. Devuelve exactamente cuatro apartados en "
                           "`units`, con estos `heading` y en este orden: «{}». Si el material no permite "
                           "rellenar un apartado, dilo en ese apartado en lugar de suponerlo.",
                           fmt::join(summary_headings(), "», «"));
    default:
        return fmt::format("Formato: {} para {}. Devuelve un único elemento en `units` con el texto completo "
                           "en párrafos cortos.{}{}",
                           rules.kind_label, rules.platform_label, maximum(own_share(rules)),
                           limits(" Incluye una frase sobre los límites de la evidencia."));
    }
}

// Says nothing of lengths and counts. Services don't keep to them, and an answer that was paid for would be
// lost because a subject is a letter too long: the author sees that by himself.
Json units_schema(const PublicationRules& rules, const std::vector<std::string>& source_ids)
{
    const Json text = {{"type", "string"}};
    boost::json::object unit = {{"text", text}, {"source_ids", citations_schema(source_ids)}};
    boost::json::array required = {"text"};
    if (!source_ids.empty())
        required.emplace_back("source_ids");
    if (rules.supports_headings) {
        unit["heading"] = rules.kind == PieceKind::RESEARCH_SUMMARY ? one_of(summary_headings()) : text;
        required.emplace_back("heading");
    }
    boost::json::object answer = {{"units", {{"type", "array"}, {"items", object_schema(unit, required)}}}};
    boost::json::array members = {"units"};
    if (rules.kind == PieceKind::NEWSLETTER)
        for (const char* line : {"subject", "preheader"}) {
            answer[line] = text;
            members.emplace_back(line);
        }
    return object_schema(std::move(answer), std::move(members));
}

// What the answer needs at the usual length of the form, and at least what a text of this length needs.
std::uint32_t output_tokens(const PublicationRules& rules, std::string_view written)
{
    constexpr double MOST = 2200;
    constexpr double FEWEST = 400;
    constexpr double CHARACTERS = 2.5;
    double tokens = 0;
    if (rules.kind == PieceKind::THREAD)
        tokens = rules.unit_max_chars > 0 ? 12 * rules.unit_max_chars / CHARACTERS + 560 : MOST;
    else if (rules.kind == PieceKind::CAROUSEL)
        tokens = rules.max_units * (40 + (rules.unit_max_chars + rules.heading_max_chars) / CHARACTERS) + 80;
    else if (rules.multi_unit || own_share(rules) == 0)
        tokens = MOST;
    else
        tokens = static_cast<double>(own_share(rules)) / CHARACTERS + 120;
    const auto usual = static_cast<std::uint32_t>(std::clamp(std::ceil(tokens * 1.25), FEWEST, MOST));
    return std::max(usual, static_cast<std::uint32_t>(text::length(written) / 2) + 200);
}

// Searched for patients' data with all else that the author has written.
std::string voice_lines(AppContext& context)
{
    try {
        const BrandVoice voice = profiles::current(context).voice;
        std::string lines = voice_line(voice);
        if (!voice.own_expressions.empty())
            lines += fmt::format("Expresiones propias del autor (úsalas solo si encajan): {}.\n",
                                 fmt::join(voice.own_expressions, "; "));
        if (!voice.forbidden_expressions.empty())
            lines += fmt::format("Expresiones que el autor no usa nunca: {}.\n",
                                 fmt::join(voice.forbidden_expressions, "; "));
        if (!is_blank(voice.default_cta))
            lines +=
                fmt::format("Llamada a la acción habitual del autor: {}\n", text::trim(voice.default_cta));
        return lines;
    } catch (const std::exception&) {
        // A damaged profile is no reason to refuse a draft.
        return "";
    }
}

// Puts one request together, from the publication as it is stored.
class RequestWriter
{
public:
    RequestWriter(AppContext& context, const PublicationAiPrepareArgs& args, Publication stored)
        : context(context), args(args), publication(std::move(stored)),
          written(joined_text(publication.units)), rules(publication.rules)
    {
        asked.kind = args.kind;
        asked.target_kind = publication.piece.kind;
        asked.audience = args.audience.value_or(publication.audience);
        asked.units = publication.units;
        request.project_id = publication.piece.project_id;
        request.system = fmt::format("{}\nTarea: {}\n", prompts::RULES, entry_of(TASKS, args.kind));
        request.task = task_of(args.kind, publication.piece.kind);
    }

    void write()
    {
        switch (args.kind) {
        case PublicationAiKind::DRAFT:
            return write_draft();
        case PublicationAiKind::REWRITE:
            return write_rewrite();
        case PublicationAiKind::ADAPT:
            return write_adaptation();
        case PublicationAiKind::HOOKS:
            return write_hooks();
        }
    }

    AiRequest request;
    AskedProposal asked;

private:
    std::string header() const
    {
        return fmt::format("Pieza: {} para {}\nAudiencia: {}\nTítulo de trabajo: {}\n",
                           publication.rules.kind_label, publication.rules.platform_label,
                           audience_name(publication.audience), publication.piece.title);
    }

    std::string author_instruction() const
    {
        constexpr std::size_t LONGEST = 600;
        const std::string words(text::trim(args.instruction.value_or("")));
        return words.empty()
                   ? ""
                   : fmt::format("\nIndicaciones del autor: {}", text::first_characters(words, LONGEST));
    }

    void instruct(std::string_view what)
    {
        const std::string all = fmt::format("{}{}\n{}", what, author_instruction(), voice_lines(context));
        request.instruction = std::string(text::trim(all));
    }

    void ask_for_units()
    {
        request.source_ids = asked.source_ids;
        request.output_schema = units_schema(rules, asked.source_ids);
        const bool is_summary = rules.kind == PieceKind::RESEARCH_SUMMARY;
        request.side_fields = {
            {"text", ""},
            {"heading", is_summary ? boost::json::value_from(summary_headings()) : Json("")},
            {"subject", ""},
            {"preheader", ""}};
        request.max_output_tokens = output_tokens(rules, written);
    }

    void add(std::string_view title, std::string_view text)
    {
        if (!is_blank(text))
            material += fmt::format("\n{}:\n{}\n", title, text);
    }

    void add_origin()
    {
        const auto& [kind, id, label] = publication.origin;
        if (!id)
            return;
        if (kind == PublicationOriginKind::IDEA) {
            if (const auto idea = store::find<Idea>(context, *id))
                request.untrusted.push_back(
                    {fmt::format("idea:{}", *id), fmt::format("Título: {}\nResumen: {}\nOrigen: {}",
                                                              idea->title, idea->summary, idea->origin_ref)});
        } else if (kind == PublicationOriginKind::SCRIPT) {
            if (const auto script = store::find<Script>(context, *id))
                add("Guion del autor del que parte la pieza", scripts::text_with_titles(*script));
        } else if (kind == PublicationOriginKind::TRANSCRIPT) {
            if (const auto transcript = store::find<TimecodedTranscript>(context, *id)) {
                std::vector<std::string_view> said;
                for (const TranscriptSegment& segment : transcript->segments)
                    if (!is_blank(segment.text))
                        said.push_back(text::trim(segment.text));
                add("Transcripción de una intervención del autor de la que parte la pieza",
                    text::join(said, " "));
            }
        }
    }

    void add_sources(bool with_abstract)
    {
        auto ids = cited_ids(publication.units);
        const auto& [kind, origin, label] = publication.origin;
        if (kind == PublicationOriginKind::SOURCE && origin && std::ranges::find(ids, *origin) == ids.end())
            ids.push_back(*origin);
        for (const std::string& id : ids) {
            const auto source = store::find<SourceRecord>(context, id);
            // A work that was retracted supports nothing.
            if (!source || is_withdrawn(*source))
                continue;
            request.untrusted.push_back(source_section(*source, with_abstract));
            asked.source_ids.push_back(id);
        }
    }

    void write_draft()
    {
        add("Notas del autor", publication.brief);
        add("Texto que el autor ya ha escrito", written);
        add_origin();
        add_sources(true);
        if (material.empty() && request.untrusted.empty())
            throw AppError::invalid_input("No hay material del que partir.")
                .with_recovery(
                    "Escribe unas notas de partida, vincula una fuente en Referencias o empieza el "
                    "texto: Vellamor solo redacta con lo que tú aportas.");
        request.user = header() + material;
        instruct(fmt::format("Audiencia: «{}». {}", audience_name(asked.audience),
                             format_instruction(rules, false)));
        ask_for_units();
        asked.reference = request.user;
        for (const UntrustedSection& section : request.untrusted)
            asked.reference += "\n" + section.content;
        asked.reference += author_instruction();
    }

    void write_rewrite()
    {
        if (!args.unit_id)
            throw AppError::invalid_input("Indica qué unidad quieres reescribir.");
        const auto unit = std::ranges::find(publication.units, *args.unit_id, &PublicationUnit::id);
        if (unit == publication.units.end())
            throw AppError::not_found("unidad de texto");
        if (is_blank(unit->text))
            throw AppError::invalid_input("Esa unidad está vacía.")
                .with_recovery("Escribe el texto antes de pedir una reescritura.");
        asked.unit_id = unit->id;
        asked.reference = text::trim(unit->text);
        request.user = asked.reference;
        instruct(fmt::format("Audiencia: «{}».{}", audience_name(asked.audience), maximum(limit_of(*unit))));
        request.output_schema = object_schema({{"text", {{"type", "string"}}}}, {"text"});
        request.max_output_tokens = static_cast<std::uint32_t>(text::length(asked.reference) / 2) + 400;
    }

    std::uint32_t limit_of(const PublicationUnit& unit) const
    {
        const std::uint32_t own = unit.role == UnitRole::SUBJECT     ? rules.subject_max_chars
                                  : unit.role == UnitRole::PREHEADER ? rules.preheader_max_chars
                                  : unit.role == UnitRole::ITEM || unit.role == UnitRole::SLIDE
                                      ? rules.unit_max_chars
                                      : 0;
        return own > 0 ? own : rules.max_chars;
    }

    void write_adaptation()
    {
        if (is_blank(written))
            throw AppError::invalid_input("La publicación está vacía.")
                .with_recovery("Escribe el texto original antes de adaptarlo.");
        asked.target_kind = args.target_kind.value_or(publication.piece.kind);
        if (!is_publication(asked.target_kind))
            throw AppError::invalid_input("Ese formato no se crea en Publicaciones.");
        if (asked.target_kind == publication.piece.kind && asked.audience == publication.audience)
            throw AppError::invalid_input("Elige otra audiencia u otro formato para adaptar la pieza.");
        rules = publication_rules(
            asked.target_kind, asked.target_kind == publication.piece.kind ? publication.rules.platform : "",
            platform_specs(context.database));
        add_sources(false);
        request.user = fmt::format("{}\n{}", header(), written);
        instruct(fmt::format("Audiencia de destino: «{}». {}", audience_name(asked.audience),
                             format_instruction(rules, true)));
        ask_for_units();
        asked.reference = written;
    }

    void write_hooks()
    {
        if (is_blank(written))
            throw AppError::invalid_input("La publicación está vacía.")
                .with_recovery("Escribe el texto: las aperturas se proponen a partir de lo que ya dice la "
                               "pieza.");
        request.user = fmt::format("{}\n{}", header(), written);
        instruct("");
        request.output_schema =
            object_schema({{"hooks", {{"type", "array"}, {"items", {{"type", "string"}}}}}}, {"hooks"});
        request.max_output_tokens = 500;
        asked.reference = written;
    }

    AppContext& context;
    const PublicationAiPrepareArgs& args;
    const Publication publication;
    const std::string written;
    // Of the text that is asked for.
    PublicationRules rules;
    std::string material;
};

}

AiTask task_of(PublicationAiKind kind, PieceKind publication)
{
    switch (kind) {
    case PublicationAiKind::REWRITE:
        return AiTask::REWRITE;
    case PublicationAiKind::ADAPT:
        return AiTask::PLATFORM_ADAPTATION;
    case PublicationAiKind::HOOKS:
        return AiTask::HOOK_ALTERNATIVES;
    case PublicationAiKind::DRAFT:
        break;
    }
    return publication == PieceKind::RESEARCH_SUMMARY ? AiTask::SUMMARY : AiTask::SCRIPT_DRAFT;
}

AppError not_connected()
{
    return AppError(ErrorCode::UNSUPPORTED, "Vellamor Cloud no está conectado para esta tarea.")
        .with_recovery("Puedes seguir con plantillas y reglas, o conectarlo en Ajustes › Vellamor Cloud.");
}

PendingAiRequest prepare_proposal(AppContext& context, const PublicationAiPrepareArgs& args)
{
    const auto gateway = context.services.find<AiGateway>();
    if (!gateway)
        throw not_connected();
    RequestWriter writer(context, args, get_publication(context, args.piece_id));
    if (!gateway->route(writer.request.task))
        throw not_connected();
    writer.write();
    return gateway->prepare(std::move(writer.request), std::move(writer.asked));
}

}
