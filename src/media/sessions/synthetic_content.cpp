#include "media/sessions/synthetic_content.h"

#include "core/id.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/spoken_words.h"

#include <cmath>

namespace vellamor::media
{

namespace
{

constexpr double SENTENCE_EVERY_S = 5;
constexpr double FIRST_SENTENCE_S = 0.5;
constexpr double SENTENCE_LENGTH_S = 4.6;
constexpr double GAP_BETWEEN_WORDS_S = 0.03;

constexpr std::string_view SENTENCES[] = {
    "La hipertensión arterial afecta a 1 de cada 3 adultos.",
    "En 2015, un ensayo aleatorizado comparó dos objetivos de presión: 120 y 140 mmHg.",
    "No es lo mismo reducir el riesgo relativo un 25 % que el riesgo absoluto.",
    "Si el paciente tiene más de 75 años, la decisión debe individualizarse.",
    "Mañana revisaremos qué dicen las guías sobre la señal de alarma en niños.",
};

std::int64_t to_ns(double seconds)
{
    return std::llround(seconds * 1e9);
}

// A share of a side of the picture, in whole pixels.
long part(double share, std::uint32_t side)
{
    return std::lround(share * side);
}

std::string box(long x, long y, long width, long height, std::string_view color)
{
    return fmt::format("drawbox=x={}:y={}:w={}:h={}:color={}:t=fill", x, y, width, height, color);
}

std::vector<Word> said_words(std::string_view sentence, const TimeRange& range)
{
    auto words = spread_words(sentence, range);
    for (Word& word : words)
        word.end_ns -= to_ns(GAP_BETWEEN_WORDS_S);
    return words;
}

}

std::string camera_test_pattern(std::uint32_t width, std::uint32_t height)
{
    return fmt::format(
        "color=c=0x203040:s={}x{}:r=30,drawgrid=w=16:h=16:t=1:c=white@0.7,{},{},{},"
        "drawtext=text='%{{pts\\:hms}}':fontsize={}:fontcolor=white:box=1:boxcolor=black@0.6:x=(w-tw)/"
        "2:y=h*0.86",
        width, height, box(part(0.1, width), part(0.2, height), part(0.2, width), part(0.3, height), "red"),
        box(part(0.7, width), part(0.2, height), part(0.2, width), part(0.3, height), "blue"),
        box(part(0.45, width), part(0.4, height), part(0.1, width), part(0.2, height), "0x00ff00"),
        part(0.05, height));
}

std::string screen_test_pattern(std::uint32_t width, std::uint32_t height)
{
    return fmt::format(
        "color=c=0xe6e6e6:s={}x{}:r=30,drawgrid=w=24:h=24:t=1:c=0x808080@0.8,{},"
        "drawtext=text='NHC 000000 PACIENTE FICTICIO':fontsize={}:fontcolor=white:x={}:y={},"
        "drawtext=text='%{{pts\\:hms}}':fontsize={}:fontcolor=black:x=w*0.05:y=h*0.9",
        width, height,
        box(part(0.55, width), part(0.1, height), part(0.4, width), part(0.12, height), "0x103070"),
        part(0.045, height), part(0.57, width), part(0.135, height), part(0.05, height));
}

std::string tutorial_screen_pattern(std::uint32_t width, std::uint32_t height)
{
    struct Label {
        std::string_view text;
        int x;
        int y;
    };

    static constexpr Label LABELS[] = {
        {"Buscar paciente", 160, 190},   {"Exportar informe", 1240, 190},
        {"Dosis recomendada", 160, 520}, {"Paciente DNI 12345678Z", 1040, 520},
        {"Guardar cambios", 760, 860},
    };
    std::string pattern =
        fmt::format("color=c=0xf4f4f4:s={}x{}:r=30,{}", width, height, box(0, 0, width, 90, "0x2a3a4a"));
    for (const auto& [text, x, y] : LABELS)
        pattern += fmt::format(",drawtext=text='{}':fontsize=46:fontcolor=black:x={}:y={}", text, x, y);
    return pattern + ",drawtext=text='Informe exportado':fontsize=46:fontcolor=black:x=160:y=760:"
                     "enable='gte(t,8)'";
}

std::string spoken_text()
{
    return "La hipertensión arterial afecta a uno de cada tres adultos. En el año dos mil quince, un ensayo "
           "aleatorizado comparó dos objetivos de presión arterial. No es lo mismo reducir el riesgo "
           "relativo "
           "que el riesgo absoluto. Si el paciente tiene más de setenta y cinco años, la decisión debe "
           "individualizarse. Mañana revisaremos qué dicen las guías sobre la señal de alarma en niños.";
}

std::vector<ClickEvent> synthetic_clicks(const std::string& session_id, const std::string& track_id,
                                         double seconds, bool tutorial)
{
    using Place = std::pair<double, double>;
    const std::vector<Place> places = tutorial ? std::vector<Place>{{1430, 214}, {370, 544}, {1310, 544}}
                                               : std::vector<Place>{{1440, 172}, {960, 540}};
    std::vector<ClickEvent> clicks;
    for (double at = 3; at < seconds - 1; at += 6) {
        const auto [x, y] = places[clicks.size() % places.size()];
        clicks.push_back({.session_id = session_id,
                          .track_id = track_id,
                          .at_ns = to_ns(at),
                          .wallclock = now_rfc3339(),
                          .button = 1,
                          .x_physical = x,
                          .y_physical = y,
                          .x_logical = x,
                          .y_logical = y,
                          .source = "synthetic"});
    }
    return clicks;
}

TimecodedTranscript synthetic_transcript(const std::string& session_id, double seconds)
{
    const std::string now = now_rfc3339();
    TimecodedTranscript transcript = {.id = new_id(),
                                      .session_id = session_id,
                                      .language = "es",
                                      .engine = "fixture",
                                      .created_at = now,
                                      .updated_at = now};
    for (std::size_t number = 0;; ++number) {
        const double start = FIRST_SENTENCE_S + SENTENCE_EVERY_S * static_cast<double>(number);
        const double end = start + SENTENCE_LENGTH_S;
        if (to_ns(end) > to_ns(seconds))
            return transcript;
        const auto sentence = SENTENCES[number % std::size(SENTENCES)];
        transcript.segments.push_back({.id = new_id(),
                                       .start_ns = to_ns(start),
                                       .end_ns = to_ns(end),
                                       .text = std::string(sentence),
                                       .words = said_words(sentence, {to_ns(start), to_ns(end)})});
    }
}

std::vector<ClipCandidate> example_clips(const std::string& session_id, const TimecodedTranscript& transcript,
                                         double seconds)
{
    struct Example {
        std::string_view title;
        ClipScores scores;
        double confidence;
    };

    static constexpr Example EXAMPLES[] = {
        {"Uno de cada tres adultos", {72, 80, 75, 88}, 0.8},
        {"Riesgo relativo y absoluto", {58, 86, 82, 74}, 0.7},
        {"Mayores de 75 años", {64, 70, 55, 40}, 0.5},
    };
    const double third = seconds / 3;
    std::vector<ClipCandidate> clips;
    for (const auto& [title, scores, confidence] : EXAMPLES) {
        const auto number = static_cast<double>(clips.size());
        const TimeRange range = {to_ns(number * third + 0.3),
                                 to_ns(std::min((number + 1) * third - 0.2, seconds))};
        ClipCandidate clip = {.id = new_id(),
                              .session_id = session_id,
                              .title = std::string(title),
                              .range = range,
                              .handle_before_ns = 300'000'000,
                              .handle_after_ns = 300'000'000,
                              .topic = "Hipertensión arterial",
                              .scores = scores,
                              .editorial_safety = {.passed = true},
                              .rationale =
                                  "Propuesta de ejemplo de la sesión sintética (no generada por análisis).",
                              .confidence = confidence,
                              .proposed_by = "fixture",
                              .status = CandidateStatus::PROPOSED,
                              .created_at = now_rfc3339()};
        std::vector<std::string_view> texts;
        for (const TranscriptSegment& segment : transcript.segments) {
            if (segment.start_ns < range.start_ns || segment.end_ns > range.end_ns)
                continue;
            clip.transcript_segment_ids.push_back(segment.id);
            texts.push_back(segment.text);
        }
        clip.source_text = text::join(texts, " ");
        clips.push_back(std::move(clip));
    }
    clips.back().editorial_safety = {
        .passed = false,
        .issues = {{.rule = "CUT_CONDITION",
                    .message = "El corte separa la condición («Si el paciente tiene más de 75 años») de su "
                               "conclusión.",
                    .range = clips.back().range,
                    .blocking = true}}};
    return clips;
}

}
