#include "core/bench.h"
#include "core/id.h"
#include "core/store/store.h"
#include "core/temporary_folder.h"
#include "domain/records/scripts.h"
#include "domain/spanish/figures/figures.h"
#include "evidence/claims/runs.h"
#include "evidence/sources/declared.h"
#include "evidence/sources/rules.h"

#include <random>

namespace vellamor::evidence
{

namespace
{

// Sentences of words that somebody could have written, some with numbers and some with a null result.
class MadeUpText
{
public:
    std::string sentence(std::size_t length)
    {
        std::string sentence;
        for (std::size_t count = 0; count < length; ++count)
            sentence += fmt::format("{}{}", count == 0 ? "" : " ", word());
        return sentence;
    }

    std::string paper(std::size_t sentences)
    {
        std::string paper;
        for (std::size_t count = 0; count < sentences; ++count)
            paper +=
                fmt::format("{} {} ({}.{}%) {}. ", sentence(9), count % 40 == 0 ? "did not differ" : "was",
                            random() % 100, random() % 100, sentence(9));
        return paper;
    }

private:
    std::string word()
    {
        constexpr std::string_view SYLLABLES[] = {"ca",  "men", "ti", "ro",  "ple",
                                                  "sar", "lo",  "du", "nia", "vel"};
        std::string word;
        const std::size_t length = 1 + random() % 4;
        for (std::size_t count = 0; count < length; ++count)
            word += SYLLABLES[random() % std::size(SYLLABLES)];
        return word;
    }

    std::mt19937 random;
};

const Bench running("claims: a search that finds nothing new", [] {
    const TemporaryFolder folder;
    AppContext context({.data_dir = folder.path(), .secrets = std::make_shared<MemoryStore>()});
    MadeUpText text;
    std::vector<std::string> papers;
    ScriptBlock block = {.id = new_id(), .kind = ScriptBlockKind::FREE};
    for (int count = 0; count < 10; ++count) {
        SourceRecord source = new_source(SourceProvider::PUBMED);
        source.title = text.sentence(12);
        source.abstract_text = text.paper(12);
        source.validation_status = SourceValidationStatus::VALIDATED;
        store::save(context, source);
        papers.push_back(text.paper(1500));
        set_fulltext(context, {.source_id = source.id, .text = papers.back(), .origin = "Biblioteca"});
        block.source_ids.push_back(source.id);
    }
    for (int count = 0; count < 300; ++count)
        block.text += fmt::format("{} reduce el riesgo un {} %.\n", text.sentence(12), count % 100);
    const Script script = {
        .id = new_id(), .title = "Charla", .scenes = {{.id = new_id(), .blocks = {block}}}};
    store::save(context, script);

    const auto search = [&] {
        return context.database.write(
            [&](Transaction& transaction) { return update_claims(context, transaction, script.id); });
    };
    report("claims", static_cast<double>(search().size()), "");
    compare(
        "300 claims that cite ten long papers, beside reading the numbers of these papers once", search,
        [&] {
            for (const std::string& paper : papers)
                find_figures(paper, true);
        },
        50);
});

}

}
