#include "core/context_fixture.h"
#include "core/store/store.h"
#include "core/text.h"
#include "domain/projects.h"
#include "domain/records/claims.h"
#include "domain/services/ai_gateway_fixture.h"
#include "editorial/assistance/proposals.h"
#include "editorial/component.h"
#include "editorial/documents/references.h"
#include "editorial/documents/script_export.h"
#include "editorial/publications/units.h"

#include <fmt/ranges.h>

namespace vellamor::editorial
{

class Assistance : public ContextFixture
{
protected:
    Assistance()
    {
        register_component(context, router);
        context.services.provide<AiGateway>(gateway);
        add_source("buena", {});
        add_source("retirada", {SourceNotice::RETRACTED});
        script.id = "g";
        script.title = "Menos sal";
        script.scenes = {{.id = "e",
                          .title = {},
                          .blocks = {{.id = "tesis",
                                      .kind = ScriptBlockKind::THESIS,
                                      .text = "Comer menos sal baja la tensión un 5 %.",
                                      .source_ids = {"buena"}},
                                     {.id = "otra",
                                      .kind = ScriptBlockKind::EXPLANATION,
                                      .text = "También protege el riñón de los mayores.",
                                      .source_ids = {"retirada"}},
                                     {.id = "nota", .kind = ScriptBlockKind::NOTE, .text = "Sonreír"}},
                          .notes = {}}};
        store::save(context, script);
    }

    void add_source(const std::string& id, std::vector<SourceNotice> notices)
    {
        store::save(context, SourceRecord{.id = id,
                                          .title = "Estudio " + id,
                                          .abstract_text = "La tensión bajó un 5 %.",
                                          .notices = std::move(notices)});
    }

    PlatformAdaptation adapt(std::string_view platform)
    {
        return call<PlatformAdaptation>("editorial.adapt",
                                        fmt::format(R"({{"script_id": "g", "platform": "{}"}})", platform));
    }

    EditorialAiResult propose(const Json& arguments, std::string answer)
    {
        router.dispatch(context, "editorial.ai_prepare", arguments);
        gateway->answer = std::move(answer);
        return call<EditorialAiResult>("editorial.ai_run", R"({"token": "token"})");
    }

