#pragma once

#include "core/context.h"

namespace vellamor::ai
{

// The providers' keys. The keys themselves stay in the keychain; here it is only remembered whether there is
// one, since every list of providers asks, and a keychain may be locked, slow or absent.
class Keys
{
public:
    explicit Keys(AppContext& context) : context(context) {}

    // Waits a second at most. A keychain that doesn't answer counts as empty and is asked again after a
    // minute; what it then says is announced as a change of the provider.
    bool has(const std::string& provider_id);

    // What the service has said of the key last. Another key has yet to be tried.
    void note_answer(const std::string& provider_id, bool is_refused);
    bool is_refused(const std::string& provider_id);

    // Asks the keychain what has() wants to know. To be run in the background.
    void follow_keychain(const std::stop_token& stop);

    // These three may wait for the user to unlock the keychain.
    std::string read(const std::string& provider_id, const Patience& patience);
    void set(const std::string& provider_id, const std::string& key);
    void remove(const std::string& provider_id);

private:
    struct Entry {
        std::optional<bool> answer;
        Deadline ask_at = {};
        // Somebody was told that there is none before the keychain had answered.
        bool was_guessed = false;
        std::uint64_t version = 0;
        bool is_refused = false;
    };

    void forget(const std::string& provider_id);
    std::optional<bool> ask(const std::string& provider_id, const std::stop_token& stop);

    AppContext& context;
    std::mutex mutex;
    std::condition_variable_any changed;
    std::map<std::string, Entry> entries;
    std::uint64_t last_version = 0;
    // Nobody waits for a keychain that has just kept somebody waiting.
    Deadline silent_until = {};
};

}
