#include "core/bench.h"
#include "core/json.h"
#include "core/store/store.h"
#include "core/temporary_folder.h"
#include "domain/records/claims.h"
#include "domain/spanish/spoken/transcript_fixture.h"
#include "media/assistant/runs.h"
#include "media/edls/creation.h"

#include <random>

namespace vellamor::media
{

namespace
{

// Sentences of a speaker who knows three thousand words.
class Speaker
{
public:
    std::string sentence()
    {
        std::string text = "La";
        for (int count = 0; count < 10; ++count)
            text += " " + (pick(3) == 0 ? std::string("de") : word(pick(3'000)));
        return text + (pick(5) == 0 ? " 25 %." : ".");
    }

private:
    std::size_t pick(std::size_t count)
    {
        return std::uniform_int_distribution<std::size_t>(0, count - 1)(random);
    }

    static std::string word(std::size_t number)
    {
        constexpr std::string_view SYLLABLES[] = {"ca", "lo", "ri",  "men", "ta", "ci",  "du", "per",
                                                  "so", "na", "ble", "gu",  "fi", "tro", "va"};
        std::string text = "p";
        for (std::size_t rest = number + 225; rest > 0; rest /= std::size(SYLLABLES))
            text += SYLLABLES[rest % std::size(SYLLABLES)];
        return text;
    }

    std::mt19937 random{7};
};

const Bench
    proposing("assistant: proposals by rules for a talk of three hours with a hundred claims, beside reading "
              "its transcript",
              [] {
                  constexpr std::int64_t THREE_HOURS = 3 * 3600 * std::int64_t(1'000'000'000);
                  const TemporaryFolder folder;
                  AppContext context({.data_dir = folder.path(), .secrets = std::make_shared<MemoryStore>()});
                  Speaker speaker;
                  std::vector<std::string> said;
                  while (said.size() < 1'800)
                      said.push_back(speaker.sentence());
                  const TimecodedTranscript transcript = transcript_of(said);
                  store::save(context, transcript);
                  store::save(context, RecordingSession{.id = "s",
                                                        .tracks = {{.id = "t",
                                                                    .kind = TrackKind::MICROPHONE,
                                                                    .sample_rate = 48'000,
                                                                    .segments = {{.end_ns = THREE_HOURS}}}}});
                  EdlCreateArgs args = {.session_id = "s", .range = {0, THREE_HOURS}, .title = "Charla"};
                  for (std::size_t sentence = 0; sentence + 1 < said.size(); sentence += 3)
                      args.cuts.push_back(
                          {transcript.segments[sentence].end_ns, transcript.segments[sentence + 1].start_ns});
                  const EditDecisionList edl = create_list(context, args).edl;
                  for (std::size_t claim = 0; claim < 100; ++claim) {
                      const std::string id = fmt::format("{:03}", claim);
                      store::save(context, SourceRecord{.id = id, .title = speaker.sentence()});
                      store::save(context, Claim{.id = id,
                                                 .piece_id = edl.piece_id,
                                                 .text = said[claim * 17],
                                                 .links = {{.source_id = id}}});
                  }
                  const std::string text = to_json(transcript);
                  compare(
                      "propose", [&] { run_assistant_offline(context, {edl.id}); },
                      [&] { from_json<TimecodedTranscript>(text); }, 50);
              });

}

}
