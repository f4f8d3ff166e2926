#include "asr/voice_activity.h"

#include "asr/audio.h"
#include "asr/model_file.h"

#include <whisper.h>

#include <cmath>
#include <memory>

namespace vellamor::asr
{

namespace
{

template <class T, void (*free)(T*)>
struct Free {
    void operator()(T* object) const { free(object); }
};

using Detector = std::unique_ptr<whisper_vad_context, Free<whisper_vad_context, whisper_vad_free>>;
using Regions = std::unique_ptr<whisper_vad_segments, Free<whisper_vad_segments, whisper_vad_free_segments>>;

}

AsrVad run_vad(const std::filesystem::path& model, const std::filesystem::path& wav)
{
    const std::vector<float> samples = load_audio(wav);

    const Detector detector(model_kind(model) == ModelKind::VOICE
                                ? whisper_vad_init_from_file_with_params(
                                      model.c_str(), {.n_threads = 1, .use_gpu = false, .gpu_device = 0})
                                : nullptr);
    if (!detector)
        throw std::runtime_error("no se puede cargar el modelo de VAD: Whisper returned a null pointer.");

    AsrVad result{.id = "vad", .duration_ms = duration_ms(samples)};
    if (is_too_short(samples))
        return result;
    whisper_vad_params parameters = whisper_vad_default_params();
    parameters.min_speech_duration_ms = 200;
    parameters.min_silence_duration_ms = 250;
    const Regions regions(whisper_vad_segments_from_samples(detector.get(), parameters, samples.data(),
                                                            static_cast<int>(samples.size())));
    if (!regions)
        throw std::runtime_error("fallo del VAD: Whisper returned a null pointer.");

    for (int index = 0; index < whisper_vad_segments_n_segments(regions.get()); ++index)
        result.regions.push_back(
            {.t0_ms = std::llround(whisper_vad_segments_get_segment_t0(regions.get(), index) * 10),
             .t1_ms = std::llround(whisper_vad_segments_get_segment_t1(regions.get(), index) * 10)});
    return result;
}

}
