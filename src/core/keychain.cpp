#include "core/error.h"
#include "core/secrets.h"

#include <libsecret/secret.h>

#include <future>

namespace vellamor
{

namespace
{

constexpr const char* SERVICE_NAME = "app.vellamor.desktop";

// A keychain that was locked since its start doesn't tell the schemas of its entries, so that nothing would
// be found by it.
const SecretSchema SCHEMA = {
    SERVICE_NAME,
    SECRET_SCHEMA_DONT_MATCH_NAME,
    {{"service", SECRET_SCHEMA_ATTRIBUTE_STRING}, {"account", SECRET_SCHEMA_ATTRIBUTE_STRING}}};

struct Release {
    void operator()(SecretValue* value) const { secret_value_unref(value); }

    void operator()(GHashTable* table) const { g_hash_table_unref(table); }

    void operator()(GList* objects) const { g_list_free_full(objects, g_object_unref); }

    void operator()(GError* error) const { g_error_free(error); }

    void operator()(SecretService* service) const { g_object_unref(service); }
};
template <class T>
using Owned = std::unique_ptr<T, Release>;

AppError keychain_error(std::string detail)
{
    return AppError(ErrorCode::UNSUPPORTED, "No se ha podido acceder al llavero del sistema.")
        .with_detail(std::move(detail))
        .with_recovery(
            "Comprueba que el llavero del sistema está desbloqueado. Sin llavero no se guardan claves de "
            "proveedores.");
}

// Runs a function of the library, which all end in a way to cancel them and a place for their failure.
template <class Function, class... Arguments>
auto call(Function function, Arguments... arguments)
{
    GError* failure = nullptr;
    const auto result = function(arguments..., nullptr, &failure);
    if (failure)
        throw keychain_error(Owned<GError>(failure)->message);
    return result;
}

// Opened afresh each time, so that a keychain that started late or was restarted is found. The session's own
// service is asked for, since the library would otherwise fall back on a file.
Owned<SecretService> open_keychain()
{
    return Owned<SecretService>(
        call(secret_service_open_sync, SECRET_TYPE_SERVICE, nullptr, SECRET_SERVICE_OPEN_SESSION));
}

Owned<GHashTable> attributes(const std::string& name)
{
    return Owned<GHashTable>(
        secret_attributes_build(&SCHEMA, "service", SERVICE_NAME, "account", name.c_str(), nullptr));
}

Owned<GList> search(SecretService& keychain, const std::string& name, int flags)
{
    return Owned<GList>(call(secret_service_search_sync, &keychain, &SCHEMA, attributes(name).get(),
                             static_cast<SecretSearchFlags>(SECRET_SEARCH_ALL | flags)));
}

// Asks the user to unlock what is locked. Who declines leaves it locked, which is a failure and not the same
// as an entry that isn't there. What is found can be used as long as the keychain is open.
Owned<GList> find_unlocked(SecretService& keychain, const std::string& name)
{
    auto items = search(keychain, name, SECRET_SEARCH_UNLOCK | SECRET_SEARCH_LOAD_SECRETS);
    for (const GList* item = items.get(); item; item = item->next)
        if (secret_item_get_locked(SECRET_ITEM(item->data)))
            throw keychain_error("el llavero sigue bloqueado");
    return items;
}

std::optional<std::string> read(const std::string& name)
{
    const auto keychain = open_keychain();
    const auto items = find_unlocked(*keychain, name);
    if (!items)
        return std::nullopt;
    const Owned<SecretValue> value(secret_item_get_secret(SECRET_ITEM(items->data)));
    if (!value)
        throw keychain_error("el llavero no ha entregado la clave");
    gsize size = 0;
    const gchar* bytes = secret_value_get(value.get(), &size);
    return std::string(bytes, size);
}

void write(const std::string& name, const std::string& secret)
{
    const auto keychain = open_keychain();
    const Owned<SecretValue> value(
        secret_value_new(secret.data(), static_cast<gssize>(secret.size()), "text/plain"));
    const std::string label = "Vellamor: " + name;
    if (!call(secret_service_store_sync, keychain.get(), &SCHEMA, attributes(name).get(),
              SECRET_COLLECTION_DEFAULT, label.c_str(), value.get()))
        throw keychain_error("el llavero no ha guardado la clave");
}

void erase(const std::string& name)
{
    const auto keychain = open_keychain();
    const auto items = find_unlocked(*keychain, name);
    for (const GList* item = items.get(); item; item = item->next)
        call(secret_item_delete_sync, SECRET_ITEM(item->data));
}

// Once the library waits for the user, cancelling makes it wait for ever. So it is left to it, on a thread of
// its own that ends with the user's answer.
template <class Function>
auto ask(Function question, const Patience& patience)
{
    std::packaged_task<std::invoke_result_t<Function>()> task(std::move(question));
    auto answer = task.get_future();
    std::thread(std::move(task)).detach();
    while (answer.wait_for(std::chrono::milliseconds(100)) != std::future_status::ready) {
        if (patience.stop.stop_requested())
            throw AppError::cancelled();
        if (std::chrono::steady_clock::now() >= patience.until)
            throw keychain_error("el llavero no ha respondido a tiempo");
    }
    return answer.get();
}

}

void KeychainStore::set(const std::string& name, const std::string& secret, const Patience& patience)
{
    ask([name, secret] { write(name, secret); }, patience);
}

std::optional<std::string> KeychainStore::get(const std::string& name, const Patience& patience)
{
    return ask([name] { return read(name); }, patience);
}

bool KeychainStore::has(const std::string& name, const Patience& patience)
{
    return ask([name] { return search(*open_keychain(), name, 0) != nullptr; }, patience);
}

void KeychainStore::remove(const std::string& name, const Patience& patience)
{
    ask([name] { erase(name); }, patience);
}

}
