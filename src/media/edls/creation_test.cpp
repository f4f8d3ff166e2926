#include "media/edls/edl_fixture.h"
#include "media/edls/validation.h"

#include <algorithm>

namespace vellamor::media
{

namespace
{

EdlCreateArgs stretch(std::int64_t start, std::int64_t end,
                      AspectPreset aspect = AspectPreset::HORIZONTAL16X9)
{
    return {.session_id = "s", .range = {start, end}, .aspect = aspect, .title = "Gripe"};
}

// "Pantalla 0-10<5 10-12<20": where the stretches lie and, behind the "<", where they come from, in tenths.
std::string layout(const EditDecisionList& edl)
{
    std::string text;
    for (const EdlTrack& track : edl.tracks) {
        if (track.items.empty())
            continue;
        text += (text.empty() ? "" : ", ") + track.name;
        for (const EdlItem& item : track.items)
            text += fmt::format(" {}-{}<{}", item.timeline.start_ns * 10 / SECOND,
                                item.timeline.end_ns * 10 / SECOND,
                                std::get<MediaItem>(item.kind).source.start_ns * 10 / SECOND);
    }
    return text;
}

TEST(ListFromRecording, LeavesOutCutsAndPauses)
{
    RecordingSession session = recording();
    session.pauses = {{4 * SECOND, 6 * SECOND}};
    EdlCreateArgs args = stretch(-SECOND, 60 * SECOND);
    args.cuts = {{9 * SECOND, 12 * SECOND}, {5 * SECOND, 7 * SECOND}, {12'050'000'000, 13 * SECOND}};
    const EditDecisionList edl = list_from_recording(session, args);
    const std::string stretches = " 0-40<0 40-60<70 60-130<130";
    EXPECT_EQ(layout(edl), "Pantalla" + stretches + ", Cámara" + stretches + ", Micrófono" + stretches);
    EXPECT_NO_THROW(check_list(edl, session));
}

TEST(ListFromRecording, HasNothingOfWhatWasNotRecorded)
{
    RecordingSession session = recording();
    session.tracks[0].segments = {{.start_ns = 40'000'000, .end_ns = 5 * SECOND},
                                  {.start_ns = 5'020'000'000, .end_ns = 8 * SECOND}};
    EXPECT_EQ(layout(list_from_recording(session, stretch(0, 20 * SECOND))),
              "Pantalla 0-200<0, Cámara 0-80<0, Micrófono 0-200<0");
    // The screen is laid out as if there were no camera.
    const EditDecisionList edl = list_from_recording(session, stretch(8 * SECOND, 20 * SECOND));
    EXPECT_EQ(layout(edl), "Pantalla 0-120<80, Micrófono 0-120<80");
    EXPECT_FALSE(std::get<MediaItem>(edl.tracks[0].items[0].kind).placement);
    session.tracks.erase(session.tracks.begin() + 2);
    session.tracks[1].sample_rate = 48000;
    EXPECT_EQ(layout(list_from_recording(session, stretch(0, 2 * SECOND))),
              "Pantalla 0-20<0, Cámara 0-20<0, Audio 0-20<0");
}

TEST(ListFromRecording, LaysTheSpeakerOverTheScreen)
{
    for (const AspectPreset aspect : {AspectPreset::HORIZONTAL16X9, AspectPreset::VERTICAL9X16,
                                      AspectPreset::SQUARE1X1, AspectPreset::PORTRAIT4X5}) {
        const EditDecisionList edl = list_from_recording(recording(), stretch(0, SECOND, aspect));
        EXPECT_EQ(edl.tracks[0].kind, EdlTrackKind::SCREEN);
        EXPECT_EQ(edl.tracks[1].kind, EdlTrackKind::WEBCAM);
        EXPECT_NO_THROW(check_list(edl, recording()));
        const auto camera = std::get<MediaItem>(edl.tracks[1].items[0].kind).placement;
        ASSERT_TRUE(camera);
        EXPECT_LE(camera->y + camera->h, 1);
        const auto screen = std::get<MediaItem>(edl.tracks[0].items[0].kind).placement;
        if (aspect != AspectPreset::HORIZONTAL16X9) {
            EXPECT_GE(camera->y, screen->y + screen->h);
        }
    }
}

TEST(ListFromRecording, RefusesWhatIsTooShort)
{
    const auto refusal = [](const EdlCreateArgs& args) {
        try {
            list_from_recording(recording(), args);
        } catch (const AppError& error) {
            return error.message;
        }
        return std::string();
    };
    const std::string too_short = "El tramo elegido es demasiado corto o queda fuera de la sesión.";
    EXPECT_EQ(refusal(stretch(0, 50'000'000)), too_short);
    EXPECT_EQ(refusal(stretch(30 * SECOND, 40 * SECOND)), too_short);
    EXPECT_EQ(
        refusal(stretch(std::numeric_limits<std::int64_t>::max(), std::numeric_limits<std::int64_t>::min())),
        too_short);
}

TEST(CheckList, TellsTheFirstThingThatIsWrong)
{
    const RecordingSession session = recording();
    const EditDecisionList good = list_from_recording(session, stretch(0, 20 * SECOND));
    const auto check = [&](const std::function<void(EditDecisionList&)>& spoil) {
        EditDecisionList edl = good;
        spoil(edl);
        try {
            check_list(edl, session);
        } catch (const AppError& error) {
            return error.message;
        }
        return std::string();
    };
    const auto with = [&](EdlItemKind content) {
        return check([&](EditDecisionList& edl) {
            edl.tracks.back().items.push_back(
                {.id = "i", .timeline = {0, SECOND}, .kind = std::move(content)});
        });
    };
    const auto media = [&](const std::function<void(EdlItem&, MediaItem&)>& spoil) {
        return check([&](EditDecisionList& edl) {
            EdlItem& item = edl.tracks[0].items[0];
            spoil(item, std::get<MediaItem>(item.kind));
        });
    };
    const std::vector<Keyframe> key = {{0, 0.5, Easing::LINEAR}};

    EXPECT_EQ(check([](EditDecisionList&) {}), "");
    EXPECT_EQ(check([](EditDecisionList& edl) { edl.width = 1081; }),
              "Las dimensiones de salida deben ser pares y mayores que cero.");
    EXPECT_EQ(check([](EditDecisionList& edl) { edl.fps = 120.5; }),
              "La cadencia de fotogramas debe estar entre 1 y 120 fps.");
    EXPECT_EQ(check([](EditDecisionList& edl) {
                  for (EdlTrack& track : edl.tracks)
                      for (EdlItem& item : track.items)
                          item.enabled = false;
              }),
              "La pieza no tiene ningún elemento de medios activo.");
    EXPECT_EQ(media([](EdlItem& item, MediaItem&) { item.timeline.end_ns = item.timeline.start_ns; }),
              "Hay un elemento con duración nula o negativa en la pista «Pantalla».");
    EXPECT_EQ(media([](EdlItem&, MediaItem& media) { media.track_id = "x"; }),
              "La pista «Pantalla» usa material que ya no está en la grabación.");
    EXPECT_EQ(media([](EdlItem&, MediaItem& media) { media.track_id = "microphone"; }),
              "La pista «Pantalla» usa material que no le corresponde.");
    const auto longer = [&](std::int64_t by) {
        return media(
            [&](EdlItem& item, MediaItem& media) { item.timeline.end_ns = media.source.end_ns += by; });
    };
    EXPECT_EQ(longer(90'000'000), "");
    EXPECT_EQ(longer(110'000'000), "Un elemento usa un tramo que queda fuera de la grabación.");
    EXPECT_EQ(media([](EdlItem& item, MediaItem&) { item.timeline.end_ns -= 3'000'000; }),
              "La duración de un elemento no coincide con la de su origen.");
    EXPECT_EQ(media([](EdlItem&, MediaItem& media) {
                  media.crop = {-0.002, 0, 1, 1};
              }),
              "Un recorte o una colocación queda fuera del fotograma.");
    EXPECT_EQ(with(TitleItem{std::string(81, 'a'), {}, "CHAPTER"}),
              "El texto es demasiado largo: el título admite 80 caracteres y el cuerpo de una tarjeta, 220.");
    EXPECT_EQ(with(TitleItem{std::string(200, 'a'), {}, "LOWER_THIRD"}), "");
    EXPECT_EQ(with(MaskItem{.x = key, .y = key, .w = key, .h = {}}),
              "Una máscara necesita al menos una posición y un tamaño.");
    EXPECT_EQ(with(ZoomItem{.scale = key}), "El zoom debe estar entre 1× y 8×.");
    EXPECT_EQ(with(ZoomItem{}), "");
    EXPECT_EQ(with(TransitionItem{.duration_ms = 99}),
              "Una transición debe durar entre 100 y 1000 milisegundos.");
    EXPECT_EQ(with(SubtitleEmphasisItem{{" "}}),
              "El énfasis de subtítulos necesita entre 1 y 12 palabras o expresiones breves.");
    EXPECT_EQ(with(RegionHighlightItem{.x = {{0, 1.01, Easing::LINEAR}}, .y = key, .w = key, .h = key}),
              "Un resaltado de región queda fuera del fotograma o es demasiado pequeño.");
}

}

}
