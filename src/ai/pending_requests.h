#pragma once

#include "ai/providers.h"

#include <any>

namespace vellamor::ai
{

// What the user has allowed: this text, by this decision.
struct Authorisation {
    std::string consent_id;
    std::string payload_sha256;
};

// A request with all that is decided about it.
struct PreparedRequest {
    AiRequest request;
    Provider provider;
    std::string model;
    std::optional<Authorisation> authorisation;
    // The text that the user wants to send although it seems to hold patient data.
    std::optional<std::string> override_sha256;
};

// The requests that wait for the user's decision, in memory only. Whoever needs one gets a copy: nothing slow
// is done while others wait.
class PendingRequests
{
public:
    void add(const std::string& token, PreparedRequest request, std::any context);

    PreparedRequest get(const std::string& token) const;
    // For changes that take their time; what is being sent can't be changed.
    PreparedRequest get_to_change(const std::string& token) const;
    void change(const std::string& token, const std::function<void(PreparedRequest&)>& change);
    // For a decision that is written down already: a request that is gone meanwhile needs none, and one that
    // is being sent goes on as it was.
    void decide(const std::string& token, const std::function<void(PreparedRequest&)>& decision);

    // Once, and only if it is of the type.
    std::any take_context(const std::string& token, const std::type_info& type);

    // Holds the request as it was when its sending began, and keeps it from being changed or sent again.
    class Sending
    {
    public:
        Sending(PendingRequests& pending, const std::string& token);
        ~Sending();
        Sending(const Sending&) = delete;
        Sending& operator=(const Sending&) = delete;

    private:
        PendingRequests& pending;
        const std::string token;

    public:
        // Asked to stop when the request is removed.
        std::stop_source stop;
        const PreparedRequest request;
    };

    // Ends its sending, too. Says whether there was one.
    bool remove(const std::string& token);

    // Forgets what nobody has sent for ten minutes, and the oldest when there are too many.
    std::vector<std::string> remove_old();

private:
    struct Entry {
        PreparedRequest request;
        std::any context;
        Deadline expires_at;
        std::optional<std::stop_source> sending;
    };

    PreparedRequest begin_sending(const std::string& token, const std::stop_source& stop);
    // Of what can still be used.
    const Entry& find(const std::string& token) const;

    mutable std::mutex mutex;
    // By token, which is by age.
    std::map<std::string, Entry> entries;
};

AppError request_expired();

}
