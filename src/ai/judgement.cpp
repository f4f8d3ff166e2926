#include "ai/judgement.h"

#include "ai/service.h"
#include "core/error.h"
#include "core/text.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

namespace vellamor::ai
{

namespace
{

// Of the gate's two megabytes, the rest is for what a protocol adds.
constexpr std::size_t MOST_PAYLOAD_BYTES = 0x1F0000;

std::string patient_data_reason(std::uint32_t count)
{
    const std::string_view plural = count == 1 ? "" : "s";
    return fmt::format(
        "Este texto parece contener {} dato{} identificativo{} de una persona. Corrígelo, indica "
        "que no lo {} o decide enviarlo igualmente.",
        count, plural, plural, count == 1 ? "es" : "son");
}

std::string missing_key_reason(const Provider& provider)
{
    return provider.is_relay() ? "Falta la clave de Vellamor Cloud. Añádela en Ajustes › Vellamor Cloud."
                               : "Falta la clave del proveedor. Añádela en Ajustes › Otros proveedores.";
}

// What the gate would say to the finished request once the user has agreed.
std::optional<std::string> objection_of_gate(AppContext& context, const PreparedRequest& prepared,
                                             const Prompt& prompt, const std::string& host)
{
    EgressRequest message = service_of(prepared.provider)
                                .message({prepared.request, prepared.provider, prepared.model, prompt}, "");
    message.consent_id = "";
    message.consent_host = host;
    const auto objection = context.egress.objection_to(message);
    return objection ? std::optional(objection->message) : std::nullopt;
}

std::uint32_t estimated_tokens(const Prompt& prompt)
{
    constexpr double CHARACTERS_PER_TOKEN = 3.2;
    const std::size_t characters =
        text::length(prompt.system) + text::length(prompt.user) + text::length(prompt.schema);
    return static_cast<std::uint32_t>(
        std::min<double>(std::ceil(static_cast<double>(characters) / CHARACTERS_PER_TOKEN), UINT32_MAX));
}

std::optional<double> estimated_cost(const PreparedRequest& prepared, const Prompt& prompt,
                                     std::uint32_t input_tokens)
{
    const Provider& provider = prepared.provider;
    if (!provider.input_price_per_mtok)
        return std::nullopt;
    const std::uint32_t output_tokens =
        service_of(provider).most_tokens({prepared.request, provider, prepared.model, prompt});
    return (input_tokens * *provider.input_price_per_mtok +
            output_tokens * provider.output_price_per_mtok.value_or(0)) /
           1e6;
}

// The newest standing permission for such a text.
std::optional<std::string> covering_consent(AppContext& context, const PreparedRequest& prepared,
                                            const std::string& host)
{
    return context.database.query_first<std::string>(
        "SELECT id FROM consent_decisions WHERE scope = 'PROJECT' AND granted = 1 AND revoked_at IS NULL "
        "AND (project_id IS NULL OR project_id = ?) AND provider = ? AND destination_host = ? "
        "AND task IN (?, '*') ORDER BY decided_at DESC LIMIT 1",
        prepared.request.project_id, prepared.provider.id, host, to_text(prepared.request.task));
}

// The user may have changed the provider since the request was prepared. For one that is gone, what was known
// last stands; the gate no longer knows its host.
bool is_enabled(AppContext& context, const Provider& provider)
{
    return context.database
               .query_first<std::int64_t>("SELECT enabled FROM ai_providers WHERE id = ?", provider.id)
               .value_or(provider.enabled) != 0;
}

}

TextScanReport scan_instruction(TextScanner& scanner, const std::string& token, std::string instruction)
{
    std::ranges::replace(instruction, '\n', TEXT_SEPARATOR);
    TextScanReport report = scanner.scan({"ai_request", token}, instruction);
    std::ranges::replace(report.redacted_text, TEXT_SEPARATOR, '\n');
    return report;
}

// The page shows what is found in the same texts (ui/src/hooks/aiConsent.ts).
std::optional<std::uint32_t> count_patient_data(AppContext& context, const std::string& token,
                                                const AiRequest& request)
{
    const auto scanner = context.services.find<TextScanner>();
    if (!scanner)
        return std::nullopt;
    const auto count = [&](std::string_view text) {
        return scanner->scan({"ai_request", token}, text).critical_pending;
    };
    std::uint32_t sum = count(request.user);
    for (const UntrustedSection& section : request.untrusted)
        sum += count(section.content);
    if (request.instruction)
        sum += scan_instruction(*scanner, token, *request.instruction).critical_pending;
    return sum;
}

Judgement judge(AppContext& context, Keys& keys, const std::string& token, const PreparedRequest& prepared)
{
    const Provider& provider = prepared.provider;
    const BaseUrl address = read_base_url(provider.base_url);
    Judgement judgement{.prompt = compose_prompt(prepared.request, prepared.model)};
    const Prompt& prompt = judgement.prompt;
    const auto patient_data = count_patient_data(context, token, prepared.request);
    judgement.has_patient_data = patient_data.value_or(0) > 0 && prepared.override_sha256 != prompt.digest;

    std::vector<std::string> reasons;
    if (!patient_data)
        reasons.emplace_back(
            "El detector de datos de pacientes no está disponible: sin esa comprobación no se envía texto.");
    if (judgement.has_patient_data)
        reasons.push_back(patient_data_reason(*patient_data));
    if (context.egress.is_offline() && !address.is_loopback)
        reasons.emplace_back("El modo sin conexión está activado: no sale ninguna petición del equipo.");
    if (!keys.has(provider.id))
        reasons.push_back(missing_key_reason(provider));
    if (!is_enabled(context, provider))
        reasons.emplace_back("El proveedor está desactivado en Ajustes.");
    if (prompt.preview.size() > MOST_PAYLOAD_BYTES)
        reasons.emplace_back("El texto es demasiado largo para enviarlo de una vez. Divide la operación.");
    else if (const auto objection = objection_of_gate(context, prepared, prompt, address.host);
             objection && std::ranges::find(reasons, *objection) == reasons.end())
        reasons.push_back(*objection);

    const std::uint32_t tokens = estimated_tokens(prompt);
    judgement.preview = {
        .provider = provider.kind,
        .model = prepared.model,
        .destination_host = address.host,
        .payload_text = prompt.preview,
        .payload_sha256 = prompt.digest,
        .payload_chars = static_cast<std::int64_t>(text::length(prompt.preview)),
        .estimated_input_tokens = tokens,
        .estimated_cost = estimated_cost(prepared, prompt, tokens),
        .critical_findings_pending = patient_data.value_or(0),
        .covered_by_consent_id = covering_consent(context, prepared, address.host),
        .sendable = reasons.empty(),
        .block_reasons = std::move(reasons),
    };
    return judgement;
}

}
