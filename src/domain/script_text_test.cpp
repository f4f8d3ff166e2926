#include "domain/script_text.h"

#include "core/files.h"
#include "core/json.h"

#include <gtest/gtest.h>

namespace vellamor::scripts
{

TEST(ScriptText, TitlesOfTheProgramAreNoPartOfIt)
{
    const Json cases = parse_json(read_file("src/domain/scene_titles.json"));
    for (const Json& one : cases.as_array())
        EXPECT_EQ(is_own_title(one.at("title").as_string()), one.at("is_own").as_bool()) << one;
    const Script script{.scenes = {{.title = "Gancho", .blocks = {{.text = " Toma esto. "}, {.text = " "}}},
                                   {.title = "No la tomes si:",
                                    .blocks = {{.kind = ScriptBlockKind::NOTE, .text = "Despacio"},
                                               {.text = "estás embarazada"}}},
                                   {.title = "Contraindicado con claritromicina"}}};
    EXPECT_EQ(text_with_titles(script),
              "Toma esto.\n\nNo la tomes si:\n\nestás embarazada\n\nContraindicado con claritromicina");
}

}
