#include "ai/component.h"
#include "core/context_fixture.h"
#include "core/egress/test_server_fixture.h"
#include "domain/records/kinds.h"
#include "domain/services/ai_gateway.h"
#include "domain/services/text_scanner.h"

#include <boost/algorithm/string/replace.hpp>
#include <fmt/format.h>

#include <future>

namespace vellamor::ai
{

namespace
{

// Knows one patient, and sees her once in each text.
class OnePatient final : public TextScanner
{
public:
    TextScanReport scan(const ScanSubject&, std::string_view text) override
    {
        TextScanReport report{.redacted_text =
                                  boost::replace_first_copy(std::string(text), "Ana Ruiz", "[NOMBRE]")};
        report.critical_pending = report.redacted_text == text ? 0 : 1;
        return report;
    }

    void keep_findings(const ScanSubject&, std::string_view) override {}
};

TestServer::Reply chat_reply(std::string_view content)
{
    return {.body = fmt::format(
                R"({{"model": "m-1", "choices": [{{"finish_reason": "stop", "message": )"
                R"({{"content": {}}}}}], "usage": {{"prompt_tokens": 7, "completion_tokens": 2}}}})",
                to_json(std::string(content)))};
}

}

class GatewayTest : public ContextFixture
{
protected:
    GatewayTest()
    {
        context.services.provide<TextScanner>(std::make_shared<OnePatient>());
        register_component(context, router);
        gateway = context.services.find<AiGateway>();
        connect();
    }

    // The relay, or another provider of the kind, which then serves everything.
    std::string connect(std::string_view id = "vellamor", std::string_view kind = "OPENAI_COMPATIBLE",
                        std::string_view model = "m")
    {
        Json args = parse_json(fmt::format(
            R"({{"id": "{}", "kind": "{}", "label": "L", "model": "{}", "enabled": true, "base_url": "{}"}})",
            id, kind, model, server.url()));
        Json tasks = boost::json::array();
        for (const std::string_view task : choices_of(static_cast<AiTask*>(nullptr)))
            tasks.get_array().emplace_back(task);
        args.get_object()["tasks"] = tasks;
        if (id == "vellamor")
            args.get_object()["task_models"] = {{"SUMMARY", "fast"}};
        call("ai.provider_save", to_json(args));
        call("ai.key_set", fmt::format(R"({{"provider_id": "{}", "key": "clave-secreta"}})", id));
        return std::string(id);
    }

    PendingAiRequest prepare(std::string user, std::optional<Json> schema = {})
    {
        return gateway->prepare({.project_id = "p",
                                 .user = std::move(user),
                                 .output_schema = std::move(schema),
                                 .source_ids = {"s1"},
                                 .task = AiTask::SUMMARY});
    }

    ConsentDecision authorize(const std::string& token, std::string_view scope = "OPERATION")
    {
        return call<ConsentDecision>("ai.authorize",
                                     fmt::format(R"({{"token": "{}", "scope": "{}"}})", token, scope));
    }

    PendingAiRequest decide(std::string_view method, const std::string& token)
    {
        return call<PendingAiRequest>(method, fmt::format(R"({{"token": "{}"}})", token));
    }

    // Nothing when it went well.
    std::optional<ErrorCode> run(const std::string& token)
    {
        const AppError failure = failure_of([&] { gateway->execute(token); });
        return failure.message.empty() ? std::nullopt : std::optional(failure.code);
    }

    void wait_for_request()
    {
        while (server.requests().empty())
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }

