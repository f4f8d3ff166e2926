#include "domain/profiles.h"

#include "core/context_fixture.h"
#include "core/store/store.h"
#include "domain/projects.h"

namespace vellamor::profiles
{

class Profiles : public ContextFixture
{
protected:
    BrandProfile change(const std::function<void(BrandProfile&)>& change)
    {
        return context.database.write(
            [&](Transaction& transaction) { return update(context, transaction, change); });
    }

    std::string refusal(const std::function<void(BrandProfile&)>& wrong)
    {
        return failure_of([&] { change(wrong); }).message;
    }

    bool is_stored() { return !store::list_all<BrandProfile>(context).empty(); }
};

TEST_F(Profiles, WhoHasSaidNothingHasAUsableOneThatIsNotStored)
{
    projects::update_identity(context, "Ana Ruiz", {});
    const BrandProfile profile = current(context);
    EXPECT_EQ(profile.full_name, "Ana Ruiz");
    EXPECT_EQ(profile.identity_id, projects::current_identity(context).id);
    EXPECT_EQ(profile.visual.lower_third_style.text_color, "#101114");
    EXPECT_FALSE(is_stored());
    // It keeps the rules itself.
    EXPECT_EQ(to_json(change([](BrandProfile&) {}).visual), to_json(profile.visual));
    EXPECT_TRUE(is_stored());
}

TEST_F(Profiles, NameIsThatOfTheIdentityToo)
{
    projects::update_identity(context, "Ana", "0000-0002-1825-0097");
    EXPECT_EQ(change([](BrandProfile& profile) { profile.full_name = "  Ana Ruiz "; }).full_name, "Ana Ruiz");
    const Identity identity = projects::current_identity(context);
    EXPECT_EQ(identity.display_name, "Ana Ruiz");
    EXPECT_EQ(identity.orcid_id, "0000-0002-1825-0097");
}

TEST_F(Profiles, MomentOfConsentIsThatOfTheOneThatHolds)
{
    const auto consent = [&](bool given) {
        return change([&](BrandProfile& profile) {
                   profile.name_image_consent = given;
                   profile.name_image_consent_at = "2020-01-01T00:00:00Z";
               })
            .name_image_consent_at;
    };
    EXPECT_FALSE(consent(false));
    const auto first = consent(true);
    ASSERT_TRUE(first);
    EXPECT_GT(*first, "2021");
    EXPECT_EQ(consent(true), first);
    EXPECT_FALSE(consent(false));
    EXPECT_GT(consent(true), first);
}

TEST_F(Profiles, WhatBreaksTheRulesIsNotStored)
{
    EXPECT_EQ(refusal([](BrandProfile& profile) {
                  profile.visual.primary_color = "#FFF";
                  profile.visual.safe_margin_pct = 21;
              }),
              "El color principal debe ser un color hexadecimal del tipo #RRGGBB.");
    EXPECT_EQ(
        refusal([](BrandProfile& profile) { profile.visual.subtitle_style.background_color = "#12345 "; }),
        "El fondo de subtítulos debe ser un color hexadecimal del tipo #RRGGBB.");
    EXPECT_EQ(refusal([](BrandProfile& profile) { profile.visual.safe_margin_pct = 20.5; }),
              "El margen seguro debe estar entre 0 y 20 %.");
    EXPECT_EQ(refusal([](BrandProfile& profile) {
                  profile.affiliations = {
                      {.organization = " "},
                      {.organization = " Hospital Clínico ", .start_year = 2020, .end_year = 2019}};
              }),
              "En «Hospital Clínico», el año de fin es anterior al de inicio.");
    EXPECT_FALSE(is_stored());
}

TEST_F(Profiles, WhatIsOnlyUntidyIsPutRight)
{
    const BrandProfile profile = change([](BrandProfile& changed) {
        changed.voice.formality = 9;
        changed.voice.pace_wpm = 50;
        changed.voice.own_expressions = {" Hola ", "hola", "HOLÁ", "", "adiós", "HÔLA"};
        changed.visual.subtitle_style.size_rel = 0.5;
        changed.affiliations = {{.organization = " "}, {.organization = " Centro de Salud "}};
    });
    EXPECT_EQ(profile.voice.formality, 5);
    EXPECT_EQ(profile.voice.pace_wpm, 80);
    EXPECT_EQ(profile.voice.own_expressions, (std::vector<std::string>{"Hola", "adiós", "HÔLA"}));
    EXPECT_EQ(profile.visual.subtitle_style.size_rel, 0.12);
    ASSERT_EQ(profile.affiliations.size(), 1);
    EXPECT_EQ(profile.affiliations[0].organization, "Centro de Salud");
}

}
