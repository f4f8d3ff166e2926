#include "app/backend.h"
#include "core/bench.h"
#include "core/temporary_folder.h"
#include "domain/services/text_scanner.h"

#include <fmt/format.h>

namespace vellamor::app
{

namespace
{

std::string long_text(int paragraphs)
{
    std::string text;
    for (int count = 0; count < paragraphs; ++count)
        text += fmt::format(
            "Quien come menos de {} gramos de sal al día suele tener la tensión más baja, y eso se "
            "nota sobre todo en las personas mayores. Aun así, conviene medirla en casa varias "
            "veces antes de cambiar el tratamiento por cuenta propia.\n\n",
            count);
    return text;
}

const Bench analysis("scripts: 10,000 words, analysed for the panel beside the sheet", [] {
    const std::string text = long_text(250);
    const TemporaryFolder folder;
    Backend backend({.data_dir = folder.path(), .secrets = std::make_shared<MemoryStore>()});
    const auto scanner = backend.context.services.find<TextScanner>();
    const Json args = {{"text", text}, {"audience", "GENERAL_PUBLIC"}};
    compare(
        "beside its scan for patient data",
        [&] { backend.router.dispatch(backend.context, "editorial.analyze_text", args); },
        [&] {
            scanner->scan({"script", "1"}, text);
        },
        3);
});

const Bench memory("scripts: 2,000 words, analysed with 300 expressions and 5,000 decisions remembered", [] {
    const TemporaryFolder folder;
    Backend backend({.data_dir = folder.path(), .secrets = std::make_shared<MemoryStore>()});
    const auto call = [&](std::string_view method, const Json& args) {
        backend.router.dispatch(backend.context, method, args);
    };
    const Json args = {{"text", long_text(50)}, {"audience", "GENERAL_PUBLIC"}};
    for (int count = 0; count < 300; ++count)
        call("editorial.memory_save", {{"kind", count % 2 == 0 ? "FORBIDDEN_PHRASE" : "TERM"},
                                       {"key", fmt::format("expresión número {}", count)}});
    for (int count = 0; count < 5000; ++count)
        call("editorial.memory_save",
             {{"kind", "REJECTED_CHANGE"}, {"key", fmt::format("Propuesta número {}", count)}});
    const auto analyse = [&](bool with_memory) {
        return [&, with_memory] {
            call("editorial.memory_set_enabled", {{"enabled", with_memory}});
            call("editorial.analyze_text", args);
        };
    };
    compare("beside the same text with the memory switched off", analyse(true), analyse(false), 3);
});

}

}
