#include "core/url.h"

#include <curl/curl.h>
#include <gtest/gtest.h>

#include <random>

namespace vellamor::url
{

namespace
{

std::string plain(std::string_view text)
{
    const auto address = parse(text);
    return address ? address->text() : "no";
}

}

TEST(UrlTest, AddressesAreReadTheWayBrowsersReadThem)
{
    const std::pair<std::string_view, std::string_view> cases[] = {
        {"  HTTPS://Api.Example.ORG:443 ", "https://api.example.org/"},
        {"https://a.org:8443/v1/?q=a b&c=[x]#part", "https://a.org:8443/v1/?q=a%20b&c=%5Bx%5D"},
        {"https://a.org/doi/10.1/S(83)[14:AB]2<3?", "https://a.org/doi/10.1/S(83)%5B14:AB%5D2%3C3?"},
        {"https://a.org/100%/%2F%c3%B1", "https://a.org/100%25/%2F%c3%B1"},
        {"https://Clínica.es/añadir", "https://xn--clnica-4va.es/a%C3%B1adir"},
        {"https://[0:0::1]:80/", "https://[::1]:80/"},
        {"http://127.0.0.1:80/", "http://127.0.0.1/"},
        {"https://user:secret@a.org/", "https://a.org/"},
        {"ftp://a.org/", "ftp://a.org/"},
        {"", "no"},
        {"a.org/path", "no"},
        {"https://", "no"},
        {"https:///path", "no"},
        {"https://.a.org/", "no"},
        {"https://a.org%2F.b.org/", "no"},
        {"https://a.org\\@b.org/", "no"},
        {"https://a.org/\r\nx: y", "no"},
        {"https://a b.org/", "no"},
        {"https://a.org:.evil.example/x", "no"},
        {"https://a.org:443.evil.example/", "no"},
        {"https://10.0.0.5.evil.example/", "no"},
        {"http://127.1/", "http://127.0.0.1/"},
        {"http://0x7f.1/", "http://127.0.0.1/"},
        {"http://2130706433/", "http://127.0.0.1/"},
        {"http://%31%32%37.1/", "http://127.0.0.1/"},
        {"http://1.2.3.4.5/", "no"},
        {"http://1.2.3.4./", "no"},
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(plain(text), expected) << text;
    EXPECT_TRUE(parse("https://user@a.org/")->has_credentials);
    EXPECT_FALSE(parse("https://a.org/@x")->has_credentials);
}

// The library that sends what was judged must read the same address.
TEST(UrlTest, TheHttpClientReadsWhatIsReadHere)
{
    const std::vector<std::string> pieces = {
        "https://", "http:", "//",   "a.org", "10.0.0.5", ":",   "443",   "80", ".", "..",
        "@",        "/",     "?",    "#",     "%2e",      "%00", "[::1]", "[",  "]", "\\",
        " ",        "ñ",     "0x7f", "1",     ";",        "&",   "xn--",  "-",  "_", "\t"};
    std::mt19937 random(7);
    const auto part = [](CURLU* address, CURLUPart what) {
        char* text = nullptr;
        curl_url_get(address, what, &text, CURLU_DEFAULT_PORT);
        const std::string copy = text ? text : "";
        curl_free(text);
        return copy;
    };
    int accepted = 0;
    for (int attempt = 0; attempt < 100'000; ++attempt) {
        std::string text = attempt % 4 ? "https://" : "";
        for (auto count = random() % 9; count > 0; --count)
            text += pieces[random() % pieces.size()];
        const auto read = parse(text);
        if (!read || (read->scheme != "https" && read->scheme != "http"))
            continue;
        ++accepted;
        const std::unique_ptr<CURLU, decltype(&curl_url_cleanup)> address(curl_url(), curl_url_cleanup);
        ASSERT_EQ(curl_url_set(address.get(), CURLUPART_URL, read->text().c_str(), 0), CURLUE_OK) << text;
        ASSERT_EQ(part(address.get(), CURLUPART_HOST), read->host) << text;
        const std::string usual_port = read->scheme == "https" ? "443" : "80";
        ASSERT_EQ(part(address.get(), CURLUPART_PORT), read->port.empty() ? usual_port : read->port) << text;
        ASSERT_EQ(part(address.get(), CURLUPART_USER), "") << text;
    }
    EXPECT_GT(accepted, 1'000);
}

TEST(UrlTest, LinksLeadOnFromTheirPage)
{
    const auto page = parse("https://a.org:81/one/two?x=1").value();
    EXPECT_EQ(resolve(page, "three%2F?y=á")->text(), "https://a.org:81/one/three%2F?y=%C3%A1");
    EXPECT_EQ(resolve(page, "/three")->text(), "https://a.org:81/three");
    EXPECT_EQ(resolve(page, "?y")->text(), "https://a.org:81/one/two?y");
    EXPECT_EQ(resolve(page, "//B.org/[1]")->text(), "https://b.org/%5B1%5D");
    EXPECT_EQ(resolve(page, "http://c.org")->text(), "http://c.org/");
    EXPECT_EQ(resolve(page, "//"), std::nullopt);
}

TEST(UrlTest, ParametersAreEscapedAddedAndLeftOut)
{
    EXPECT_EQ(escape_segment("10.1/a b?ñ~*"), "10.1%2Fa%20b%3F%C3%B1~%2A");
    const std::string address =
        with_parameters("https://a.org/s", {{"term", "a b&c=ñ*~"}, {"api_key", "k+1"}});
    EXPECT_EQ(address, "https://a.org/s?term=a+b%26c%3D%C3%B1*%7E&api_key=k%2B1");
    EXPECT_EQ(without_parameter(address + "&n=%7e", "api_key"),
              "https://a.org/s?term=a+b%26c%3D%C3%B1*%7E&n=%7e");
    EXPECT_EQ(without_parameter("https://a.org/s?api_key=1#x", "api_key"), "https://a.org/s#x");
    EXPECT_EQ(without_parameter("https://a.org/api_key", "api_key"), "https://a.org/api_key");
}

}
