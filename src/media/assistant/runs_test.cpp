#include "core/store/store.h"
#include "domain/records/claims.h"
#include "domain/records/scripts.h"
#include "domain/services/ai_gateway_fixture.h"
#include "media/assistant/assistant_fixture.h"
#include "media/assistant/rule_proposals.h"
#include "media/assistant/runs.h"

#include <boost/json.hpp>

namespace vellamor::media
{

namespace
{

class AssistantRuns : public AssistantFixture
{
protected:
    AssistantRuns() { context.services.provide<AiGateway>(gateway); }

    std::string sent_text() const
    {
        std::string text = gateway->request.user;
        for (const UntrustedSection& section : gateway->request.untrusted)
            text += section.content;
        return text;
    }

    void answer(const std::vector<Operation>& operations)
    {
        boost::json::array list;
        for (const Operation& operation : operations)
            list.push_back(parse_json(to_json(operation)));
        gateway->answer = to_json(Json{{"operations", std::move(list)}});
    }

    void link(const std::string& id, const std::string& piece_id, const std::string& text)
    {
        store::save(context, SourceRecord{.id = "source " + id, .title = "Estudio " + id});
        store::save(context, Claim{.id = id,
                                   .piece_id = piece_id,
                                   .text = text,
                                   .links = {{.source_id = "source " + id}},
                                   .created_at = id});
    }

