#include "core/secrets.h"

#include "core/error.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace vellamor
{

namespace
{

void expect_to_keep_secrets(SecretStore& store)
{
    EXPECT_EQ(store.get("ai.provider.a.key"), std::nullopt);
    EXPECT_NO_THROW(store.remove("ai.provider.a.key"));
    store.set("ai.provider.a.key", "primera");
    store.set("ai.provider.a.key", "clave «nueva»");
    store.set("ai.provider.b.key", "otra");
    EXPECT_EQ(store.get("ai.provider.a.key"), "clave «nueva»");
    store.remove("ai.provider.a.key");
    EXPECT_EQ(store.get("ai.provider.a.key"), std::nullopt);
    EXPECT_EQ(store.get("ai.provider.b.key"), "otra");
    store.remove("ai.provider.b.key");
}

}

TEST(SecretsTest, MemoryKeepsTheLastSecretOfEachName)
{
    MemoryStore store;
    expect_to_keep_secrets(store);
}

TEST(SecretsTest, WithoutAKeychainNothingIsStored)
{
    setenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nonexistent", true);
    KeychainStore store;
    const auto expect_failure = [](const auto& call) {
        try {
            call();
            FAIL();
        } catch (const AppError& error) {
            EXPECT_EQ(error.code, ErrorCode::UNSUPPORTED);
            EXPECT_EQ(error.message, "No se ha podido acceder al llavero del sistema.");
            EXPECT_TRUE(error.detail);
        }
    };
    expect_failure([&] { store.set("a", "b"); });
    expect_failure([&] { store.get("a"); });
    expect_failure([&] { store.remove("a"); });
}

}
