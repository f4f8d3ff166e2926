// Writes what the page may call to the file that it is given.
#include "app/contracts.h"
#include "core/files.h"

int main(int count, char** arguments)
{
    using namespace vellamor;
    const std::string text = app::page_contracts();
    const std::filesystem::path target = arguments[count - 1];
    if (!std::filesystem::exists(target) || read_file(target) != text)
        write_file_atomic(target, text);
}
