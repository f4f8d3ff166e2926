#pragma once

#include "ai/keys.h"
#include "domain/records/ai.h"

// The AI services that the user has connected: what is stored of them, and which serves which task.
namespace vellamor::ai
{

struct Provider {
    std::string id;
    AiProviderKind kind{};
    std::string label;
    std::string base_url;
    std::string model;
    bool enabled = false;
    std::vector<AiTask> tasks;
    std::map<std::string, std::string> task_models;
    std::uint32_t timeout_secs = 0;
    std::uint32_t max_output_tokens = 0;
    std::optional<double> input_price_per_mtok;
    std::optional<double> output_price_per_mtok;

    bool is_relay() const { return id == CLOUD_PROVIDER_ID; }

    bool serves(AiTask task) const;
    std::string model_for(AiTask task) const;
};

struct BaseUrl {
    // Without a slash at the end.
    std::string url;
    std::string host;
    bool is_loopback = false;
};

// Fails with what is wrong with the address.
BaseUrl read_base_url(std::string_view text);

// By age; the first that serves a task is the one that does.
std::vector<Provider> list_providers(Queries& database);
Provider get_provider(Queries& database, const std::string& id);

// The first start brings Vellamor Cloud, for every task that nobody serves yet.
void seed_providers(AppContext& context);
// In a library that is about to take the place of this one: providers that exist here stay the services that
// they are, and none goes.
void keep_known_providers(Queries& database, Transaction& library);
// For providers that are about to take the place of these.
void forget_keys_of_other_hosts(AppContext& context, Keys& keys, Queries& library);
// Lets texts out to the hosts of all providers.
void allow_provider_hosts(AppContext& context);

std::vector<ProviderEntry> provider_entries(AppContext& context, Keys& keys);
ProviderEntry save_provider(AppContext& context, Keys& keys, const ProviderSaveArgs& args);
void delete_provider(AppContext& context, Keys& keys, const std::string& id);
ProviderEntry set_key(AppContext& context, Keys& keys, const KeySetArgs& args);
ProviderEntry delete_key(AppContext& context, Keys& keys, const std::string& id);

std::vector<TaskRoute> task_routing(AppContext& context, Keys& keys);
std::vector<TaskRoute> assign_task(AppContext& context, Keys& keys, const TaskAssignArgs& args);
// The provider that a text for the task would go to. Nothing while none is connected.
std::optional<Provider> provider_for(AppContext& context, Keys& keys, AiTask task);
ProviderSummary summary_of(const Provider& provider, bool has_key);

}