    const std::shared_ptr<FixedGateway> gateway = std::make_shared<FixedGateway>();
    Script script;
};

TEST_F(Assistance, QuestionsRestOnSourcesThatStillStand)
{
    const auto questions = call<PreparedQuestions>("editorial.hard_questions", R"({"id": "g"})").questions;
    ASSERT_EQ(questions.size(), 9);
    EXPECT_EQ(questions[0].support, QuestionSupport::CITED);
    EXPECT_EQ(questions[0].references, std::vector<std::string>{"Estudio buena"});
    EXPECT_EQ(questions[1].persona, QuestionPersona::COLLEAGUE);
    EXPECT_EQ(questions[2].about_sentence, "También protege el riñón de los mayores.");
    EXPECT_EQ(questions[2].support, QuestionSupport::UNSUPPORTED);
    EXPECT_EQ(questions[4].question, "He leído lo contrario en redes. ¿A quién creo?");

    // One that was linked to a claim in the review counts, though the block doesn't cite it. That it says the
    // same is true once somebody has confirmed it.
    Claim claim = {
        .id = "a", .script_id = "g", .script_block_id = "otra", .text = "protege el riñón de los mayores."};
    for (const auto& [relation, status, support] :
         {std::tuple(EvidenceRelation::CONTEXT, ReviewStatus::REVISAR, QuestionSupport::UNSUPPORTED),
          {EvidenceRelation::SUPPORTS, ReviewStatus::REVISAR, QuestionSupport::CITED},
          {EvidenceRelation::SUPPORTS, ReviewStatus::VERIFICADO, QuestionSupport::BACKED}}) {
        claim.links = {{.source_id = "buena", .relation = relation}};
        claim.status = status;
        store::save(context, claim);
        EXPECT_EQ(call<PreparedQuestions>("editorial.hard_questions", R"({"id": "g"})").questions[2].support,
                  support);
    }

    claim.text = "Protege el riñón.";
    store::save(context, claim);

    // What rests on a retracted work is named, sentence by sentence where they are known.
    const auto lost = [&] {
        std::vector<std::string> sentences;
        for (const auto& [sentence, source] :
             call<std::vector<LostSupport>>("editorial.lost_support", R"({"id": "g"})"))
            sentences.push_back(fmt::format("{} ({})", sentence, source));
        return sentences;
    };
    EXPECT_EQ(lost(),
              std::vector<std::string>{"También protege el riñón de los mayores. (Estudio retirada)"});
    claim.text = "protege el riñón de los mayores";
    store::save(context, claim);
    EXPECT_TRUE(lost().empty());
    claim.links = {{.source_id = "retirada", .relation = EvidenceRelation::SUPPORTS}};
    store::save(context, claim);
    EXPECT_EQ(lost(), std::vector<std::string>{"protege el riñón de los mayores (Estudio retirada)"});
}

TEST_F(Assistance, CommentsAreAnsweredByTheirKind)
{
    const std::pair<std::string_view, CommentKind> cases[] = {
        {"Vendido, ¿cuánto te pagan?", CommentKind::HOSTILE},
        {"¿Mi madre puede tomarlo?", CommentKind::PERSONAL_MEDICAL_QUESTION},
        {"Estoy de 30 semanas y con fiebre, ¿me la pongo hoy?", CommentKind::PERSONAL_MEDICAL_QUESTION},
        {"¿Y mi suegra, que es diabética?", CommentKind::PERSONAL_MEDICAL_QUESTION},
        {"Tengo una duda: ¿sirve para la gripe?", CommentKind::GENERAL_QUESTION},
        {"¿Es un negocio?", CommentKind::MISINFORMATION},
        {"Eso no es asi", CommentKind::DISAGREEMENT},
        {"Gracias, ¿y en niños?", CommentKind::GENERAL_QUESTION},
        {"Gracias, muy útil", CommentKind::THANKS},
        {"Contengo la risa", CommentKind::OTHER},
        {"En la farmacia me han vendido uno genérico, ¿es igual?", CommentKind::GENERAL_QUESTION},
        {"¿Vale el comprado por internet?", CommentKind::GENERAL_QUESTION},
        {"¿A los jubilados os pagan la receta?", CommentKind::GENERAL_QUESTION},
        {"Me siento idiota por preguntarlo, pero ¿se toma con agua?", CommentKind::GENERAL_QUESTION},
        {"¿El veneno de avispa da alergia?", CommentKind::GENERAL_QUESTION},
        {"¿Las farmacéuticas pueden poner vacunas?", CommentKind::GENERAL_QUESTION},
        {"Vendidos!!!", CommentKind::HOSTILE},
        {"Eres un vendido", CommentKind::HOSTILE},
        {"¿Cuánto te pagan los laboratorios?", CommentKind::HOSTILE},
        {"Las vacunas son veneno", CommentKind::MISINFORMATION},
    };
    for (const auto& [comment, kind] : cases)
        EXPECT_EQ(classify_comment(comment), kind) << comment;

    const auto reply = call<CommentReply>("editorial.comment_reply",
                                          R"({"comment": "¿Y en niños, @ana?", "script_id": "g"})");
    EXPECT_EQ(reply.reply,
              "Buena pregunta. Lo que se sabe está en la pieza y en su fuente. La fuente principal es: "
              "Estudio buena. Si algo no queda claro, dime qué parte y lo aclaro.");
    EXPECT_EQ(reply.references.size(), 1);
    EXPECT_EQ(reply.warnings.size(), 2);
    EXPECT_EQ(call<CommentReply>("editorial.comment_reply", R"({"comment": "¿Y en niños?"})").reply,
              "Buena pregunta. Lo que se sabe está en la pieza. Si algo no queda claro, dime qué parte y lo "
              "aclaro.");
    EXPECT_THROW(call("editorial.comment_reply", R"({"comment": " "})"), AppError);

    // What nobody has reviewed isn't called checked.
    const auto says_checked = [&] {
        return call<CommentReply>("editorial.comment_reply",
                                  R"({"comment": "Es un negocio", "script_id": "g"})")
                   .reply.find("comprobado") != std::string::npos;
    };
    EXPECT_FALSE(says_checked());
    ContentPiece piece = {.id = "p",
                          .project_id = projects::default_project(context).id,
                          .review_status = ReviewStatus::REVISAR,
                          .script_id = "g"};
    store::save(context, piece);
    EXPECT_FALSE(says_checked());
    piece.review_status = ReviewStatus::VERIFICADO;
    store::save(context, piece);
    EXPECT_TRUE(says_checked());
}

TEST_F(Assistance, TextForANetworkBringsItsSourcesAndDeclarations)
{
    BrandProfile profile{.identity_id = projects::current_identity(context).id};
    profile.voice.default_cta = "Sígueme";
    store::save(context, profile);
    store::save(context, ConflictDisclosure{.id = "c",
                                            .identity_id = profile.identity_id,
                                            .entity = "Salinas del Sur",
                                            .topics = {"sal"},
                                            .statement = "Asesoro a Salinas del Sur."});

    const PlatformAdaptation post = adapt("linkedin");
    EXPECT_EQ(post.items,
              std::vector<std::string>{"Comer menos sal baja la tensión un 5 %.\n\nTambién protege el riñón "
                                       "de los mayores.\n\nSígueme\n\nReferencias:\n1. Estudio buena\n\n\n"
                                       "Conflictos de intereses: Asesoro a Salinas del Sur."});
    EXPECT_EQ(post.warnings.size(), 2);
    EXPECT_EQ(post.source_block_ids, (std::vector<std::string>{"tesis", "otra"}));

    const PlatformAdaptation thread = adapt("x_thread");
    EXPECT_EQ(thread.items.size(), 4);
    EXPECT_EQ(thread.items[1], "También protege el riñón de los mayores.\n2/3");
    EXPECT_EQ(thread.items[3],
              "Referencias:\n1. Estudio buena\n\n\nConflictos de intereses: Asesoro a Salinas del "
              "Sur.");
    EXPECT_EQ(failure_of([&] { adapt("LinkedIn"); }).message, "La plataforma no existe.");

    const auto adapted = std::get<ScriptAdaptation>(
        propose({{"kind", "ADAPTATION"}, {"script_id", "g"}, {"platform", "x_thread"}},
                R"({"text": "Con menos sal la tensión baja un 5 %."})"));
    EXPECT_EQ(adapted.adaptation.items[0], "Con menos sal la tensión baja un 5 %.\n1/2");
    EXPECT_EQ(adapted.adaptation.items.back(), thread.items.back());
    EXPECT_EQ(gateway->request.instruction->find("máximo"), std::string::npos);
}

TEST_F(Assistance, TitlesThatSaySomethingGoAlongWithTheirText)
{
    const std::string taken = "Tienes el colesterol alto.";
    const std::string not_taken = "Estás embarazada.";
    script.scenes = {{.title = "Gancho", .blocks = {{.text = "Hablemos de atorvastatina."}}},
                     {.title = "Toma atorvastatina si:", .blocks = {{.text = taken}}},
                     {.title = "No la tomes si:", .blocks = {{.text = not_taken}, {.text = "Das el pecho."}}},
                     {.title = "Contraindicada con claritromicina"}};
    store::save(context, script);
    const std::string text =
        fmt::format("Hablemos de atorvastatina.\n\nToma atorvastatina si:\n{}\n\nNo la "
                    "tomes si:\n{}\n\nDas el pecho.\n\nContraindicada con claritromicina",
                    taken, not_taken);
    EXPECT_EQ(adapt("linkedin").items.at(0), text);
    EXPECT_EQ(adapt("x_thread").items.at(2), "No la tomes si:\nEstás embarazada.\nDas el pecho.\n3/4");
    EXPECT_EQ(export_text(script, {}, ScriptExportFormat::TELEPROMPTER).content,
              "Hablemos de atorvastatina.\n\nToma atorvastatina si:\n\nTienes el colesterol alto.\n\nNo la "
              "tomes si:\n\nEstás embarazada.\n\nDas el pecho.\n\nContraindicada con claritromicina\n");
    router.dispatch(context, "editorial.ai_prepare",
                    {{"kind", "ADAPTATION"}, {"script_id", "g"}, {"platform", "linkedin"}});
    EXPECT_NE(gateway->request.user.find("No la tomes si:"), std::string::npos);

    const std::string long_sentence = "Estás embarazada" + std::string(40, ',') + " o lo buscas";
    EXPECT_TRUE(split_sentences("No la tomes si:\n" + long_sentence, 60, true)
                    .at(0)
                    .starts_with("No la tomes si:\nE"));
}

TEST_F(Assistance, BadAnswersAreDroppedOrMarked)
{
    const Json hooks = {{"kind", "HOOKS"}, {"script_id", "g"}};
    const Json rewrite = {{"kind", "REWRITE"}, {"script_id", "g"}, {"block_id", "tesis"}};
    const Json draft = {{"kind", "DRAFT"},
                        {"script_id", "g"},
                        {"text", "La sal y la tensión"},
                        {"source_ids", boost::json::array{"buena", "retirada"}}};
    const Json reply = {{"kind", "COMMENT_REPLY"}, {"script_id", "g"}, {"text", "¿Seguro?"}};
    const std::pair<Json, std::string_view> dropped[] = {
        {hooks, R"({"hooks": [" "]})"},
        {rewrite, R"({"text": " "})"},
        {rewrite, R"({"texto": "a"})"},
        {draft, R"({"blocks": [{"kind": "HOOK", "text": " ", "source_ids": []}]})"},
        {{{"kind", "HARD_QUESTIONS"}, {"script_id", "g"}}, R"({"questions": []})"},
        {reply, R"({"reply": ""})"},
    };
    for (const auto& [arguments, answer] : dropped)
        EXPECT_EQ(failure_of([&] { propose(arguments, std::string(answer)); }).code,
                  ErrorCode::PROVIDER_ERROR)
            << answer;

    const auto scored =
        std::get<ScriptHooks>(propose(hooks, R"({"hooks": ["Baja un 40 % la tensión con menos sal"]})"));
    EXPECT_TRUE(scored.hooks[0].misleading);
    EXPECT_FALSE(
        std::get<ScriptRewrite>(propose(rewrite, R"({"text": "La tensión baja un 9 %."})")).check.preserved);
    const auto drafted = std::get<ScriptDraft>(propose(
        draft,
        R"({"blocks": [{"kind": "HOOK", "text": "Un 5 % menos, con 20 mg", "source_ids": ["buena"]}]})"));
    EXPECT_EQ(drafted.unsupported_numbers, std::vector<std::string>{"20 mg"});
    EXPECT_EQ(gateway->request.source_ids, std::vector<std::string>{"buena"});
    EXPECT_EQ(std::get<ScriptReply>(propose(reply, R"({"reply": "Sí, un 9 %."})")).reply.warnings.size(), 1);
    const std::string schema = to_json(*gateway->request.output_schema);
    for (const char* limit : {"minLength", "maxLength", "minItems", "maxItems"})
        EXPECT_EQ(schema.find(limit), std::string::npos);
}

TEST_F(Assistance, AnswerIsJudgedByTheScriptThatItWasMadeFor)
{
    gateway->while_waiting = [&] { store::remove<Script>(context, "g"); };
    const auto asked = std::get<ScriptQuestions>(propose(
        {{"kind", "HARD_QUESTIONS"}, {"script_id", "g"}},
        R"({"questions": [{"persona": "CRITIC", "question": " ¿De verdad? ", "answer_guidance": "", "source_ids": ["buena"]},
            {"persona": "CRITIC", "question": "¿Cura al 87 %?", "answer_guidance": "", "source_ids": ["buena"]}]})"));
    EXPECT_EQ(asked.questions[0].question, "¿De verdad?");
    EXPECT_EQ(asked.questions[0].references, std::vector<std::string>{"Estudio buena"});
    // No source speaks for a figure that nobody gave.
    EXPECT_TRUE(asked.questions[1].references.empty());
    EXPECT_EQ(asked.questions[1].support, QuestionSupport::HYPOTHETICAL);
}

}