    // What the service answers, and what it answers before that.
    TestServer::Reply reply = chat_reply("Hola");
    std::deque<TestServer::Reply> first_replies;
    TestServer server{[this](const TestServer::Request&) {
        if (first_replies.empty())
            return reply;
        const TestServer::Reply next = first_replies.front();
        first_replies.pop_front();
        return next;
    }};
    std::shared_ptr<AiGateway> gateway;
};

TEST_F(GatewayTest, SendsWhatTheUserSawUnderHisPermissionAndForgetsIt)
{
    const auto [token, preview] = prepare("Un texto");
    EXPECT_TRUE(preview.sendable);
    EXPECT_EQ(run(token), ErrorCode::CONSENT_REQUIRED);
    EXPECT_TRUE(server.requests().empty());

    const std::string consent = authorize(token).id;
    const AiResponse answer = gateway->execute(token);
    EXPECT_EQ(answer.text, "Hola");
    EXPECT_EQ(answer.input_tokens, 7);
    ASSERT_EQ(server.requests().size(), 1);
    const Json sent = parse_json(server.requests()[0].body);
    for (const Json& message : sent.at("messages").get_array())
        EXPECT_NE(preview.payload_text.find(std::string(message.at("content").get_string())),
                  std::string::npos);
    EXPECT_EQ(context.egress.recent_log(1)[0].consent_id, consent);
    EXPECT_EQ(run(token), ErrorCode::NOT_FOUND);
}

TEST_F(GatewayTest, SpeaksEachProtocol)
{
    struct Case {
        std::string_view id, kind, model, path, key_header, reply;
    };

    constexpr std::string_view CHAT =
        R"({"choices": [{"message": {"content": [{"text": "{\"a\": "}, {"text": "1}"}]}}]})";
    const Case cases[] = {
        {"vellamor", "OPENAI_COMPATIBLE", "m", "/v1/chat/completions", "authorization", CHAT},
        {"uno", "MISTRAL", "m", "/chat/completions", "authorization", CHAT},
        {"dos", "ANTHROPIC", "claude-opus-5", "/v1/messages", "x-api-key",
         R"({"stop_reason": "end_turn", "content": [{"type": "thinking", "text": "x"},
             {"type": "text", "text": "{\"a\": 1}"}], "usage": {"input_tokens": 3, "output_tokens": 1}})"},
    };
    for (const Case& item : cases) {
        connect(item.id, item.kind, item.model);
        reply = {.body = std::string(item.reply)};
        const std::string token =
            prepare("Texto", parse_json(R"({"type": "object", "properties": {"a": {"type": "integer"}}})"))
                .token;
        authorize(token);
        const AiResponse answer = gateway->execute(token);
        EXPECT_EQ(answer.output, parse_json(R"({"a": 1})")) << item.id;
        const auto request = server.requests().back();
        EXPECT_EQ(request.target, item.path);
        EXPECT_NE(request.headers.at(std::string(item.key_header)).find("clave-secreta"), std::string::npos);
        EXPECT_EQ(request.body.find("clave-secreta"), std::string::npos);
    }
    // What only one of them understands.
    const Json sent = parse_json(server.requests().back().body);
    EXPECT_EQ(sent.at("output_config").at("effort"), "low");
    EXPECT_EQ(sent.at("fallbacks"), "default");
    EXPECT_EQ(sent.at("max_tokens"), 2500);
    EXPECT_EQ(parse_json(server.requests().front().body).at("model"), "fast");
    EXPECT_EQ(server.requests().front().headers.at("x-vellamor-task"), "SUMMARY");
}

TEST_F(GatewayTest, PatientLeavesByNoRoadUnlessTheUserWantsExactlyThat)
{
    authorize(prepare("Un texto").token, "PROJECT");
    const auto covered = prepare("Otro texto");
    EXPECT_TRUE(covered.preview.covered_by_consent_id);
    EXPECT_EQ(run(covered.token), std::nullopt);
    ASSERT_EQ(server.requests().size(), 1);

    const std::string token = prepare("Ana Ruiz tiene asma").token;
    EXPECT_EQ(run(token), ErrorCode::PRIVACY_BLOCKED);
    EXPECT_EQ(failure_of([&] { authorize(token); }).code, ErrorCode::PRIVACY_BLOCKED);
    EXPECT_EQ(failure_of([&] {
                  gateway->send_covered(
                      {.project_id = "p", .user = "x", .instruction = "Ana Ruiz", .task = AiTask::SUMMARY});
              }).code,
              ErrorCode::PRIVACY_BLOCKED);
    EXPECT_EQ(server.requests().size(), 1);

    EXPECT_TRUE(decide("ai.pending_override", token).preview.sendable);
    const auto masked = decide("ai.pending_redact", token).preview;
    EXPECT_NE(masked.payload_text.find("[NOMBRE] tiene asma"), std::string::npos);
    EXPECT_EQ(masked.critical_findings_pending, 0);

    const std::string wanted = prepare("Ana Ruiz tiene asma").token;
    decide("ai.pending_override", wanted);
    EXPECT_EQ(run(wanted), std::nullopt);
    EXPECT_NE(server.requests().back().body.find("Ana Ruiz"), std::string::npos);
}

