#include "asr/words.h"
#include "core/json.h"

#include <gtest/gtest.h>

#include <cmath>

namespace vellamor::asr
{

TEST(Words, TokensBecomeWords)
{
    const struct {
        std::vector<Token> tokens;
        std::string words;
    } cases[] = {
        {{}, "[]"},
        {{{"[_BEG_]", 1, 0, 0},
          {" Hola", 0.5F, 10, 50},
          {",", 1, 40, 45},
          {"<|es|>", 1, 50, 50},
          {" mundo", 0.25F, 50, 90}},
         R"([{"text":"Hola,","t0_ms":100,"t1_ms":500,"p":0.75},{"text":"mundo","t0_ms":500,"t1_ms":900,"p":0.25}])"},
        // A character spread over two tokens, and a first word without its space.
        {{{"se", 1, 0, 10}, {"\xC3", 1, 10, 10}, {"\xB1", 1, 10, 20}, {"al", 1, 20, 30}},
         R"([{"text":"señal","t0_ms":0,"t1_ms":300,"p":1.0}])"},
        // Never ends before it starts, and blanks are no word.
        {{{" ", 1, 0, 10}, {" [", 1, 30, 20}}, R"([{"text":"[","t0_ms":300,"t1_ms":300,"p":1.0}])"},
        // The desktop program would reject the whole result for a null.
        {{{" a", NAN, 0, 10}}, R"([{"text":"a","t0_ms":0,"t1_ms":100,"p":0.0}])"},
    };

    for (const auto& [tokens, words] : cases)
        EXPECT_EQ(to_json(to_words(tokens)), words);
}

}
