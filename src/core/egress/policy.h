#pragma once

#include "core/egress/request.h"
#include "core/error.h"
#include "core/url.h"

#include <atomic>
#include <shared_mutex>

namespace vellamor
{

struct Destination {
    EgressCategory category{};
    // Between the starts of two requests.
    std::chrono::milliseconds min_gap{0};
};

// Hosts with what each is allowed for, which may be several things. One that begins with a dot stands for
// every host under that domain, but not for the domain.
using Destinations = std::multimap<std::string, Destination, std::less<>>;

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

    // Beside what the host is allowed for already. False when nothing changes.
    bool allow(const std::string& host, EgressCategory category);
    void forget(const std::string& host, EgressCategory category);

    bool is_loopback(std::string_view host) const { return allow_loopback && url::is_this_machine(host); }

private:
    // For any purpose unless one is named.
    std::optional<Destination> find(std::string_view host, std::optional<EgressCategory> category) const;

    const bool allow_loopback;
    std::atomic<bool> offline = false;
    mutable std::shared_mutex mutex;
    Destinations destinations = default_destinations();
};

bool is_default_destination(std::string_view host, EgressCategory category);

// A picture or another file written as text.
bool has_embedded_binary(std::string_view text);
bool form_fields_allowed(const FormFields& fields);

AppError blocked_error(EgressVerdict verdict, std::string_view host);

}
