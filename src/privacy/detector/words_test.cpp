#include "privacy/detector/words.h"

#include <gtest/gtest.h>

namespace vellamor::privacy
{

TEST(Words, StoredFingerprintsFindTheirLettersAgain)
{
    EXPECT_EQ(plain_latin("¿COVID-19, año 2.0?"), "¿covid-19, ano 2.0?");
    EXPECT_EQ(plain_latin("São Tomé"), "são tome");
}

}
