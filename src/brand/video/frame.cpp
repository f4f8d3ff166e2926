#include "brand/video/frame.h"

#include "brand/kit/derivation.h"
#include "core/finally.h"
#include "core/fonts.h"
#include "core/hash.h"
#include "core/id.h"
#include "core/process/ffmpeg.h"

#include <fcntl.h>
#include <fmt/format.h>

namespace vellamor::brand
{

namespace
{

constexpr std::string_view FONTS = "fuentes";
constexpr std::string_view SCRIPT = "textos.ass";
constexpr std::string_view PICTURE = "salida.png";

void require_ffmpeg()
{
    try {
        ffmpeg_path();
    } catch (const AppError& failure) {
        throw AppError(ErrorCode::EXTERNAL_TOOL,
                       "No se puede generar el fotograma real: FFmpeg no está disponible.")
            .with_detail(failure.message)
            .with_recovery(
                "La vista previa aproximada sigue funcionando. Instala FFmpeg para ver el resultado "
                "exacto.");
    }
}

// Begins the names of the frames of an aspect.
std::string begin_of(AspectPreset aspect)
{
    constexpr std::string_view LABELS[] = {"9x16", "1x1", "4x5", "16x9"};
    return fmt::format("fotograma-{}-", entry_of(LABELS, aspect));
}

// Another font may have the name of one before it.
std::string hash_of(AppContext& context, const std::string& script)
{
    Sha256 hash;
    hash.add(script);
    for (const ImportedFont& font : list_fonts(context))
        hash.add(font.id);
    return hash.digest().substr(0, 16);
}

void draw(AppContext& context, const VideoFrameLayout& sample, const std::filesystem::path& folder)
{
    FileHandle(folder / SCRIPT, O_WRONLY | O_CREAT | O_TRUNC).write(sample.script);
    auto environment = write_fonts(context.paths, folder / FONTS);
    run_ffmpeg(
        {.arguments = {"-y", "-f", "lavfi", "-i",
                       // An end outside the picture would be replaced by one taken at random.
                       fmt::format("gradients=s={}x{}:c0=0x9AA3AD:c1=0x3F464F:x0=0:y0=0:x1={}:y1={}:d=1:r=1",
                                   sample.width, sample.height, sample.width - 1, sample.height - 1),
                       "-vf",
                       fmt::format("subtitles={}:fontsdir={},scale={}:{}", SCRIPT, FONTS, sample.width / 2,
                                   sample.height / 2),
                       "-frames:v", "1", "-update", "1", std::string(PICTURE)},
         .folder = folder,
         .environment = std::move(environment),
         .job = JobHandle(context.closing)});
}

void remove_older(const std::filesystem::path& folder, const std::string& begin,
                  const std::filesystem::path& kept)
{
    std::error_code ignored;
    std::vector<std::filesystem::path> older;
    for (const auto& entry : std::filesystem::directory_iterator(folder, ignored))
        if (entry.path().filename().string().starts_with(begin) && entry.path() != kept)
            older.push_back(entry.path());
    for (const auto& file : older)
        std::filesystem::remove(file, ignored);
}

}

VideoFrameImage video_frame(AppContext& context, const FrameArgs& args)
{
    require_ffmpeg();
    const BrandKit kit = checked(args.kit);
    const VisualIdentity look = look_of(kit, fonts_of(context, kit.typography), {}, {});
    const VideoFrameLayout sample = sample_frame(args.aspect, look, kit.public_name, kit.tagline);
    const std::filesystem::path folder = context.paths.root / "marca";
    const std::string begin = begin_of(args.aspect);
    const std::filesystem::path place =
        folder / fmt::format("{}{}.png", begin, hash_of(context, sample.script));
    std::error_code missing;
    if (const auto size = std::filesystem::file_size(place, missing); missing || size == 0) {
        const std::filesystem::path work = folder / fmt::format("{}{}", FRAME_IN_WORK, new_id());
        const Finally tidy_up([&] {
            std::error_code ignored;
            std::filesystem::remove_all(work, ignored);
        });
        std::filesystem::create_directories(work);
        draw(context, sample, work);
        std::filesystem::rename(work / PICTURE, place);
        remove_older(folder, begin, place);
    }
    return {.path = place, .width = sample.width / 2, .height = sample.height / 2, .aspect = args.aspect};
}

}