TEST_F(GatewayTest, MasksTheInstructionToo)
{
    const auto pending = gateway->prepare({.user = "Texto",
                                           .untrusted = {{"nota", "de Ana Ruiz, hija de Ana Ruiz"}},
                                           .instruction = "Breve.\nHabla de Ana Ruiz"});
    EXPECT_EQ(pending.preview.critical_findings_pending, 2);
    const auto masked = decide("ai.pending_redact", pending.token).preview;
    EXPECT_TRUE(masked.sendable);
    EXPECT_EQ(masked.payload_text.find("Ana Ruiz"), std::string::npos);
    EXPECT_NE(masked.payload_text.find("Breve.\nHabla de [NOMBRE]"), std::string::npos);
}

TEST_F(GatewayTest, WhatIsBeingSentStaysAsItIsUntilItIsWithdrawn)
{
    reply.end = TestServer::Reply::SILENT;
    const std::string token = prepare("Un texto").token;
    EXPECT_FALSE(gateway->cancel("unknown"));
    authorize(token);
    auto sending = std::async([&] { return run(token); });
    wait_for_request();
    for (const std::string_view method : {"ai.pending_redact", "ai.pending_override"})
        EXPECT_EQ(failure_of([&] { decide(method, token); }).message, "Esta petición ya se está enviando.");
    EXPECT_EQ(failure_of([&] { authorize(token); }).code, ErrorCode::CONFLICT);
    EXPECT_EQ(run(token), ErrorCode::CONFLICT);

    const auto begin = std::chrono::steady_clock::now();
    EXPECT_TRUE(gateway->cancel(token));
    EXPECT_EQ(sending.get(), ErrorCode::CANCELLED);
    EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(10));
    EXPECT_EQ(run(token), ErrorCode::NOT_FOUND);
    EXPECT_EQ(server.requests().size(), 1);
}

TEST_F(GatewayTest, AServiceThatIsSilentHoldsUpNoEndOfTheProgram)
{
    reply.end = TestServer::Reply::SILENT;
    const std::string token = prepare("Un texto").token;
    authorize(token);
    auto sending = std::async([&] { return run(token); });
    wait_for_request();
    context.announce_end();
    EXPECT_EQ(sending.get(), ErrorCode::CANCELLED);
}

TEST_F(GatewayTest, BadAnswersAreDroppedWithoutBeingQuoted)
{
    using Reply = TestServer::Reply;
    const Json schema = parse_json(R"({"type": "object", "properties": {"titulo": {"type": "string"}},
        "additionalProperties": false})");
    const std::pair<Reply, ErrorCode> cases[] = {
        {{.body = "<html>Pérez</html>"}, ErrorCode::PROVIDER_ERROR},
        {{.body = R"({"choices": [)", .end = Reply::CUT_SHORT}, ErrorCode::OFFLINE},
        {chat_reply("Pérez"), ErrorCode::PROVIDER_ERROR},
        {chat_reply(R"({"titulo": ["Pérez"]})"), ErrorCode::PROVIDER_ERROR},
        {chat_reply(R"({"Pérez": 1})"), ErrorCode::PROVIDER_ERROR},
        {chat_reply(std::string(9 << 20, 'a')), ErrorCode::PROVIDER_ERROR},
        {{.status = 429, .headers = {{"retry-after", "7"}}}, ErrorCode::RATE_LIMITED},
        {{.status = 400, .body = R"({"error": {"type": "Bearer clave-secreta"}})"},
         ErrorCode::PROVIDER_ERROR},
        {{.status = 401}, ErrorCode::PERMISSION_DENIED},
        {{.status = 503, .body = "<html>"}, ErrorCode::OFFLINE},
    };
    const std::string token = prepare("Un texto", schema).token;
    authorize(token);
    for (const auto& [bad, code] : cases) {
        reply = bad;
        const AppError error = failure_of([&] { gateway->execute(token); });
        const std::string all = error.text() + error.detail.value_or("") + error.recovery.value_or("");
        EXPECT_EQ(error.code, code) << all << " for " << bad.body.substr(0, 100);
        EXPECT_TRUE(all.find("Pérez") == all.npos && all.find("secreta") == all.npos) << all;
    }
    reply = chat_reply(R"({"titulo": "Asma"})");
    EXPECT_EQ(run(token), std::nullopt);
}

