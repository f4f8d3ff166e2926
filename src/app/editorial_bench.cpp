#include "app/backend.h"
#include "core/bench.h"
#include "core/temporary_folder.h"
#include "domain/services/text_scanner.h"

#include <fmt/format.h>

namespace vellamor::app
{

namespace
{

const Bench analysis("scripts: 10,000 words, analysed for the panel beside the sheet", [] {
    std::string text;
    for (int count = 0; count < 250; ++count)
        text += fmt::format(
            "Quien come menos de {} gramos de sal al día suele tener la tensión más baja, y eso se "
            "nota sobre todo en las personas mayores. Aun así, conviene medirla en casa varias "
            "veces antes de cambiar el tratamiento por cuenta propia.\n\n",
            count);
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

}

}
