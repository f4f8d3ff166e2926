#include "evidence/claims/proposals.h"

#include "core/store/store.h"
#include "core/text.h"
#include "domain/services/ai_gateway.h"
#include "evidence/claims/decisions.h"
#include "evidence/claims/prompts.h"
#include "evidence/claims/scopes.h"

#include <boost/json.hpp>

#include <algorithm>
#include <set>

namespace vellamor::evidence
{

namespace
{

// What was sent, for reading the answer: it counts the claims from 1.
struct AskedClaims {
    std::vector<std::string> claim_ids;
};

// The form of the answer.
struct ProposedLink {
    std::uint32_t claim_index = 0;
    std::string source_id;
    EvidenceRelation relation{};
    std::optional<std::string> rationale;
};
RECORD(ProposedLink, claim_index, source_id, relation, rationale)

struct ProposedLinks {
    std::vector<ProposedLink> links;
};
RECORD(ProposedLinks, links)

// Those that the claims link already, and then what the user has chosen. What was retracted supports nothing.
std::vector<SourceRecord> sources_to_offer(AppContext& context, const std::vector<Claim>& claims,
                                           const std::vector<std::string>& extra_ids)
{
    constexpr std::size_t MOST_SOURCES = 12;
    std::vector<std::string> ids;
    for (const Claim& claim : claims)
        for (const ClaimLink& link : claim.links)
            ids.push_back(link.source_id);
    std::ranges::copy(extra_ids, std::back_inserter(ids));

    std::vector<SourceRecord> sources;
    std::set<std::string> seen;
    for (const std::string& id : ids)
        if (sources.size() < MOST_SOURCES && seen.insert(id).second)
            if (auto source = store::find<SourceRecord>(context, id); source && !is_withdrawn(*source))
                sources.push_back(*std::move(source));
    return sources;
}

UntrustedSection section_of(const SourceRecord& source)
{
    constexpr std::size_t LONGEST_TEXT = 3500;
    const std::string text = fmt::format("Título: {}\nResumen: {}", source.title,
                                         source.abstract_text.value_or("(sin resumen disponible)"));
    return {.label = "source:" + source.id,
            .content = std::string(text::first_characters(text, LONGEST_TEXT))};
}

// Sets no lengths: one long reason would cost the whole answer.
Json answer_schema(std::size_t claims, const std::vector<std::string>& source_ids)
{
    const Json link = {
        {"type", "object"},
        {"additionalProperties", false},
        {"required", boost::json::array{"claim_index", "source_id", "relation"}},
        {"properties",
         {{"claim_index",
           {{"type", "integer"}, {"minimum", 1}, {"maximum", static_cast<std::int64_t>(claims)}}},
          {"source_id", {{"type", "string"}, {"enum", boost::json::value_from(source_ids)}}},
          {"relation",
           {{"type", "string"},
            {"enum", boost::json::array{"SUPPORTS", "PARTIALLY_SUPPORTS", "CONTRADICTS", "CONTEXT"}}}},
          {"rationale", {{"type", "string"}}}}}};
    return {{"type", "object"},
            {"additionalProperties", false},
            {"required", boost::json::array{"links"}},
            {"properties", {{"links", {{"type", "array"}, {"items", link}}}}}};
}

std::uint32_t tokens_for(std::size_t claims, std::size_t sources)
{
    constexpr std::size_t FOR_EACH_LINK = 210;
    constexpr std::size_t FEWEST = 400;
    constexpr std::size_t MOST = 6000;
    return static_cast<std::uint32_t>(std::clamp(FOR_EACH_LINK * claims * sources + 200, FEWEST, MOST));
}

}

EvidenceAiStatus ai_status(AppContext& context)
{
    const auto gateway = context.services.find<AiGateway>();
    if (!gateway)
        return {.note = "Vellamor Cloud sin conectar: la detección de afirmaciones funciona por reglas "
                        "deterministas, sin conexión."};
    const auto provider = gateway->route(AiTask::CLAIM_CHECK);
    if (!provider)
        return {.note =
                    "Vellamor Cloud no está conectado para revisar afirmaciones. Todo lo demás funciona sin "
                    "conexión."};
    return {.available = true,
            .note =
                fmt::format("Propuestas opcionales con {} ({}). Solo se envía texto, con tu autorización.",
                            provider->label, model_name(*provider))};
}

PendingAiRequest prepare_links(AppContext& context, const AiLinksPrepareArgs& args)
{
    const auto gateway = context.services.find<AiGateway>();
    if (!gateway)
        throw AppError(ErrorCode::UNSUPPORTED,
                       "Vellamor Cloud no está conectado. Las reglas siguen funcionando sin conexión.");
    const auto claims = list_claims(context, {.script_id = args.script_id, .piece_id = args.piece_id});
    if (claims.empty())
        throw AppError::invalid_input("No hay afirmaciones detectadas todavía.")
            .with_recovery("Pulsa «Detectar afirmaciones» primero.");
    const auto sources = sources_to_offer(context, claims, args.extra_source_ids);
    if (sources.empty())
        throw AppError::invalid_input("No hay fuentes en la biblioteca que proponer.")
            .with_recovery("Importa fuentes por DOI o PMID y vuelve a intentarlo.");

    AiRequest request = {.project_id = args.piece_id
                                           ? std::optional(find_piece(context, *args.piece_id).project_id)
                                           : std::nullopt,
                         .system = std::string(prompts::LINKS),
                         .user = {},
                         .max_output_tokens = tokens_for(claims.size(), sources.size()),
                         .task = AiTask::CLAIM_CHECK};
    AskedClaims asked;
    for (const Claim& claim : claims) {
        asked.claim_ids.push_back(claim.id);
        request.user +=
            fmt::format("{}{}. {}", request.user.empty() ? "" : "\n", asked.claim_ids.size(), claim.text);
    }
    for (const SourceRecord& source : sources) {
        request.source_ids.push_back(source.id);
        request.untrusted.push_back(section_of(source));
    }
    request.output_schema = answer_schema(claims.size(), request.source_ids);
    return gateway->prepare(std::move(request), std::move(asked));
}

std::vector<AiLinkProposal> propose_links(AppContext& context, const TokenArg& args)
{
    constexpr std::size_t LONGEST_RATIONALE = 400;
    const auto [asked, response] = ask_ai<AskedClaims>(context, args.token);
    std::vector<AiLinkProposal> proposals;
    std::set<std::pair<std::uint32_t, std::string>> seen;
    const auto answer = from_value<ProposedLinks>(response.output.value_or(Json()));
    for (const ProposedLink& link : answer.links) {
        const std::string& claim_id = asked.claim_ids.at(link.claim_index - 1);
        if (!seen.emplace(link.claim_index, link.source_id).second)
            continue;
        const bool was_removed = removed_links(context, claim_id).contains(link.source_id);
        proposals.push_back({.claim_id = claim_id,
                             .source_id = link.source_id,
                             .relation = link.relation,
                             .rationale = std::string(text::first_characters(
                                 link.rationale ? *link.rationale : std::string_view(), LONGEST_RATIONALE)),
                             .was_removed = was_removed ? std::optional(true) : std::nullopt});
    }
    return proposals;
}

}