TEST_F(GatewayTest, AKeyThatWasRefusedIsKnownUntilThereIsAnother)
{
    const auto is_refused = [&] {
        return call<std::vector<ProviderEntry>>("ai.providers").at(0).key_refused;
    };
    const std::string token = prepare("Un texto").token;
    authorize(token);
    reply = {.status = 401};
    EXPECT_EQ(run(token), ErrorCode::PERMISSION_DENIED);
    EXPECT_TRUE(is_refused());
    call("ai.key_set", R"({"provider_id": "vellamor", "key": "otra-clave-secreta"})");
    EXPECT_FALSE(is_refused());
}

TEST_F(GatewayTest, AnAnswerThatBrokeOffGetsMoreRoomTheNextTime)
{
    const Json schema = parse_json(R"({"type": "object", "properties": {"a": {"type": "string"}}})");
    const auto ask = [&] {
        const std::string token = prepare("Un texto", schema).token;
        authorize(token);
        return failure_of([&] { gateway->execute(token); }).recovery.value_or("");
    };
    const auto sent = [&] { return parse_json(server.requests().back().body).at("max_tokens"); };
    reply = {.body = R"({"choices": [{"finish_reason": "length", "message": {"content": "{\"a\": \"b"}}]})"};
    EXPECT_EQ(ask(), "Vuelve a pedirla: esta vez tendrá el doble de espacio.");
    EXPECT_EQ(sent(), 1000);
    for (int attempt = 0; attempt < 3; ++attempt)
        ask();
    EXPECT_EQ(sent(), 8000);
    EXPECT_EQ(ask(), "Vuelve a intentarlo con un texto más corto.");
    // One that ends just where its room does isn't lost.
    reply = {.body =
                 R"({"choices": [{"finish_reason": "length", "message": {"content": "{\"a\": \"b\"}"}}]})"};
    EXPECT_EQ(ask(), "");
}

TEST_F(GatewayTest, TheEstimateCountsAllThatMayBePaid)
{
    connect("dos", "ANTHROPIC", "claude-opus-5");
    context.database.execute("UPDATE ai_providers SET input_price_per_mtok = 0, output_price_per_mtok = 1e6");
    const PendingAiRequest pending = prepare("Un texto");
    authorize(pending.token);
    run(pending.token);
    EXPECT_EQ(pending.preview.estimated_cost,
              parse_json(server.requests().back().body).at("max_tokens").to_number<double>());
}

TEST_F(GatewayTest, PreviewPromisesNothingThatTheGateRefuses)
{
    EXPECT_EQ(prepare("data:image/png;base64,AAAA").preview.block_reasons.size(), 1);
    EXPECT_EQ(prepare(std::string(1'100'000, '\n') + "a").preview.block_reasons.size(), 1);
    EXPECT_EQ(prepare(std::string(2'100'000, ' ') + "a").preview.block_reasons,
              std::vector<std::string>{
                  "El texto es demasiado largo para enviarlo de una vez. Divide la operación."});
    const std::string token = prepare("Un texto").token;
    call("ai.key_delete", R"({"provider_id": "vellamor"})");
    EXPECT_EQ(
        decide("ai.pending_refresh", token).preview.block_reasons,
        std::vector<std::string>{"Falta la clave de Vellamor Cloud. Añádela en Ajustes › Vellamor Cloud."});
    EXPECT_EQ(failure_of([&] { prepare("Un texto"); }).code, ErrorCode::UNSUPPORTED);
}

