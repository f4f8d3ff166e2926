#include "media/assistant/assistant_fixture.h"

#include "domain/projects.h"
#include "domain/records/claims.h"
#include "domain/records/profiles.h"

namespace vellamor::media
{

namespace
{

class AssistantReview : public AssistantFixture
{
protected:
    KnownPiece talk()
    {
        return know_piece(
            context,
            record({"La hipertensión aumenta el riesgo de sufrir un ictus.",
                    "La tensión sistólica debe bajar de 140.", "La tensión diastólica debe bajar de 90.",
                    "La hipotensión produce mareo.", "Toma dos comprimidos con la cena.",
                    "Bebe tres vasos de agua.", "El ibuprofeno puede dañar el riñón.",
                    "Caminar cada día ayuda a tu corazón.", "Por eso conviene moverse un rato.",
                    "Esa hierba no, no es eficaz contra la tos.", "Las plantas del jardín crecen despacio.",
                    "Gracias por escuchar todo el rato."}));
    }

    // Whether the outcome begins like this.
    void expect(const KnownPiece& piece, std::string_view words, std::string_view type,
                const std::string& more, const std::string& outcome)
    {
        const std::string found = judge(piece, on(piece, words, type, more));
        EXPECT_EQ(found.substr(0, outcome.size()), outcome) << type << " " << more;
    }
};

TEST_F(AssistantReview, ACardSaysWhatItsSentenceSays)
{
    const KnownPiece piece = talk();
    const auto card = [&](const std::string& title, const std::string& body, const std::string& outcome) {
        expect(piece, "La tensión sistólica debe bajar de 140.", "CONTEXT_CARD",
               to_json(Operation{.title = title, .body = body}), outcome);
    };
    card("Tu corazón", "Caminar cada día ayuda a tu corazón", "Tarjeta lateral en 0:05: «Tu corazón»");
    card("Tensión", "La tensión sistólica debe bajar de 140", "Tarjeta lateral");
    card("Tensión", "La tensión sistólica debe bajar de 120", "CARD_NEW_FIGURE La tarjeta introduce cifras");
    // 90 is said of something else.
    card("Tensión", "La tensión sistólica debe bajar de 90",
         "CARD_NEW_FIGURE La adaptación contiene cifras que no están en el original.");
    card("Sistólica: 90", "Caminar cada día ayuda a tu corazón", "CARD_NEW_FIGURE La cifra «90» del título");
    card("Cena", "Toma tres comprimidos con la cena", "CARD_NEW_FIGURE La tarjeta introduce cifras");
    card("Ictus", "La hipotensión aumenta el riesgo de sufrir un ictus",
         "CARD_OPPOSITE_TERM La tarjeta dice «hipotensión» donde la frase de origen dice «hipertensión»");
    card("Riñón", "El ibuprofeno dañar el riñón", "CARD_CHANGES_CERTAINTY El original expresa incertidumbre");
    card("Plantas", "Las plantas del jardín no crecen despacio",
         "CARD_CHANGES_CERTAINTY La adaptación dice lo contrario");
    card("Plantas", "Conviene: las plantas del jardín crecen despacio", "CARD_NEW_RECOMMENDATION");
    card("Cáncer", "El azúcar alimenta los tumores", "CARD_NOT_GROUNDED La tarjeta usa términos");
    card("Tensión ibuprofeno", "Caminar mareo jardín comprimidos", "CARD_NOT_GROUNDED El texto");
}

TEST_F(AssistantReview, ACutTakesNothingThatMatters)
{
    const KnownPiece piece = talk();
    const auto cut = [&](std::string_view words, const std::string& outcome) {
        expect(piece, words, "CUT", "{}", outcome);
    };
    cut("Las plantas del jardín crecen despacio.", "Cortar 3,5 s en ");
    cut("La hipotensión produce mareo.", "Cortar");
    cut("Esa hierba no, no es eficaz contra la tos.", "CUT_REMOVES_NEGATION El corte elimina una frase");
    cut("no, no", "CUT_REMOVES_NEGATION Un corte interno elimina una negación");
    cut("puede", "CUT_REMOVES_CAUTION El corte elimina una cautela («puede»)");
    cut("El ibuprofeno puede dañar el riñón.", "CUT_REMOVES_CAUTION");
    cut("dos", "CUT_REMOVES_FIGURE");
    cut("de 140.", "CUT_REMOVES_FIGURE");
    cut("Caminar cada día ayuda a tu corazón.", "CUT_ORPHAN_CONCLUSION Tras el corte");

    // The user may accept all of them with one click.
    const Reviewed together = review_operations(
        piece, {on(piece, "no,", "CUT"), on(piece, "no es", "CUT"), on(piece, "Las plantas", "CUT")});
    ASSERT_EQ(together.rejected.size(), 1);
    EXPECT_EQ(together.rejected[0].rule, "CUT_REMOVES_NEGATION");
}

TEST_F(AssistantReview, WhereSilencesAreCutSentencesCanGo)
{
    const std::vector<std::string> sentences = {
        "La gripe dura una semana.", "Las plantas del jardín crecen despacio.", "El reposo ayuda mucho.",
        "El agua fresca sienta bien.", "Gracias por escuchar todo el rato."};
    // The pause after each of the first three.
    const KnownPiece piece = know_piece(context, record(sentences, {{5, 6}, {12, 13}, {17, 18}}));
    ASSERT_EQ(piece.cuts.size(), 3);
    const Reviewed reviewed = review_operations(piece, {on(piece, sentences[1], "CUT")});
    ASSERT_EQ(reviewed.proposals.size(), 1) << told(reviewed.rejected.at(0));
    const AssistantProposal& proposal = reviewed.proposals[0];
    EXPECT_EQ(proposal.session_range.start_ns, 3 * SECOND);
    EXPECT_EQ(proposal.session_range.end_ns, 6 * SECOND);
    EXPECT_EQ(std::get<CutParams>(proposal.params).text, sentences[1]);
}

TEST_F(AssistantReview, EveryKindKeepsToItsRules)
{
    const std::string identity = projects::current_identity(context.database).id;
    store::save(context,
                BrandProfile{.identity_id = identity, .full_name = " Ana Ruiz ", .specialty = "Cardiología"});
    const KnownPiece piece = talk();
    const std::string plants = "Las plantas del jardín crecen despacio.";
    expect(piece, plants, "CHAPTER", R"({"title": "El jardín"})", "Capítulo en 0:38: «El jardín»");
    expect(piece, plants, "CHAPTER", R"({"title": "Los 5 errores"})", "CHAPTER_NEW_FIGURE");
    expect(piece, plants, "CHAPTER", R"({"title": " a  "})", "INVALID_PARAMS");
    expect(piece, plants, "chapter", R"({"title": "El jardín"})", "UNKNOWN_KIND «chapter»");
    expect(piece, plants, "TRANSITION", R"({"style": "FADE"})", "TRANSITION_FADE_POSITION");
    expect(piece, plants, "TRANSITION", R"({"duration_ms": 99.5})", "INVALID_PARAMS");
    expect(piece, plants, "SUBTITLE_EMPHASIS", R"({"words": ["jardin"]})",
           "Destacar en los subtítulos: jardin");
    expect(piece, plants, "SUBTITLE_EMPHASIS", R"({"words": ["20 mg"]})",
           "EMPHASIS_WORD_NOT_SPOKEN «20 mg» no se dice entre 0:38 y 0:41.");
    expect(piece, plants, "SUBTITLE_EMPHASIS", R"({"words": ["del"]})",
           "INVALID_PARAMS «del» no es una palabra");
    expect(piece, plants, "CITATION_LABEL", R"({"source_ref": "f9"})", "UNKNOWN_SOURCE La fuente «f9»");
    expect(piece, plants, "ZOOM_EMPHASIS", "{}", "Zoom de énfasis (1.15×) en 0:38");
    expect(piece, plants, "ZOOM_EMPHASIS", R"({"scale": 1.5})", "INVALID_PARAMS");
    expect(piece, plants, "LOWER_THIRD", "{}", "TIME_OUT_OF_RANGE");
    expect(piece, "La hipertensión", "LOWER_THIRD", "{}", "Rótulo inferior con tu nombre: Ana Ruiz");
    expect(piece, plants, "REGION_HIGHLIGHT", R"({"element_ref": "e1"})", "UNKNOWN_REGION El asistente");
    EXPECT_EQ(judge(piece, {.type = "CHAPTER", .start_ms = 1e300, .title = "Lejos"}).substr(0, 17),
              "TIME_OUT_OF_RANGE");
}

TEST_F(AssistantReview, OnTheScreenOnlyWhatIsKnownIsShown)
{
    KnownPiece piece = talk();
    piece.screen.elements = {
        {.id = "e1", .text = "Guardar", .rect = {0.1, 0.1, 0.3, 0.2}, .last_seen_ns = 60 * SECOND},
        {.id = "e2",
         .text = "DNI",
         .rect = {0.5, 0.5, 0.2, 0.1},
         .last_seen_ns = 60 * SECOND,
         .sensitive = true},
        {.id = "e3", .text = "Antes", .rect = {0.1, 0.8, 0.2, 0.1}, .last_seen_ns = SECOND},
        {.id = "e4", .text = "Todo", .rect = {0, 0, 0.96, 0.1}, .last_seen_ns = 60 * SECOND}};
    piece.screen.clicks = {{.id = "c1", .at_ns = 38 * SECOND, .x = 0.6, .y = 0.55},
                           {.id = "c2", .at_ns = 38 * SECOND, .x = 0.95, .y = 0.98}};
    const auto screen = [&](const std::string& more, const std::string& outcome) {
        expect(piece, "Las plantas del jardín crecen despacio.", "SECTION_FRAME", more, outcome);
    };
    screen(R"({"element_ref": "e1"})", "Encuadrar «Guardar» en 0:38");
    screen(R"({"element_ref": "e2"})", "REGION_SENSITIVE");
    screen(R"({"element_ref": "e3"})", "REGION_OUT_OF_TIME");
    screen(R"({"element_ref": "e4"})", "REGION_SIZE");
    screen(R"({"click_ref": "c1"})", "REGION_SENSITIVE El texto pulsado");
    screen(R"({"click_ref": "c2"})", "Encuadrar la zona del clic en 0:38");
    screen(R"({"click_ref": "c3"})", "UNKNOWN_REGION «c3»");
    screen("{}", "UNKNOWN_REGION La propuesta");
    piece.has_screen = false;
    screen(R"({"element_ref": "e1"})", "NO_SCREEN");
}

TEST_F(AssistantReview, ATransitionMayRelyOnALaterChapter)
{
    const KnownPiece piece = talk();
    const std::string plants = "Las plantas del jardín crecen despacio.";
    const Operation chapter = on(piece, plants, "CHAPTER", R"({"title": "El jardín"})");
    const Reviewed reviewed = review_operations(piece, {on(piece, plants, "TRANSITION"), chapter, chapter});
    ASSERT_EQ(reviewed.proposals.size(), 2);
    EXPECT_EQ(reviewed.proposals[0].kind, AssistantOpKind::TRANSITION);
    ASSERT_EQ(reviewed.rejected.size(), 1);
    EXPECT_EQ(reviewed.rejected[0].rule, "CHAPTER_DENSITY");
}

}

}
