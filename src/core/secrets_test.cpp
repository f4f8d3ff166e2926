#include "core/secrets.h"

#include "core/error.h"
#include "core/process/child_process.h"
#include "core/temporary_folder.h"

#include <gio/gio.h>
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
    EXPECT_TRUE(store.has("ai.provider.a.key"));
    EXPECT_EQ(store.get("ai.provider.a.key"), "clave «nueva»");
    store.remove("ai.provider.a.key");
    EXPECT_FALSE(store.has("ai.provider.a.key"));
    EXPECT_EQ(store.get("ai.provider.a.key"), std::nullopt);
    EXPECT_EQ(store.get("ai.provider.b.key"), "otra");
    store.remove("ai.provider.b.key");
}

bool is_in_own_session()
{
    return std::getenv("VELLAMOR_TEST_SESSION") != nullptr;
}

// Runs the current test once more, in a session without the user's keychain.
void run_in_own_session(const std::string& preparation)
{
    const TemporaryFolder folder;
    ChildProcess session({
        .program = "/usr/bin/dbus-run-session",
        .arguments = {"--", "sh", "-c", preparation + " && exec \"$0\" \"$1\"",
                      std::filesystem::read_symlink("/proc/self/exe"),
                      std::string("--gtest_filter=SecretsTest.") +
                          testing::UnitTest::GetInstance()->current_test_info()->name()},
        .environment = {{"HOME", folder.path()},
                        {"XDG_DATA_HOME", folder.path()},
                        {"XDG_RUNTIME_DIR", folder.path()},
                        {"VELLAMOR_TEST_SESSION", "1"}},
        .gives_output = true,
    });
    std::string output;
    while (const auto line = session.read_line())
        output += *line + "\n";
    EXPECT_EQ(session.wait(), 0) << output << session.error_output();
    EXPECT_NE(output.find("[  PASSED  ] 1 test."), output.npos) << output;
}

// Takes the keychain's place in the session and never answers, like one that waits for its user.
void put_silence_for_the_keychain()
{
    GDBusConnection* bus = g_dbus_connection_new_for_address_sync(
        std::getenv("DBUS_SESSION_BUS_ADDRESS"),
        static_cast<GDBusConnectionFlags>(G_DBUS_CONNECTION_FLAGS_AUTHENTICATION_CLIENT |
                                          G_DBUS_CONNECTION_FLAGS_MESSAGE_BUS_CONNECTION),
        nullptr, nullptr, nullptr);
    const auto swallow_calls = [](GDBusConnection*, GDBusMessage* message, gboolean incoming, gpointer) {
        if (!incoming || g_dbus_message_get_message_type(message) != G_DBUS_MESSAGE_TYPE_METHOD_CALL)
            return message;
        g_object_unref(message);
        return static_cast<GDBusMessage*>(nullptr);
    };
    g_dbus_connection_add_filter(bus, swallow_calls, nullptr, nullptr);
    g_variant_unref(g_dbus_connection_call_sync(bus, "org.freedesktop.DBus", "/org/freedesktop/DBus",
                                                "org.freedesktop.DBus", "RequestName",
                                                g_variant_new("(su)", "org.freedesktop.secrets", 0), nullptr,
                                                G_DBUS_CALL_FLAGS_NONE, -1, nullptr, nullptr));
}

}

TEST(SecretsTest, MemoryKeepsTheLastSecretOfEachName)
{
    MemoryStore store;
    expect_to_keep_secrets(store);
}

TEST(SecretsTest, TheKeychainKeepsTheLastSecretOfEachName)
{
    if (!is_in_own_session())
        return run_in_own_session("printf x | gnome-keyring-daemon --unlock --components=secrets");
    KeychainStore store;
    expect_to_keep_secrets(store);
}

TEST(SecretsTest, ALockedKeychainIsNoEmptyOne)
{
    if (!is_in_own_session())
        return run_in_own_session("printf x | gnome-keyring-daemon --unlock --components=secrets");
    KeychainStore store;
    store.set("a", "b");
    ASSERT_EQ(std::system("gnome-keyring-daemon --replace --components=secrets > /dev/null"), 0);
    EXPECT_TRUE(store.has("a"));
    // Nobody is there to unlock it.
    EXPECT_THROW(store.get("a", {.until = std::chrono::steady_clock::now() + std::chrono::seconds(5)}),
                 AppError);
}

TEST(SecretsTest, TheWaitForAKeychainCanBeGivenUp)
{
    if (!is_in_own_session())
        return run_in_own_session("true");
    put_silence_for_the_keychain();
    KeychainStore store;
    const std::function<void(const Patience&)> calls[] = {
        [&](const Patience& patience) { store.get("a", patience); },
        [&](const Patience& patience) { store.has("a", patience); },
        [&](const Patience& patience) { store.set("a", "b", patience); },
        [&](const Patience& patience) { store.remove("a", patience); },
    };
    for (const auto& call : calls) {
        const auto failure_of = [&](const Patience& patience) {
            try {
                call(patience);
            } catch (const AppError& error) {
                return error.code;
            }
            return ErrorCode::INTERNAL;
        };
        const auto soon = std::chrono::steady_clock::now() + std::chrono::milliseconds(300);
        EXPECT_EQ(failure_of({.until = soon}), ErrorCode::UNSUPPORTED);
        EXPECT_GE(std::chrono::steady_clock::now(), soon);
        std::stop_source stopped;
        stopped.request_stop();
        EXPECT_EQ(failure_of({.stop = stopped.get_token()}), ErrorCode::CANCELLED);
    }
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
