#include "editorial/component.h"

#include "core/context_fixture.h"
#include "core/files.h"
#include "core/store/history.h"
#include "core/store/store.h"
#include "domain/profiles.h"
#include "domain/projects.h"
#include "domain/records/transcripts.h"
#include "domain/summaries.h"
#include "editorial/documents/script_export.h"
#include "editorial/scripts/differences.h"
#include "editorial/scripts/transcript_scripts.h"

#include <fmt/format.h>

namespace vellamor::editorial
{

class Editorial : public ContextFixture
{
protected:
    Editorial() { register_component(context, router); }

    Script create(std::string_view arguments = R"({"title": "Gripe"})")
    {
        return call<Script>("editorial.script_create", arguments);
    }

    Script save(const Script& script)
    {
        return call<Script>("editorial.script_save", fmt::format(R"({{"script": {}}})", to_json(script)));
    }

    std::string versions_of(const Script& script)
    {
        std::string summaries;
        for (const auto& entry : store::history(context.database, "script", script.id))
            summaries += entry.summary + "|";
        return summaries;
    }

    // As if nobody had written for ten minutes.
    void rest(const Script& script)
    {
        context.database.execute(
            "UPDATE entity_history SET created_at = '2020-01-01T00:00:00Z' WHERE entity_id = ?", script.id);
    }
};

TEST_F(Editorial, TemplateIsChosenByNameOrKind)
{
    const Script usual = create(R"({"title": "A", "seed_text": "  dos palabras "})");
    EXPECT_EQ(usual.kind, PieceKind::SHORT_VIDEO_VERTICAL);
    ASSERT_EQ(usual.scenes[0].blocks.size(), 8);
    EXPECT_EQ(usual.scenes[0].blocks[0].text, "dos palabras");
    EXPECT_EQ(usual.scenes[0].blocks[0].kind, ScriptBlockKind::NOTE);
    EXPECT_EQ(versions_of(usual), "Creación|");

    const Script post = create(R"({"title": "A", "kind": "POST_X"})");
    EXPECT_EQ(post.kind, PieceKind::POST_X);
    EXPECT_EQ(post.scenes[0].blocks[0].kind, ScriptBlockKind::FREE);
    EXPECT_EQ(create(R"({"title": "A", "template_id": "carrusel", "kind": "SLIDE_DECK"})").scenes.size(), 3);
    EXPECT_THROW(create(R"({"title": "A", "template_id": "Carrusel"})"), AppError);
    EXPECT_THROW(create(R"({"title": "A", "project_id": "nadie"})"), AppError);
    EXPECT_EQ(store::list_recent<Script>(context.database, 100).size(), 3);
}

TEST_F(Editorial, ATextHasOneDurationAndFollowsThePaceOfToday)
{
    Script script = create();
    script.scenes[0].blocks[0].text = "uno dos tres";
    script.scenes[0].blocks[0].pause_ms = 2000;
    save(script);
    context.database.write([&](Transaction& transaction) {
        profiles::update(context, transaction, [](BrandProfile& author) { author.voice.pace_wpm = 100; });
    });
    const double seconds = 2 + 3 * 60 / 100.0;
    EXPECT_EQ(store::script_summaries(context, {}).at(0).estimated_seconds, seconds);
    EXPECT_EQ(store::script_summary(context, {script.id}).estimated_seconds, seconds);
    EXPECT_EQ(call("editorial.analyze_text", R"({"text": "uno dos tres", "pauses_ms": 2000})")
                  .at("readability")
                  .at("estimated_seconds")
                  .as_double(),
              seconds);
}

TEST_F(Editorial, WhatIsOverwrittenInTheMorningWasKeptInTheEvening)
{
    Script script = create();
    script.scenes[0].blocks[0].text = "terminado";
    script = save(script);
    EXPECT_EQ(versions_of(script), "Creación|");
    rest(script);
    script.scenes[0].blocks[0].text = "otra cosa";
    script = save(script);
    EXPECT_EQ(versions_of(script), "Autoguardado|Creación|");
    EXPECT_EQ(
        store::history_version<Script>(context.database, "script", script.id, 2).scenes[0].blocks[0].text,
        "terminado");

    // The newest version has it already, and nothing that readers would notice has changed.
    rest(script);
    script = save(script);
    script.scenes[0].blocks[0].pause_ms = 500;
    script = save(script);
    EXPECT_EQ(versions_of(script), "Autoguardado|Creación|");
}

TEST_F(Editorial, WhatStoodForAMinuteOrWasLongIsKept)
{
    Script script = create();
    std::string& text = script.scenes[0].blocks[0].text;
    const auto kept = [&](std::uint32_t version) {
        return store::history_version<Script>(context.database, "script", script.id, version)
            .scenes[0]
            .blocks[0]
            .text;
    };
    text = "Toma 20 mg.";
    script = save(script);
    // As if it had stood there since, with a version that isn't old.
    context.database.execute(
        "UPDATE scripts SET data = json_set(data, '$.updated_at', '2020-01-01T00:00:00Z') WHERE id = ?",
        script.id);
    script.updated_at = "2020-01-01T00:00:00Z";
    script.editor_state = "en negrita";
    script = save(script);
    std::string long_text;
    for (int count = 0; count < 51; ++count)
        long_text += fmt::format("palabra{} ", count);
    script.scenes[0].blocks[0].text = long_text;
    script = save(script);
    script.scenes[0].blocks[0].text = long_text + "y una";
    script = save(script);
    script.scenes[0].blocks[0].text = "x";
    script = save(script);
    EXPECT_EQ(versions_of(script), "Autoguardado|Autoguardado|Creación|");
    EXPECT_EQ(kept(2), "Toma 20 mg.");
    EXPECT_EQ(kept(3), long_text + "y una");
}

TEST_F(Editorial, TwoWindowsTakeNothingFromEachOther)
{
    const Script both = create();
    const auto write = [&](std::size_t block, std::string text) {
        Script script = both;
        script.editor_state = text;
        script.scenes[0].blocks[block].text = std::move(text);
        return save(script).scenes[0].blocks;
    };
    write(0, "primera");
    const auto blocks = write(1, "segunda");
    EXPECT_EQ(blocks[0].text, "primera");
    EXPECT_EQ(blocks[1].text, "segunda");
    EXPECT_EQ(versions_of(both), "Creación|");

    // Only one can stand in the place of both. The other isn't lost.
    EXPECT_EQ(write(0, "otra")[0].text, "otra");
    EXPECT_EQ(versions_of(both), "Lo escrito en otra ventana|Creación|");
    EXPECT_EQ(store::history_version<Script>(context.database, "script", both.id, 2).scenes[0].blocks[0].text,
              "primera");
}

TEST_F(Editorial, AChoiceThatAnotherWindowHasDeletedIsNotStored)
{
    const Project project = projects::default_project(context);
    Script script = create(fmt::format(R"({{"title": "A", "project_id": "{}"}})", project.id));
    script.line_id = "deleted";
    script.project_id = "trashed";
    const Script saved = save(script);
    EXPECT_EQ(saved.line_id, std::nullopt);
    EXPECT_EQ(saved.project_id, project.id);
}

TEST_F(Editorial, ApprovedTextIsADraftAgainOnceItChanges)
{
    const auto set_status = [&](const Script& script, std::string_view status) {
        return call<Script>("editorial.script_set_status",
                            fmt::format(R"({{"id": "{}", "status": "{}"}})", script.id, status));
    };
    Script script = create();
    EXPECT_EQ(failure_of([&] { set_status(script, "APPROVED"); }).message,
              "No se puede aprobar un guion vacío.");
    script.scenes[0].blocks[0].text = "Vacúnate";
    save(script);
    script = set_status(script, "APPROVED");
    script.scenes[0].blocks[0].pronunciation = {{"Vacúnate", "vacúnate ya"}};
    EXPECT_EQ(save(script).status, ScriptStatus::APPROVED);
    script.scenes[0].blocks[0].text = "No te vacunes";
    script.version = 9;
    const Script changed = save(script);
    EXPECT_EQ(changed.status, ScriptStatus::DRAFT);
    EXPECT_EQ(changed.version, 1);

    script = set_status(script, "ARCHIVED");
    EXPECT_EQ(failure_of([&] { save(script); }).code, ErrorCode::CONFLICT);
    script.status = ScriptStatus::DRAFT;
    EXPECT_EQ(save(script).status, ScriptStatus::DRAFT);
}

TEST_F(Editorial, VariantsPointToTheFirstScript)
{
    const auto duplicate = [&](const Script& script, std::string_view more) {
        return call<Script>("editorial.script_duplicate",
                            fmt::format(R"({{"id": "{}"{}}})", script.id, more));
    };
    Script original = create();
    original.scenes[0].blocks[0].claim_ids = {"c"};
    original = save(original);
    const Script copy = duplicate(original, "");
    EXPECT_EQ(copy.title, "Gripe (copia)");
    EXPECT_EQ(copy.variant_of, std::nullopt);
    EXPECT_TRUE(copy.scenes[0].blocks[0].claim_ids.empty());
    EXPECT_NE(copy.scenes[0].blocks[0].id, original.scenes[0].blocks[0].id);
    const Script variant =
        duplicate(duplicate(original, R"(, "audience": "PATIENTS")"), R"(, "audience": "PRESS")");
    EXPECT_EQ(variant.variant_of, original.id);
    EXPECT_EQ(variant.title, "Gripe — Pacientes — Prensa");
}

TEST_F(Editorial, DeletedScriptLeavesNothingBehind)
{
    const Script script = create();
    const std::string id = fmt::format(R"({{"id": "{}"}})", script.id);
    EXPECT_EQ(failure_of([&] { call("editorial.script_delete", id); }).code, ErrorCode::CONFLICT);
    call("editorial.comment_add", fmt::format(R"({{"script_id": "{}", "body": " ¿Seguro? "}})", script.id));
    call("editorial.script_set_status", fmt::format(R"({{"id": "{}", "status": "ARCHIVED"}})", script.id));

    context.database.execute(
        "INSERT INTO publication_meta (piece_id, script_id, platform, created_at, updated_at) "
        "VALUES ('p', ?, 'x', '', '')",
        script.id);
    EXPECT_EQ(failure_of([&] { call("editorial.script_delete", id); }).code, ErrorCode::CONFLICT);
    context.database.execute("DELETE FROM publication_meta");
    EXPECT_EQ(call("editorial.script_delete", id), Json(true));
    EXPECT_EQ(versions_of(script), "");
    EXPECT_EQ(call("editorial.comments", id), Json(boost::json::array()));
}

TEST_F(Editorial, RestoringKeepsBothTexts)
{
    Script script = create();
    const auto snapshot =
        call<Script>("editorial.script_snapshot", fmt::format(R"({{"id": "{}"}})", script.id));
    EXPECT_EQ(snapshot.version, 2);
    script.scenes[0].blocks[0].text = "nuevo";
    save(script);
    const auto version = [&](int number) {
        return fmt::format(R"({{"id": "{}", "version": {}}})", script.id, number);
    };
    EXPECT_EQ(failure_of([&] { call("editorial.script_restore", version(9)); }).code, ErrorCode::NOT_FOUND);
    const auto restored = call<Script>("editorial.script_restore", version(1));
    EXPECT_EQ(restored.version, 3);
    EXPECT_EQ(restored.scenes[0].blocks[0].text, "");
    EXPECT_EQ(versions_of(script),
              "Restaurada la versión 1|Antes de restaurar la versión 1|Versión guardada|Creación|");
    const auto difference = call<ScriptDiff>("editorial.script_diff",
                                             fmt::format(R"({{"id": "{}", "from_version": 3}})", script.id));
    EXPECT_EQ(difference.to_label, "Actual");
    EXPECT_EQ(difference.changed, 1);
}

TEST_F(Editorial, CommentsAreKeptBesideTheScript)
{
    const Script script = create();
    EXPECT_THROW(
        call("editorial.comment_add", fmt::format(R"({{"script_id": "{}", "body": " "}})", script.id)),
        AppError);
    EXPECT_THROW(call("editorial.comment_add", R"({"script_id": "nadie", "body": "a"})"), AppError);
    const Json comment =
        call("editorial.comment_add",
             fmt::format(R"({{"script_id": "{}", "body": " Revisar\nla cifra "}})", script.id));
    EXPECT_EQ(comment.at("body"), "Revisar\nla cifra");
    const std::string id = comment.at("id").as_string().c_str();
    call("editorial.comment_resolve", fmt::format(R"({{"id": "{}", "resolved": true}})", id));
    EXPECT_EQ(call("editorial.comments", fmt::format(R"({{"id": "{}"}})", script.id)).at(0).at("resolved"),
              true);
    EXPECT_THROW(call("editorial.comment_resolve", R"({"id": "nadie", "resolved": true})"), AppError);
    EXPECT_EQ(call("editorial.comment_delete", R"({"id": "nadie"})"), Json());
}

TEST_F(Editorial, ExportsInThreeForms)
{
    const auto source = [](std::string id, std::string title) {
        return SourceRecord{
            .id = std::move(id), .title = std::move(title), .canonical_url = "https://ejemplo.es"};
    };
    const SourceRecord a{.id = "a",
                         .title = "Gripe en mayores.",
                         .authors = {{"Ruiz"}, {"Gil"}},
                         .journal = "Rev Ejemplo",
                         .year = 2021,
                         .doi = "10.1000/x1"};
    Script script{.title = "Gripe"};
    script.scenes = {
        {.blocks = {{.kind = ScriptBlockKind::HOOK, .text = "¿Te vacunas?", .source_ids = {"a"}},
                    {.kind = ScriptBlockKind::THESIS,
                     .text = "La vacuna reduce ingresos.",
                     .source_ids = {"a", "b", "perdida"},
                     .pause_ms = 1500},
                    {.kind = ScriptBlockKind::NOTE, .text = "Revisar la cifra.", .source_ids = {"c"}},
                    {.kind = ScriptBlockKind::CONTEXT, .text = " ", .source_ids = {"d"}}},
         .notes = "Plano corto."}};
    const std::vector sources = {a, source("b", "B"), source("c", "C"), source("d", "D")};
    const auto markdown = export_text(script, sources, ScriptExportFormat::MARKDOWN);
    EXPECT_EQ(markdown.file_name, "Gripe.md");
    EXPECT_EQ(markdown.content.substr(0, markdown.content.find("<!--")),
              "# Gripe\n\n**Gancho.** ¿Te vacunas? [1]\n\n**Tesis.** La vacuna reduce ingresos. "
              "[1, 2]\n\n_(pausa de 1,5 s)_\n\n> Nota: Revisar la cifra.\n\n> Notas de escena: "
              "Plano corto.\n\n## Referencias\n\n1. Ruiz et al. Gripe en mayores. Rev Ejemplo. 2021. "
              "doi:10.1000/x1\n2. B. https://ejemplo.es\n3. C. https://ejemplo.es\n\n");
    EXPECT_EQ(export_text(script, sources, ScriptExportFormat::TEXT).references.size(), 2);
    EXPECT_EQ(export_text(script, sources, ScriptExportFormat::TELEPROMPTER).content,
              "¿Te vacunas?\n\nLa vacuna reduce ingresos.\n\n[PAUSA]\n");
}

TEST(SpokenText, OnlyWholeTermsAreReplacedAndOnce)
{
    const ScriptBlock block{
        .text = "Toma 5 mg si es grave, 5mg/kg o mgs.",
        .pronunciation = {{"g", "gramos"}, {"mg", "miligramos"}, {"mg/kg", "mg por kilo"}, {"si", " "}}};
    EXPECT_EQ(spoken_text(block), "Toma 5 miligramos si es grave, 5mg por kilo o mgs.");
}

TEST_F(Editorial, ExportFilesKeepTheirEndingAndReplaceNone)
{
    const Script script = create();
    const auto save_as = [&](const std::string& name) {
        return std::filesystem::path(save_export_file(context, script.id, name, "texto"));
    };
    const std::string title(118, 'a');
    EXPECT_EQ(save_as(title + ".teleprompter.txt").filename(), title + ".teleprompter.txt");
    EXPECT_EQ(save_as("a/b.md").filename(), "a-b.md");
    EXPECT_EQ(save_as("a/b.md").filename(), "a-b (2).md");
    EXPECT_EQ(save_as("a.md").parent_path(), context.paths.exports_dir / "guiones");
    EXPECT_THROW(save_as("guion.pdf"), AppError);
    EXPECT_THROW(save_as("md"), AppError);
}

TEST(TranscriptParagraphs, PartWhereTheSpeakerPausedOrHadSaidEnough)
{
    constexpr std::int64_t SECOND = 1'000'000'000;
    const auto segment = [](std::int64_t start, std::int64_t end, std::string text) {
        return TranscriptSegment{.start_ns = start, .end_ns = end, .text = std::move(text)};
    };
    EXPECT_EQ(paragraphs({segment(0, SECOND, "uno"), segment(0, 9 * SECOND, " "),
                          segment(SECOND * 22 / 10, 3 * SECOND, "dos")})
                  .size(),
              1);
    EXPECT_EQ(
        paragraphs({segment(0, SECOND, "uno"), segment(SECOND * 22 / 10 + 1, 3 * SECOND, "dos")}).size(), 2);
    std::string words;
    for (int count = 0; count < 69; ++count)
        words += "voz ";
    EXPECT_EQ(paragraphs({segment(0, 1, words + "."), segment(1, 2, "más")}).size(), 1);
    EXPECT_EQ(paragraphs({segment(0, 1, words + "fin."), segment(1, 2, "más")}).size(), 2);
    EXPECT_EQ(paragraphs({segment(0, 1, words + "fin,"), segment(1, 2, "más")}).size(), 1);
}

TEST_F(Editorial, ScriptFromARecordingRemembersWhereItWasSaid)
{
    const std::string arguments = R"({"session_id": "s", "title": " "})";
    EXPECT_EQ(failure_of([&] { call("editorial.reuse_transcript", arguments); }).code, ErrorCode::NOT_FOUND);
    constexpr std::int64_t SECOND = 1'000'000'000;
    TimecodedTranscript transcript{.id = "t", .session_id = "s", .engine = "local"};
    for (const std::int64_t start : {0, 100, 178, 180})
        transcript.segments.push_back(
            {.start_ns = start * SECOND, .end_ns = start * SECOND + 1, .text = "Hola.", .edited = true});
    store::save(context, transcript);
    const Json result = call("editorial.reuse_transcript", arguments);
    const auto script = from_value<Script>(result.at("script"));
    EXPECT_EQ(script.title, "Guion a partir de «sesión»");
    ASSERT_EQ(script.scenes.size(), 2);
    EXPECT_EQ(script.scenes[0].title, "Tramo 00:00–02:58");
    EXPECT_EQ(result.at("warnings").as_array().size(), 1);
    EXPECT_EQ(call("editorial.script_provenance", fmt::format(R"({{"id": "{}"}})", script.id)),
              result.at("provenance"));
    EXPECT_THROW(call("editorial.reuse_transcript", R"({"session_id": "s", "from_ns": 5, "to_ns": 5})"),
                 AppError);
}

}
