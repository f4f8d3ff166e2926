#include "ai/providers.h"

#include "ai/catalogue.h"
#include "core/audit.h"
#include "core/error.h"
#include "core/id.h"
#include "core/records/events.h"
#include "core/settings.h"
#include "core/text.h"
#include "domain/records/kinds.h"

#include <algorithm>
#include <cmath>

namespace vellamor::ai
{

namespace
{

constexpr std::uint32_t SEED_VERSION = 2;

struct ProviderRow {
    std::string id;
    AiProviderKind kind{};
    std::string label;
    std::string base_url;
    std::string model;
    bool enabled = false;
    std::string tasks;
    std::string task_models;
    std::uint32_t timeout_secs = 0;
    std::uint32_t max_output_tokens = 0;
    std::optional<double> input_price_per_mtok;
    std::optional<double> output_price_per_mtok;
    std::string created_at;
    std::string updated_at;
};
RECORD(ProviderRow, id, kind, label, base_url, model, enabled, tasks, task_models, timeout_secs,
       max_output_tokens, input_price_per_mtok, output_price_per_mtok, created_at, updated_at)

// A provider whose tasks can't be read serves none, and can be saved anew.
template <class T>
T read_or_empty(const std::string& json)
{
    try {
        return from_json<T>(json);
    } catch (const JsonError&) {
        return {};
    }
}

Provider provider_of(ProviderRow row)
{
    return {.id = std::move(row.id),
            .kind = row.kind,
            .label = std::move(row.label),
            .base_url = std::move(row.base_url),
            .model = std::move(row.model),
            .enabled = row.enabled,
            .tasks = read_or_empty<std::vector<AiTask>>(row.tasks),
            .task_models = read_or_empty<std::map<std::string, std::string>>(row.task_models),
            .timeout_secs = row.timeout_secs,
            .max_output_tokens = row.max_output_tokens,
            .input_price_per_mtok = row.input_price_per_mtok,
            .output_price_per_mtok = row.output_price_per_mtok};
}

void announce(AppContext& context, Transaction& transaction, const std::string& id)
{
    transaction.after_commit([&context, id] {
        publish(context.events, EntityChanged{EntityKind::AI_PROVIDER, id});
    });
}

void write(AppContext& context, Transaction& transaction, const Provider& provider)
{
    const std::string now = now_rfc3339();
    transaction.insert_or_update("ai_providers", ProviderRow{
                                                     .id = provider.id,
                                                     .kind = provider.kind,
                                                     .label = provider.label,
                                                     .base_url = provider.base_url,
                                                     .model = provider.model,
                                                     .enabled = provider.enabled,
                                                     .tasks = to_json(provider.tasks),
                                                     .task_models = to_json(provider.task_models),
                                                     .timeout_secs = provider.timeout_secs,
                                                     .max_output_tokens = provider.max_output_tokens,
                                                     .input_price_per_mtok = provider.input_price_per_mtok,
                                                     .output_price_per_mtok = provider.output_price_per_mtok,
                                                     .created_at = now,
                                                     .updated_at = now,
                                                 });
    announce(context, transaction, provider.id);
}

void write_tasks(AppContext& context, Transaction& transaction, const std::string& id,
                 const std::vector<AiTask>& tasks)
{
    transaction.execute("UPDATE ai_providers SET tasks = ?, updated_at = ? WHERE id = ?", to_json(tasks),
                        now_rfc3339(), id);
    announce(context, transaction, id);
}

void note_change(Transaction& transaction, const Provider& provider, std::string_view host)
{
    audit::record(transaction, {.kind = AuditKind::MODEL_CHANGED,
                                .subject = "ai_provider:" + provider.id,
                                .detail = {{"kind", to_text(provider.kind)},
                                           {"model", provider.model},
                                           {"host", host},
                                           {"tasks", provider.tasks.size()}}});
}

struct ProviderTasks {
    std::string id;
    std::string tasks;
};
RECORD(ProviderTasks, id, tasks)

// A task is served by one provider at most.
void take_from_others(AppContext& context, Transaction& transaction, const Provider& provider)
{
    for (const auto& [id, stored] :
         transaction.query<ProviderTasks>("SELECT id, tasks FROM ai_providers WHERE id <> ?", provider.id)) {
        auto tasks = read_or_empty<std::vector<AiTask>>(stored);
        if (std::erase_if(tasks, [&](AiTask task) { return provider.serves(task); }) > 0)
            write_tasks(context, transaction, id, tasks);
    }
}

std::optional<BaseUrl> find_base_url(const Provider& provider)
{
    try {
        return read_base_url(provider.base_url);
    } catch (const AppError&) {
        return std::nullopt;
    }
}

// Vellamor Cloud transcribes too.
std::vector<EgressCategory> purposes_of(const Provider& provider)
{
    if (provider.is_relay())
        return {EgressCategory::AI_TEXT, EgressCategory::AUDIO_TRANSCRIPTION};
    return {EgressCategory::AI_TEXT};
}

void allow_host_of(AppContext& context, const Provider& provider)
{
    if (const auto address = find_base_url(provider))
        for (const EgressCategory purpose : purposes_of(provider))
            context.egress.allow_host(address->host, purpose);
}

bool is_host_used(AppContext& context, const std::string& host, EgressCategory purpose)
{
    return std::ranges::any_of(list_providers(context.database), [&](const Provider& provider) {
        const auto address = find_base_url(provider);
        const auto purposes = purposes_of(provider);
        return address && address->host == host && std::ranges::find(purposes, purpose) != purposes.end();
    });
}

// For a provider that has moved or is gone.
void forget_host_of(AppContext& context, const Provider& provider)
{
    const auto address = find_base_url(provider);
    if (!address)
        return;
    for (const EgressCategory purpose : purposes_of(provider)) {
        if (is_default_destination(address->host, purpose) || is_host_used(context, address->host, purpose))
            continue;
        context.egress.remove_host(address->host, purpose);
        // Somebody may have saved another provider there meanwhile.
        if (is_host_used(context, address->host, purpose))
            context.egress.allow_host(address->host, purpose);
    }
}

// A key is for the service that gave it: nobody else may get to see it. So it goes before the address
// changes.
void forget_key_of_old_host(AppContext& context, Keys& keys, const Provider& provider)
{
    const auto stored = context.database.query_first<std::string>(
        "SELECT base_url FROM ai_providers WHERE id = ?", provider.id);
    if (!stored)
        return;
    const auto before = find_base_url({.base_url = *stored});
    const auto now = find_base_url(provider);
    if (!before || !now || before->host != now->host)
        keys.remove(provider.id);
}

ProviderEntry entry_of(const Provider& provider, Keys& keys)
{
    const BaseUrl address = find_base_url(provider).value_or(BaseUrl());
    return {.config = summary_of(provider, keys.has(provider.id)),
            .capabilities =
                capabilities_of(provider.kind, provider.input_price_per_mtok, provider.output_price_per_mtok),
            .task_models = provider.task_models,
            .host = address.host,
            .loopback = address.is_loopback,
            .key_refused = keys.is_refused(provider.id)};
}

ProviderEntry current_entry(AppContext& context, Keys& keys, const std::string& id)
{
    return entry_of(get_provider(context.database, id), keys);
}

void require_price(const std::optional<double>& price)
{
    if (price && !(std::isfinite(*price) && *price >= 0))
        throw AppError::invalid_input("El precio por millón de tokens debe ser un número positivo.");
}

std::map<std::string, std::string> cleaned(const std::map<std::string, std::string>& task_models)
{
    std::map<std::string, std::string> result;
    for (const AiTask task : all_tasks())
        if (const auto entry = task_models.find(std::string(to_text(task))); entry != task_models.end())
            if (const auto model = text::trim(entry->second); !model.empty())
                result[entry->first] = model;
    return result;
}

// As it is stored, or the first thing that is wrong with it.
Provider checked(const ProviderSaveArgs& args)
{
    Provider provider{.id = args.id.value_or(""),
                      .kind = args.kind,
                      .label = std::string(text::trim(args.label)),
                      .model = std::string(text::trim(args.model)),
                      .enabled = args.enabled,
                      .tasks = args.tasks,
                      .timeout_secs = std::clamp(args.timeout_secs.value_or(120), 10U, 600U),
                      .max_output_tokens = std::clamp(args.max_output_tokens.value_or(8000), 256U, 64000U),
                      .input_price_per_mtok = args.input_price_per_mtok,
                      .output_price_per_mtok = args.output_price_per_mtok};
    if (provider.label.empty())
        throw AppError::invalid_input("El proveedor necesita un nombre.");
    if (provider.model.empty())
        throw AppError::invalid_input("Indica el modelo que se usará.");
    std::string address(text::trim(args.base_url.value_or("")));
    if (address.empty() || address == "https://")
        address = provider_defaults(args.kind).base_url;
    provider.base_url = read_base_url(address).url;
    provider.task_models = cleaned(args.task_models.value_or(std::map<std::string, std::string>()));
    require_price(args.input_price_per_mtok);
    require_price(args.output_price_per_mtok);
    if (!args.id)
        provider.id = new_id();
    return provider;
}

bool is_key(std::string_view key)
{
    return key.size() >= 8 && std::ranges::none_of(text::to_characters(key), [](char32_t character) {
               return character < U' ' || character == U'\x7F' || text::is_white_space(character);
           });
}

// Vellamor Cloud as it comes with the program.
Provider new_relay(const AppContext& context)
{
    std::string address = context.egress.relay_address();
    while (address.ends_with('/'))
        address.pop_back();
    return {.id = std::string(CLOUD_PROVIDER_ID),
            .kind = AiProviderKind::OPENAI_COMPATIBLE,
            .label = "Vellamor Cloud",
            .base_url = address,
            .model = "balanced",
            .enabled = true,
            .tasks = {},
            .task_models = tiers(),
            .timeout_secs = 120,
            .max_output_tokens = 8000};
}

}

bool Provider::serves(AiTask task) const
{
    return std::ranges::find(tasks, task) != tasks.end();
}

std::string Provider::model_for(AiTask task) const
{
    if (is_relay() && !task_models.empty())
        return std::string(tier_of(task));
    const auto own = task_models.find(std::string(to_text(task)));
    return own != task_models.end() && !text::trim(own->second).empty() ? own->second : model;
}

BaseUrl read_base_url(std::string_view text)
{
    const auto address = url::parse(text::trim(text));
    if (!address)
        throw AppError::invalid_input("La dirección del servicio no es válida.");
    if (address->has_credentials || address->query)
        throw AppError::invalid_input("La dirección del servicio no debe llevar usuario, contraseña ni «?».");
    const bool is_loopback = url::is_this_machine(address->host);
    if (address->scheme != "https" && !(address->scheme == "http" && is_loopback))
        throw AppError::invalid_input("La dirección del servicio debe empezar por https://.")
            .with_recovery("Solo se admite http:// para un servidor en este mismo equipo (localhost), y "
                           "únicamente en modo desarrollo.");
    std::string plain = address->text();
    while (plain.ends_with('/'))
        plain.pop_back();
    return {.url = std::move(plain), .host = address->host, .is_loopback = is_loopback};
}

std::vector<Provider> list_providers(Queries& database)
{
    std::vector<Provider> providers;
    for (auto& row : database.query<ProviderRow>("SELECT * FROM ai_providers ORDER BY created_at, id"))
        providers.push_back(provider_of(std::move(row)));
    return providers;
}

Provider get_provider(Queries& database, const std::string& id)
{
    auto row = database.query_first<ProviderRow>("SELECT * FROM ai_providers WHERE id = ?", id);
    if (!row)
        throw AppError::not_found("proveedor de IA");
    return provider_of(std::move(*row));
}

void seed_providers(AppContext& context)
{
    static const std::string key = "ai.seed_version";
    context.database.write([&](Transaction& transaction) {
        const auto version = settings::get_or_default<std::uint32_t>(transaction, key, 0);
        if (version >= SEED_VERSION)
            return;
        const auto providers = list_providers(transaction);
        const auto known = std::ranges::find_if(providers, &Provider::is_relay);
        Provider relay = known == providers.end() ? new_relay(context) : *known;
        const auto add_if_unserved = [&](AiTask task) {
            if (std::ranges::none_of(providers, [&](const Provider& other) { return other.serves(task); }))
                relay.tasks.push_back(task);
        };
        if (version == 1)
            add_if_unserved(AiTask::EDIT_ASSISTANT);
        else if (known == providers.end())
            std::ranges::for_each(all_tasks(), add_if_unserved);
        else
            relay.task_models = tiers();
        if (version == 0 || known != providers.end())
            write(context, transaction, relay);
        settings::set(transaction, key, SEED_VERSION);
    });
}

void keep_known_providers(Queries& database, Transaction& library)
{
    for (const ProviderRow& here : database.query<ProviderRow>("SELECT * FROM ai_providers"))
        if (library.execute("UPDATE ai_providers SET kind = ?, base_url = ? WHERE id = ?", here.kind,
                            here.base_url, here.id) == 0)
            library.insert("ai_providers", here);
}

void forget_keys_of_other_hosts(AppContext& context, Keys& keys, Queries& library)
{
    for (const Provider& provider : list_providers(library))
        forget_key_of_old_host(context, keys, provider);
}

void allow_provider_hosts(AppContext& context)
{
    for (const Provider& provider : list_providers(context.database))
        allow_host_of(context, provider);
}

ProviderSummary summary_of(const Provider& provider, bool has_key)
{
    return {.id = provider.id,
            .kind = provider.kind,
            .label = provider.label,
            .base_url = provider.base_url,
            .model = provider.model,
            .enabled = provider.enabled,
            .has_key = has_key,
            .tasks = provider.tasks,
            .timeout_secs = provider.timeout_secs,
            .max_output_tokens = provider.max_output_tokens};
}

std::vector<ProviderEntry> provider_entries(AppContext& context, Keys& keys)
{
    std::vector<ProviderEntry> entries;
    for (const Provider& provider : list_providers(context.database))
        entries.push_back(entry_of(provider, keys));
    return entries;
}

ProviderEntry save_provider(AppContext& context, Keys& keys, const ProviderSaveArgs& args)
{
    const Provider provider = checked(args);
    forget_key_of_old_host(context, keys, provider);
    context.database.write([&](Transaction& transaction) {
        const auto old_address = transaction.query_first<std::string>(
            "SELECT base_url FROM ai_providers WHERE id = ?", provider.id);
        // Before the change is told, so that whoever hears of it finds the list of hosts as it is now.
        transaction.after_commit([&context, provider] { allow_host_of(context, provider); });
        if (old_address && *old_address != provider.base_url)
            transaction.after_commit([&context, old = Provider{.id = provider.id, .base_url = *old_address}] {
                forget_host_of(context, old);
            });
        take_from_others(context, transaction, provider);
        write(context, transaction, provider);
        note_change(transaction, provider, read_base_url(provider.base_url).host);
    });
    return current_entry(context, keys, provider.id);
}

void delete_provider(AppContext& context, Keys& keys, const std::string& id)
{
    const Provider provider = get_provider(context.database, id);
    keys.remove(id);
    context.database.write([&](Transaction& transaction) {
        transaction.execute("DELETE FROM ai_providers WHERE id = ?", id);
        transaction.after_commit([&context, provider] { forget_host_of(context, provider); });
        announce(context, transaction, id);
    });
}

ProviderEntry set_key(AppContext& context, Keys& keys, const KeySetArgs& args)
{
    const std::string_view key = text::trim(args.key);
    if (!is_key(key))
        throw AppError::invalid_input("La clave no tiene un formato válido.");
    get_provider(context.database, args.provider_id);
    keys.set(args.provider_id, std::string(key));
    publish(context.events, EntityChanged{EntityKind::AI_PROVIDER, args.provider_id});
    return current_entry(context, keys, args.provider_id);
}

ProviderEntry delete_key(AppContext& context, Keys& keys, const std::string& id)
{
    keys.remove(id);
    publish(context.events, EntityChanged{EntityKind::AI_PROVIDER, id});
    return current_entry(context, keys, id);
}

std::vector<TaskRoute> task_routing(AppContext& context, Keys& keys)
{
    const auto providers = list_providers(context.database);
    std::vector<TaskRoute> routes;
    for (const AiTask task : all_tasks()) {
        TaskRoute& route = routes.emplace_back(TaskRoute{.task = task});
        const auto provider =
            std::ranges::find_if(providers, [&](const Provider& one) { return one.serves(task); });
        if (provider == providers.end())
            continue;
        route.provider_id = provider->id;
        route.provider_label = provider->label;
        route.model = provider->model_for(task);
        route.ready = provider->enabled && keys.has(provider->id);
    }
    return routes;
}

std::vector<TaskRoute> assign_task(AppContext& context, Keys& keys, const TaskAssignArgs& args)
{
    context.database.write([&](Transaction& transaction) {
        for (Provider& provider : list_providers(transaction)) {
            const bool is_chosen = provider.id == args.provider_id;
            if (provider.serves(args.task) == is_chosen)
                continue;
            std::erase(provider.tasks, args.task);
            if (is_chosen)
                provider.tasks.push_back(args.task);
            write_tasks(context, transaction, provider.id, provider.tasks);
            note_change(transaction, provider, find_base_url(provider).value_or(BaseUrl()).host);
        }
    });
    return task_routing(context, keys);
}

std::optional<Provider> provider_for(AppContext& context, Keys& keys, AiTask task)
{
    for (Provider& provider : list_providers(context.database))
        if (provider.enabled && provider.serves(task) && keys.has(provider.id))
            return std::move(provider);
    return std::nullopt;
}

}
