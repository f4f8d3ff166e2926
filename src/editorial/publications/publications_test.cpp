#include "core/context_fixture.h"
#include "core/files.h"
#include "core/settings.h"
#include "core/store/history.h"
#include "core/store/store.h"
#include "core/text.h"
#include "domain/projects.h"
#include "domain/records/claims.h"
#include "domain/records/profiles.h"
#include "domain/records/sources.h"
#include "domain/records/transcripts.h"
#include "domain/scripts.h"
#include "domain/services/ai_gateway_fixture.h"
#include "domain/services/export_hooks.h"
#include "domain/summaries.h"
#include "editorial/component.h"
#include "editorial/publications/listing.h"
#include "editorial/publications/measuring.h"
#include "editorial/publications/platforms.h"
#include "editorial/publications/review.h"
#include "editorial/publications/storage.h"
#include "editorial/publications/units.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

namespace vellamor::editorial
{

namespace
{

// A review that says what the test wants, and does something while it looks.
class FixedReview : public EvidenceExportHooks
{
public:
    ExportClearance export_clearance(const std::string& piece_id, const LookBeside&) override
    {
        while_looking();
        clearance.piece_id = piece_id;
        return clearance;
    }

    ReviewedReferences companion_references(const std::string&) override { return {}; }

    ExportClearance clearance{.human_approved = true};
    std::function<void()> while_looking = [] {};
};

std::string texts(const Units& units)
{
    std::vector<std::string> found;
    for (const PublicationUnit& unit : units)
        found.push_back(
            fmt::format("{}{}{}", unit.heading.value_or(""), unit.heading ? ": " : "", unit.text));
    return fmt::format("{}", fmt::join(found, "|"));
}

}

class Publications : public ContextFixture
{
protected:
    Publications() { register_component(context, router); }

    template <class Result = Publication>
    Result ask(std::string_view method, const Json& arguments)
    {
        return from_value<Result>(
            parse_json(router.dispatch(context, fmt::format("editorial.{}", method), arguments)));
    }

    Publication create(const Json& arguments) { return ask("publication_create", arguments); }

    Publication get(const Publication& publication)
    {
        return ask("publication_get", {{"piece_id", publication.piece.id}});
    }

    static Json saved(const Publication& publication)
    {
        return {{"piece_id", publication.piece.id},
                {"title", publication.piece.title},
                {"audience", to_text(publication.audience)},
                {"platform", publication.rules.platform},
                {"length_goal", to_text(publication.length_goal)},
                {"brief", publication.brief},
                {"include_references", publication.include_references},
                {"include_coi", publication.include_coi},
                {"number_units", publication.number_units},
                {"scheduled_for", publication.piece.scheduled_for.value_or("")},
                {"units", parse_json(to_json(publication.units))}};
    }

    Publication save(const Publication& publication) { return ask("publication_save", saved(publication)); }

    Publication write(Publication publication, std::string text)
    {
        publication.units[0].text = std::move(text);
        return save(publication);
    }

    Publication set_status(const Publication& publication, std::string_view status)
    {
        return ask("publication_set_status", {{"piece_id", publication.piece.id}, {"status", status}});
    }

    // What the page does: it makes a file of a text, and hands it back.
    Json save_file(const Json& text, const std::string& piece_id, std::string_view extension)
    {
        return ask<Json>("publication_export_save", {{"piece_id", piece_id},
                                                     {"extension", extension},
                                                     {"content_b64", "SG9sYQ=="},
                                                     {"fingerprint", text.at("fingerprint")}});
    }

    Json export_text(const Publication& publication)
    {
        return ask<Json>("publication_export", {{"piece_id", publication.piece.id}, {"format", "TEXT"}});
    }

    std::shared_ptr<FixedReview> review()
    {
        auto offered = std::make_shared<FixedReview>();
        context.services.provide<EvidenceExportHooks>(offered);
        return offered;
    }

    Script add_script(Script script)
    {
        return context.database.write([&](Transaction& transaction) {
            scripts::apply_rules(transaction, script);
            return scripts::add(context, transaction, script, "Creación");
        });
    }

