#pragma once

#include "core/time.h"

#include <map>
#include <mutex>
#include <optional>
#include <string>

namespace vellamor
{

// How long somebody waits for an answer: until then, or until a stop is asked for.
struct Patience {
    std::stop_token stop = {};
    Deadline until = NEVER;
};

// Keys and other secrets, by name. They are kept here and nowhere else: never in the database, a setting, a
// file or a log. Any call but has() may wait for the user to unlock the keychain.
class SecretStore
{
public:
    virtual ~SecretStore() = default;

    virtual void set(const std::string& name, const std::string& secret, const Patience& patience = {}) = 0;
    virtual std::optional<std::string> get(const std::string& name, const Patience& patience = {}) = 0;
    // Reads and unlocks nothing.
    virtual bool has(const std::string& name, const Patience& patience = {}) = 0;
    // What isn't there counts as removed.
    virtual void remove(const std::string& name, const Patience& patience = {}) = 0;
    // "os-keychain" or "memory", for what tells the user where the keys are.
    virtual std::string_view backend_id() const = 0;
};

// The keychain of the user's session. Without one every call fails: there is no other place for a secret.
class KeychainStore final : public SecretStore
{
public:
    void set(const std::string& name, const std::string& secret, const Patience& patience = {}) override;
    std::optional<std::string> get(const std::string& name, const Patience& patience = {}) override;
    bool has(const std::string& name, const Patience& patience = {}) override;
    void remove(const std::string& name, const Patience& patience = {}) override;

    std::string_view backend_id() const override { return "os-keychain"; }
};

// Gone when the program ends. For the development server and tests.
class MemoryStore final : public SecretStore
{
public:
    void set(const std::string& name, const std::string& secret, const Patience& patience = {}) override;
    std::optional<std::string> get(const std::string& name, const Patience& patience = {}) override;
    bool has(const std::string& name, const Patience& patience = {}) override;
    void remove(const std::string& name, const Patience& patience = {}) override;

    std::string_view backend_id() const override { return "memory"; }

private:
    std::mutex mutex;
    std::map<std::string, std::string> secrets;
};

}
