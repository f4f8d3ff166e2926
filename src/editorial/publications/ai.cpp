#include "editorial/publications/ai.h"

#include "core/text.h"
#include "domain/spanish/figures/amounts.h"
#include "domain/spanish/variant_check.h"
#include "editorial/language/ai_writing.h"
#include "editorial/language/openings.h"
#include "editorial/publications/against_original.h"
#include "editorial/publications/ai_request.h"
#include "editorial/publications/units.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::editorial
{

namespace
{

// The forms of the answers.
struct UnitOut {
    std::optional<std::string> heading;
    std::string text;
    std::vector<std::string> source_ids;
};
RECORD(UnitOut, heading, DEFAULTED(text), DEFAULTED(source_ids))

struct UnitsOut {
    std::optional<std::string> subject;
    std::optional<std::string> preheader;
    std::vector<UnitOut> units;
};
RECORD(UnitsOut, subject, preheader, units)

struct TextOut {
    std::string text;
};
RECORD(TextOut, text)

struct HooksOut {
    std::vector<std::string> hooks;
};
RECORD(HooksOut, hooks)

AppError unreadable(std::string detail)
{
    return AppError(ErrorCode::PROVIDER_ERROR, "La propuesta no tenía el formato exigido y se ha descartado.")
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

template <class Out>
Out read(const AiResponse& response)
{
    return read_answer<Out>(response, unreadable);
}

void require_known_sources(const UnitsOut& answer, const AskedProposal& asked)
{
    std::size_t unknown = 0;
    for (const UnitOut& unit : answer.units)
        unknown += static_cast<std::size_t>(std::ranges::count_if(unit.source_ids, [&](const auto& id) {
            return std::ranges::find(asked.source_ids, id) == asked.source_ids.end();
        }));
    if (unknown > 0)
        throw AppError(ErrorCode::PROVIDER_ERROR,
                       "La propuesta citaba fuentes que no están en tu biblioteca y se ha descartado entera.")
            .with_detail(fmt::format("{} identificador(es) fuera del conjunto autorizado", unknown))
            .with_recovery("Vellamor no acepta referencias que no procedan de registros verificados. Importa "
                           "la fuente en Revisión y vuelve a intentarlo.");
}

Units read_units(const AiResponse& response, const AskedProposal& asked)
{
    auto answer = read<UnitsOut>(response);
    require_known_sources(answer, asked);
    std::erase_if(answer.units, [](const UnitOut& unit) {
        return !has_words(unit.text) && !has_words(unit.heading.value_or(""));
    });
    // It would take the place of a whole text.
    if (std::ranges::none_of(answer.units, has_words, &UnitOut::text))
        throw discarded("no traía texto");
    Units units;
    if (asked.target_kind == PieceKind::NEWSLETTER) {
        units.push_back({.role = UnitRole::SUBJECT,
                         .heading = {},
                         .text = std::string(text::trim(answer.subject.value_or("")))});
        units.push_back({.role = UnitRole::PREHEADER, .heading = {}, .text = answer.preheader.value_or("")});
    }
    for (const UnitOut& unit : answer.units)
        units.push_back({.role = UnitRole::SECTION,
                         .heading = unit.heading,
                         .text = unit.text,
                         .source_ids = unit.source_ids});
    try {
        return checked_units(asked.target_kind, std::move(units));
    } catch (const AppError& failure) {
        const std::string_view reason = failure.message;
        throw discarded(reason.substr(0, reason.size() - (reason.ends_with('.') ? 1 : 0)));
    }
}

}

PublicationAiResult run_proposal(AppContext& context, const TokenArg& args)
{
    if (!context.services.find<AiGateway>())
        throw not_connected();
    const auto [asked, response] = ask_ai<AskedProposal>(context, args.token);
    const std::string& model = response.model;
    switch (asked.kind) {
    case PublicationAiKind::DRAFT: {
        Units units = read_units(response, asked);
        auto figures = unsupported_figures(joined_text(units), asked.reference);
        return DraftProposal{std::move(units), std::move(figures), model};
    }
    case PublicationAiKind::REWRITE: {
        const auto answer = read<TextOut>(response);
        const std::string text(text::trim(answer.text));
        if (!has_words(text))
            throw discarded("la reescritura venía vacía");
        require_rewritten(text, asked.reference);
        return RewriteProposal{asked.unit_id, asked.reference, text, check_variant(asked.reference, text),
                               model};
    }
    case PublicationAiKind::ADAPT: {
        Units units = read_units(response, asked);
        VariantCheck check = check_units(asked.units, units);
        return AdaptProposal{asked.target_kind, asked.audience, std::move(units), std::move(check), model};
    }
    case PublicationAiKind::HOOKS:
        break;
    }
    auto hooks = score_ai_hooks(read<HooksOut>(response).hooks, model, asked.reference);
    if (hooks.empty())
        throw discarded("no traía ninguna apertura");
    sort_hooks(hooks);
    return HooksProposal{std::move(hooks), model};
}

PublicationAiStatus ai_status(AppContext& context)
{
    using enum PublicationAiKind;
    const auto gateway = context.services.find<AiGateway>();
    PublicationAiStatus status{.offline = context.egress.is_offline()};
    bool has_provider = false;
    bool has_other = false;
    for (const PublicationAiKind kind : {DRAFT, REWRITE, ADAPT, HOOKS}) {
        const auto provider =
            gateway ? gateway->route(task_of(kind, PieceKind::POST_X)) : std::optional<ProviderSummary>();
        status.tasks.push_back({.kind = kind,
                                .available = provider && !status.offline,
                                .provider_label = provider ? std::optional(provider->label) : std::nullopt,
                                .model = provider ? std::optional(provider->model) : std::nullopt});
        has_provider = has_provider || provider;
        has_other = has_other || (provider && provider->kind != AiProviderKind::ANTHROPIC);
    }
    status.available = has_provider && !status.offline;
    status.claude = has_provider && !has_other;
    status.note =
        status.offline ? "Modo sin conexión: no se envía nada a la nube. Sigues teniendo plantillas, reparto "
                         "por reglas, "
                         "límites, legibilidad y comprobación de variantes."
        : has_provider
            ? "Antes de enviar se comprueba si el texto parece contener datos de pacientes. Lo que vuelve es "
              "siempre una propuesta que tú editas."
            : "Sigues teniendo plantillas, reparto por reglas, límites, legibilidad y comprobación de "
              "variantes; para borradores y reescrituras, conéctalo en Ajustes.";
    return status;
}

}