    SourceRecord add_source(std::string id)
    {
        SourceRecord source{.id = std::move(id),
                            .title = "Gripe en mayores.",
                            .authors = {{.family = "Ruiz"}, {.family = "Gil"}},
                            .journal = "Rev Ejemplo",
                            .year = 2021};
        store::save(context, source);
        return source;
    }
};

TEST_F(Publications, ScriptIsPartedWithoutLosingAWord)
{
    add_source("s");
    const Script script = add_script(
        {.title = "Dosis",
         .audience = Audience::PATIENTS,
         .scenes = {{.blocks = {{.kind = ScriptBlockKind::HOOK, .text = "Niños: 5 mg\nAdultos: 10 mg"},
                                {.kind = ScriptBlockKind::NOTE, .text = "Sonreír"},
                                {.kind = ScriptBlockKind::THESIS,
                                 .text = "Mira esto:\n👇\nUna frase. Otra frase.",
                                 .source_ids = {"s"}}}}}});
    const auto begin = [&](std::string_view kind) {
        return create({{"kind", kind}, {"origin_kind", "SCRIPT"}, {"origin_id", script.id}});
    };
    const Publication thread = begin("THREAD");
    EXPECT_EQ(texts(thread.units), "Niños: 5 mg\nAdultos: 10 mg\n\nMira esto:\n👇\nUna frase. Otra frase.");
    EXPECT_EQ(thread.units[0].source_ids, std::vector<std::string>{"s"});
    EXPECT_EQ(thread.audience, Audience::PATIENTS);
    EXPECT_EQ(thread.origin.label, "Guion «Dosis»");
    EXPECT_EQ(texts(begin("CAROUSEL").units),
              "Dosis: |: Niños: 5 mg\nAdultos: 10 mg\n\nMira esto:\n👇\nUna frase. Otra frase.");
    const Publication summary = begin("RESEARCH_SUMMARY");
    EXPECT_EQ(summary.units.size(), 4);
    EXPECT_EQ(summary.brief, "Niños: 5 mg\nAdultos: 10 mg\n\nMira esto:\n👇\nUna frase. Otra frase.");

    EXPECT_EQ(split_sentences("Una frase corta. Otra más. Y la última que ya no cabe.", 30),
              (std::vector<std::string>{"Una frase corta. Otra más.", "Y la última que ya no cabe."}));
    EXPECT_EQ(split_sentences("👇\n\n—", 20), (std::vector<std::string>{"👇", "—"}));
    EXPECT_EQ(split_sentences("Ahora toman solamente 20 mg al día", 24, true),
              (std::vector<std::string>{"Ahora toman solamente", "20 mg al día"}));

    // Neither desk nor studio shows the texts of publications.
    EXPECT_EQ(store::script_summaries(context, {}).size(), 1);
    EXPECT_EQ(list_publications(context).size(), 3);
    // Wherever it stands in the text, and however it is typed.
    EXPECT_EQ(find_in_publications(context, {" ninos: 5"}).size(), 2);
    EXPECT_TRUE(find_in_publications(context, {"ninguno"}).empty());
}

TEST_F(Publications, SaveKeepsIdsAndClaimsAndWritesAllOrNothing)
{
    Publication newsletter = create({{"kind", "NEWSLETTER"}});
    EXPECT_EQ(newsletter.piece.title, "Newsletter sin título");
    newsletter.units[0].text = "Asunto";
    newsletter.units[2].heading = "Título";
    newsletter.units[2].text = "Texto";
    newsletter = save(newsletter);
    store::update<Script>(context, newsletter.script_id, [&](Script& script) {
        EXPECT_EQ(script.scenes[2].blocks[1].id, newsletter.units[2].id);
        script.scenes[2].blocks[0].claim_ids = {"título"};
        script.scenes[2].blocks[1].claim_ids = {"texto"};
    });
    std::swap(newsletter.units[2], newsletter.units[3]);
    newsletter.units[3].text += " y más";
    const Publication moved = save(newsletter);
    EXPECT_EQ(moved.units, newsletter.units);
    const Script script = store::get<Script>(context, moved.script_id);
    EXPECT_EQ(script.scenes[3].blocks[0].claim_ids, std::vector<std::string>{"título"});
    EXPECT_EQ(script.scenes[3].blocks[1].claim_ids, std::vector<std::string>{"texto"});

    // Neither a bad day nor a text that is too long leaves half of it behind.
    Publication refused = moved;
    refused.units[0].text = "Otro";
    refused.piece.scheduled_for = "2027-13-01";
    EXPECT_THROW(save(refused), AppError);
    refused.piece.scheduled_for.reset();
    refused.units.resize(61, refused.units[2]);
    EXPECT_THROW(save(refused), AppError);
    EXPECT_EQ(get(moved).units, moved.units);

    refused = moved;
    refused.units[2].role = UnitRole::SUBJECT;
    refused.units[3].id = refused.units[2].id;
    const Publication mended = save(refused);
    EXPECT_EQ(mended.units[2].role, UnitRole::SECTION);
    EXPECT_NE(mended.units[3].id, mended.units[2].id);
}

TEST_F(Publications, TwoWindowsWriteWithoutTakingAnythingBack)
{
    const Publication first = create({{"kind", "THREAD"}});
    const auto write_in_window = [&](std::size_t unit, std::string text, const Publication& last) {
        Publication mine = last;
        mine.units[unit].text = std::move(text);
        Json arguments = saved(mine);
        arguments.as_object()["before"] = saved(last);
        return ask("publication_save", arguments);
    };
    write_in_window(0, "Una", first);
    EXPECT_EQ(texts(write_in_window(1, "Otra", first).units), "Una|Otra|||");
    // Where both have written in the same place, the other text can be found again.
    EXPECT_EQ(texts(write_in_window(0, "Mía", first).units), "Mía|Otra|||");
    const auto version = store::newest_version(context, "script", first.script_id);
    EXPECT_EQ(version->summary, "Lo escrito en otra ventana");
    EXPECT_EQ(store::history_version<Script>(context, "script", first.script_id, version->version)
                  .scenes[0]
                  .blocks[0]
                  .text,
              "Una");
}

TEST_F(Publications, PieceHoldsWhateverElseChangesIt)
{
    Publication post = write(create({{"kind", "POST_X"}}), "Hola");
    const auto change_piece = [&](const auto& change) {
        store::update<ContentPiece>(context, post.piece.id, change);
    };
    // The archive puts it away and takes it out again, in another project.
    change_piece([](ContentPiece& piece) { piece.status = WorkflowStatus::ARCHIVED; });
    EXPECT_EQ(failure_of([&] { save(post); }).code, ErrorCode::CONFLICT);
    set_status(post, "ARCHIVED");
    const Project other = projects::create(context, {.name = "Otro"});
    change_piece([&](ContentPiece& piece) {
        piece.status = WorkflowStatus::SCRIPT;
        piece.project_id = other.id;
        piece.title = "Nuevo";
    });
    const Json exported = save_file(export_text(post), post.piece.id, " .TXT ");
    const std::string path(exported.at("path").as_string());
    EXPECT_EQ(path, other.root_dir + "/documentos/Nuevo (X)-BORRADOR.txt");
    EXPECT_EQ(read_file(path), "Hola");
    post = get(post);
    EXPECT_EQ(write(post, "Adiós").units[0].text, "Adiós");
    EXPECT_EQ(store::get<Script>(context, post.script_id).title, "Nuevo");
}

TEST_F(Publications, PieceFromElsewhereGetsWhatItLacks)
{
    const Project project = projects::default_project(context);
    const Script script =
        add_script({.title = "Hilo",
                    .scenes = {{.blocks = {{.kind = ScriptBlockKind::FREE, .text = "Uno"},
                                           {.kind = ScriptBlockKind::NOTE, .text = "Puede que no"}},
                                .notes = "Conservar la duda"}}});
    ContentPiece piece{.id = "p",
                       .project_id = project.id,
                       .kind = PieceKind::THREAD,
                       .title = "Hilo",
                       .script_id = script.id,
                       .session_id = "s"};
    store::save(context, piece);
    const Publication original = get({.piece = piece});
    EXPECT_EQ(original.brief, "Puede que no\n\nConservar la duda");
    EXPECT_EQ(original.origin.kind, PublicationOriginKind::TRANSCRIPT);
    Publication changed = original;
    changed.number_units = false;
    save(changed);

    piece.id = "copia";
    store::save(context, piece);
    const Publication copy = write(get({.piece = piece}), "Dos");
    EXPECT_FALSE(copy.number_units);
    EXPECT_NE(copy.script_id, original.script_id);
    EXPECT_EQ(texts(get(original).units), "Uno");

    piece.kind = PieceKind::SLIDE_DECK;
    store::save(context, piece);
    EXPECT_EQ(failure_of([&] { get(copy); }).message, "Esta pieza no es una publicación de texto.");
}

TEST_F(Publications, APlannedPieceIsWrittenWhereItIsFiled)
{
    const Project project =
        projects::create(context, {.name = "Sal", .description = "", .line_id = {}, .series_id = {}});
    const auto begin = [&](const std::string& id, PieceKind kind) {
        store::save(context,
                    ContentPiece{.id = id, .project_id = project.id, .kind = kind, .title = "Pan sin sal"});
        const auto piece = ask<ContentPiece>("piece_write", {{"id", id}});
        const auto script = store::get<Script>(context, piece.script_id.value());
        EXPECT_EQ(script.project_id, project.id);
        EXPECT_EQ(script.title, "Pan sin sal");
        // A second window finds the same text.
        EXPECT_EQ(ask<ContentPiece>("piece_write", {{"id", id}}).script_id, piece.script_id);
        return piece;
    };
    EXPECT_FALSE(get({.piece = begin("hilo", PieceKind::THREAD)}).units.empty());
    EXPECT_EQ(begin("video", PieceKind::SHORT_VIDEO_VERTICAL).status, WorkflowStatus::SCRIPT);
}

TEST_F(Publications, OnlyWhatWasLookedAtIsApproved)
{
    Publication post = write(create({{"kind", "POST_X"}}), "Hola");
    EXPECT_EQ(failure_of([&] { set_status(post, "APPROVED"); }).code, ErrorCode::REVIEW_REQUIRED);
    const auto reviewer = review();
    reviewer->while_looking = [&] { post = write(post, "Otra cosa"); };
    EXPECT_EQ(failure_of([&] { set_status(post, "APPROVED"); }).code, ErrorCode::CONFLICT);
    // Nor does a text leave while the review has searched another.
    reviewer->while_looking = [&] { post = write(post, "Ya sin datos"); };
    EXPECT_EQ(failure_of([&] {
                  ask<Json>("publication_export", {{"piece_id", post.piece.id}, {"format", "TEXT"}});
              }).code,
              ErrorCode::CONFLICT);
    reviewer->while_looking = [] {};
    post = set_status(post, "APPROVED");
    EXPECT_EQ(store::get<Script>(context, post.script_id).status, ScriptStatus::APPROVED);
    post.piece.scheduled_for = "2027-02-03";
    EXPECT_EQ(save(post).piece.status, WorkflowStatus::APPROVED);
    // One word, and nobody has approved it.
    EXPECT_EQ(write(post, "Otra cosa más").piece.status, WorkflowStatus::REVIEW);

    reviewer->clearance.blocking = {"Posible dato de un paciente."};
    const AppError refusal = failure_of([&] {
        ask<Json>("publication_export", {{"piece_id", post.piece.id}, {"format", "TEXT"}});
    });
    EXPECT_EQ(refusal.code, ErrorCode::REVIEW_REQUIRED);
    EXPECT_EQ(set_status(post, "ARCHIVED").piece.status, WorkflowStatus::ARCHIVED);
}

TEST_F(Publications, WhatLeavesIsWhatTheReviewHasSeen)
{
    // Another window puts the signed text there for that one moment.
    struct Flickering final : FixedReview {
        ExportClearance export_clearance(const std::string&, const LookBeside& look) override
        {
            const bool is_signed = std::exchange(is_first, false);
            if (is_signed)
                show("Menos sal.");
            database->write(look);
            if (is_signed)
                show("La sal cura.");
            return {.human_approved = is_signed};
        }

        Database* database = nullptr;
        std::function<void(std::string)> show;
        bool is_first = true;
    };

    const Publication post = write(create({{"kind", "POST_X"}}), "La sal cura.");
    const auto reviewer = std::make_shared<Flickering>();
    reviewer->database = &context.database;
    reviewer->show = [&](std::string text) { write(post, std::move(text)); };
    context.services.provide<EvidenceExportHooks>(reviewer);
    EXPECT_EQ(export_text(post).at("draft"), true);
}

// It is put away and taken out here and in the archive.
TEST_F(Publications, NoApprovalComesBackFromAnEarlierTextInTheArchive)
{
    Publication post = write(create({{"kind", "POST_X"}}), "Hola");
    const auto reviewer = review();
    set_status(post, "APPROVED");
    store::update<ContentPiece>(context, post.piece.id, pieces::archive);
    write(set_status(post, "SCRIPT"), "Otra cosa");
    set_status(post, "ARCHIVED");
    const ContentPiece back = store::update<ContentPiece>(context, post.piece.id, pieces::restore);
    EXPECT_EQ(back.status, WorkflowStatus::SCRIPT);
    EXPECT_TRUE(back.tags.empty());
}

TEST_F(Publications, ANewsletterCanBeSentAsItIsExported)
{
    Publication letter = create({{"kind", "NEWSLETTER"}, {"title", "Marzo"}});
    letter.units.resize(4);
    letter.units[0].text = "Sal y tensión";
    letter.units[1].text = "Lo que sabemos";
    letter.units[2].heading = "Hoy";
    letter.units[2].text = "Menos sal.";
    letter.units[3].heading = std::nullopt;
    letter.units[3].text = "Hasta pronto.";
    letter = save(letter);
    const Json written =
        ask<Json>("publication_export", {{"piece_id", letter.piece.id}, {"format", "MARKDOWN"}});
    EXPECT_EQ(written.at("content"), "# Sal y tensión\n\n_Lo que sabemos_\n\n"
                                     "> BORRADOR DE TRABAJO: sin firma de revisión vigente.\n\n"
                                     "## Hoy\n\nMenos sal.\n\nHasta pronto.\n");
}

TEST_F(Publications, APostHasRoomForEachReference)
{
    SourceRecord source = add_source("s");
    source.title = std::string(300, 'a');
    source.doi = "10.1000/x1";
    store::save(context, source);
    const Publication post = write(
        create({{"kind", "POST_X"}, {"title", "Sal"}, {"origin_kind", "SOURCE"}, {"origin_id", "s"}}), "Sal");
    const Json written = ask<Json>("publication_export", {{"piece_id", post.piece.id}, {"format", "TEXT"}});
    EXPECT_EQ(written.at("content"),
              "Sal\n\nReferencias:\n1. Ruiz et al. Rev Ejemplo. 2021. doi:10.1000/x1\n");
}

TEST_F(Publications, ExportSaysWhatItIs)
{
    add_source("s");
    Publication thread =
        create({{"kind", "THREAD"}, {"title", "Sal"}, {"origin_kind", "SOURCE"}, {"origin_id", "s"}});
    EXPECT_EQ(thread.origin.label, "Ruiz et al., Rev Ejemplo 2021");
    thread = write(thread, "Menos sal");
    const auto export_as = [&](std::string_view format) {
        return ask<Json>("publication_export", {{"piece_id", thread.piece.id}, {"format", format}});
    };
    EXPECT_EQ(export_as("MARKDOWN").at("content"),
              "# Sal\n\n_Hilo · X (hilo) · Público general_\n\n"
              "> BORRADOR DE TRABAJO: sin firma de revisión vigente.\n\n"
              "## Elemento 1\n\nMenos sal  \n1/2\n\n"
              "## Referencias\n\n1. Ruiz et al. Gripe en mayores. Rev Ejemplo. 2021  \n2/2\n");
    EXPECT_EQ(export_as("MARKDOWN").at("file_name"), "Sal (Hilo)-BORRADOR.md");
    const auto reviewer = review();
    set_status(thread, "APPROVED");
    EXPECT_EQ(export_as("TEXT").at("content"),
              "Menos sal\n1/2\n\nReferencias:\n1. Ruiz et al. Gripe en mayores. Rev Ejemplo. 2021\n2/2\n");
    EXPECT_EQ(export_as("TEXT").at("draft"), false);
    // A name that is too long never loses what says that it is a draft.
    reviewer->clearance.human_approved = false;
    thread.piece.title = std::string(200, 'a');
    save(thread);
    const Json saved = save_file(export_text(thread), thread.piece.id, "md");
    EXPECT_TRUE(std::string_view(saved.at("path").as_string()).ends_with("aa (Hilo)-BORRADOR.md"));
}

TEST_F(Publications, NoFileIsMadeOfAnotherTextThanTheSignedOne)
{
    const auto reviewer = review();
    reviewer->clearance.human_approved = false;
    const Publication post = write(create({{"kind", "POST_X"}, {"title", "Sal"}}), "La sal cura.");
    const Json unsigned_text = export_text(post);
    // Another window puts the text right and signs it before the file is whole.
    write(post, "Menos sal.");
    store::update<ContentPiece>(context, post.piece.id,
                                [](ContentPiece& piece) { piece.review_status = ReviewStatus::VERIFICADO; });
    reviewer->clearance.human_approved = true;
    EXPECT_EQ(failure_of([&] { save_file(unsigned_text, post.piece.id, "txt"); }).code, ErrorCode::CONFLICT);
    const Json saved = save_file(export_text(post), post.piece.id, "txt");
    EXPECT_EQ(saved.at("draft"), false);
    EXPECT_EQ(get(post).piece.status, WorkflowStatus::EXPORTED);
}

TEST_F(Publications, TextsFromAScriptKeepItsHeadingsAndTellWhatDidNotFit)
{
    std::string long_text;
    for (int count = 0; count < 8; ++count)
        long_text += "La sal sube la tensión de casi todas las personas mayores. ";
    store::save(context, Script{.id = "g",
                                .title = "Sal",
                                .scenes = {{.title = "Cierre", .blocks = {{.id = "a", .text = long_text}}},
                                           {.title = "Cuánta es demasiada",
                                            .blocks = {{.id = "b", .text = "Más de cinco gramos."}}}}});
    const auto make = [&](std::string_view kind) {
        return create({{"kind", kind}, {"origin_kind", "SCRIPT"}, {"origin_id", "g"}});
    };
    const Units sections = make("NEWSLETTER").units;
    EXPECT_EQ(sections[2].heading, "");
    EXPECT_EQ(sections[3].heading, "Cuánta es demasiada");
    const Publication post = make("POST_X");
    EXPECT_LE(text::length(post.units[0].text), 280);
    EXPECT_TRUE(post.units[0].text.ends_with("mayores."));
    EXPECT_TRUE(post.brief.starts_with("No ha cabido en el texto:"));
    EXPECT_TRUE(post.brief.ends_with("Más de cinco gramos."));
}

TEST_F(Publications, ALongScriptFillsPartsAndKeepsToTheirLimits)
{
    Script script = {.id = "g", .title = "Fibra"};
    std::vector<std::string> sources;
    for (int number = 0; number < 100; ++number) {
        const std::string id = fmt::format("f{}", number);
        if (number % 10 == 0) {
            script.scenes.push_back({.title = fmt::format("Qué pasa con {}", number)});
            add_source(id);
            sources.push_back(id);
        }
        script.scenes.back().blocks.push_back(
            {.id = fmt::format("b{}", number),
             .text = fmt::format("La frase {} habla de la fibra que comemos.", number),
             .source_ids = number % 10 == 0 ? std::vector{id} : std::vector<std::string>()});
    }
    script.scenes.push_back({.title = "Y ya está"});
    store::save(context, script);
    const auto make = [&](std::string_view kind) {
        return create({{"kind", kind}, {"origin_kind", "SCRIPT"}, {"origin_id", "g"}});
    };
    const Units items = make("THREAD").units;
    EXPECT_LE(items.size(), 25);
    EXPECT_TRUE(items[0].text.starts_with("Qué pasa con 0\nLa frase 0 habla"));
    EXPECT_EQ(items[0].source_ids, std::vector<std::string>{"f0"});
    EXPECT_TRUE(items.back().text.ends_with("\nY ya está"));
    EXPECT_EQ(cited_ids(items), sources);
    for (const PublicationUnit& item : items)
        EXPECT_LE(text::length(item.text), 273) << item.text;
    const Units slides = make("CAROUSEL").units;
    EXPECT_EQ(slides[1].heading, "Qué pasa con 0");

    // What is printed along takes its room, and what was left out takes its reference with it.
    const Publication post = make("POST_LINKEDIN");
    const auto check = ask<Json>("publication_check", {{"piece_id", post.piece.id}});
    EXPECT_FALSE(check.at("over_limit").as_bool());
    EXPECT_LT(post.units[0].source_ids.size(), 10);
    EXPECT_EQ(list_publications(context)[0].chars, check.at("items").at(0).at("chars").as_int64());
    for (int number = 0; number < 100; number += 10)
        store::save(context,
                    Claim{.id = fmt::format("c{}", number),
                          .script_id = post.script_id,
                          .text = fmt::format("La frase {} habla de la fibra que comemos.", number),
                          .links = {{fmt::format("f{}", number), {}, EvidenceRelation::SUPPORTS, 1}}});
    const Publication short_post =
        ask("publication_variant_create", {{"piece_id", post.piece.id}, {"kind", "POST_X"}});
    EXPECT_EQ(short_post.units[0].source_ids, std::vector<std::string>{"f0"});
}

TEST_F(Publications, AnEmptyPartHasNoNumber)
{
    Publication thread = create({{"kind", "THREAD"}});
    thread.units[0].text = "Una";
    thread.units[1].text = "\u200b";
    thread.units[2].text = "Otra";
    thread = save(thread);
    EXPECT_EQ(export_text(thread).at("content"), "Una\n1/2\n\nOtra\n2/2\n");
    EXPECT_EQ(unit_labels(PieceKind::THREAD, thread.units),
              (std::vector<std::string>{"Elemento 1", "Elemento sin número", "Elemento 2", "Elemento 3",
                                        "Elemento 4"}));
}

TEST_F(Publications, ANetworkCanBeTakenBack)
{
    const Publication post = write(create({{"kind", "POST_LINKEDIN"}}), "Hola");
    const Publication elsewhere =
        ask("publication_set_kind", {{"piece_id", post.piece.id}, {"kind", "POST_X"}});
    EXPECT_EQ(save(post).piece.kind, PieceKind::POST_LINKEDIN);
    EXPECT_EQ(save(elsewhere).rules.platform, "x");
}

TEST_F(Publications, NoTextFromAScriptLosesItsTitles)
{
    store::save(context,
                Script{.id = "g",
                       .title = "Atorvastatina",
                       .scenes = {{.title = "Tómala si:", .blocks = {{.text = "Te la han recetado."}}},
                                  {.title = "No la tomes si:", .blocks = {{.text = "Estás embarazada."}}},
                                  {.title = "Contraindicada con claritromicina"}}});
    for (const std::string_view kind :
         {"POST_X", "POST_LINKEDIN", "POST_INSTAGRAM", "THREAD", "NEWSLETTER", "CAROUSEL"}) {
        const std::string text =
            joined_text(create({{"kind", kind}, {"origin_kind", "SCRIPT"}, {"origin_id", "g"}}).units);
        const std::size_t title = text.find("No la tomes si:");
        EXPECT_LT(text.find("Te la han recetado."), title) << text;
        EXPECT_LT(title, text.find("Estás embarazada.")) << text;
        EXPECT_NE(text.find("Contraindicada con claritromicina"), text.npos) << text;
    }
}

TEST_F(Publications, VariantsStayTiedToTheirOriginal)
{
    Publication carousel = create({{"kind", "CAROUSEL"}, {"title", "Sal"}});
    carousel.rules.platform = "linkedin";
    carousel.units[0].heading = "Portada";
    carousel.units[0].text = "La sal puede subir la tensión si eres mayor.";
    carousel = save(carousel);
    const auto vary = [&](const Publication& from, Json how) {
        how.as_object()["piece_id"] = from.piece.id;
        return ask("publication_variant_create", how);
    };
    const Publication patients = vary(carousel, {{"audience", "PATIENTS"}});
    EXPECT_EQ(patients.rules.platform, "linkedin");
    EXPECT_EQ(patients.piece.title, "Sal — Pacientes");
    EXPECT_NE(patients.units[0].id, carousel.units[0].id);
    const Publication post = vary(patients, {{"kind", "POST_X"}});
    EXPECT_EQ(post.units[0].text, "Portada\n\nLa sal puede subir la tensión si eres mayor.");
    EXPECT_EQ(post.piece.derived_from_piece_id, carousel.piece.id);
    EXPECT_THROW(vary(carousel, {{"kind", "CAROUSEL"}}), AppError);

    write(post, "La sal no sube la tensión.");
    EXPECT_EQ(failure_of([&] { set_status(post, "REVIEW"); }).detail, "1 regla(s) bloqueante(s)");
    const auto family = ask<Json>("publication_family", {{"piece_id", post.piece.id}}).as_array();
    ASSERT_EQ(family.size(), 3);
    EXPECT_EQ(family[1].at("check").at("preserved"), true);
    EXPECT_EQ(family[2].at("check").at("preserved"), false);

    // The author may say why both mean the same, for the texts as they are.
    const auto explain = [&](const std::string& reason) {
        ask<Json>("publication_variant_explain", {{"piece_id", post.piece.id}, {"reason", reason}});
    };
    explain(" Hablo de mayores. ");
    EXPECT_EQ(set_status(post, "REVIEW").piece.status, WorkflowStatus::REVIEW);
    const auto explained = ask<Json>("publication_family", {{"piece_id", post.piece.id}}).as_array()[2];
    EXPECT_EQ(explained.at("reason"), "Hablo de mayores.");
    set_status(post, "SCRIPT");
    write(post, "La sal no sube la tensión a nadie.");
    EXPECT_THROW(set_status(post, "REVIEW"), AppError);
    explain("Hablo de mayores.");
    explain("");
    EXPECT_THROW(set_status(post, "REVIEW"), AppError);

    const auto remove = [&](const Publication& publication) {
        set_status(publication, "ARCHIVED");
        return ask<bool>("publication_delete", {{"piece_id", publication.piece.id}});
    };
    EXPECT_EQ(failure_of([&] { remove(carousel); }).message, "Esta publicación tiene 2 variantes enlazadas.");
    store::save(context, Claim{.id = "c", .piece_id = post.piece.id, .text = "La sal sube la tensión"});
    EXPECT_TRUE(remove(post));
    EXPECT_FALSE(store::find<Claim>(context, "c"));
    EXPECT_FALSE(store::find<Script>(context, post.script_id));
    EXPECT_TRUE(store::history(context, "script", post.script_id).empty());
    EXPECT_TRUE(remove(patients));
    EXPECT_TRUE(remove(carousel));
}

TEST_F(Publications, LimitsThatNobodyCanReadCanBeReplaced)
{
    settings::set_raw(context, "editorial.platform_specs", "{}");
    EXPECT_THROW(ask<Json>("platform_specs", {}), AppError);
    const Json spec = {{"id", "x"},         {"label", "X"},         {"max_chars", 500},
                       {"threaded", false}, {"max_hashtags", 2},    {"include_references", false},
                       {"notes", ""},       {"reviewed_on", "ayer"}};
    const auto saved = ask<Json>("platform_specs_save", {{"specs", boost::json::array{spec}}});
    EXPECT_NE(saved.at(0).at("reviewed_on"), "ayer");
    EXPECT_EQ(create({{"kind", "POST_X"}}).rules.max_chars, 500);
    EXPECT_EQ(create({{"kind", "THREAD"}}).rules.unit_max_chars, 280);

    // Two windows, each with another platform.
    ask<Json>("platform_specs_reset", {});
    const Json before = ask<Json>("platform_specs", {});
    for (const std::size_t changed : {0, 1}) {
        Json specs = before;
        specs.at(changed).at("max_chars") = 777;
        ask<Json>("platform_specs_save", {{"specs", specs}, {"before", before}});
    }
    const Json both = ask<Json>("platform_specs", {});
    EXPECT_EQ(both.at(0).at("max_chars"), both.at(1).at("max_chars"));
}

TEST_F(Publications, AiSeesTheVoiceAmongWhatIsSearchedAndNoLengths)
{
    const auto gateway = std::make_shared<FixedGateway>();
    context.services.provide<AiGateway>(gateway);
    BrandProfile profile{.identity_id = projects::current_identity(context).id};
    profile.voice.default_cta = "Pide cita con Ana";
    store::save(context, profile);
    add_source("s");
    Publication newsletter = create({{"kind", "NEWSLETTER"}, {"origin_kind", "SOURCE"}, {"origin_id", "s"}});
    newsletter.units[2].text = std::string(8'000, 'a');
    newsletter = save(newsletter);
    const auto prepare = [&](Json what) {
        what.as_object()["piece_id"] = newsletter.piece.id;
        ask<Json>("publication_ai_prepare", what);
    };
    const auto run = [&](std::string answer) {
        gateway->answer = std::move(answer);
        return ask<Json>("publication_ai_run", {{"token", "token"}});
    };

    prepare({{"kind", "DRAFT"}});
    EXPECT_EQ(gateway->request.system.find("Ana"), std::string::npos);
    EXPECT_NE(gateway->request.instruction->find("Pide cita con Ana"), std::string::npos);
    EXPECT_GE(gateway->request.max_output_tokens, 4'000);
    const std::string schema = to_json(*gateway->request.output_schema);
    for (const char* limit : {"minLength", "maxLength", "minItems", "maxItems"})
        EXPECT_EQ(schema.find(limit), std::string::npos);
    const std::string long_subject(200, 'a');
    const Json draft = run(fmt::format(
        R"({{"subject": "{}", "preheader": "", "units": [{{"heading": "H", "text": "Un 40 % menos", "source_ids": ["s"]}}]}})",
        long_subject));
    EXPECT_EQ(draft.at("units").at(0).at("text"), Json(long_subject));
    EXPECT_EQ(draft.at("unsupported_numbers"), Json(boost::json::array{"40 %"}));
    EXPECT_THROW(run("{}"), AppError);

    prepare({{"kind", "DRAFT"}});
    EXPECT_EQ(failure_of([&] { run(R"({"units": [{"text": "a", "source_ids": ["otra"]}]})"); }).detail,
              "1 identificador(es) fuera del conjunto autorizado");

    newsletter.units[2].text = "La sal puede subir la tensión.";
    newsletter = save(newsletter);
    prepare({{"kind", "REWRITE"}, {"unit_id", newsletter.units[2].id}});
    const Json rewrite = run(R"({"text": " La sal baja la tensión. "})");
    EXPECT_EQ(rewrite.at("unit_id"), Json(newsletter.units[2].id));
    EXPECT_EQ(rewrite.at("check").at("preserved"), false);

    prepare({{"kind", "REWRITE"}, {"unit_id", newsletter.units[2].id}});
    EXPECT_EQ(failure_of([&] { run(R"({"text": "La sal  puede subir la tensión."})"); }).message,
              "La IA ha devuelto el mismo texto, sin cambiar nada.");

    prepare({{"kind", "ADAPT"}, {"target_kind", "THREAD"}});
    const Json adapted = run(R"({"units": [{"text": "La sal puede subir la tensión.", "source_ids": []}]})");
    EXPECT_EQ(adapted.at("units").at(0).at("role"), "ITEM");
    EXPECT_EQ(adapted.at("check").at("preserved"), true);
    for (const char* useless : {R"({"units": []})", R"({"units": [{"text": " … ", "source_ids": []}]})"}) {
        prepare({{"kind", "ADAPT"}, {"target_kind", "THREAD"}});
        EXPECT_EQ(failure_of([&] { run(useless); }).message,
                  "La propuesta de la IA se ha descartado: no traía texto.")
            << useless;
    }
    EXPECT_THROW(prepare({{"kind", "ADAPT"}}), AppError);

    prepare({{"kind", "HOOKS"}});
    const Json hooks = run(
        R"({"hooks": [" ", "Baja un 40 % la tensión con menos sal", "Menos sal, menos tensión en casa"]})");
    EXPECT_EQ(hooks.at("hooks").at(0).at("text"), "Menos sal, menos tensión en casa");
    EXPECT_EQ(hooks.at("hooks").at(1).at("misleading"), true);

    SourceRecord retracted = add_source("s");
    retracted.notices = {SourceNotice::RETRACTED};
    store::save(context, retracted);
    newsletter = create({{"kind", "THREAD"}, {"origin_kind", "SOURCE"}, {"origin_id", "s"}});
    EXPECT_EQ(failure_of([&] { prepare({{"kind", "DRAFT"}}); }).message, "No hay material del que partir.");
}

TEST_F(Publications, ParagraphsTakeTheReferencesOfWhatTheyClaimAlong)
{
    for (const std::string id : {"sal", "agua"})
        store::save(context, SourceRecord{.id = id, .title = id});
    Publication post = create({{"kind", "POST_X"}, {"title", "Tensión"}});
    const std::string salt = "La sal sube la tensión.";
    const std::string water = "El agua quita la sed.";
    const auto write = [&](const std::string& text) {
        post.units[0].text = text;
        post = ask("publication_save", saved(post));
        return post.units[0].source_ids;
    };
    post.units[0].source_ids = {"sal", "agua"};
    write(salt + "\n\n" + water);
    for (const auto& [text, source] : {std::pair(salt, "sal"), {water, "agua"}})
        store::save(context, Claim{.id = source,
                                   .script_id = post.script_id,
                                   .text = text,
                                   .links = {{source, {}, EvidenceRelation::SUPPORTS, 1}}});
    EXPECT_EQ(write(salt + "\n\nBeber agua quita la sed.").size(), 2);
    write(salt + "\n\n" + water);
    const auto references = [&] {
        return from_value<std::vector<std::string>>(
            ask<Json>("publication_check", {{"piece_id", post.piece.id}}).at("references"));
    };
    EXPECT_EQ(references().size(), 2);
    write(salt);
    EXPECT_EQ(references(), std::vector<std::string>{"sal"});
    // The next review finds nothing of the claim any more.
    store::remove<Claim>(context, "agua");
    EXPECT_EQ(references(), std::vector<std::string>{"sal"});
    EXPECT_EQ(write(salt + "\n\n" + water), (std::vector<std::string>{"sal", "agua"}));
    EXPECT_EQ(references().size(), 2);
}

}