TEST_F(GatewayTest, ContextIsGivenOnceToTheFeatureThatKeptIt)
{
    struct Clips {
        std::string session;
    };

    const std::string token = gateway->prepare({.user = "Texto"}, Clips{"s"}).token;
    EXPECT_FALSE(gateway->take<std::string>(token));
    EXPECT_EQ(gateway->take<Clips>(token)->session, "s");
    EXPECT_FALSE(gateway->take<Clips>(token));
    EXPECT_FALSE(gateway->take<Clips>("unknown"));
}

TEST_F(GatewayTest, PermissionThatCannotBeWrittenDownIsNone)
{
    const std::string plain = prepare("Un texto").token;
    const std::string risky = prepare("Ana Ruiz").token;
    context.database.execute("ALTER TABLE audit_events RENAME TO gone");
    EXPECT_EQ(failure_of([&] { authorize(plain, "PROJECT"); }).code, ErrorCode::DATABASE);
    EXPECT_EQ(failure_of([&] { decide("ai.pending_override", risky); }).code, ErrorCode::DATABASE);
    context.database.execute("ALTER TABLE gone RENAME TO audit_events");
    EXPECT_EQ(run(plain), ErrorCode::CONSENT_REQUIRED);
    EXPECT_FALSE(decide("ai.pending_refresh", risky).preview.sendable);
    EXPECT_TRUE(server.requests().empty());
}

TEST_F(GatewayTest, WorkThatNobodyWaitsForGoesToTheRelayAsABatch)
{
    authorize(prepare("Un texto").token, "PROJECT");
    first_replies = {{.body = R"({"id": "b 1"})"}, {.body = R"({"status": "running"})"}};
    reply = {.body = fmt::format(R"({{"status": "succeeded", "results": [{{"custom_id": "p1",
        "status_code": 200, "body": {}}}]}})",
                                 chat_reply("Hola").body)};
    const AiRequest request{.project_id = "p", .user = "x", .task = AiTask::SUMMARY};
    EXPECT_EQ(gateway->send_covered(request).text, "Hola");
    const auto requests = server.requests();
    ASSERT_EQ(requests.size(), 3);
    EXPECT_FALSE(parse_json(requests[0].body).at("requests").at(0).at("body").as_object().contains("model"));
    EXPECT_EQ(requests[2].target, "/v1/batch/chat/b%201");

    reply = {.body = R"({"status": "expired"})"};
    first_replies = {{.body = R"({"id": "b"})"}};
    EXPECT_EQ(failure_of([&] { gateway->send_covered(request); }).code, ErrorCode::PROVIDER_ERROR);
}

TEST_F(GatewayTest, RevokedPermissionCoversNothing)
{
    const std::string token = prepare("Un texto").token;
    auto events = context.events.subscribe();
    // Other windows show them too.
    const auto expect_told = [&](const std::string& id) {
        const auto event = events.next({}, std::chrono::seconds(10));
        ASSERT_TRUE(event);
        EXPECT_EQ(*event->event, to_event_json(EntityChanged{EntityKind::CONSENT, id}));
    };
    const std::string id = authorize(token, "PROJECT").id;
    expect_told(id);
    EXPECT_EQ(call<std::vector<ConsentDecision>>("ai.consents").size(), 1);
    call("ai.consent_revoke", fmt::format(R"({{"id": "{}"}})", id));
    expect_told(id);
    EXPECT_EQ(run(token), ErrorCode::CONSENT_REQUIRED);
    EXPECT_EQ(failure_of([&] {
                  gateway->send_covered({.project_id = "p", .user = "x", .task = AiTask::SUMMARY});
              }).code,
              ErrorCode::CONSENT_REQUIRED);
    EXPECT_TRUE(server.requests().empty());
}

}
