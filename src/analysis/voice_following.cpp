#include "analysis/voice_following.h"

#include "analysis/speech_program.h"
#include "core/id.h"
#include "core/process/ffmpeg.h"
#include "core/records/events.h"
#include "core/sessions/segment_files.h"
#include "core/sessions/session_folder.h"
#include "core/store/store.h"

#include <spdlog/spdlog.h>

namespace vellamor::analysis
{

namespace
{

constexpr std::chrono::milliseconds BETWEEN_LOOKS{300};
constexpr std::size_t LONGEST_WINDOW = 3;
constexpr int MOST_FAILURES = 3;
// How many words the text may be ahead of a speaker who has paused.
constexpr std::uint32_t MOST_AHEAD = 12;

std::filesystem::path windows_folder(const AppContext& context)
{
    return context.paths.cache_dir / "prompter";
}

// For the sound that the speech program is given. Goes with its owner.
class WindowFolder
{
public:
    explicit WindowFolder(std::filesystem::path folder) : path(std::move(folder))
    {
        std::filesystem::create_directories(path);
    }

    ~WindowFolder()
    {
        std::error_code ignored;
        std::filesystem::remove_all(path, ignored);
    }

    WindowFolder(const WindowFolder&) = delete;
    WindowFolder& operator=(const WindowFolder&) = delete;

    const std::filesystem::path path;
};

bool is_live(const RecordingSession& session)
{
    return session.state == SessionState::READY || session.state == SessionState::RECORDING ||
           session.state == SessionState::PAUSED;
}

class Following
{
public:
    Following(AppContext& context, Reading reading, std::stop_token stop)
        : context(context), reading(std::move(reading)), stop(std::move(stop)),
          folder(windows_folder(context) / as_path_part(this->reading.session_id)),
          shown(this->reading.follower.token_after(0))
    {
    }

    void run()
    {
        const auto session = store::get<RecordingSession>(context, reading.session_id);
        const std::size_t first = first_new_segment(session);
        SpeechServer server(reading.model, stop);
        std::size_t heard = first;
        for (int failures = 0; is_going_on();) {
            server.rest(BETWEEN_LOOKS, stop);
            auto files = segment_files(session);
            // The newest is still being written.
            const std::size_t complete = files.size() - std::min<std::size_t>(files.size(), 1);
            if (complete <= heard)
                continue;
            heard = complete;
            const std::size_t begin = std::max(first, complete - std::min(complete, LONGEST_WINDOW));
            try {
                cut_window(std::span(files).subspan(begin, complete - begin));
                const std::string text = server.hear(folder.path / "ventana.wav", reading.prompt, stop);
                failures = 0;
                const double segment_s = session.segment_ms / 1000.0;
                tell(reading.follower.align_words(text, static_cast<double>(complete) * segment_s),
                     std::min(0.75 * segment_s, 6.0));
            } catch (const AppError&) {
                // One window more or less doesn't matter.
                if (stop.stop_requested() || ++failures == MOST_FAILURES)
                    throw;
            }
        }
    }

private:
    bool is_going_on() const
    {
        const auto session = store::find<RecordingSession>(context, reading.session_id);
        return session && is_live(*session);
    }

    // Of the microphone, in the order in which they are recorded.
    std::vector<std::filesystem::path> segment_files(const RecordingSession& session) const
    {
        std::vector<std::filesystem::path> files;
        std::error_code ignored;
        for (const auto& entry : std::filesystem::directory_iterator(
                 context.folders.authorize_path(sessions::file_in_session(session, reading.microphone, {})),
                 ignored))
            if (sessions::parse_segment_name(entry.path().filename().native()))
                files.push_back(entry.path());
        std::ranges::sort(files);
        return files;
    }

    // What was said before doesn't tell where the speaker is now. A run that has just begun holds nothing of
    // it.
    std::size_t first_new_segment(const RecordingSession& session) const
    {
        const auto files = segment_files(session);
        const auto run = [&](std::size_t from_last) {
            return sessions::parse_segment_name(files[files.size() - from_last].filename().native())->run;
        };
        const bool has_begun = files.size() == 1 || (files.size() > 1 && run(1) != run(2));
        return files.size() - (has_begun ? 1 : 0);
    }

    void cut_window(std::span<const std::filesystem::path> files) const
    {
        std::string list;
        for (const auto& file : files)
            list += concat_line(context.folders.authorize_path(file));
        const std::filesystem::path list_file = folder.path / "ventana.txt";
        write_file_atomic(list_file, list);
        std::vector<std::string> arguments = concat_input_args(list_file);
        arguments.insert(arguments.end(), {"-vn", "-ac", "1", "-ar", "16000", "-c:a", "pcm_s16le", "-y",
                                           folder.path / "ventana.wav"});
        run_ffmpeg({.arguments = std::move(arguments), .job = JobHandle(stop)});
    }

    // The text runs ahead by what is said until the next time. It waits for a speaker who pauses, and goes
    // back with one who says something again; where he is looked for first, he may just be a little behind.
    void tell(const AlignStep& step, double ahead_s)
    {
        const bool is_forward = step.kind == AlignKind::FOLLOW || step.kind == AlignKind::JUMP_FORWARD;
        if (is_forward)
            shown = std::max(shown, reading.follower.token_after(ahead_s));
        else if (step.kind == AlignKind::JUMP_BACK && (is_found || step.word_index + MOST_AHEAD < shown))
            shown = step.word_index;
        is_found = is_found || is_forward || step.kind == AlignKind::JUMP_BACK;
        publish(context.events, PrompterProgress{.session_id = reading.session_id,
                                                 .script_id = reading.script_id,
                                                 .word_index = shown,
                                                 .confidence = step.confidence,
                                                 .mode = PrompterMode::VOICE});
    }

    AppContext& context;
    Reading reading;
    const std::stop_token stop;
    const WindowFolder folder;
    std::uint32_t shown;
    bool is_found = false;
};

}

void follow_voice(AppContext& context, Reading reading, const std::stop_token& stop)
{
    const PrompterProgress lost = {.session_id = reading.session_id,
                                   .script_id = reading.script_id,
                                   .word_index = 0,
                                   .confidence = 0,
                                   .mode = PrompterMode::FIXED};
    try {
        Following(context, std::move(reading), stop).run();
    } catch (const std::exception& failure) {
        if (stop.stop_requested())
            return;
        spdlog::warn("seguimiento por voz degradado a velocidad fija: {}", to_app_error(failure).text());
        publish(context.events, lost);
    }
}

void clean_up_windows(const AppContext& context)
{
    std::error_code ignored;
    std::filesystem::remove_all(windows_folder(context), ignored);
}

}
