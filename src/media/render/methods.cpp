#include "media/render/methods.h"

#include "core/id.h"
#include "domain/time_ranges.h"
#include "domain/timeline/edits.h"
#include "media/edls/validation.h"
#include "media/render/render.h"
#include "media/sessions/session_media.h"
#include "media/sessions/turns.h"

namespace vellamor::media
{

namespace
{

// The list is the one on the screen, saved or not.
struct PreviewArgs {
    EditDecisionList edl;
    TimeRange range;
};
RECORD(PreviewArgs, edl, range)

struct RenderedPreview {
    std::string path;
    double duration_ms = 0;
    std::uint32_t width = 0;
    std::uint32_t height = 0;
};
RECORD(RenderedPreview, path, duration_ms, width, height)

constexpr JobKind<PreviewArgs, RenderedPreview> PREVIEW = {"media.preview", JobClass::HEAVY};

constexpr std::int64_t SHORTEST_NS = 200'000'000;
constexpr std::int64_t LONGEST_NS = 30'000'000'000;

Job start_preview(AppContext& context, const PreviewArgs& args)
{
    const TimeRange range = ranges::shared(args.range, {0, args.edl.duration_ns});
    if (ranges::length(range) < SHORTEST_NS || ranges::length(range) > LONGEST_NS)
        throw AppError::invalid_input("La vista exacta admite tramos de entre 0,2 y 30 segundos.");
    const SessionMedia media = open_session_media(context, args.edl.session_id);
    check_list(args.edl, media.session);
    return context.jobs.enqueue(PREVIEW,
                                {.title = "Vista exacta de un tramo · " + args.edl.title,
                                 .project_id = media.session.project_id,
                                 .subject = "preview:" + as_path_part(args.edl.id)},
                                {args.edl, range});
}

std::uint32_t half(std::uint32_t side)
{
    return std::max(side / 2, 16U) & ~1U;
}

// Those of one recording take turns, so that what a killed program has left there can go.
RenderedPreview render_preview(AppContext& context, const JobHandle& job, const PreviewArgs& args,
                               Turns& turns)
{
    const SessionMedia media = open_session_media(context, args.edl.session_id);
    const Turns::Turn turn(turns, media.proxies_dir, job.token);
    const EditDecisionList part = timeline::part_of(args.edl, args.range);
    const ExportSettings settings = {.aspect = part.aspect,
                                     .width = half(part.width),
                                     .height = half(part.height),
                                     .fps = part.fps,
                                     .crf = 28,
                                     .audio_kbps = 128,
                                     .audio_sample_rate = 48'000,
                                     .burn_subtitles = true};
    const WorkFolder work(media.proxies_dir, "previa-exacta");
    const std::string name = fmt::format("previa-exacta-{}.mp4", as_path_part(part.id));
    render_list(context, job, part, settings, work.path / name, "ultrafast");
    std::filesystem::rename(work.path / name, media.proxies_dir / name);
    return {media.proxies_dir / name, static_cast<double>(part.duration_ns) / 1e6, settings.width,
            settings.height};
}

}

void register_render_methods(AppContext& context, Router& router)
{
    context.jobs.add(PREVIEW, [turns = std::make_shared<Turns>()](AppContext& context, const JobHandle& job,
                                                                  const PreviewArgs& args) {
        return render_preview(context, job, args, *turns);
    });
    router.add("media.preview_render", start_preview);
}

}
