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
    void operator()(SecretValue* value) const { secret_value_unref(value); }

    void operator()(GHashTable* table) const { g_hash_table_unref(table); }

    void operator()(GList* objects) const { g_list_free_full(objects, g_object_unref); }

    void operator()(GError* error) const { g_error_free(error); }

    void operator()(void* object) const { g_object_unref(object); }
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

// One call's way to the keychain. It is opened afresh each time, so that one that started late or was
// restarted is found. The session's own service is asked for, since the library would otherwise fall back on
// a file.
class Keychain
{
public:
    // Every function of the library ends in a way to cancel it and a place for its failure.
    template <class Function, class... Arguments>
    auto call(Function function, Arguments... arguments)
    {
        GError* failure = nullptr;
        const auto result = function(arguments..., cancellable.get(), &failure);
        if (!failure)
            return result;
        const Owned<GError> error(failure);
        if (g_cancellable_is_cancelled(cancellable.get()))
            throw AppError::cancelled();
        throw keychain_error(error->message);
    }

    explicit Keychain(const std::stop_token& stop)
        : cancel(stop, [this] { g_cancellable_cancel(cancellable.get()); }),
          service(call(secret_service_open_sync, SECRET_TYPE_SERVICE, nullptr, SECRET_SERVICE_OPEN_SESSION))
    {
    }

    // Asks the user to unlock what is locked. Who declines leaves it locked, which is a failure and not the
    // same as an entry that isn't there.
    Owned<GList> find(const std::string& name)
    {
        constexpr auto FLAGS = static_cast<SecretSearchFlags>(SECRET_SEARCH_ALL | SECRET_SEARCH_UNLOCK |
                                                              SECRET_SEARCH_LOAD_SECRETS);
        Owned<GList> items(
            call(secret_service_search_sync, service.get(), &SCHEMA, attributes(name).get(), FLAGS));
        for (const GList* item = items.get(); item; item = item->next)
            if (secret_item_get_locked(SECRET_ITEM(item->data)))
                throw keychain_error("el llavero sigue bloqueado");
        return items;
    }

    static Owned<GHashTable> attributes(const std::string& name)
    {
        return Owned<GHashTable>(
            secret_attributes_build(&SCHEMA, "service", SERVICE_NAME, "account", name.c_str(), nullptr));
    }

private:
    Owned<GCancellable> cancellable{g_cancellable_new()};
    std::stop_callback<std::function<void()>> cancel;

public:
    const Owned<SecretService> service;
};

}

void KeychainStore::set(const std::string& name, const std::string& secret, const std::stop_token& stop)
{
    Keychain keychain(stop);
    const Owned<SecretValue> value(
        secret_value_new(secret.data(), static_cast<gssize>(secret.size()), "text/plain"));
    const std::string label = "Vellamor: " + name;
    if (!keychain.call(secret_service_store_sync, keychain.service.get(), &SCHEMA,
                       Keychain::attributes(name).get(), SECRET_COLLECTION_DEFAULT, label.c_str(),
                       value.get()))
        throw keychain_error("el llavero no ha guardado la clave");
}

std::optional<std::string> KeychainStore::get(const std::string& name, const std::stop_token& stop)
{
    Keychain keychain(stop);
    const auto items = keychain.find(name);
    if (!items)
        return std::nullopt;
    const Owned<SecretValue> value(secret_item_get_secret(SECRET_ITEM(items->data)));
    if (!value)
        throw keychain_error("el llavero no ha entregado la clave");
    gsize size = 0;
    const gchar* bytes = secret_value_get(value.get(), &size);
    return std::string(bytes, size);
}

void KeychainStore::remove(const std::string& name, const std::stop_token& stop)
{
    Keychain keychain(stop);
    const auto items = keychain.find(name);
    for (const GList* item = items.get(); item; item = item->next)
        keychain.call(secret_item_delete_sync, SECRET_ITEM(item->data));
}

}
