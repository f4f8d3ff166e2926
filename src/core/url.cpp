#include "core/url.h"

#include "core/text.h"

#include <boost/url.hpp>
#include <fmt/format.h>
#include <unicode/bytestream.h>
#include <unicode/idna.h>

#include <algorithm>

#include <arpa/inet.h>

namespace vellamor::url
{

namespace
{

namespace urls = boost::urls;

constexpr urls::grammar::lut_chars LETTERS_AND_DIGITS =
    "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789";
// What the grammar of addresses knows at all.
constexpr auto KNOWN_CHARACTERS = LETTERS_AND_DIGITS + "-._~:/?#[]@!$&'()*+,;=%";

bool is_web(std::string_view scheme)
{
    return scheme == "http" || scheme == "https";
}

bool is_escape(std::string_view text, std::size_t position)
{
    return position + 2 < text.size() && std::isxdigit(static_cast<unsigned char>(text[position + 1])) &&
           std::isxdigit(static_cast<unsigned char>(text[position + 2]));
}

// Browsers take blanks, accents and brackets that the grammar wants escaped. Control characters and
// backslashes are refused: programs differ in what they make of them, and so in where the host ends.
std::optional<std::string> escape_the_unknown(std::string_view text)
{
    const std::size_t slashes = text.find("//");
    const std::size_t authority_end = slashes == text.npos ? 0 : text.find_first_of("/?#", slashes + 2);
    const std::size_t fragment = text.find('#');

    std::string escaped;
    for (std::size_t position = 0; position < text.size(); ++position) {
        const char letter = text[position];
        if (static_cast<unsigned char>(letter) < ' ' || letter == '\x7F' || letter == '\\')
            return std::nullopt;
        const bool known = KNOWN_CHARACTERS(letter) && (letter != '%' || is_escape(text, position)) &&
                           (letter != '#' || position == fragment) &&
                           ((letter != '[' && letter != ']') || position < authority_end);
        if (known)
            escaped += letter;
        else
            escaped += fmt::format("%{:02X}", static_cast<unsigned char>(letter));
    }
    return escaped;
}

std::string international_name(const std::string& name)
{
    UErrorCode status = U_ZERO_ERROR;
    const std::unique_ptr<icu::IDNA> names(
        icu::IDNA::createUTS46Instance(UIDNA_NONTRANSITIONAL_TO_ASCII | UIDNA_CHECK_BIDI, status));
    icu::IDNAInfo info;
    std::string result;
    icu::StringByteSink<std::string> sink(&result);
    if (U_SUCCESS(status))
        names->nameToASCII_UTF8(name, sink, info, status);
    return U_SUCCESS(status) && !info.hasErrors() ? result : std::string();
}

// A host whose last part is a number is an address, and may be written short ("127.1"), as one number or in
// other digits. Nothing when it is none after all.
std::optional<std::string> plain_number_address(const std::string& host)
{
    in_addr address{};
    char text[INET_ADDRSTRLEN];
    if (inet_aton(host.c_str(), &address) == 0 || !inet_ntop(AF_INET, &address, text, sizeof text))
        return std::nullopt;
    return text;
}

bool ends_in_a_number(std::string_view host)
{
    const std::string_view last = host.substr(host.rfind('.', host.size() - 2) + 1);
    return last.starts_with("0x") || std::ranges::all_of(last, [](char letter) {
               return std::isdigit(static_cast<unsigned char>(letter)) || letter == '.';
           });
}

// Nothing when the host is none that a request could go to.
std::optional<std::string> plain_host(const urls::url_view& address)
{
    if (address.host_type() == urls::host_type::ipv6)
        return "[" + address.host_ipv6_address().to_string() + "]";
    std::string name = address.host();
    const auto is_ascii = [](char letter) { return static_cast<unsigned char>(letter) < 0x80; };
    if (!std::ranges::all_of(name, is_ascii))
        name = international_name(name);
    name = text::lower(name);
    if (!text::is_plain_name(name, "-._") || name.front() == '.')
        return std::nullopt;
    return ends_in_a_number(name) ? plain_number_address(name) : name;
}

std::optional<std::string> optional_part(bool present, urls::pct_string_view part)
{
    return present ? std::optional<std::string>(std::string_view(part)) : std::nullopt;
}

std::optional<Address> read(const urls::url_view& address)
{
    Address result{
        .scheme = text::lower(address.scheme()),
        .host = {},
        .port = address.port(),
        .path = std::string(std::string_view(address.encoded_path())),
        .query = optional_part(address.has_query(), address.encoded_query()),
        .fragment = optional_part(address.has_fragment(), address.encoded_fragment()),
        .has_credentials = !address.encoded_userinfo().empty(),
    };
    const auto host = plain_host(address);
    if (is_web(result.scheme) && !host)
        return std::nullopt;
    // What is left over behind the port would belong to the host for whoever reads on.
    if (!result.path.empty() && result.path.front() != '/')
        return std::nullopt;
    result.host = host.value_or("");
    if (!result.port.empty()) {
        // Zero also when it is none.
        if (address.port_number() == 0)
            return std::nullopt;
        result.port = std::to_string(address.port_number());
    }
    if (result.port == (result.scheme == "https" ? "443" : "80"))
        result.port.clear();
    if (result.path.empty())
        result.path = "/";
    return result;
}

}

bool Address::has_origin_of(const Address& other) const
{
    return scheme == other.scheme && host == other.host && port == other.port;
}

std::string Address::text() const
{
    return fmt::format("{}://{}{}{}{}{}{}", scheme, host, port.empty() ? "" : ":", port, path,
                       query ? "?" : "", query.value_or(""));
}

std::optional<Address> parse(std::string_view text)
{
    const auto escaped = escape_the_unknown(text::trim(text));
    if (!escaped)
        return std::nullopt;
    const auto address = urls::parse_uri(*escaped);
    return address ? read(*address) : std::nullopt;
}

std::optional<Address> resolve(const Address& page, std::string_view link)
{
    if (const auto address = parse(link))
        return address;
    if (link.starts_with("//"))
        return parse(fmt::format("{}:{}", page.scheme, link));
    Address start = page;
    start.query.reset();
    if (link.starts_with('/'))
        start.path.clear();
    else if (!link.starts_with('?'))
        start.path.erase(start.path.rfind('/') + 1);
    return parse(start.text() + std::string(link));
}

bool is_this_machine(std::string_view host)
{
    return host == "127.0.0.1" || host == "localhost" || host == "::1" || host == "[::1]";
}

std::string escape_segment(std::string_view text)
{
    return urls::encode(text, LETTERS_AND_DIGITS + "-._~");
}

std::string escape_parameter(std::string_view text)
{
    urls::encoding_opts options;
    options.space_as_plus = true;
    return urls::encode(text, LETTERS_AND_DIGITS + "*-._", options);
}

std::string with_parameters(std::string address, const Parameters& parameters)
{
    for (const auto& [name, value] : parameters) {
        address += address.find('?') == address.npos ? '?' : '&';
        address += escape_parameter(name) + "=" + escape_parameter(value);
    }
    return address;
}

std::string without_parameter(std::string_view address, std::string_view name)
{
    const std::size_t start = address.find('?');
    if (start == address.npos)
        return std::string(address);
    const std::size_t end = std::min(address.find('#', start), address.size());
    std::vector<std::string_view> kept;
    for (const std::string_view parameter : text::split(address.substr(start + 1, end - start - 1), '&'))
        if (parameter.substr(0, parameter.find('=')) != name)
            kept.push_back(parameter);
    return fmt::format("{}{}{}{}", address.substr(0, start), kept.empty() ? "" : "?", text::join(kept, "&"),
                       address.substr(end));
}

}