    const std::shared_ptr<FixedGateway> gateway = std::make_shared<FixedGateway>();
};

TEST_F(AssistantRuns, ProposalsStayWithTheirSentencesWhileTheUserCuts)
{
    const std::vector<std::string> sentences = {"Hola a todos y gracias.",
                                                "Hoy hablamos de la gripe estacional.",
                                                "La gripe dura una semana entera y un poco más.",
                                                "El reposo ayuda mucho a todos.",
                                                "Ahora pasamos a las vacunas.",
                                                "La vacuna protege durante meses.",
                                                "Las plantas crecen despacio.",
                                                "Gracias por escuchar todo el rato."};
    const EditDecisionList edl = record(sentences);
    link("a", edl.piece_id, "La gripe dura una semana");
    link("b", edl.piece_id, "La vacuna protege durante meses");
    const KnownPiece piece = know_piece(context, edl);
    answer({on(piece, sentences[0], "CHAPTER", R"({"title": "Saludo"})"),
            on(piece, sentences[1], "CHAPTER", R"({"title": "La gripe"})"),
            on(piece, sentences[4], "CHAPTER", R"({"title": "Las vacunas"})"),
            on(piece, sentences[5], "CITATION_LABEL", R"({"source_ref": "f2"})"),
            on(piece, "protege", "SUBTITLE_EMPHASIS", R"({"words": ["protege"]})")});
    gateway->while_waiting = [&] {
        cut_sentence(edl, sentences[0]);
        cut_sentence(edl, sentences[3]);
        // Its source was the first.
        store::remove<Claim>(context, "a");
    };

    const auto prepared = call<AssistantPrepareResult>("media.assistant_prepare", to_json(EdlIdArg{edl.id}));
    EXPECT_EQ(prepared.sentences, 8);
    const auto result = run_assistant(context, {prepared.pending->token});
    const KnownPiece present = know_piece(context, store::get<EditDecisionList>(context, edl.id));
    ASSERT_EQ(result.rejected.size(), 1) << told(result.rejected.back());
    EXPECT_EQ(told(result.rejected[0]),
              "NOT_APPLICABLE Ese tramo ya no está en la pieza (se ha cortado o movido).");
    EXPECT_EQ(result.rejected[0].summary, "Saludo");
    ASSERT_EQ(result.proposals.size(), 4);
    EXPECT_EQ(result.proposals[0].range.start_ns, find(present, sentences[1]).piece.start_ns);
    EXPECT_EQ(result.proposals[1].range.start_ns, find(present, sentences[4]).piece.start_ns);
    EXPECT_EQ(std::get<CitationLabelParams>(result.proposals[2].params).source_id, "source b");
    EXPECT_EQ(result.proposals[3].session_range.start_ns,
              find(piece, sentences[5]).words[2].session.start_ns);
    EXPECT_EQ(result.notes.front(),
              "La pieza ha cambiado mientras se esperaba la respuesta: las propuestas se "
              "han validado contra el montaje actual.");
    EXPECT_EQ(failure_of([&] { run_assistant(context, {"token"}); }).message,
              "La petición ha caducado o ya se ha usado.");
}

TEST_F(AssistantRuns, WhatWasCutOutIsNotSent)
{
    const EditDecisionList edl =
        record({"Nos lo contó Remedios de Cuenca.", "La dosis son 300 o sea 200 gramos.", "El reposo ayuda."},
               {{2, 6}, {10, 13}});
    ContentPiece piece = store::get<ContentPiece>(context, edl.piece_id);
    piece.script_id = "guion";
    store::save(context, piece);
    store::save(context,
                Script{.id = "guion",
                       .scenes = {{.blocks = {{.text = "Habla Remedios. El reposo ayuda.\nHasta luego."}}}}});
    link("a", edl.piece_id, "La dosis son 300 gramos");
    link("b", edl.piece_id, "El reposo ayuda");
    call("media.assistant_prepare", to_json(EdlIdArg{edl.id}));
    const std::string sent = sent_text();
    EXPECT_EQ(sent.find("Remedios"), sent.npos) << sent;
    EXPECT_EQ(sent.find("300"), sent.npos) << sent;
    EXPECT_NE(sent.find("] La dosis son 200 gramos."), sent.npos) << sent;
    EXPECT_NE(sent.find("GUION VINCULADO:\nEl reposo ayuda.\nHasta luego."), sent.npos) << sent;
    EXPECT_NE(sent.find("Afirmación enlazada [4.50–6.00]: El reposo ayuda"), sent.npos) << sent;
    const std::string schema = to_json(*gateway->request.output_schema);
    EXPECT_EQ(schema.find("max"), schema.npos);
}

TEST_F(AssistantRuns, AnswersThatCannotBeReadAreTold)
{
    const EditDecisionList edl = record({"La gripe dura una semana.", "El reposo ayuda mucho."});
    const auto run = [&](const std::string& text) {
        gateway->answer = text;
        const auto prepared =
            call<AssistantPrepareResult>("media.assistant_prepare", to_json(EdlIdArg{edl.id}));
        return run_assistant(context, {prepared.pending->token});
    };
    EXPECT_EQ(failure_of([&] { run(R"({"operations": {}})"); }).code, ErrorCode::PROVIDER_ERROR);
    const auto result =
        run(R"({"operations": [{"type": "CHAPTER", "start_ms": "0"}, 3, {"type": "BAILE"}]})");
    ASSERT_EQ(result.rejected.size(), 3);
    EXPECT_EQ(result.rejected[2].reason, "«BAILE» no es un tipo de operación conocido.");
    record({""});
    EXPECT_EQ(failure_of([&] { call("media.assistant_prepare", to_json(EdlIdArg{edl.id})); }).code,
              ErrorCode::NOT_FOUND);
}

TEST(ChapterTitles, SayWhatIsAnnounced)
{
    EXPECT_EQ(
        chapter_title("En este vídeo vamos a ver cómo se mide la presión arterial en casa con un tensiómetro "
                      "automático de brazo."),
        "Cómo se mide la presión arterial en casa");
    EXPECT_EQ(chapter_title("Vamos a ver."), "Vamos a ver");
    EXPECT_EQ(chapter_title("¿Y por qué pasa esto?"), "Por qué pasa esto");
    EXPECT_EQ(chapter_title("Eh, bueno, hablemos de ética médica."), "Ética médica");
    EXPECT_EQ(chapter_title("…"), "");
}

TEST(EmphasisWords, AreTermsAndFigures)
{
    const auto words = [](const std::vector<std::string>& terms, std::string_view sentence) {
        std::vector<SpokenWord> said;
        for (const auto word : text::split_white_space(sentence))
            said.push_back({std::string(word), {}, {}});
        const auto found = EmphasisWords(terms).in(said);
        return text::join({found.begin(), found.end()}, "|");
    };
    EXPECT_EQ(
        words({"presión arterial", "HbA1c"}, "La presión arterial sube un 12 % en 1 de cada 3 pacientes."),
        "presión arterial|12");
    EXPECT_EQ(words({}, "Le pasa a 1 de cada 3."), "1 de cada 3");
    EXPECT_EQ(words({"HbA1c"}, "La «HbA1c» sube."), "HbA1c");
}

}

}
