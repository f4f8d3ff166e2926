#include "analysis/prompter/voice_following.h"

#include "analysis/speech/speech_program.h"
#include "core/id.h"
#include "core/process/ffmpeg.h"
#include "core/store/store.h"
#include "domain/records/events.h"
#include "domain/sessions/segment_files.h"
#include "domain/sessions/session_folder.h"

#include <spdlog/spdlog.h>

namespace vellamor::analysis
{

namespace
{

constexpr std::chrono::milliseconds BETWEEN_LOOKS{300};
constexpr std::size_t LONGEST_WINDOW = 3;
constexpr int MOST_FAILURES = 3;
// On top of the length of two segments: a microphone that brings nothing for longer was lost.
constexpr std::chrono::seconds LONGEST_SILENCE{10};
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

class Following
{
public:
    Following(AppContext& context, Reading what, std::stop_token stop)
        : context(context), reading(std::move(what)), stop(std::move(stop)),
          folder(windows_folder(context) / as_path_part(reading.session.id)), first(first_new_segment()),
          heard(first), shown(reading.follower.token_after(0))
    {
    }

    void run()
    {
        SpeechServer server(reading.model, stop);
        for (int failures = 0; is_going_on();) {
            server.rest(BETWEEN_LOOKS, stop);
            const auto window = next_window();
            if (window.empty())
                continue;
            try {
                tell(reading.follower.align_words(hear(server, window),
                                                  static_cast<double>(heard) * segment_s()));
                failures = 0;
            } catch (const std::exception&) {
                // One window more or less doesn't matter.
                if (stop.stop_requested() || ++failures == MOST_FAILURES)
                    throw;
            }
        }
    }

private:
    double segment_s() const { return reading.session.segment_ms / 1000.0; }

    bool is_going_on()
    {
        auto session = store::find<RecordingSession>(context, reading.session.id);
        if (!session)
            return false;
        reading.session = std::move(*session);
        const SessionState state = reading.session.state;
        return state == SessionState::READY || state == SessionState::RECORDING ||
               state == SessionState::PAUSED;
    }

    // Of the microphone, in the order in which they are recorded.
    std::vector<std::filesystem::path> segment_files() const
    {
        const auto track = sessions::file_in_session(reading.session, reading.microphone, {});
        std::vector<std::filesystem::path> files;
        std::error_code ignored;
        for (const auto& entry :
             std::filesystem::directory_iterator(context.folders.authorize_path(track), ignored))
            if (sessions::parse_segment_name(entry.path().filename().native()))
                files.push_back(entry.path());
        std::ranges::sort(files);
        return files;
    }

    // What was said before doesn't tell where the speaker is now. A run that has just begun holds none of it.
    std::size_t first_new_segment() const
    {
        const auto files = segment_files();
        const auto run_of = [](const std::filesystem::path& file) {
            return sessions::parse_segment_name(file.filename().native())->run;
        };
        const std::size_t count = files.size();
        const bool has_just_begun =
            count == 1 || (count > 1 && run_of(files[count - 1]) != run_of(files[count - 2]));
        return has_just_begun ? count - 1 : count;
    }

    // The newest sound, when there is more of it than last time.
    std::vector<std::filesystem::path> next_window()
    {
        auto files = segment_files();
        // It is still being written.
        if (!files.empty())
            files.pop_back();
        const Deadline now = std::chrono::steady_clock::now();
        if (files.size() > heard || reading.session.state != SessionState::RECORDING)
            last_sound = now;
        else if (now - last_sound >
                 LONGEST_SILENCE + 2 * std::chrono::milliseconds(reading.session.segment_ms))
            throw AppError(ErrorCode::TIMEOUT, "El micrófono ha dejado de grabar.");
        if (files.size() <= heard)
            return {};
        heard = files.size();
        const std::size_t begin = std::max(first, heard - std::min(heard, LONGEST_WINDOW));
        return {files.begin() + static_cast<std::ptrdiff_t>(begin), files.end()};
    }

    std::string hear(SpeechServer& server, const std::vector<std::filesystem::path>& window) const
    {
        std::string list;
        for (const auto& file : window)
            list += concat_line(context.folders.authorize_path(file));
        const std::filesystem::path list_file = folder.path / "ventana.txt";
        const std::filesystem::path sound = folder.path / "ventana.wav";
        write_file_atomic(list_file, list);
        std::vector<std::string> arguments = concat_input_args(list_file);
        arguments.insert(arguments.end(),
                         {"-vn", "-ac", "1", "-ar", "16000", "-c:a", "pcm_s16le", "-y", sound});
        run_ffmpeg({.arguments = std::move(arguments), .job = JobHandle(stop)});
        return server.hear(sound, reading.prompt, stop);
    }

    // The text runs ahead by what is said until the next time. It waits for a speaker who pauses, and goes
    // back with one who says something again; where he is looked for first, he may just be a little behind.
    void tell(const AlignStep& step)
    {
        const bool is_forward = step.kind == AlignKind::FOLLOW || step.kind == AlignKind::JUMP_FORWARD;
        if (is_forward)
            shown = std::max(shown, reading.follower.token_after(std::min(0.75 * segment_s(), 6.0)));
        else if (step.kind == AlignKind::JUMP_BACK && (is_found || step.word_index + MOST_AHEAD < shown))
            shown = step.word_index;
        is_found = is_found || is_forward || step.kind == AlignKind::JUMP_BACK;
        publish(context.events, PrompterProgress{.session_id = reading.session.id,
                                                 .script_id = reading.script_id,
                                                 .word_index = shown,
                                                 .confidence = step.confidence,
                                                 .mode = PrompterMode::VOICE});
    }

    AppContext& context;
    Reading reading;
    const std::stop_token stop;
    const WindowFolder folder;
    // Segments are counted from the beginning of the recording.
    const std::size_t first;
    std::size_t heard;
    Deadline last_sound = std::chrono::steady_clock::now();
    std::uint32_t shown;
    bool is_found = false;
};

}

void follow_voice(AppContext& context, const Reading& reading, const std::stop_token& stop)
{
    try {
        Following(context, reading, stop).run();
    } catch (const std::exception& failure) {
        if (stop.stop_requested())
            return;
        spdlog::warn("seguimiento por voz degradado a velocidad fija: {}", to_app_error(failure).text());
        publish(context.events, PrompterProgress{.session_id = reading.session.id,
                                                 .script_id = reading.script_id,
                                                 .word_index = 0,
                                                 .confidence = 0,
                                                 .mode = PrompterMode::FIXED});
    }
}

void clean_up_windows(const AppContext& context)
{
    std::error_code ignored;
    std::filesystem::remove_all(windows_folder(context), ignored);
}

}
