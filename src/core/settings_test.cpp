#include "core/settings.h"

#include "core/context_fixture.h"
#include "core/records/egress.h"

namespace vellamor::settings
{

using SettingsTest = ContextFixture;

TEST_F(SettingsTest, ValuesComeBackInTheirType)
{
    EXPECT_EQ(get_raw(context, "a"), std::nullopt);
    EXPECT_EQ(get_or_default<std::vector<std::string>>(context, "a", {"x"}), std::vector<std::string>{"x"});
    using Hosts = std::vector<std::pair<std::string, EgressCategory>>;
    const Hosts hosts = {{"a.es", EgressCategory::AI_TEXT}};
    set(context, "a", false);
    set(context, "a", hosts);
    set(context, "A", false);
    EXPECT_EQ(get<Hosts>(context, "a"), hosts);
    EXPECT_EQ(get_raw(context, "a"), parse_json(R"([["a.es","AI_TEXT"]])"));
    EXPECT_EQ(get_or_default(context, "A", true), false);
    remove(context, "a");
    remove(context, "a");
    EXPECT_EQ(get<Hosts>(context, "a"), std::nullopt);
}

TEST_F(SettingsTest, AMalformedValueIsNeverReplacedByTheDefault)
{
    set_raw(context, "a", " \ttrue\n");
    EXPECT_EQ(get_or_default(context, "a", false), true);
    for (const auto* malformed : {"", "true false", "1", "\"true\"", "null"}) {
        set_raw(context, "a", malformed);
        EXPECT_THROW(get_or_default(context, "a", false), JsonError) << malformed;
    }
}

}
