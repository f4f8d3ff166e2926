#include "domain/timeline/edits.h"
#include "media/assistant/screen_elements.h"
#include "media/assistant/screen_samples.h"

#include <gtest/gtest.h>

namespace vellamor::media
{

namespace
{

constexpr std::int64_t SECOND = 1'000'000'000;
const std::vector<TimeRange> WHOLE = {{0, 10 * SECOND}};

std::vector<double> seconds_of(const std::vector<std::int64_t>& times)
{
    std::vector<double> seconds;
    for (const std::int64_t time : times)
        seconds.push_back(static_cast<double>(time) / 1e9);
    return seconds;
}

std::int64_t at(double seconds)
{
    return std::llround(seconds * 1e9);
}

}

TEST(ScreenSamples, AreTakenAroundClicksAfterChangesAndNowAndThen)
{
    const std::vector<TimeRange> shown = {{10 * SECOND, 35 * SECOND}};
    const std::vector<ScreenClick> clicks = {{"c1", at(10.05), 0, 0}, {"c2", at(20), 0, 0}};
    EXPECT_EQ(seconds_of(sample_times(shown, clicks, {at(14), at(20.5), at(34.9)})),
              (std::vector{10.1, 10.95, 14.3, 19.8, 20.9, 30.0}));
    // 20.8 is too near to 20.9, and what begins at the very end is never seen.
}

TEST(ScreenSamples, OfAPieceWithoutSilencesReachItsEnd)
{
    std::vector<TimeRange> shown;
    for (int stretch = 0; stretch < 60; ++stretch)
        shown.push_back({at(stretch * 2), at(stretch * 2 + 1.5)});
    const auto times = sample_times(shown, {}, {at(61.3)});
    EXPECT_EQ(times.size(), 13U);
    EXPECT_EQ(times.back(), at(110));
    // What changes while nothing is shown is looked at once the piece goes on.
    EXPECT_EQ(std::ranges::count(times, at(62.1)), 1);
}

TEST(ScreenElements, AreTheTextsThatStayInTheirPlace)
{
    const NormRect place = {0.1, 0.1, 0.2, 0.05};
    const NormRect near = {0.11, 0.1, 0.2, 0.05};
    const NormRect below = {0.1, 0.3, 0.2, 0.05};
    const auto elements = merge_elements(
        {{2 * SECOND,
          {{"Guardar  cambios", place, 90, false}, {"x", below, 90, false}, {"borroso", below, 44, false}}},
         {5 * SECOND, {{"GUARDAR CAMBIOS", near, 80, false}, {"Guardar cambios", below, 80, false}}}},
        WHOLE);
    ASSERT_EQ(elements.size(), 2U);
    EXPECT_EQ(elements[0].id, "e1");
    EXPECT_EQ(elements[0].text, "Guardar cambios");
    EXPECT_EQ(elements[0].rect.x, place.x);
    EXPECT_EQ(elements[0].last_seen_ns, 5 * SECOND);
    EXPECT_EQ(elements[1].first_seen_ns, 5 * SECOND);
}

// One frame shows an identity number as it is, others as Tesseract misreads it.
TEST(ScreenElements, ThatMayBeAWronglyReadNumberStayHere)
{
    const NormRect place = {0.2, 0.2, 0.1, 0.03};
    const NormRect whole_row = {0.1, 0.2, 0.3, 0.03};
    const NormRect elsewhere = {0.6, 0.6, 0.1, 0.03};
    const NormRect below = {0.2, 0.3, 0.1, 0.03};
    const auto elements =
        merge_elements({{SECOND, {{"1234S678Z", place, 70, false}, {"Tensión", elsewhere, 90, false}}},
                        // Too unsure to be told of, but sure enough to be careful.
                        {2 * SECOND, {{"12345678Z", place, 40, true}}},
                        // This moment has been cut out.
                        {12 * SECOND, {{"Ana Ruiz", below, 90, true}, {"Abrir", place, 90, false}}},
                        {3 * SECOND,
                         {{"DNI: I2345678Z", whole_row, 90, false},
                          {"Guardar", place, 90, false},
                          {"Ana Rulz", below, 90, false},
                          {"5678Z", place, 90, false}}}},
                       WHOLE);
    std::map<std::string, bool> sensitive;
    for (const ScreenElement& element : elements)
        sensitive[element.text] = element.sensitive;
    EXPECT_EQ(sensitive, (std::map<std::string, bool>{{"1234S678Z", true},
                                                      {"5678Z", true},
                                                      {"Ana Rulz", true},
                                                      {"DNI: I2345678Z", true},
                                                      {"Guardar", false},
                                                      {"Tensión", false}}));
}

TEST(ScreenElements, AreFoundNearAClick)
{
    const std::vector<ScreenElement> elements = {
        {"e1", "Archivo", {0.1, 0.1, 0.1, 0.05}, SECOND, 5 * SECOND, false},
        {"e2", "Editar", {0.3, 0.1, 0.1, 0.05}, SECOND, 5 * SECOND, false}};
    const auto found = [&](double seconds, double x, double y) -> std::string {
        const ScreenElement* element = element_at(elements, {"c1", at(seconds), x, y});
        return element ? element->text : "";
    };
    EXPECT_EQ(found(2, 0.15, 0.12), "Archivo");
    EXPECT_EQ(found(2, 0.26, 0.12), "Editar");
    EXPECT_EQ(found(6.4, 0.35, 0.27), "Editar");
    EXPECT_EQ(found(6.6, 0.35, 0.12), "");
    EXPECT_EQ(found(2, 0.35, 0.4), "");
}

}
