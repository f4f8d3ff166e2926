#include "core/egress/policy.h"

#include <gtest/gtest.h>

namespace vellamor
{

using enum EgressCategory;
using enum EgressVerdict;

namespace
{

const AudioBody AUDIO("fLaC");

TextBody text(std::size_t size, std::string type = "text/plain")
{
    std::string words;
    while (words.size() < size)
        words += "palabra ";
    words.resize(size);
    return {std::move(type), words};
}

std::string run(std::size_t length)
{
    return std::string(length, 'A');
}

}

TEST(EgressPolicyTest, EachDestinationGetsWhatItIsAllowed)
{
    EgressPolicy policy(false);
    policy.allow("ai.example.org", AI_TEXT);
    policy.allow("voice.example.org", AUDIO_TRANSCRIPTION);

    const auto bibliography = [](std::string url, EgressBody body = {}) {
        return EgressRequest{.category = BIBLIOGRAPHY, .url = std::move(url), .body = std::move(body)};
    };
    const auto ai = [](EgressBody body, std::optional<std::string> consent = "c") {
        return EgressRequest{.category = AI_TEXT,
                             .url = "https://ai.example.org/v1",
                             .body = std::move(body),
                             .consent_id = consent,
                             .consent_host = "ai.example.org"};
    };
    const auto model = [](std::string url, EgressBody body = {}) {
        return EgressRequest{.category = MODEL_DOWNLOAD, .url = std::move(url), .body = std::move(body)};
    };
    const auto voice = [](EgressBody body, std::string method = "") {
        return EgressRequest{.category = AUDIO_TRANSCRIPTION,
                             .method = std::move(method),
                             .url = "https://voice.example.org/",
                             .body = std::move(body)};
    };
    constexpr std::size_t MOST = 2 * 1024 * 1024;
    const std::string crossref = "https://api.crossref.org/works";

    const std::pair<EgressRequest, EgressVerdict> cases[] = {
        {bibliography("https://API.crossref.org:8443/works?query=x"), ALLOWED},
        {bibliography("not an address"), BLOCKED_SCHEME},
        {bibliography("http://api.crossref.org/"), BLOCKED_SCHEME},
        {bibliography("https://user@api.crossref.org/"), BLOCKED_SCHEME},
        {bibliography("https://example.org/"), BLOCKED_HOST},
        {bibliography("https://v2.api.crossref.org/"), BLOCKED_HOST},
        {bibliography("https://ai.example.org/"), BLOCKED_HOST},
        {bibliography("https://voice.example.org/"), BLOCKED_HOST},
        {bibliography("http://127.0.0.1/"), BLOCKED_SCHEME},
        {bibliography("https://localhost/"), BLOCKED_HOST},
        {bibliography(crossref, text(MOST, "TEXT/PLAIN; charset=utf-8")), ALLOWED},
        {bibliography(crossref, text(MOST + 1)), BLOCKED_CONTENT_TYPE},
        {bibliography(crossref, text(1, "text/html")), BLOCKED_CONTENT_TYPE},
        {bibliography(crossref, AudioForm{{}, AUDIO}), BLOCKED_CONTENT_TYPE},

        {ai(json_body(Json{{"text", "hola"}})), ALLOWED},
        {ai(json_body(Json{{"text", "hola"}}), std::nullopt), BLOCKED_NO_CONSENT},
        {EgressRequest{.category = AI_TEXT,
                       .url = "https://ai.example.org/",
                       .body = text(1),
                       .consent_id = "c",
                       .consent_host = "other.example.org"},
         BLOCKED_NO_CONSENT},
        {ai(json_body(Json{{"a", {{"b", "data:image/png;base64,AAAA"}}}})), BLOCKED_CONTENT_TYPE},
        {ai(json_body(run(1023))), ALLOWED},
        {ai(json_body(run(1024))), BLOCKED_CONTENT_TYPE},

        {model("https://huggingface.co/a/resolve/b"), ALLOWED},
        {model("https://cdn.eu.hf.co/a"), ALLOWED},
        {model("https://hf.co/a"), BLOCKED_HOST},
        {model("https://evil-hf.co/a"), BLOCKED_HOST},
        {model("https://huggingface.co/", text(0)), BLOCKED_CONTENT_TYPE},

        {voice(AudioForm{FormFields(16, {"timestamp_granularities[]", "word"}), AUDIO}), ALLOWED},
        {voice(AudioForm{FormFields(17, {"a", "b"}), AUDIO}), BLOCKED_CONTENT_TYPE},
        {voice(AudioForm{{{"a", text(16384).text}}, AUDIO}), BLOCKED_CONTENT_TYPE},
        {voice(AudioForm{{{"file", "x"}}, AUDIO}), BLOCKED_CONTENT_TYPE},
        {voice(AudioForm{{{"a\"\r\n", "x"}}, AUDIO}), BLOCKED_CONTENT_TYPE},
        {voice(AudioForm{{{"prompt", run(1024)}}, AUDIO}), BLOCKED_CONTENT_TYPE},
        {voice(AudioForm{{}, AUDIO}, "PUT"), BLOCKED_CONTENT_TYPE},
        {voice({}), BLOCKED_CONTENT_TYPE},
        {voice(text(1)), BLOCKED_CONTENT_TYPE},
    };
    for (const auto& [request, expected] : cases)
        EXPECT_EQ(to_text(policy.evaluate(request).verdict), to_text(expected))
            << request.url << " " << content_type_of(request.body).value_or("") << " "
            << size_of(request.body);

    policy.set_offline(true);
    EXPECT_EQ(policy.evaluate(bibliography("http://example.org/")).verdict, BLOCKED_OFFLINE_MODE);
    EXPECT_EQ(policy.evaluate(bibliography("no")).verdict, BLOCKED_SCHEME);
}

TEST(EgressPolicyTest, AHostServesEveryPurposeForWhichItWasAllowed)
{
    EgressPolicy policy(false);
    const auto verdict = [&](EgressCategory category) {
        const EgressRequest request{.category = category,
                                    .url = "https://api.crossref.org/",
                                    .body = category == AI_TEXT ? EgressBody(text(1)) : EgressBody(),
                                    .consent_id = "c",
                                    .consent_host = "api.crossref.org"};
        return policy.evaluate(request).verdict;
    };
    EXPECT_EQ(verdict(AI_TEXT), BLOCKED_HOST);
    EXPECT_TRUE(policy.allow("api.crossref.org", AI_TEXT));
    EXPECT_EQ(verdict(AI_TEXT), ALLOWED);
    EXPECT_EQ(verdict(BIBLIOGRAPHY), ALLOWED);
    policy.forget("api.crossref.org", AI_TEXT);
    EXPECT_EQ(verdict(AI_TEXT), BLOCKED_HOST);
    EXPECT_EQ(verdict(BIBLIOGRAPHY), ALLOWED);
}

TEST(EgressPolicyTest, ThisMachineIsADestinationOnlyForDevelopment)
{
    EgressPolicy policy(true);
    policy.set_offline(true);
    const EgressRequest request{.category = AI_TEXT,
                                .url = "http://LOCALHOST:81/",
                                .body = text(1),
                                .consent_id = "c",
                                .consent_host = "localhost"};
    EXPECT_EQ(policy.evaluate(request).verdict, ALLOWED);
    EXPECT_TRUE(policy.allows_redirect(*url::parse("http://[::1]:81/")));
    EXPECT_FALSE(policy.allows_redirect(*url::parse("http://api.crossref.org/")));
    EXPECT_TRUE(policy.allows_redirect(*url::parse("https://api.crossref.org/")));
    EXPECT_FALSE(EgressPolicy(false).allows_redirect(*url::parse("https://localhost/")));
}

}
