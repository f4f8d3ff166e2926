#include "core/url.h"

#include <gtest/gtest.h>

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
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(plain(text), expected) << text;
    EXPECT_TRUE(parse("https://user@a.org/")->has_credentials);
    EXPECT_FALSE(parse("https://a.org/@x")->has_credentials);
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
