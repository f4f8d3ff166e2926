#include "app/backend.h"
#include "core/bench.h"
#include "core/egress/test_server_fixture.h"
#include "core/temporary_folder.h"
#include "domain/services/ai_gateway.h"
#include "domain/services/text_scanner.h"

namespace vellamor::app
{

namespace
{

constexpr std::string_view SENTENCE =
    "El asma es una enfermedad de los bronquios que se controla bien con el tratamiento adecuado, y por eso "
    "conviene revisar la técnica de inhalación en cada consulta. ";

AiRequest request_of(std::size_t words)
{
    AiRequest request{.project_id = "p", .task = AiTask::SUMMARY};
    for (std::size_t count = 0; count < words; count += 26)
        request.user += SENTENCE;
    return request;
}

const Bench ai_bench("AI: a text of 2,000 words, prepared and sent", [] {
    const std::string reply = R"({"choices": [{"finish_reason": "stop", "message": {"content": "OK"}}]})";
    const TestServer service([&](const TestServer::Request&) {
        std::this_thread::sleep_for(std::chrono::seconds(1));
        return TestServer::Reply{.body = reply};
    });
    const TemporaryFolder folder;
    Backend backend(
        {.data_dir = folder.path(), .secrets = std::make_shared<MemoryStore>(), .allow_loopback = true});
    const auto call = [&](std::string_view method, const auto& args) {
        return backend.router.dispatch(backend.context, method, parse_json(to_json(args)));
    };
    call("ai.provider_save", ProviderSaveArgs{.id = "vellamor",
                                              .label = "Vellamor Cloud",
                                              .base_url = service.url(),
                                              .model = "balanced",
                                              .enabled = true,
                                              .tasks = {AiTask::SUMMARY}});
    call("ai.key_set", KeySetArgs{"vellamor", "una-clave"});

    const auto gateway = backend.context.services.find<AiGateway>();
    const auto scanner = backend.context.services.find<TextScanner>();
    const AiRequest request = request_of(2000);
    compare(
        "preparing it, beside the scan alone", [&] { gateway->prepare(request); },
        [&] {
            scanner->scan({"ai_request", "1"}, request.user);
        },
        1.3, 30);

    call("ai.authorize", AuthorizeArgs{gateway->prepare(request).token, ConsentScope::PROJECT});
    std::vector<std::string> tokens(10);
    std::ranges::generate(tokens, [&] { return gateway->prepare(request).token; });
    HttpClient client;
    const auto send = [&] {
        gateway->execute(tokens.back());
        tokens.pop_back();
    };
    const auto send_bare = [&] {
        client.exchange({.method = "POST",
                         .url = service.url("/v1/chat/completions"),
                         .body = request.user,
                         .on_head = [](const EgressResponse&) { return nullptr; }});
    };
    compare("sending it, beside the bare client; the service takes a second", send, send_bare, 1.05, 5);
});

}

}
