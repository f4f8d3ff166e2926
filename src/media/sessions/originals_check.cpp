#include "media/sessions/originals_check.h"

#include "core/hash.h"
#include "core/process/ffmpeg.h"
#include "core/store/store.h"
#include "core/text.h"
#include "domain/sessions/segment_files.h"
#include "domain/sessions/session_folder.h"
#include "domain/sessions/timeline.h"
#include "media/sessions/clock_drift.h"
#include "media/sessions/session_media.h"
#include "media/sessions/session_state.h"
#include "media/sessions/track_input.h"

#include <fcntl.h>

#include <cmath>
#include <future>

namespace vellamor::media
{

namespace
{

constexpr std::uint32_t TELL_EVERY = 16;

class Check
{
public:
    Check(AppContext& context, const JobHandle& job, SessionMedia media)
        : context(context), job(job), media(std::move(media)), work(this->media.derivados_dir, "ingesta")
    {
        const RecordingSession& session = this->media.session;
        report.session_id = session.id;
        report.duration_ms = static_cast<double>(sessions::media_end_ns(session)) / 1e6;
        for (const Track& track : session.tracks)
            total += track.segments.size();
    }

    IngestReport run()
    {
        // While the files of one track are read through, those of the one before are played, and the last
        // ones measured.
        std::future<void> offsets = std::async(std::launch::async, [this] { measure_offsets(); });
        std::vector<CheckedTrack> tracks;
        for (const Track& track : media.session.tracks)
            tracks.push_back(check(track));
        for (CheckedTrack& track : tracks)
            if (is_whole(track))
                ++report.tracks_ok;
        job.progress(0.9, "Midiendo desfase entre audio y vídeo");
        offsets.get();
        report.passed = report.tracks_ok > 0 && report.segments_hash_mismatch.empty() &&
                        report.segments_missing.empty() && report.segments_unreadable.empty() &&
                        report.segments_short.empty();
        return std::move(report);
    }

private:
    struct CheckedTrack {
        // Without the files that are lost.
        Track readable;
        bool has_whole_files = false;
        // Whether picture and sound can be read to their end; not asked where there are none.
        std::future<bool> plays;
    };

    CheckedTrack check(const Track& track)
    {
        CheckedTrack checked = {.readable = track, .has_whole_files = !track.segments.empty()};
        std::erase_if(checked.readable.segments, [&](const Segment& segment) {
            const Finding finding = check(track, segment);
            checked.has_whole_files = checked.has_whole_files && finding == Finding::WHOLE;
            return finding == Finding::LOST;
        });
        if (track.kind != TrackKind::CLICKS && !checked.readable.segments.empty())
            checked.plays = std::async(std::launch::async, [this, readable = checked.readable] {
                return readable.backend == CaptureBackend::IMPORTED
                           ? length_of(readable, readable.segments.front()) >= least_length(readable)
                           : plays_to_its_end(readable);
            });
        return checked;
    }

    // Whether all of the track is as it was recorded.
    bool is_whole(CheckedTrack& track)
    {
        if (!track.plays.valid() || track.plays.get())
            return track.has_whole_files;
        find_unreadable(track.readable);
        return false;
    }

    enum class Finding { WHOLE, CHANGED, LOST };

    Finding check(const Track& track, const Segment& segment)
    {
        job.check_cancelled();
        const auto path = sessions::file_in_session(media.session, track, segment.file);
        const std::string label = segment_label(track, segment);
        if (++report.segments_checked % TELL_EVERY == 0)
            job.progress(0.8 * report.segments_checked / static_cast<double>(total),
                         "Comprobando integridad de los originales");
        std::error_code error;
        const auto type = std::filesystem::status(path, error).type();
        if (type != std::filesystem::file_type::regular && type != std::filesystem::file_type::none) {
            report.segments_missing.push_back(label);
            return Finding::LOST;
        }
        try {
            const FileHandle file = context.folders.open(path, O_RDONLY | O_NONBLOCK);
            if (segment.sha256.empty() || sha256_file(file, job.token) == text::lower(segment.sha256))
                return Finding::WHOLE;
            report.segments_hash_mismatch.push_back(label);
        } catch (const std::exception&) {
            job.check_cancelled();
            // A bad sector or a missing right: the others can still be used.
            report.segments_unreadable.push_back(label);
            return Finding::LOST;
        }
        if (track.kind == TrackKind::CLICKS || is_readable(track, segment))
            return Finding::CHANGED;
        report.segments_unreadable.push_back(label);
        return Finding::LOST;
    }

