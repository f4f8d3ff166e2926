#include "analysis/clips/clip_proposals.h"
#include "core/bench.h"
#include "core/json.h"
#include "domain/spanish/spoken/transcript_fixture.h"

namespace vellamor::analysis
{

namespace
{

const Bench proposing("clips: proposals for a talk of three hours, beside reading its transcript", [] {
    const std::vector<std::string> sentences = {
        "La gripe no es un catarro fuerte, aunque se parezca mucho al principio.",
        "El riesgo de ingreso baja un 40 % en las personas mayores que se vacunan.",
        "Si tienes fiebre durante más de tres días, consulta a tu médica.",
        "Pero no todos los casos necesitan un antibiótico, ni siquiera los graves."};
    std::vector<std::string> said;
    // Half a second for each word and each pause.
    for (std::size_t words = 0; words < 21'600; words += 14)
        said.push_back(fmt::format("{} {}", sentences[said.size() % sentences.size()], said.size()));
    const TimecodedTranscript transcript = transcript_of(said);
    const std::string text = to_json(transcript);
    compare(
        "propose", [&] { propose_clips(transcript, {}); }, [&] { from_json<TimecodedTranscript>(text); }, 40);
});

}

}
