#include "core/egress/policy.h"

#include "core/text.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor
{

namespace
{

using namespace std::chrono_literals;

constexpr std::size_t MOST_TEXT_BYTES = 2 * 1024 * 1024;
constexpr std::size_t MOST_FORM_BYTES = 16 * 1024;
constexpr std::size_t MOST_FORM_FIELDS = 16;
constexpr auto GAP_OF_ADDED_HOSTS = 100ms;

struct Refusal {
    EgressVerdict verdict;
    std::string_view message;
    std::string_view recovery;
};

constexpr Refusal REFUSALS[] = {
    {EgressVerdict::BLOCKED_HOST, "El destino «{}» no está en la lista de destinos permitidos.",
     "Revisa los destinos permitidos en Ajustes › Privacidad y red."},
    {EgressVerdict::BLOCKED_CONTENT_TYPE,
     "Esto no se puede enviar: solo sale texto, o audio hacia el servicio de transcripción, y hasta un "
     "tamaño máximo.",
     "El vídeo y las imágenes nunca salen del equipo. Reduce el texto o divide la operación."},
    {EgressVerdict::BLOCKED_PRIVACY, "Hay posibles datos personales pendientes de revisar.",
     "Revisa los hallazgos de privacidad antes de enviar."},
    {EgressVerdict::BLOCKED_NO_CONSENT,
     "Falta tu autorización para enviar este texto a un proveedor externo.",
     "Revisa la vista previa del texto y autoriza el envío."},
    {EgressVerdict::BLOCKED_OFFLINE_MODE,
     "El modo sin conexión está activado: no sale ninguna petición del equipo.",
     "Desactiva el modo sin conexión en Ajustes para consultar fuentes externas."},
    {EgressVerdict::BLOCKED_SCHEME, "La dirección no es válida, o la conexión no iría cifrada.",
     "Usa una dirección https:// válida."},
};

bool is_allowed_text(const TextBody& body)
{
    constexpr std::string_view TYPES[] = {"text/plain", "application/x-www-form-urlencoded",
                                          "application/json"};
    const std::string type = text::lower(body.content_type);
    return body.text.size() <= MOST_TEXT_BYTES &&
           std::ranges::any_of(TYPES, [&](std::string_view allowed) { return type.starts_with(allowed); });
}

bool is_allowed_audio(const EgressRequest& request, const AudioForm& form)
{
    std::size_t size = 0;
    for (const auto& [name, value] : form.fields)
        size += name.size() + value.size();
    return method_of(request) == "POST" && size <= MOST_FORM_BYTES &&
           form.fields.size() <= MOST_FORM_FIELDS && form_fields_allowed(form.fields);
}

bool is_allowed_body(const EgressRequest& request)
{
    const bool for_audio = request.category == EgressCategory::AUDIO_TRANSCRIPTION;
    if (const auto* form = std::get_if<AudioForm>(&request.body))
        return for_audio && is_allowed_audio(request, *form);
    if (const auto* body = std::get_if<TextBody>(&request.body))
        return !for_audio && request.category != EgressCategory::MODEL_DOWNLOAD && is_allowed_text(*body);
    return !for_audio;
}

}

const Destinations& default_destinations()
{
    static const Destinations destinations = {
        {"eutils.ncbi.nlm.nih.gov", {EgressCategory::BIBLIOGRAPHY, 350ms}},
        {"api.crossref.org", {EgressCategory::BIBLIOGRAPHY, 200ms}},
        {"api.openalex.org", {EgressCategory::BIBLIOGRAPHY, 150ms}},
        {"pub.orcid.org", {EgressCategory::BIBLIOGRAPHY, 200ms}},
        {"huggingface.co", {EgressCategory::MODEL_DOWNLOAD}},
        {".hf.co", {EgressCategory::MODEL_DOWNLOAD}},
        {"hf-hub-lfs-us-east-1.s3-accelerate.amazonaws.com", {EgressCategory::MODEL_DOWNLOAD}},
    };
    return destinations;
}

EgressDecision EgressPolicy::evaluate(const EgressRequest& request) const
{
    EgressDecision decision{.verdict = EgressVerdict::BLOCKED_SCHEME, .address = url::parse(request.url)};
    if (!decision.address)
        return decision;
    const url::Address& address = *decision.address;
    const auto with = [&](EgressVerdict verdict) {
        decision.verdict = verdict;
        return decision;
    };

    const bool loopback = is_loopback(address.host);
    if (is_cut_off(address.host))
        return with(EgressVerdict::BLOCKED_OFFLINE_MODE);
    if ((address.scheme != "https" && !(loopback && address.scheme == "http")) || address.has_credentials)
        return with(EgressVerdict::BLOCKED_SCHEME);

    const auto destination = loopback ? Destination{request.category} : find(address.host, request.category);
    if (!destination)
        return with(EgressVerdict::BLOCKED_HOST);
    if (!is_allowed_body(request))
        return with(EgressVerdict::BLOCKED_CONTENT_TYPE);
    if (request.category == EgressCategory::AI_TEXT) {
        if (!request.consent_id || request.consent_host != address.host)
            return with(EgressVerdict::BLOCKED_NO_CONSENT);
        const auto* body = std::get_if<TextBody>(&request.body);
        if (body && has_embedded_binary(body->text))
            return with(EgressVerdict::BLOCKED_CONTENT_TYPE);
    }
    decision.destination = *destination;
    return with(EgressVerdict::ALLOWED);
}

std::optional<Destination> EgressPolicy::find(std::string_view host,
                                              std::optional<EgressCategory> category) const
{
    const auto serves = [&](const auto& entry) {
        const auto& [name, destination] = entry;
        return (name == host || (name.starts_with('.') && host.ends_with(name))) &&
               (category ? destination.category == *category
                         : destination.category != EgressCategory::AUDIO_TRANSCRIPTION);
    };
    const std::shared_lock lock(mutex);
    const auto found = std::ranges::find_if(destinations, serves);
    return found == destinations.end() ? std::nullopt : std::optional(found->second);
}

bool EgressPolicy::allows_redirect(const url::Address& target) const
{
    return is_loopback(target.host) || (target.scheme == "https" && find(target.host, {}));
}

bool EgressPolicy::allow(const std::string& host, EgressCategory category)
{
    const std::unique_lock lock(mutex);
    const auto [first, last] = destinations.equal_range(host);
    if (std::any_of(first, last, [&](const auto& entry) { return entry.second.category == category; }))
        return false;
    destinations.emplace(
        host,
        Destination{category, category == EgressCategory::AUDIO_TRANSCRIPTION ? 0ms : GAP_OF_ADDED_HOSTS});
    return true;
}

void EgressPolicy::forget(const std::string& host, EgressCategory category)
{
    const std::unique_lock lock(mutex);
    std::erase_if(destinations, [&](const auto& entry) {
        return entry.first == host && entry.second.category == category;
    });
}

std::vector<AllowedHost> EgressPolicy::allowed_hosts() const
{
    std::vector<AllowedHost> hosts;
    const std::shared_lock lock(mutex);
    for (const auto& [host, destination] : destinations)
        hosts.push_back({host, destination.category});
    // Those for audio stand last.
    std::ranges::stable_partition(
        hosts, [](const AllowedHost& host) { return host.category != EgressCategory::AUDIO_TRANSCRIPTION; });
    return hosts;
}

bool is_default_destination(std::string_view host, EgressCategory category)
{
    const auto [first, last] = default_destinations().equal_range(host);
    return std::any_of(first, last, [&](const auto& entry) { return entry.second.category == category; });
}

bool has_embedded_binary(std::string_view text)
{
    constexpr std::size_t LONGEST_WORD = 1023;
    constexpr std::string_view MARKS = "+/=-_";
    if (text.find("data:") != text.npos && text.find(";base64,") != text.npos)
        return true;
    std::size_t run = 0;
    for (const char character : text) {
        const bool belongs = text::is_plain_letter_or_digit(character) || MARKS.find(character) != MARKS.npos;
        run = belongs ? run + 1 : 0;
        if (run > LONGEST_WORD)
            return true;
    }
    return false;
}

bool form_fields_allowed(const FormFields& fields)
{
    constexpr std::size_t LONGEST_NAME = 64;
    return std::ranges::all_of(fields, [](const auto& field) {
        const auto& [name, value] = field;
        return name.size() <= LONGEST_NAME && text::is_plain_name(name, "-._[]") && name != "file" &&
               !has_embedded_binary(value);
    });
}

AppError blocked_error(EgressVerdict verdict, std::string_view host)
{
    const auto refusal = std::ranges::find(REFUSALS, verdict, &Refusal::verdict);
    if (refusal == std::end(REFUSALS))
        return AppError::internal("una petición permitida no tiene motivo de rechazo");
    return AppError(ErrorCode::EGRESS_BLOCKED, fmt::format(fmt::runtime(refusal->message), host))
        .with_recovery(std::string(refusal->recovery));
}

}
