#include "app/contracts.h"
#include "core/files.h"

#include <gtest/gtest.h>

namespace vellamor::app
{

TEST(Contracts, PageHasTheTypesOfTheBackend)
{
    EXPECT_TRUE(read_file("ui/src/api/contracts.ts") == page_contracts())
        << "ui/src/api/contracts.ts is old: run ./dev build";
}

}
