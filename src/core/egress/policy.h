#pragma once

#include "core/egress/request.h"
#include "core/error.h"
#include "core/url.h"

#include <atomic>
#include <set>
#include <shared_mutex>

namespace vellamor
{

struct Destination {
    EgressCategory category{};
    // Between the starts of two requests.
    std::chrono::milliseconds min_gap{0};
};

// By host. One that begins with a dot stands for every host under that domain, but not for the domain.
using Destinations = std::map<std::string, Destination, std::less<>>;

const Destinations& default_destinations();

struct EgressDecision {
    EgressVerdict verdict{};
    std::optional<url::Address> address;
    Destination destination;
};

// Who may be sent what. Sends nothing itself.
class EgressPolicy
{
public:
    // With loopback, this machine may be sent everything: for the development server and tests.
    explicit EgressPolicy(bool allow_loopback) : allow_loopback(allow_loopback) {}

    EgressDecision evaluate(const EgressRequest& request) const;
    bool allows_redirect(const url::Address& target) const;
    std::vector<AllowedHost> allowed_hosts() const;

    bool is_offline() const { return offline; }

    // This machine can be reached without a network.
    bool is_cut_off(std::string_view host) const { return offline && !is_loopback(host); }

    void set_offline(bool value) { offline = value; }

    // Replaces what the host was allowed for; only the list for audio is kept apart. False when nothing
    // changes.
    bool allow(const std::string& host, EgressCategory category);
    void forget(const std::string& host);

private:
    bool is_loopback(std::string_view host) const { return allow_loopback && url::is_this_machine(host); }

    std::optional<Destination> find(std::string_view host, EgressCategory category) const;

    const bool allow_loopback;
    std::atomic<bool> offline = false;
    mutable std::shared_mutex mutex;
    Destinations destinations = default_destinations();
    std::set<std::string, std::less<>> audio_hosts;
};

// A picture or another file written as text.
bool has_embedded_binary(std::string_view text);
bool form_fields_allowed(const FormFields& fields);

AppError blocked_error(EgressVerdict verdict, std::string_view host);

}
