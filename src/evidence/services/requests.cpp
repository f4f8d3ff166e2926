#include "evidence/services/requests.h"

#include "core/settings.h"
#include "core/text.h"

#include <spdlog/spdlog.h>

namespace vellamor::evidence
{

namespace
{

using namespace std::chrono_literals;

constexpr auto PATIENCE_OF_A_USER = 20s;
constexpr auto PATIENCE_WITH_THE_KEYCHAIN = 10s;
constexpr auto SILENCE_OF_THE_KEYCHAIN = 1h;
constexpr auto KEPT_ANSWERS = std::chrono::days(90);

struct KnownAnswer {
    std::string etag;
    std::string body;
};
RECORD(KnownAnswer, etag, body)

std::string origin_of(SourceProvider service)
{
    return "evidence." + text::lower(to_text(service));
}

std::string key_name(SourceProvider service)
{
    return origin_of(service) + "_api_key";
}

bool has_keys(SourceProvider service)
{
    return service == SourceProvider::PUBMED || service == SourceProvider::OPENALEX;
}

// PubMed says so when none of the numbers that it is asked for belongs to anything.
bool is_unknown(const EgressResponse& response)
{
    return response.status == 404 ||
           (response.status == 400 && response.body.find("ID list is empty") != response.body.npos);
}

AppError refusal(SourceProvider service, const EgressResponse& response)
{
    constexpr std::string_view NAMES[] = {"PubMed", "Crossref", "OpenAlex", "ORCID", "El proveedor"};
    const std::string_view name = NAMES[static_cast<std::size_t>(service)];
    if (response.status == 403 && text::lower(response.text()).find("rate limit") != std::string::npos)
        return AppError(ErrorCode::RATE_LIMITED, fmt::format("{} ha agotado su cuota por ahora.", name))
            .with_recovery("Vuelve a intentarlo más tarde. Los registros ya guardados siguen disponibles con "
                           "su fecha de última comprobación.");
    AppError failure = AppError(ErrorCode::PROVIDER_ERROR, fmt::format("{} ha devuelto un error.", name))
                           .with_detail(fmt::format("HTTP {}", response.status));
    // Its own trouble, and nothing that is wrong with the question.
    failure.retryable = response.status >= 500;
    return failure;
}

}

const Endpoints& default_endpoints()
{
    static const Endpoints endpoints = {.pubmed = "https://eutils.ncbi.nlm.nih.gov/entrez/eutils",
                                        .crossref = "https://api.crossref.org",
                                        .openalex = "https://api.openalex.org",
                                        .orcid = "https://pub.orcid.org/v3.0"};
    return endpoints;
}

Endpoints endpoints(Queries& database)
{
    try {
        return settings::get_or_default(database, "evidence.endpoints", default_endpoints());
    } catch (const std::exception& failure) {
        spdlog::warn("las direcciones de los proveedores no se entienden: {}", failure.what());
        return default_endpoints();
    }
}

AppError unreadable_answer(std::string_view service_name, std::string detail)
{
    return AppError(ErrorCode::PROVIDER_ERROR,
                    fmt::format("{} ha devuelto una respuesta que no se puede interpretar.", service_name))
        .with_detail(std::move(detail));
}

void forget_old_answers(AppContext& context)
{
    context.database.execute("DELETE FROM evidence_http_cache WHERE fetched_at < ?",
                             to_rfc3339(std::chrono::system_clock::now() - KEPT_ANSWERS));
}

Patience Requests::patience(const JobHandle& job) const
{
    if (!job.id.empty())
        return {.stop = job.token};
    return {.stop = context.closing, .until = std::chrono::steady_clock::now() + PATIENCE_OF_A_USER};
}

Json read_json(std::string_view service_name, const std::string& answer)
{
    try {
        return parse_json(answer);
    } catch (const JsonError& fault) {
        throw unreadable_answer(service_name, fault.what());
    }
}

std::optional<Requests::Answer> Requests::fetch(const Question& question, const Patience& patience)
{
    const std::string origin = origin_of(question.service);
    const auto known = context.database.query_first<KnownAnswer>(
        "SELECT etag, body FROM evidence_http_cache WHERE url = ? AND etag IS NOT NULL", question.url);
    EgressRequest request = {.category = EgressCategory::BIBLIOGRAPHY,
                             .origin = origin,
                             .url = question.url,
                             .headers = {{"accept", std::string(question.accept)}},
                             .until = patience.until,
                             // Its searches draw on a budget for the day, which a repetition would waste.
                             .max_retries = question.service == SourceProvider::OPENALEX ? 0U : 2U,
                             .stop = patience.stop};
    if (const std::string key = key_of(question.service, patience); !key.empty())
        request.url = url::with_parameters(request.url, {{"api_key", key}});
    if (known)
        request.headers.emplace_back("if-none-match", known->etag);

    const EgressResponse response = context.egress.send(request);
    if (response.status == 304 && known)
        return Answer{.body = known->body, .etag = known->etag, .is_known = true};
    if (response.succeeded())
        return Answer{.body = response.text(), .etag = response.header("etag")};
    if (is_unknown(response))
        return std::nullopt;
    throw refusal(question.service, response);
}

void Requests::keep(const Question& question, const Answer& answer)
{
    if (answer.is_known)
        context.database.execute("UPDATE evidence_http_cache SET fetched_at = ? WHERE url = ?", now_rfc3339(),
                                 question.url);
    else if (answer.etag)
        context.database.execute("INSERT OR REPLACE INTO evidence_http_cache (url, etag, status, body, "
                                 "fetched_at) VALUES (?, ?, 200, ?, ?)",
                                 question.url, *answer.etag, answer.body, now_rfc3339());
}

std::string Requests::key_of(SourceProvider service, const Patience& patience)
{
    const auto now = [] { return std::chrono::steady_clock::now(); };
    if (!has_keys(service))
        return {};
    {
        const std::lock_guard lock(mutex);
        if (silent_until > now())
            return {};
    }
    try {
        const Patience brief = {patience.stop, now() + PATIENCE_WITH_THE_KEYCHAIN};
        const std::string name = key_name(service);
        return context.secrets->has(name, brief) ? context.secrets->get(name, brief).value_or("") : "";
    } catch (const AppError&) {
        // It works without a key too.
        const std::lock_guard lock(mutex);
        if (!patience.stop.stop_requested())
            silent_until = now() + SILENCE_OF_THE_KEYCHAIN;
        return {};
    }
}

bool Requests::set_key(std::string_view service_name, std::string_view key)
{
    const auto service = service_name == "pubmed"     ? std::optional(SourceProvider::PUBMED)
                         : service_name == "openalex" ? std::optional(SourceProvider::OPENALEX)
                                                      : std::nullopt;
    if (!service)
        throw AppError::invalid_input("Proveedor no admitido.");
    key = text::trim(key);
    if (key.empty())
        context.secrets->remove(key_name(*service));
    else
        context.secrets->set(key_name(*service), std::string(key));
    const std::lock_guard lock(mutex);
    silent_until = Deadline::min();
    return !key.empty();
}

}
