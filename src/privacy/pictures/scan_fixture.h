#pragma once

#include "core/context_fixture.h"
#include "core/process/ffmpeg.h"
#include "core/store/store.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/records/exports.h"
#include "privacy/component.h"
#include "privacy/pictures/export_review.h"

#include <cstdlib>

namespace vellamor::privacy
{

// For tests that search videos.
class Scans : public ContextFixture
{
protected:
    struct Text {
        int x = 0;
        int y = 0;
        std::string text;
        // When it is seen, in seconds.
        double from = 0;
        double to = 1000;
    };

    Scans() { register_component(context, router); }

    ~Scans() override { unsetenv("VELLAMOR_TESSERACT"); }

    // A white screen with a dark title bar and a framed field, and letters as small as those of hospital
    // programs.
    std::filesystem::path video(const std::vector<Text>& texts = {}, const std::string& size = "320x180",
                                double seconds = 2.4)
    {
        std::string filter = "format=yuv420p,drawbox=h=40:color=0x2a5a9a:t=fill,"
                             "drawbox=x=390:y=92:w=300:h=32:color=0x666666:t=3";
        for (const auto& [x, y, words, from, to] : texts)
            filter += fmt::format(",drawtext=font='DejaVu Sans':fontsize=16:fontcolor={}:x={}:y={}:text='{}':"
                                  "enable='between(t,{},{})'",
                                  y < 40 ? "white" : "black", x, y, words, from, to);
        const auto file = context.paths.exports_dir / fmt::format("video-{}.mp4", ++videos);
        std::filesystem::create_directories(file.parent_path());
        run_ffmpeg(
            {.arguments = {"-f", "lavfi", "-i", fmt::format("color=white:s={}:r=25:d={}", size, seconds),
                           "-vf", filter, "-preset", "ultrafast", "-movflags", "+faststart", file}});
        return file;
    }

    // An export of the piece, as it is when a scan is asked for.
    ExportJob exported(const std::filesystem::path& file)
    {
        ExportJob record{.id = fmt::format("export-{}", file.stem().string()),
                         .piece_id = "pieza",
                         .output_file = file,
                         .completed = true,
                         .created_at = now_rfc3339()};
        store::save(context, record);
        return record;
    }

    // Stands in for Tesseract.
    void answer_with(std::string_view script)
    {
        const auto program = folder.path() / fmt::format("tesseract-{}", ++programs);
        write_file_atomic(program, fmt::format("#!/bin/sh\n{}\n", script));
        std::filesystem::permissions(program, std::filesystem::perms::owner_all);
        setenv("VELLAMOR_TESSERACT", program.c_str(), 1);
    }

    // Reads one line in every picture, at the top left.
    void answer_with_line(std::string_view line)
    {
        std::string rows = "1\t1\t0\t0\t0\t0\t0\t0\t2560\t1440\t-1\t\n";
        int left = 100;
        for (const std::string_view word : text::split_white_space(line)) {
            const int width = 20 * static_cast<int>(word.size());
            rows += fmt::format("5\t1\t1\t1\t1\t1\t{}\t100\t{}\t30\t95\t{}\n", left, width, word);
            left += width + 20;
        }
        answer_with(fmt::format("cat > /dev/null; cat <<'END'\n{}END", rows));
    }

    Job scan(const ScanExportArgs& args)
    {
        return ended(call<Job>("privacy.scan_export_start", to_json(args)).id);
    }

    Job ended(const std::string& id)
    {
        return wait_for_job(id, [](const Job& job) { return job.finished_at.has_value(); });
    }

    ExportPrivacyReview review() { return export_review(context, "pieza"); }

private:
    int videos = 0;
    int programs = 0;
};

}
