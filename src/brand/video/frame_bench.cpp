#include "brand/kit/derivation.h"
#include "brand/video/frame.h"
#include "core/bench.h"
#include "core/fonts.h"
#include "core/process/ffmpeg.h"
#include "core/temporary_folder.h"

#include <fmt/format.h>

namespace vellamor::brand
{

namespace
{

const Bench drawing("The real frame of a video, beside ffmpeg alone", [] {
    const TemporaryFolder folder;
    AppContext context({.data_dir = folder.path() / "data", .secrets = std::make_shared<MemoryStore>()});
    BrandKit kit = brand_state(context).kit;
    write_fonts(context.paths, folder.path() / "fuentes");
    write_file_atomic(folder.path() / "textos.ass", derive(context, kit).video[0].script);
    int count = 0;
    compare(
        "draw",
        [&] {
            // One that was drawn before would only be looked up.
            kit.tagline = fmt::format("{}", ++count);
            video_frame(context, {kit, AspectPreset::HORIZONTAL16X9});
        },
        [&] {
            run_tool(
                {.program = ffmpeg_path(),
                 .arguments = {"-nostdin", "-loglevel", "error", "-y", "-f", "lavfi", "-i",
                               "gradients=s=1920x1080:c0=0x9AA3AD:c1=0x3F464F:x0=0:y0=0:x1=1919:y1=1079:d="
                               "1:r=1",
                               "-vf", "subtitles=textos.ass:fontsdir=fuentes,scale=960:540", "-frames:v", "1",
                               "-update", "1", "salida.png"},
                 .folder = folder.path()});
        },
        1.1, 10);
});

}

}
