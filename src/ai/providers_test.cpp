/*
 * Puts the AI provider routes through their paces by sending requests to the router and then
 * looking at what they left behind: entries, task routing, keys in the secret store and hosts open
 * to AI texts. Most checks start from the one provider that is there at first, "vellamor", which
 * holds all twelve tasks, so a drop in its count shows what others have taken. The last test
 * builds its own context around a secret store that blocks, to see that listing providers doesn't
 * wait for it.
 */
#include "ai/component.h"
#include "ai/providers.h"
#include "core/context_fixture.h"
#include "core/settings.h"
#include "domain/records/kinds.h"
#include "domain/services/restore_listener.h"

namespace vellamor::ai
{

class Providers : public ContextFixture
{
protected:
    // The routes have to be registered before the first call, since the helpers below reach the
    // providers through them.
    Providers() { register_component(context, router); }

    // The members are pasted in after a comma, so they must hold at least one member and no comma
    // in front.
    ProviderEntry save(std::string_view members)
    {
        return call<ProviderEntry>(
            "ai.provider_save",
            fmt::format(R"({{"kind": "MISTRAL", "label": "M", "model": "m", {}}})", members));
    }

    // Tasks come in the order of the routing, not in the order in which they were given.
    std::vector<std::string> served_by(const std::string& id)
    {
        std::vector<std::string> tasks;
        for (const auto& route : call<std::vector<TaskRoute>>("ai.task_routing"))
            if (route.provider_id == id)
                tasks.emplace_back(to_text(route.task));
        return tasks;
    }

