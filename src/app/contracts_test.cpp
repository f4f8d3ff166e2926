#include "app/components.h"
#include "core/files.h"
#include "core/temporary_folder.h"

#include <gtest/gtest.h>

namespace vellamor
{

TEST(Contracts, PageHasTheTypesOfTheBackend)
{
    const TemporaryFolder folder;
    AppContext context({.data_dir = folder.path()});
    Router router;
    register_components(context, router);
    EXPECT_TRUE(read_file(CONTRACTS_FILE) == router.contracts())
        << "ui/src/api/contracts.ts is old: run ./dev build";
}

}
