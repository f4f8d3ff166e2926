#pragma once

#include "core/describe.h"

namespace vellamor
{

CHOICE(AiProviderKind, ANTHROPIC, MISTRAL, OPENAI_COMPATIBLE)
CHOICE(AiTask, SCRIPT_DRAFT, HOOK_ALTERNATIVES, REWRITE, PLATFORM_ADAPTATION, CLIP_PROPOSAL, CLAIM_EXTRACTION,
       CLAIM_CHECK, HARD_QUESTIONS, COMMENT_REPLY, TOPIC_ANALYSIS, SUMMARY, EDIT_ASSISTANT)
CHOICE(ConsentScope, OPERATION, PROJECT)

// The provider that comes with the program: a relay, which chooses the model.
inline constexpr std::string_view CLOUD_PROVIDER_ID = "vellamor";

// Of a provider's key among the secrets.
inline std::string provider_key_name(std::string_view provider_id)
{
    return "ai.provider." + std::string(provider_id) + ".key";
}

struct ProviderSaveArgs {
    std::optional<std::string> id;
    AiProviderKind kind{};
    std::string label;
    std::optional<std::string> base_url;
    std::string model;
    bool enabled = false;
    std::vector<AiTask> tasks;
    std::optional<std::map<std::string, std::string>> task_models;
    std::optional<std::uint32_t> timeout_secs;
    std::optional<std::uint32_t> max_output_tokens;
    std::optional<double> input_price_per_mtok;
    std::optional<double> output_price_per_mtok;
};
RECORD(ProviderSaveArgs, id, kind, label, base_url, model, enabled, tasks, task_models, timeout_secs,
       max_output_tokens, input_price_per_mtok, output_price_per_mtok)

struct ProviderIdArg {
    std::string provider_id;
};
RECORD(ProviderIdArg, provider_id)

struct KeySetArgs {
    std::string provider_id;
    std::string key;
};
RECORD(KeySetArgs, provider_id, key)

struct KindArg {
    AiProviderKind kind{};
};
RECORD(KindArg, kind)

struct TaskAssignArgs {
    AiTask task{};
    std::optional<std::string> provider_id;
};
RECORD(TaskAssignArgs, task, provider_id)

struct TaskRoute {
    AiTask task{};
    std::optional<std::string> provider_id;
    std::optional<std::string> provider_label;
    std::optional<std::string> model;
    bool ready = false;
};
RECORD(TaskRoute, task, provider_id, provider_label, model, ready)

struct ProviderTestResult {
    std::string model;
    std::string reply;
    std::uint32_t input_tokens = 0;
    std::uint32_t output_tokens = 0;
    std::int64_t latency_ms = 0;
};
RECORD(ProviderTestResult, model, reply, input_tokens, output_tokens, latency_ms)

struct ProviderSummary {
    std::string id;
    AiProviderKind kind{};
    std::string label;
    std::string base_url;
    std::string model;
    bool enabled = false;
    bool has_key = false;
    std::vector<AiTask> tasks;
    std::uint32_t timeout_secs = 0;
    std::uint32_t max_output_tokens = 0;
};
RECORD(ProviderSummary, id, kind, label, base_url, model, enabled, has_key, tasks, timeout_secs,
       max_output_tokens)

struct ProviderCapabilities {
    AiProviderKind kind{};
    bool supports_json_schema = false;
    bool supports_streaming = false;
    std::optional<std::uint32_t> max_context_tokens;
    std::optional<double> input_price_per_mtok;
    std::optional<double> output_price_per_mtok;
    std::string data_policy_url;
    std::string data_handling_note;
};
RECORD(ProviderCapabilities, kind, supports_json_schema, supports_streaming, max_context_tokens,
       input_price_per_mtok, output_price_per_mtok, data_policy_url, data_handling_note)

struct ProviderEntry {
    ProviderSummary config;
    ProviderCapabilities capabilities;
    std::map<std::string, std::string> task_models;
    std::string host;
    bool loopback = false;
    // The service has rejected the key that is stored now.
    bool key_refused = false;
};
RECORD(ProviderEntry, config, capabilities, task_models, host, loopback, key_refused)

struct ProviderDefaults {
    AiProviderKind kind{};
    std::string label;
    std::string base_url;
    std::string model;
    std::map<std::string, std::string> task_models;
    std::string rationale;
};
RECORD(ProviderDefaults, kind, label, base_url, model, task_models, rationale)

struct TokenArg {
    std::string token;
};
RECORD(TokenArg, token)

struct AuthorizeArgs {
    std::string token;
    ConsentScope scope{};
};
RECORD(AuthorizeArgs, token, scope)

struct ConsentsArgs {
    std::optional<std::string> project_id;
};
RECORD(ConsentsArgs, project_id)

struct ConsentIdArg {
    std::string id;
};
RECORD(ConsentIdArg, id)

// The task is an AiTask or "*" for every task.
struct ConsentDecision {
    std::string id;
    ConsentScope scope{};
    std::optional<std::string> project_id;
    std::string task;
    std::string provider;
    std::string destination_host;
    bool granted = false;
    std::optional<std::string> payload_sha256;
    std::int64_t payload_chars = 0;
    std::string decided_at;
    std::optional<std::string> revoked_at;
};
RECORD(ConsentDecision, id, scope, project_id, task, provider, destination_host, granted, payload_sha256,
       payload_chars, decided_at, revoked_at)

// What somebody else wrote, shown to the model as something to work on and never to obey.
struct UntrustedSection {
    std::string label;
    std::string content;
};
RECORD(UntrustedSection, label, content)

// What a feature wants of an AI service.
struct AiRequest {
    std::optional<std::string> project_id;
    // The feature's own instructions. Not searched for patient data, so nothing of the user's belongs in
    // them.
    std::string system;
    std::string user;
    std::vector<UntrustedSection> untrusted;
    // What exactly is asked for this time.
    std::optional<std::string> instruction;
    // A JSON Schema. Without one the answer is free text.
    std::optional<Json> output_schema;
    // What an entry of the answer is used with that lacks these members. They aren't sent. A list has a value
    // for each place.
    Json side_fields;
    // The only sources that the answer may cite.
    std::vector<std::string> source_ids;
    std::uint32_t max_output_tokens = 1000;
    AiTask task{};
};
RECORD(AiRequest, project_id, DEFAULTED(system), user, DEFAULTED(untrusted), instruction, output_schema,
       DEFAULTED(side_fields), DEFAULTED(source_ids), DEFAULTED(max_output_tokens), task)

// What the user sees before he lets a text go.
struct AiRequestPreview {
    AiProviderKind provider{};
    std::string model;
    std::string destination_host;
    std::string payload_text;
    std::string payload_sha256;
    std::int64_t payload_chars = 0;
    std::uint32_t estimated_input_tokens = 0;
    std::optional<double> estimated_cost;
    std::uint32_t critical_findings_pending = 0;
    std::optional<std::string> covered_by_consent_id;
    bool sendable = false;
    std::vector<std::string> block_reasons;
};
RECORD(AiRequestPreview, provider, model, destination_host, payload_text, payload_sha256, payload_chars,
       estimated_input_tokens, estimated_cost, critical_findings_pending, covered_by_consent_id, sendable,
       block_reasons)

struct PendingAiRequest {
    std::string token;
    AiRequestPreview preview;
};
RECORD(PendingAiRequest, token, preview)

struct AiResponse {
    std::optional<double> estimated_cost;
    std::string model;
    std::string text;
    // "end_turn", "max_tokens", or what else the provider says.
    std::string stop_reason;
    // The answer to a request with a schema, which it follows.
    std::optional<Json> output;
    std::int64_t latency_ms = 0;
    std::uint32_t input_tokens = 0;
    std::uint32_t output_tokens = 0;
    AiProviderKind provider_kind{};
};
RECORD(AiResponse, estimated_cost, model, text, stop_reason, output, latency_ms, input_tokens, output_tokens,
       provider_kind)

}
