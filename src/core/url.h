#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace vellamor::url
{

// An absolute web address, read the way browsers read it and written in its plain form: host in lower case,
// no default port, everything else escaped. What is judged is what is sent.
struct Address {
    std::string scheme;
    // An IPv6 address stands in brackets. Never empty when the scheme is http or https.
    std::string host;
    std::string port;
    std::string path;
    std::optional<std::string> query;
    std::optional<std::string> fragment;
    bool has_credentials = false;

    // Without credentials and fragment.
    std::string text() const;

    // What was meant for one origin is meant for no other.
    bool has_origin_of(const Address& other) const;
};

std::optional<Address> parse(std::string_view text);
// Where a link or redirect on the page leads.
std::optional<Address> resolve(const Address& page, std::string_view link);

bool is_this_machine(std::string_view host);

// One segment of a path; a slash in it is escaped too.
std::string escape_segment(std::string_view text);
// A name or value of a query or form; a blank becomes "+".
std::string escape_parameter(std::string_view text);

using Parameters = std::vector<std::pair<std::string, std::string>>;

std::string with_parameters(std::string address, const Parameters& parameters);
// For texts that are kept: a key travels in the query, but belongs in no table. All else stays as it is.
std::string without_parameter(std::string_view address, std::string_view name);

}
