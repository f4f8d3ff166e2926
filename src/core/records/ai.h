#pragma once

#include "core/describe.h"

namespace vellamor
{

CHOICE(AiProviderKind, ANTHROPIC, MISTRAL, OPENAI_COMPATIBLE)
CHOICE(AiTask, SCRIPT_DRAFT, HOOK_ALTERNATIVES, REWRITE, PLATFORM_ADAPTATION, CLIP_PROPOSAL, CLAIM_EXTRACTION,
       CLAIM_CHECK, HARD_QUESTIONS, COMMENT_REPLY, TOPIC_ANALYSIS, SUMMARY, EDIT_ASSISTANT)
CHOICE(ConsentScope, OPERATION, PROJECT)

// The relay that comes with the program; it has no row among the configured providers.
inline constexpr std::string_view CLOUD_PROVIDER_ID = "vellamor";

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
};
RECORD(ProviderEntry, config, capabilities, task_models, host, loopback)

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

}
