#include "core/error.h"
#include "core/secrets.h"

#include <libsecret/secret.h>

namespace vellamor
{

namespace
{

constexpr const char* SERVICE_NAME = "app.vellamor.desktop";

const SecretSchema SCHEMA = {
    SERVICE_NAME,
    SECRET_SCHEMA_NONE,
    {{"service", SECRET_SCHEMA_ATTRIBUTE_STRING}, {"account", SECRET_SCHEMA_ATTRIBUTE_STRING}}};

struct Release {
    void operator()(SecretService* service) const { g_object_unref(service); }

    void operator()(SecretValue* value) const { secret_value_unref(value); }

    void operator()(GHashTable* table) const { g_hash_table_unref(table); }

    void operator()(GList* objects) const { g_list_free_full(objects, g_object_unref); }

    void operator()(GError* error) const { g_error_free(error); }
};
template <class T>
using Owned = std::unique_ptr<T, Release>;

AppError keychain_error(std::string detail)
{
    return AppError(ErrorCode::UNSUPPORTED, "No se ha podido acceder al llavero del sistema.")
        .with_detail(std::move(detail))
        .with_recovery(
            "Comprueba que el llavero del sistema está desbloqueado. Sin llavero no se guardan claves "
            "de proveedores.");
}

// Runs call(GError**) and turns the error that it leaves into ours.
template <class Call>
auto checked(Call call)
{
    GError* failure = nullptr;
    const auto result = call(&failure);
    if (failure)
        throw keychain_error(Owned<GError>(failure)->message);
    return result;
}

// The service is asked afresh each time: a keychain that started late or was restarted is found. It is the
// session's own, so the library's fallback to a file of its own never comes into play.
Owned<SecretService> open_keychain()
{
    return Owned<SecretService>(checked([](GError** error) {
        return secret_service_open_sync(SECRET_TYPE_SERVICE, nullptr, SECRET_SERVICE_OPEN_SESSION, nullptr,
                                        error);
    }));
}

Owned<GHashTable> attributes(const std::string& name)
{
    return Owned<GHashTable>(
        secret_attributes_build(&SCHEMA, "service", SERVICE_NAME, "account", name.c_str(), nullptr));
}

// Asks the user to unlock what is locked. Someone who declines leaves it locked, which is a failure and not
// the same as an entry that isn't there.
Owned<GList> find(SecretService& keychain, const std::string& name)
{
    const auto wanted = attributes(name);
    Owned<GList> items(checked([&](GError** error) {
        return secret_service_search_sync(&keychain, &SCHEMA, wanted.get(),
                                          static_cast<SecretSearchFlags>(SECRET_SEARCH_ALL |
                                                                         SECRET_SEARCH_UNLOCK |
                                                                         SECRET_SEARCH_LOAD_SECRETS),
                                          nullptr, error);
    }));
    for (const GList* item = items.get(); item; item = item->next)
        if (secret_item_get_locked(SECRET_ITEM(item->data)))
            throw keychain_error("el llavero sigue bloqueado");
    return items;
}

}

void KeychainStore::set(const std::string& name, const std::string& secret)
{
    const auto keychain = open_keychain();
    const Owned<SecretValue> value(
        secret_value_new(secret.data(), static_cast<gssize>(secret.size()), "text/plain"));
    const auto wanted = attributes(name);
    const std::string label = "Vellamor: " + name;
    const bool stored = checked([&](GError** error) {
        return secret_service_store_sync(keychain.get(), &SCHEMA, wanted.get(), SECRET_COLLECTION_DEFAULT,
                                         label.c_str(), value.get(), nullptr, error);
    });
    if (!stored)
        throw keychain_error("el llavero no ha guardado la clave");
}

std::optional<std::string> KeychainStore::get(const std::string& name)
{
    const auto keychain = open_keychain();
    const auto items = find(*keychain, name);
    if (!items)
        return std::nullopt;
    const Owned<SecretValue> value(secret_item_get_secret(SECRET_ITEM(items->data)));
    if (!value)
        throw keychain_error("el llavero no ha entregado la clave");
    gsize size = 0;
    const gchar* bytes = secret_value_get(value.get(), &size);
    return std::string(bytes, size);
}

void KeychainStore::remove(const std::string& name)
{
    const auto keychain = open_keychain();
    const auto items = find(*keychain, name);
    for (const GList* item = items.get(); item; item = item->next)
        checked(
            [&](GError** error) { return secret_item_delete_sync(SECRET_ITEM(item->data), nullptr, error); });
}

}
