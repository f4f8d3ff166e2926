// Writes ui/src/api/contracts.ts: what the page may call, and with what.
#include "app/components.h"
#include "core/files.h"
#include "core/temporary_folder.h"

int main(int count, char** arguments)
{
    using namespace vellamor;
    const TemporaryFolder folder;
    AppContext context({.data_dir = folder.path()});
    Router router;
    register_components(context, router);
    const std::string text = router.contracts();
    const std::filesystem::path target = arguments[count - 1];
    if (!std::filesystem::exists(target) || read_file(target) != text)
        write_file_atomic(target, text);
}
