#include "analysis/prompter/methods.h"

#include "analysis/prompter/voice_following.h"
#include "analysis/speech/models.h"
#include "analysis/speech/speech_program.h"
#include "core/closing.h"
#include "core/id.h"
#include "core/store/store.h"
#include "domain/records/arguments.h"
#include "domain/records/events.h"
#include "domain/records/scripts.h"
#include "domain/vocabulary.h"

namespace vellamor::analysis
{

namespace
{

struct PrompterStartArgs {
    std::string session_id;
    std::string script_id;
    // Where the speaker is; at the beginning when absent.
    std::optional<std::uint32_t> from_word_index;
};
RECORD(PrompterStartArgs, session_id, script_id, from_word_index)

// The reason tells why nobody listens to the speaker. The latency is how late his words are known.
struct PrompterStatus {
    PrompterMode mode{};
    std::optional<std::string> reason;
    std::optional<std::string> model;
    std::uint32_t total_words = 0;
    std::uint32_t latency_ms = 0;
};
RECORD(PrompterStatus, mode, reason, model, total_words, latency_ms)

// The speakers who are being followed: one in each session.
class PrompterRegistry
{
public:
    // Instead of the one who is followed there already, whose thread has ended before the work begins.
    void start(const std::string& session_id, std::function<void(const std::stop_token&)> work)
    {
        auto next = std::make_unique<Run>();
        const std::lock_guard lock(mutex);
        auto before = runs.extract(session_id);
        if (before)
            before.mapped()->thread.request_stop();
        next->thread = std::jthread([run = next.get(), before = std::move(before),
                                     work = std::move(work)](const std::stop_token& stop) mutable {
            before = {};
            if (!stop.stop_requested())
                work(stop);
            run->has_ended = true;
        });
        runs.emplace(session_id, std::move(next));
    }

    // Returns once it has ended. Says whether there was anything to stop.
    bool stop(const std::string& session_id)
    {
        std::unique_lock lock(mutex);
        const auto run = runs.extract(session_id);
        lock.unlock();
        return run && !run.mapped()->has_ended;
    }

    void stop_all()
    {
        std::unique_lock lock(mutex);
        const auto all = std::exchange(runs, {});
        lock.unlock();
        for (const auto& [session_id, run] : all)
            run->thread.request_stop();
    }

private:
    struct Run {
        std::atomic<bool> has_ended = false;
        std::jthread thread;
    };

    std::mutex mutex;
    std::map<std::string, std::unique_ptr<Run>> runs;
};

// Without the notes, which nobody reads aloud. The page counts the words in the same way.
std::string spoken_text(const Script& script)
{
    std::string text;
    for (const Scene& scene : script.scenes)
        for (const ScriptBlock& block : scene.blocks)
            if (block.kind != ScriptBlockKind::NOTE)
                text += block.text + "\n\n";
    return text;
}

struct LightestModel {
    std::string label;
    std::filesystem::path path;
};

// An answer in time is worth more here than one without mistakes.
std::optional<LightestModel> lightest_model(const AppContext& context)
{
    const SpeechModel* lightest = nullptr;
    for (const SpeechModel& model : speech_models())
        if (model.purpose == ModelPurpose::ASR && (!lightest || model.tier < lightest->tier) &&
            find_installed(context, model))
            lightest = &model;
    const auto installed = lightest ? find_installed(context, *lightest) : std::nullopt;
    return installed ? std::optional(LightestModel{std::string(lightest->label), installed->path})
                     : std::nullopt;
}

PrompterStatus start(AppContext& context, PrompterRegistry& running, const PrompterStartArgs& args)
{
    ScriptFollower follower(spoken_text(store::get<Script>(context, args.script_id)));
    const auto fixed = [&](std::string_view reason) {
        return PrompterStatus{.mode = PrompterMode::FIXED,
                              .reason = std::string(reason),
                              .total_words = follower.total_tokens()};
    };
    if (!follower.has_words())
        return fixed("El guion no tiene texto que seguir.");
    const auto session = store::get<RecordingSession>(context, as_path_part(args.session_id));
    const auto microphone = std::ranges::find(session.tracks, TrackKind::MICROPHONE, &Track::kind);
    if (microphone == session.tracks.end())
        return fixed("La sesión no tiene pista de micrófono: el teleprompter sigue a velocidad fija.");
    if (!SpeechProgram::is_installed())
        return fixed("Falta el motor de reconocimiento local: el teleprompter sigue a velocidad fija.");
    const auto model = lightest_model(context);
    if (!model)
        return fixed("No hay ningún modelo de reconocimiento descargado (Ajustes › Transcripción): el "
                     "teleprompter sigue a velocidad fija.");

    const PrompterStatus status = {.mode = PrompterMode::VOICE,
                                   .model = model->label,
                                   .total_words = follower.total_tokens(),
                                   .latency_ms = std::max(session.segment_ms, 500U) + 1200};
    follower.seek_token(args.from_word_index.value_or(0));
    Reading reading = {.session = session,
                       .microphone = *microphone,
                       .script_id = args.script_id,
                       .follower = std::move(follower),
                       .model = model->path,
                       .prompt = speech_program_prompt(load_vocabulary(context).terms)};
    running.start(session.id, [&context, reading = std::move(reading)](const std::stop_token& stop) {
        follow_voice(context, reading, stop);
    });
    return status;
}

}

void register_prompter_methods(AppContext& context, Router& router)
{
    clean_up_windows(context);
    const auto running = std::make_shared<PrompterRegistry>();
    context.services.provide(std::make_shared<FinishWork>([running = std::weak_ptr(running)](Deadline) {
        if (const auto all = running.lock())
            all->stop_all();
    }));
    router.add("analysis.prompter_start", [running](AppContext& context, const PrompterStartArgs& args) {
        return start(context, *running, args);
    });
    router.add("analysis.prompter_stop",
               [running](AppContext&, const SessionArg& args) { return running->stop(args.session_id); });
}

}
