#include "editorial/scripts/transcript_scripts.h"

#include "core/id.h"
#include "core/text.h"
#include "domain/records/sessions.h"
#include "domain/scripts.h"
#include "domain/sessions/timeline.h"
#include "domain/sessions/transcripts.h"
#include "domain/spanish/prose.h"
#include "domain/spanish/spoken/sentences.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <limits>

namespace vellamor::editorial
{

namespace
{

constexpr std::int64_t SECOND = 1'000'000'000;

std::vector<TranscriptSegment> within(const std::vector<TranscriptSegment>& sentences,
                                      const ReuseTranscriptArgs& args)
{
    const std::int64_t from = args.from_ns.value_or(std::numeric_limits<std::int64_t>::min());
    const std::int64_t to = args.to_ns.value_or(std::numeric_limits<std::int64_t>::max());
    std::vector<TranscriptSegment> selected;
    std::ranges::copy_if(sentences, std::back_inserter(selected), [&](const TranscriptSegment& segment) {
        return segment.end_ns > from && segment.start_ns < to;
    });
    return selected;
}

// One block for each paragraph and a scene for every three minutes.
std::vector<Scene> scenes_of(const std::vector<Paragraph>& paragraphs)
{
    constexpr std::int64_t LONGEST_SCENE = 180 * SECOND;
    std::vector<Scene> scenes;
    std::int64_t start = 0;
    for (const Paragraph& paragraph : paragraphs) {
        if (scenes.empty() || paragraph.start_ns - start >= LONGEST_SCENE) {
            scenes.push_back({.id = new_id()});
            start = paragraph.start_ns;
        }
        scenes.back().blocks.push_back(
            {.id = new_id(), .kind = ScriptBlockKind::FREE, .text = paragraph.text, .pause_ms = 0});
        scenes.back().title =
            fmt::format("Tramo {}–{}", sessions::clock_text(start), sessions::clock_text(paragraph.end_ns));
    }
    return scenes;
}

std::string title_of(const ReuseTranscriptArgs& args, const std::optional<RecordingSession>& session)
{
    if (std::string title(text::trim(args.title.value_or(""))); !title.empty())
        return title;
    const bool has_title = session && !text::trim(session->title).empty();
    return fmt::format("Guion a partir de «{}»", has_title ? session->title : "sesión");
}

}

std::vector<Paragraph> paragraphs(const std::vector<TranscriptSegment>& segments)
{
    constexpr std::int64_t LONGEST_PAUSE = 1'200'000'000;
    constexpr std::size_t ENOUGH_WORDS = 70;
    std::vector<Paragraph> found;
    std::size_t words = 0;
    const auto is_complete = [&] {
        return words >= ENOUGH_WORDS &&
               std::ranges::any_of(std::array{".", "?", "!", "…"},
                                   [&](const char* end) { return found.back().text.ends_with(end); });
    };
    for (const TranscriptSegment& segment : segments) {
        const std::string_view said = text::trim(segment.text);
        if (said.empty())
            continue;
        if (!found.empty() && segment.start_ns - found.back().end_ns <= LONGEST_PAUSE && !is_complete()) {
            // "¿vale?" and ", que aparece" may be two of them.
            found.back().text += fmt::format("{}{}", said.find_first_of(",.;:") == 0 ? "" : " ", said);
            words += prose::words(said).size();
        } else {
            found.push_back({.text = std::string(said), .start_ns = segment.start_ns});
            words = prose::words(said).size();
        }
        found.back().end_ns = segment.end_ns;
    }
    return found;
}

ReuseResult reuse_transcript(AppContext& context, const ReuseTranscriptArgs& args)
{
    const auto transcript = sessions::latest_transcript(context.database, args.session_id);
    if (!transcript)
        throw AppError::not_found("transcripción de la sesión")
            .with_recovery(
                "Transcribe la sesión en Montaje antes de reutilizarla. Para hacerlo sin conexión, "
                "descarga un modelo en Ajustes › Transcripción.");
    const auto session = store::find<RecordingSession>(context.database, args.session_id);
    const auto told = sessions::told_in(context.database, *transcript);
    auto found = paragraphs(within(told, args));
    if (found.empty())
        found = paragraphs(within(transcript->segments, args));
    if (found.empty())
        throw AppError::invalid_input("La transcripción no tiene texto en ese tramo.");

    Script script{.project_id = session ? session->project_id : std::nullopt,
                  .title = title_of(args, session),
                  .kind = args.kind.value_or(PieceKind::SCRIPT),
                  .audience = args.audience.value_or(Audience::GENERAL_PUBLIC),
                  .scenes = scenes_of(found)};
    ReuseResult result;
    auto paragraph = found.begin();
    for (const Scene& scene : script.scenes)
        for (const ScriptBlock& block : scene.blocks) {
            result.provenance.push_back(
                {block.id, args.session_id, transcript->id, paragraph->start_ns, paragraph->end_ns});
            ++paragraph;
        }
    result.script = context.database.write([&](Transaction& transaction) {
        scripts::apply_rules(transaction, script);
        const Script stored = scripts::add(context, transaction, script, "Creación desde transcripción",
                                           {.session_id = args.session_id});
        for (const ScriptProvenanceRow& row : result.provenance)
            transaction.execute(
                "INSERT INTO script_provenance (script_id, block_id, session_id, transcript_id, "
                "start_ns, end_ns) VALUES (?, ?, ?, ?, ?, ?)",
                stored.id, row.block_id, row.session_id, row.transcript_id, row.start_ns, row.end_ns);
        return stored;
    });
    result.warnings.push_back(
        fmt::format("Texto literal de la transcripción ({}). La transcripción automática "
                    "puede contener errores: revísala antes de reutilizarla.",
                    transcript->engine));
    if (told.size() < spoken::heard_sentences(transcript->segments).size())
        result.warnings.emplace_back(
            "No se incluye lo que cortaste, ni saludos, pruebas de grabación o despedidas.");
    if (!std::ranges::all_of(transcript->segments, &TranscriptSegment::edited))
        result.warnings.emplace_back("Hay tramos de la transcripción sin revisar a mano.");
    return result;
}

std::vector<ScriptProvenanceRow> script_provenance(AppContext& context, const IdArg& script)
{
    return context.database.query<ScriptProvenanceRow>(
        "SELECT block_id, session_id, transcript_id, start_ns, end_ns FROM script_provenance "
        "WHERE script_id = ? ORDER BY start_ns",
        script.id);
}

}
