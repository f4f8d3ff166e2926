#include "core/secrets.h"

#include "core/error.h"
#include "core/process/child_process.h"
#include "core/temporary_folder.h"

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

// Runs itself once more, in a session that has a keychain of its own.
TEST(SecretsTest, TheKeychainKeepsTheLastSecretOfEachName)
{
    if (std::getenv("VELLAMOR_TEST_KEYCHAIN")) {
        KeychainStore store;
        expect_to_keep_secrets(store);
        return;
    }
    const TemporaryFolder folder;
    ChildProcess session({
        .program = "/usr/bin/dbus-run-session",
        .arguments = {"--", "sh", "-c",
                      "printf x | gnome-keyring-daemon --unlock --components=secrets && exec \"$0\" \"$1\"",
                      std::filesystem::read_symlink("/proc/self/exe"),
                      "--gtest_filter=SecretsTest.TheKeychain*"},
        .environment = {{"HOME", folder.path()},
                        {"XDG_DATA_HOME", folder.path()},
                        {"XDG_RUNTIME_DIR", folder.path()},
                        {"VELLAMOR_TEST_KEYCHAIN", "1"}},
        .gives_output = true,
    });
    std::string output;
    while (const auto line = session.read_line())
        output += *line + "\n";
    EXPECT_EQ(session.wait(), 0) << output << session.error_output();
    EXPECT_NE(output.find("[  PASSED  ] 1 test."), output.npos) << output;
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