    bool is_readable(const Track& track, const Segment& segment)
    {
        Track alone = track;
        alone.segments = {segment};
        return length_of(track, segment) &&
               (track.backend == CaptureBackend::IMPORTED || plays_to_its_end(alone));
    }

    std::optional<double> length_of(const Track& track, const Segment& segment) const
    {
        return sessions::length_by_packets(sessions::file_in_session(media.session, track, segment.file),
                                           job.token);
    }

    // In seconds. Programs differ by a little in how long they say that an imported file is. One that was cut
    // off, or written through a pipe, ends with an error that is none: what comes out of it counts.
    static double least_length(const Track& track)
    {
        const auto range = recorded_range(track);
        const double length = static_cast<double>(range.end_ns - range.start_ns) * 1e-9;
        return length - std::max(1.0, length * 0.01);
    }

    // Only picture and sound: cameras also write time codes, which nothing here can take. Without -xerror a
    // file that can't be opened would pass.
    bool plays_to_its_end(const Track& track) const
    {
        std::vector<std::string> arguments = {"-hide_banner", "-nostdin", "-nostats",
                                              "-loglevel",    "error",    "-xerror"};
        const auto add = [&](std::vector<std::string> more) {
            std::ranges::move(more, std::back_inserter(arguments));
        };
        add(track_input_args(context, media.session, track, recorded_range(track), work.path,
                             as_path_part(track.id) + ".ffconcat"));
        add({"-map", "0:V?", "-map", "0:a?", "-c", "copy", "-f", "null", "-"});
        return run_tool({.program = ffmpeg_path(), .arguments = std::move(arguments), .folder = work.path},
                        {.stop = job.token})
            .succeeded();
    }

    void find_unreadable(const Track& track)
    {
        const std::size_t before = report.segments_unreadable.size();
        for (const Segment& segment : track.segments)
            if (!is_readable(track, segment))
                report.segments_unreadable.push_back(segment_label(track, segment));
        if (report.segments_unreadable.size() > before)
            return;
        if (track.backend == CaptureBackend::IMPORTED)
            report.segments_short.push_back(segment_label(track, track.segments.front()));
        else
            report.segments_unreadable.push_back(track.dir + "/(flujo)");
    }

    template <class Wanted>
    const Track* first_track(Wanted wanted) const
    {
        const auto found = std::ranges::find_if(media.session.tracks, [&](const Track& track) {
            return !track.segments.empty() && wanted(track.kind);
        });
        return found == media.session.tracks.end() ? nullptr : &*found;
    }

    void measure_offsets()
    {
        const Track* video = first_track([](TrackKind kind) { return kind == TrackKind::CAMERA; });
        if (!video)
            video = first_track([](TrackKind kind) { return kind == TrackKind::SCREEN; });
        const Track* audio = first_track(
            [](TrackKind kind) { return kind == TrackKind::MICROPHONE || kind == TrackKind::SYSTEM_AUDIO; });
        if (!video || !audio)
            return;
        const auto milliseconds = [](std::int64_t from, std::int64_t to) {
            return (static_cast<double>(to) - static_cast<double>(from)) / 1e6;
        };
        report.av_offset_start_ms =
            milliseconds(video->segments.front().start_ns, audio->segments.front().start_ns);
        if (const auto drift = track_drift_ms(media.sync, audio->id)) {
            report.av_offset_end_ms =
                *report.av_offset_start_ms + *drift - track_drift_ms(media.sync, video->id).value_or(0);
            return;
        }
        const auto video_end = end_of(*video);
        const auto audio_end = end_of(*audio);
        if (video_end && audio_end)
            report.av_offset_end_ms = milliseconds(*video_end, *audio_end);
    }

    // By what the last file really holds.
    std::optional<std::int64_t> end_of(const Track& track) const
    {
        const Segment& last = track.segments.back();
        const auto path = sessions::file_in_session(media.session, track, last.file);
        const auto length = sessions::length_by_packets(path, job.token);
        return length ? std::optional(last.start_ns + std::llround(*length * 1e9)) : std::nullopt;
    }

    AppContext& context;
    const JobHandle& job;
    const SessionMedia media;
    const WorkFolder work;
    IngestReport report;
    std::size_t total = 0;
};

}

IngestReport check_originals(AppContext& context, const JobHandle& job, const std::string& session_id)
{
    const IngestReport report = Check(context, job, open_session_media(context, session_id)).run();
    context.database.write([&](Transaction& transaction) { store_state(transaction, report); });
    job.progress(1, report.passed ? "Originales comprobados" : "Hay originales que faltan o están dañados");
    return report;
}

}
