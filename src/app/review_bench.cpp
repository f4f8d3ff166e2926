#include "app/backend.h"
#include "core/bench.h"
#include "core/store/store.h"
#include "core/temporary_folder.h"
#include "domain/projects.h"
#include "domain/records/edls.h"
#include "domain/records/scripts.h"
#include "domain/records/sources.h"
#include "domain/spanish/spoken/transcript_fixture.h"
#include "domain/timeline/edits.h"

#include <ctime>

namespace vellamor::app
{

namespace
{

constexpr int CLAIMS = 300;
constexpr std::int64_t HOUR = 3'600'000'000'000;

// As its author has read it out, with its subtitles.
void save_talk(AppContext& context)
{
    std::vector<std::string> sources;
    for (int count = 0; count < 10; ++count) {
        SourceRecord source = {.id = fmt::format("fuente-{}", count), .title = "Sal y presión arterial"};
        for (int sentence = 0; sentence < 30; ++sentence)
            source.abstract_text =
                source.abstract_text.value_or("") +
                fmt::format("Blood pressure decreased {} mm Hg (95% CI 1.2 to 4.4). ", sentence);
        source.validation_status = SourceValidationStatus::VALIDATED;
        store::save(context, source);
        sources.push_back(source.id);
    }
    Script script = {.id = "g", .title = "Sal", .scenes = {{}}};
    std::vector<std::string> sentences;
    for (int count = 0; count < CLAIMS; ++count) {
        sentences.push_back(fmt::format("Quien come menos sal baja la presión arterial {} mm Hg en {} meses.",
                                        count % 40, count));
        sentences.emplace_back("Os cuento despacio qué quiere decir eso.");
        script.scenes[0].blocks.push_back(
            {.text = fmt::format("{} {}", sentences.end()[-2], sentences.back()),
             .source_ids = {sources[count % sources.size()]}});
    }
    store::save(context, script);
    const TimecodedTranscript transcript = transcript_of(sentences);
    store::save(context, transcript);
    EditDecisionList edl = {.id = "e", .piece_id = "p", .session_id = "s", .duration_ns = HOUR};
    for (const EdlTrackKind kind : {EdlTrackKind::VIDEO, EdlTrackKind::AUDIO})
        edl.tracks.push_back(
            {.kind = kind,
             .items = {timeline::new_item(
                 {0, HOUR}, MediaItem{.session_id = "s", .track_id = "c", .source = {0, HOUR}})}});
    EdlTrack& subtitles = edl.tracks.emplace_back(EdlTrack{.kind = EdlTrackKind::SUBTITLES});
    for (const TranscriptSegment& segment : transcript.segments)
        subtitles.items.push_back(
            timeline::new_item({segment.start_ns, segment.end_ns}, SubtitleItem{.text = segment.text}));
    store::save(context, edl);
    store::save(context, ContentPiece{.id = "p",
                                      .project_id = projects::default_project(context).id,
                                      .kind = PieceKind::LONG_VIDEO_HORIZONTAL,
                                      .title = "Sal",
                                      .script_id = "g",
                                      .session_id = "s",
                                      .edl_id = "e"});
}

const Bench review_bench("review: an hour's talk with 300 claims, in which nothing has changed", [] {
    const TemporaryFolder folder;
    Backend backend({.data_dir = folder.path(), .secrets = std::make_shared<MemoryStore>()});
    save_talk(backend.context);
    const auto call = [&](std::string_view method) {
        return backend.router.dispatch(backend.context, method, {{"piece_id", "p"}});
    };
    const auto begin = std::chrono::steady_clock::now();
    const Json review = parse_json(call("evidence.review_piece"));
    report("the first, which finds them",
           std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - begin).count(), "ms");
    report("claims", static_cast<double>(review.at("claims").as_array().size()), "");
    auto events = backend.context.events.subscribe();
    // The watch looks at what was saved just now.
    while (events.next({}, std::chrono::seconds(2)))
        ;
    const auto written = [&] {
        return std::filesystem::last_write_time(folder.path() / "vellamor.sqlite-wal");
    };
    const auto before = written();
    call("evidence.review_piece");
    report("reviews that write", written() == before ? 0 : 1, "");
    compare(
        "beside the run over its claims alone", [&] { call("evidence.review_piece"); },
        [&] { call("evidence.claims_extract"); }, 1.5);
});

// Each is cited by a script of its own, and all of them change at once, as after a check.
double seconds_after_all_change(int count)
{
    const TemporaryFolder folder;
    Backend backend({.data_dir = folder.path(), .secrets = std::make_shared<MemoryStore>()});
    AppContext& context = backend.context;
    auto events = context.events.subscribe();
    const auto settle = [&] {
        while (events.next({}, std::chrono::seconds(1)))
            ;
    };
    const auto change_all = [&](std::uint32_t version) {
        context.database.write([&](Transaction& transaction) {
            for (int number = 0; number < count; ++number) {
                const std::string id = fmt::format("fuente-{}", number);
                if (version == 1)
                    store::save(
                        context, transaction,
                        Script{.id = "guion-" + id,
                               .title = "Sal",
                               .scenes = {{.blocks = {{.id = "b", .text = "Hola.", .source_ids = {id}}}}}});
                store::save(context, transaction,
                            SourceRecord{.id = id, .title = "Sal y presión arterial", .version = version});
            }
        });
    };
    change_all(1);
    settle();
    const std::clock_t before = std::clock();
    change_all(2);
    settle();
    return static_cast<double>(std::clock() - before) / CLOCKS_PER_SEC;
}

const Bench many_sources_bench("review: all sources change at once", [] {
    const double few = seconds_after_all_change(1'000);
    report("processor for 1,000", few, "s");
    report("processor for 4,000, beside that", seconds_after_all_change(4'000) / few, "times");
});

}

}
