#include "privacy/text_search.h"

#include "core/context_fixture.h"

namespace vellamor::privacy
{

class TextSearchTest : public ContextFixture
{
protected:
    // How many findings there are then, and whether the text was searched for that.
    std::pair<std::size_t, bool> keep(std::string_view text)
    {
        asked = 0;
        search.keep_findings(SCRIPT, text);
        return {list_findings(context, {}).size(), asked > 1};
    }

    const ScanSubject SCRIPT = {"script", "1"};
    std::vector<std::string> own_names;
    int asked = 0;
    TextSearch search{context,
                      std::make_shared<Scanner>(
                          std::make_shared<ResolutionMemory>("salt", std::vector<RememberedDecision>()),
                          [this] {
                              ++asked;
                              return own_names;
                          }),
                      {}};
};

TEST_F(TextSearchTest, SearchesAgainOnlyWhatMayHaveChanged)
{
    using Found = std::pair<std::size_t, bool>;
    const std::string patient = "DNI 12345678Z";
    EXPECT_EQ(keep(patient), Found(1, true));
    EXPECT_EQ(keep(patient), Found(1, false));
    // What somebody is typing, and hasn't saved.
    search.scan({SCRIPT.type, SCRIPT.id, "Nadie", true});
    EXPECT_EQ(keep(patient), Found(1, true));
    search.scan({SCRIPT.type, SCRIPT.id, "Nadie", false});
    search.scan({"deck", SCRIPT.id, "Nadie", true});
    EXPECT_EQ(keep(patient), Found(1, false));
    own_names = {"Ana Gil"};
    EXPECT_EQ(keep(patient), Found(1, true));
    context.stored_data_replaced();
    EXPECT_EQ(keep(patient), Found(1, true));
    EXPECT_EQ(keep(""), Found(0, true));
}

}
