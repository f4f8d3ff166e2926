#include "analysis/speech/corrections.h"
#include "core/text.h"
#include "domain/spanish/spoken/rewording.h"
#include "domain/spanish/spoken/transcript_fixture.h"
#include "domain/spoken_words.h"
#include "domain/subtitle_script/visual_style.h"
#include "domain/timeline/edits.h"
#include "domain/timeline/reading.h"
#include "media/edls/catching_up.h"
#include "media/edls/subtitles.h"

#include <gtest/gtest.h>

// Somebody corrects a name once, and no film says the wrong one again.
namespace vellamor::app
{

namespace
{

// As it was heard first, as it is called, and as another model hears it.
struct Name {
    std::string_view heard;
    std::string_view right;
    std::string_view again;
};

constexpr Name NAMES[] = {
    {"salbutanol", "salbutamol", "salmeterol"},
    {"metformida", "metformina", "metro fina"},
    {"enalapryl", "enalapril", "en la april"},
    {"omeprasol", "omeprazol", "o me pra sol"},
    {"ibuprofero", "ibuprofeno", "ibuprofano"},
    {"amoxcilina", "amoxicilina", "amo si lina"},
    {"simbastatina", "simvastatina", "sin bastatina"},
    {"losarta", "losartán", "los harán"},
    {"tramador", "tramadol", "tramado"},
    {"hadiro", "Adiro", "a tiro"},
    {"leva tiroxina", "levotiroxina", "leve tirosina"},
    {"fura semida", "furosemida", "furo semida"},
    {"bisoprolo", "bisoprolol", "viso prolo"},
    {"a cenocumarol", "acenocumarol", "aceno cumarol"},
    {"prednisoma", "prednisona", "prende sona"},
    {"diacepan", "diazepam", "día sepan"},
    {"sertralila", "sertralina", "ser tralina"},
    {"paracetamos", "paracetamol", "para cetamol"},
    {"isoniacida", "isoniazida", "iso nevada"},
    {"insulima", "insulina", "insulinas"},
};

// What stands around the name, and how another model mishears it.
struct Sentence {
    std::string_view before;
    std::string_view after;
    std::string_view before_again;
    std::string_view after_again;
};

constexpr Sentence SENTENCES[] = {
    {"El", "abre los bronquios en minutos.", "El", "habré los bronceos en minutos."},
    {"No recomiendo", "a quien tenga fiebre alta.", "No recomienda", "aquí en tenga fiebre alta."},
    {"Tome", "solo con la comida.", "Tomé", "solo conla comida."},
    {"Nadie deja", "de un día para otro.", "Nadie dejar", "de un di apara otro."},
    {"Muchos piden", "sin haberlo probado.", "Muchos miden", "sin saberlo probado."},
};

std::string said(std::string_view before, std::string_view name, std::string_view after)
{
    return fmt::format("{} {} {}", before, name, after);
}

// Four seconds for each sentence, however many words were heard in it.
TimecodedTranscript heard(const std::vector<std::string>& sentences)
{
    constexpr std::int64_t LENGTH = 4'000'000'000;
    TimecodedTranscript transcript = transcript_of(sentences);
    std::int64_t start = 0;
    for (TranscriptSegment& segment : transcript.segments) {
        segment.start_ns = start;
        segment.end_ns = start + LENGTH;
        segment.words = spread_words(segment.text, {segment.start_ns, segment.end_ns});
        start += LENGTH + LENGTH / 4;
    }
    return transcript;
}

// However long their lines are.
std::vector<std::string> subtitles_of(const EditDecisionList& edl)
{
    std::vector<std::string> texts;
    for (const auto& subtitle : timeline::items<SubtitleItem>(edl))
        texts.push_back(text::join(text::split_white_space(subtitle.content.text), " "));
    return texts;
}

}

TEST(CorrectedFilms, NoNameThatWasCorrectedOnceIsWrongAgain)
{
    constexpr std::int64_t HOUR = 3'600'000'000'000;
    const SubtitleStyle style = subtitle_script::default_visual_identity().subtitle_style;
    for (std::size_t talk = 0; talk < 3; ++talk) {
        std::vector<std::string> first;
        std::vector<std::string> right;
        for (std::size_t index = 0; index < std::size(NAMES); ++index) {
            const Sentence& sentence = SENTENCES[(index + talk) % std::size(SENTENCES)];
            first.push_back(said(sentence.before, NAMES[index].heard, sentence.after));
            right.push_back(said(sentence.before, NAMES[index].right, sentence.after));
        }
        TimecodedTranscript transcript = heard(first);
        EditDecisionList edl;
        timeline::add_item(timeline::track_of(edl, EdlTrackKind::AUDIO),
                           timeline::new_item({0, HOUR}, MediaItem{.source = {0, HOUR}}));
        for (const TranscriptSegment& segment : transcript.segments)
            timeline::add_item(
                timeline::track_of(edl, EdlTrackKind::SUBTITLES),
                timeline::new_item({segment.start_ns, segment.end_ns},
                                   SubtitleItem{.text = segment.text, .heard = segment.words}));
        for (std::size_t index = 0; index < right.size(); ++index)
            transcript.segments[index] =
                analysis::with_text(std::move(transcript.segments[index]), right[index]);
        // One piece has taken the corrections, the other hasn't.
        EditDecisionList known = edl;
        media::bring_up_to(known, transcript, {}, style);
        EXPECT_EQ(subtitles_of(known), right);

        for (std::size_t times = 0; times < 3; ++times) {
            std::vector<std::string> again;
            for (std::size_t index = 0; index < std::size(NAMES); ++index) {
                const auto& [wrong, name, other] = NAMES[index];
                const std::string_view hearings[] = {wrong, name, other};
                const Sentence& sentence = SENTENCES[(index + talk) % std::size(SENTENCES)];
                again.push_back(
                    said(sentence.before_again, hearings[(index + times) % 3], sentence.after_again));
            }
            TimecodedTranscript anew = heard(again);
            analysis::keep_corrections(transcript, anew);
            for (std::size_t index = 0; index < right.size(); ++index)
                EXPECT_TRUE(anew.segments[index].text.find(NAMES[index].right) != std::string::npos)
                    << anew.segments[index].text;
            EXPECT_TRUE(media::bring_up_to(known, anew, {}, style).corrections.empty());
            EXPECT_EQ(subtitles_of(known), right);
            EditDecisionList behind = edl;
            media::bring_up_to(behind, anew, {}, style);
            EXPECT_EQ(subtitles_of(behind), right);
            transcript = std::move(anew);
        }
    }
}

}