    // Host and category both have to match; a host that is open for another kind of traffic
    // doesn't count.
    bool is_allowed(std::string_view host)
    {
        const auto hosts = context.egress.allowed_hosts();
        return std::ranges::any_of(hosts, [&](const AllowedHost& allowed) {
            return allowed.host == host && allowed.category == EgressCategory::AI_TEXT;
        });
    }
};

TEST_F(Providers, VellamorCloudServesEverythingAtFirst)
{
    const auto entries = call<std::vector<ProviderEntry>>("ai.providers");
    ASSERT_EQ(entries.size(), 1);
    EXPECT_EQ(entries[0].config.id, "vellamor");
    EXPECT_EQ(entries[0].config.base_url, context.egress.relay_address());
    EXPECT_EQ(entries[0].config.max_output_tokens, 8000);
    // The later tests subtract from this twelve.
    EXPECT_EQ(served_by("vellamor").size(), 12);
    EXPECT_TRUE(is_allowed(entries[0].host));
}

TEST_F(Providers, ARestoredProviderGetsNoKeyOfAnother)
{
    const std::string moved = save(R"("enabled": true, "tasks": [], "base_url": "https://uno.es")").config.id;
    const std::string same = save(R"("enabled": true, "tasks": [], "base_url": "https://dos.es")").config.id;
    const TemporaryFolder folder;
    // The copy is made after both saves, so that it knows both providers by the same ids. SQLite
    // writes it to a new file of its own, and the update below leaves the open library as it is.
    context.database.execute("VACUUM INTO ?", (folder.path() / "copia").string());
    Database copy(folder.path() / "copia");
    copy.execute("UPDATE ai_providers SET base_url = 'https://tres.es' WHERE id = ?", moved);
    for (const std::string& id : {moved, same})
        call("ai.key_set", fmt::format(R"({{"provider_id": "{}", "key": "secreto-1"}})", id));
    // The listener is called directly, without a restore. One provider has uno.es here and tres.es
    // in the copy, so its key must go; the other has dos.es in both and keeps it.
    context.services.find<RestoreListener>()->before_restore(copy);
    for (const auto& entry : call<std::vector<ProviderEntry>>("ai.providers"))
        EXPECT_EQ(entry.config.has_key, entry.config.id == same) << entry.config.id;
}

TEST_F(Providers, EveryTaskEndsWithTheProviderThatItWasGivenTo)
{
    const std::string one = save(R"("enabled": true, "tasks": ["SUMMARY", "REWRITE"])").config.id;
    const std::string other = save(R"("enabled": true, "tasks": ["SUMMARY"])").config.id;
    // The second save took SUMMARY away from the first provider, which is left with REWRITE. With
    // two of twelve tasks gone, "vellamor" has ten.
    EXPECT_EQ(served_by(one), std::vector<std::string>{"REWRITE"});
    EXPECT_EQ(served_by("vellamor").size(), 10);

    // Takes the events of the saves out of the way, so that the count below covers the assignment
    // alone.
    announced();
    call("ai.task_assign", fmt::format(R"({{"task": "REWRITE", "provider_id": "{}"}})", other));
    EXPECT_EQ(served_by(other), (std::vector<std::string>{"REWRITE", "SUMMARY"}));
    // REWRITE moves between two providers, and each of them has changed.
    EXPECT_EQ(announced().size(), 2);

    // Both changes or none.
    context.database.execute(
        "CREATE TRIGGER full BEFORE UPDATE ON ai_providers WHEN new.tasks LIKE '%HARD_QUESTIONS%' "
        "AND new.id <> 'vellamor' BEGIN SELECT RAISE(ABORT, 'disk full'); END");
    // The trigger lets "vellamor" give the task up but stops the other provider from getting it.
    // ABORT undoes just the failing statement, so an earlier one stays unless the whole
    // transaction is rolled back.
    EXPECT_EQ(failure_of([&] {
                  call("ai.task_assign",
                       fmt::format(R"({{"task": "HARD_QUESTIONS", "provider_id": "{}"}})", other));
              }).code,
              ErrorCode::DATABASE);
    // Nine here would mean that the task was taken from "vellamor" and given to nobody.
    EXPECT_EQ(served_by("vellamor").size(), 10);
}

TEST_F(Providers, WrongEntriesAreNamedBeforeAnythingIsStored)
{
    // Each case spoils one thing in a request that is otherwise complete. OPENAI_COMPATIBLE fails
    // for want of an address, which MISTRAL can do without.
    const std::pair<std::string_view, std::string_view> cases[] = {
        {R"("label": " ")", "El proveedor necesita un nombre."},
        {R"("model": "")", "Indica el modelo que se usará."},
        {R"("kind": "OPENAI_COMPATIBLE")", "La dirección del servicio no es válida."},
        {R"("base_url": "https://ana@ejemplo.es/v1")",
         "La dirección del servicio no debe llevar usuario, contraseña ni «?»."},
        {R"("base_url": "http://ejemplo.es/v1")", "La dirección del servicio debe empezar por https://."},
        {R"("input_price_per_mtok": -0.5)", "El precio por millón de tokens debe ser un número positivo."},
    };
    for (const auto& [members, message] : cases) {
        Json args = parse_json(
            R"({"kind": "MISTRAL", "label": "M", "model": "m", "enabled": true, "tasks": ["SUMMARY"]})");
        // The doubled braces are literal ones, so the members become an object of their own.
        const Json changes = parse_json(fmt::format("{{{}}}", members));
        // Members such as the label are in the request already and have to be replaced, not added
        // a second time.
        for (const auto& member : changes.get_object())
            args.get_object()[member.key()] = member.value();
        EXPECT_EQ(failure_of([&] { call("ai.provider_save", to_json(args)); }).message, message);
    }
    // The request asks for SUMMARY, so a provider stored in spite of its error would leave eleven
    // here.
    EXPECT_EQ(served_by("vellamor").size(), 12);
}

TEST_F(Providers, HostsFollowTheProviders)
{
    const std::string members = R"("enabled": true, "tasks": [], "base_url": )";
    // Spaces around the address, capitals in scheme and host, the default port and the slashes at
    // the end all go; the path stays.
    const auto one = save(members + R"(" HTTPS://Uno.es:443/v1// ")");
    EXPECT_EQ(one.config.base_url, "https://uno.es/v1");
    const auto other = save(members + R"("https://uno.es/v2")");
    const std::string id = fmt::format(R"(, "id": "{}")", one.config.id);
    // With the id this changes the first provider instead of adding a third.
    save(members + R"("https://dos.es")" + id);
    // The first provider has left uno.es, but the second is still there, so the host stays open
    // until that one is deleted.
    EXPECT_TRUE(is_allowed("uno.es") && is_allowed("dos.es"));
    call("ai.provider_delete", fmt::format(R"({{"provider_id": "{}"}})", other.config.id));
    EXPECT_FALSE(is_allowed("uno.es"));
}

TEST_F(Providers, KeyIsKeptInTheKeychainOnly)
{
    const std::string args = R"({"provider_id": "vellamor", "key": "%"})";
    // Each call fills in a fresh copy of the template. The key lands in JSON text as it is, so the
    // backslash and t of the last wrong key reach the service as a tab.
    const auto set = [&](std::string_view key) {
        return call<ProviderEntry>("ai.key_set", std::string(args).replace(args.find('%'), 1, key));
    };
    for (const std::string_view wrong : {"siete77", "con un hueco", "con\u00a0hueco", "con\\tsalto"})
        EXPECT_EQ(failure_of([&] { set(wrong); }).message, "La clave no tiene un formato válido.");
    EXPECT_FALSE(call<std::vector<ProviderEntry>>("ai.providers")[0].config.has_key);
    // Spaces around a key are cut off, while those inside make it invalid.
    EXPECT_TRUE(set("  secreto-1 ").config.has_key);
    EXPECT_EQ(context.secrets->get("ai.provider.vellamor.key"), "secreto-1");
    EXPECT_TRUE(call<std::vector<TaskRoute>>("ai.task_routing")[0].ready);
    EXPECT_FALSE(call<ProviderEntry>("ai.key_delete", R"({"provider_id": "vellamor"})").config.has_key);
}

TEST_F(Providers, KeyGoesWithTheHostThatGaveIt)
{
    // An empty id text adds a provider; the text built further down, with its leading comma, moves
    // the existing one.
    const auto move = [&](const std::string& id, std::string_view address) {
        return save(fmt::format(R"("enabled": true, "tasks": [], "base_url": "{}"{})", address, id));
    };
    const std::string id = move("", "https://uno.es/v1").config.id;
    call("ai.key_set", fmt::format(R"({{"provider_id": "{}", "key": "secreto-1"}})", id));
    const std::string same = fmt::format(R"(, "id": "{}")", id);
    // A new path on the same host keeps the key; a new host loses it.
    EXPECT_TRUE(move(same, "https://uno.es/v2").config.has_key);
    EXPECT_FALSE(move(same, "https://dos.es/v2").config.has_key);
}

// A keychain that keeps everybody waiting until the user has unlocked it.
class LockedStore final : public SecretStore
{
public:
    void set(const std::string&, const std::string&, const Patience&) override {}

    std::optional<std::string> get(const std::string&, const Patience&) override { return "secreto"; }

    bool has(const std::string&, const Patience& patience) override
    {
        // Counted before the wait, so that a question still without an answer shows up too.
        ++questions;
        std::unique_lock lock(mutex);
        // A stop request ends the wait as well and then yields false; without it a thread could
        // hang here for good when nobody opens the store.
        unlocked.wait(lock, patience.stop, [&] { return is_open; });
        return is_open;
    }

    void remove(const std::string&, const Patience&) override {}

    std::string_view backend_id() const override { return "os-keychain"; }

    void open()
    {
        // The flag changes under the mutex, so a waiter can't find it false and then miss the
        // wake-up.
        const std::lock_guard lock(mutex);
        is_open = true;
        unlocked.notify_all();
    }

    // Atomic because the test reads it while another thread may be asking.
    std::atomic<int> questions = 0;

private:
    std::mutex mutex;
    // The plain condition variable has no wait that takes a stop token.
    std::condition_variable_any unlocked;
    bool is_open = false;
};

TEST(ProviderKeys, LockedKeychainIsAskedOnceAndItsAnswerIsAnnounced)
{
    const TemporaryFolder folder;
    const auto store = std::make_shared<LockedStore>();
    // The fixture isn't used here because the context needs this store from the start.
    AppContext context{{.data_dir = folder.path(), .secrets = store}};
    Router router;
    register_component(context, router);
    EXPECT_EQ(store->questions, 0);

    // Subscribed before the store opens, or the announcement could pass unheard.
    auto events = context.events.subscribe();
    const auto providers = [&] {
        return from_json<std::vector<ProviderEntry>>(router.dispatch(context, "ai.providers", Json()));
    };
    const auto begin = std::chrono::steady_clock::now();
    // While the answer is pending, a provider counts as having no key. Twenty calls that each
    // waited for the store wouldn't get through.
    for (int call = 0; call < 20; ++call)
        EXPECT_FALSE(providers()[0].config.has_key);
    EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(5));
    EXPECT_EQ(store->questions, 1);

    store->open();
    // The answer arrives from another thread, hence the time allowed for it.
    const auto event = events.next({}, std::chrono::seconds(10));
    ASSERT_TRUE(event);
    EXPECT_EQ(*event->event, to_event_json(EntityChanged{EntityKind::AI_PROVIDER, "vellamor"}));
    EXPECT_TRUE(providers()[0].config.has_key);
}

}
