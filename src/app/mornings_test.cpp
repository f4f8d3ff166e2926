#include "app/backend.h"
#include "core/json.h"
#include "core/settings.h"
#include "core/temporary_folder.h"
#include "domain/services/literature_fixture.h"

#include <gtest/gtest.h>

#include <thread>

namespace vellamor::app
{

namespace
{

using enum SourceProvider;

// Somebody who looks at the news each morning, as the page does.
class Mornings : public testing::Test
{
protected:
    Mornings()
    {
        settings::set(context, "evidence.endpoints", literature.addresses());
        call("library.focus_area_save",
             {{"label", "asma"}, {"keywords", boost::json::array{"asthma"}}, {"include_guidelines", false}});
    }

    Json call(std::string_view method, const Json& arguments)
    {
        return parse_json(backend.router.dispatch(context, method, arguments));
    }

    void publish(int number)
    {
        const std::string id = std::to_string(number);
        literature.add({.title = "Asthma trial " + id,
                        .doi = "10.1000/" + id,
                        .pmid = id,
                        .openalex_id = number % 3 == 0 ? "W" + id : ""});
    }

    void retract(int number)
    {
        const std::string id = std::to_string(number);
        literature.add({.title = "Asthma trial " + id,
                        .doi = "10.1000/" + id,
                        .pmid = id,
                        .openalex_id = "W" + id,
                        .is_retracted = true});
    }

    void search()
    {
        context.clock.advance(std::chrono::hours(12));
        Json job = call("library.novelties_refresh", {{"force", true}});
        while (job.at("state") == "QUEUED" || job.at("state") == "RUNNING") {
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
            job = call("jobs.get", {{"id", job.at("id")}});
        }
    }

    // Counts what is marked as new, and leaves with all of it seen.
    void look()
    {
        const Json view = call("library.novelties", boost::json::object());
        const std::string seen_until(view.at("seen_until").as_string());
        std::string latest;
        std::size_t fresh = 0;
        for (const Json& item : view.at("articles").as_array()) {
            const std::string found(item.at("first_seen_at").as_string());
            latest = std::max(latest, found);
            if (found > seen_until) {
                ++times_new[std::string(item.at("title").as_string())];
                ++fresh;
            }
        }
        EXPECT_EQ(call("library.novelties_summary", boost::json::object()).at("unseen"), fresh);
        call("library.novelties_seen", {{"until", latest}});
    }

    std::vector<std::string> retracted()
    {
        std::vector<std::string> titles;
        const Json view = call("library.novelties", boost::json::object());
        for (const Json& item : view.at("articles").as_array())
            for (const Json& notice : item.at("notices").as_array())
                if (notice == "RETRACTED")
                    titles.emplace_back(item.at("title").as_string());
        std::ranges::sort(titles);
        return titles;
    }

    Literature literature;
    const TemporaryFolder folder;
    Backend backend{
        {.data_dir = folder.path(), .secrets = std::make_shared<MemoryStore>(), .allow_loopback = true}};
    AppContext& context = backend.context;
    std::map<std::string, int> times_new;
};

}

TEST_F(Mornings, EachArticleIsNewOnceAndNoneLosesItsWarning)
{
    constexpr int OLD = 110;
    int published = 0;
    const auto publish_more = [&](int count) {
        for (int number = 0; number < count; ++number)
            publish(++published);
    };
    const std::vector<std::string> withdrawn = {"Asthma trial 108", "Asthma trial 3"};
    publish_more(OLD);
    search();
    look();
    for (int day = 1; day <= 7; ++day) {
        publish_more(2);
        literature.set(PUBMED, {.status = day == 3 ? 400 : 200, .delay_ms = day == 2 ? 300 : 0});
        literature.set(OPENALEX, {.status = day == 4 ? 400 : 200});
        if (day == 5) {
            // One that was new long ago, and one that nobody has been told of yet.
            retract(108);
            retract(3);
        }
        search();
        search();
        look();
        // Whoever comes back in the same hour finds nothing new.
        look();
    }
    EXPECT_EQ(times_new.size(), published);
    for (const auto& [title, times] : times_new)
        EXPECT_EQ(times, 1) << title;
    EXPECT_EQ(retracted(), withdrawn);
    // What one service tells isn't forgotten when the other tells of the article without it.
    literature.set(PUBMED, {.status = 400});
    search();
    EXPECT_EQ(retracted(), withdrawn);
}

}
