#include "core/audit.h"
#include "core/context_fixture.h"
#include "core/hash.h"
#include "core/store/history.h"
#include "core/store/store.h"
#include "domain/projects.h"
#include "domain/records/kinds.h"
#include "domain/records/sources.h"
#include "domain/services/export_hooks.h"
#include "domain/services/text_scanner.h"
#include "slides/component.h"
#include "slides/exports/manifest.h"

#include <fmt/format.h>

namespace vellamor::slides
{

namespace
{

using namespace std::string_literals;

const std::string PNG = "\x89PNG\r\n\x1A\n\0"s;
const std::string PNG_B64 = "iVBORw0KGgoA";
const std::string PREFLIGHT =
    R"({"errors":0,"warnings":1,"acknowledged":true,"checks":[{"id":"coi","label":"x","outcome":"WARNING","count":1}]})";

struct Scanner final : TextScanner {
    explicit Scanner(AppContext& context) : context(context) {}

    TextScanReport scan(const ScanSubject&, std::string_view) override { return {}; }

    void keep_findings(const ScanSubject& subject, std::string_view) override
    {
        for (const std::string id : {"1", "2"})
            if (finds)
                store::save(context, PrivacyFinding{.id = id,
                                                    .subject_type = subject.type,
                                                    .subject_id = subject.id,
                                                    .severity = PrivacySeverity::CRITICAL});
            else if (store::find<PrivacyFinding>(context, id))
                store::remove<PrivacyFinding>(context, id);
    }

    AppContext& context;
    bool finds = false;
};

struct Review final : EvidenceExportHooks {
    ExportClearance export_clearance(const std::string&, const LookBeside&) override { return clearance; }

    ReviewedReferences companion_references(const std::string&) override { return {}; }

    ExportClearance clearance{.review_status = ReviewStatus::VERIFICADO, .human_approved = true};
};

class ExportsTest : public ContextFixture
{
protected:
    ExportsTest()
    {
        register_component(context, router);
        context.services.provide<TextScanner>(scanner);
        deck = call<Deck>("slides.deck_create", R"({"title":"Tos: seca","format_id":"SLIDES_16X9"})");
        deck.slides = {{.id = "a", .name = "Portada"}, {.id = "b", .hidden = true}};
        deck.slides[0].elements = {{.id = "c",
                                    .frame = {0, 0, 1, 1},
                                    .content = BibliographyElement{"", {"s1", "s2"}, {.size = 9}}}};
        save();
    }

    void save() { deck = call<Deck>("slides.deck_save", fmt::format(R"({{"deck":{}}})", to_json(deck))); }

    void link_to_piece()
    {
        store::save(context, ContentPiece{.id = "p", .project_id = deck.project_id, .title = "Tos"});
        call("slides.deck_link_piece", fmt::format(R"({{"id":"{}","piece_id":"p"}})", deck.id));
    }

    Json begin(bool final_export = false)
    {
        return call("slides.export_begin",
                    fmt::format(R"({{"deck_id":"{}","revision":{},"final_export":{}}})", deck.id,
                                deck.revision, final_export));
    }

    static std::string id_of(const Json& batch) { return std::string(batch.at("batch_id").as_string()); }

    DeckExportFile send(const std::string& batch, const std::string& name, const std::string& format = "PNG")
    {
        const Json ticket =
            call("slides.export_file_begin",
                 fmt::format(R"({{"batch_id":"{}","format":"{}","file_name":"{}"}})", batch, format, name));
        const std::string id(ticket.at("upload_id").as_string());
        call("slides.upload_chunk",
             fmt::format(R"({{"upload_id":"{}","index":0,"data_b64":"{}"}})", id, PNG_B64));
        return call<DeckExportFile>("slides.export_file_commit",
                                    fmt::format(R"({{"upload_id":"{}","sha256":"{}"}})", id, sha256(PNG)));
    }

    Json finish(const std::string& batch)
    {
        return call("slides.export_finish",
                    fmt::format(R"({{"batch_id":"{}","preflight":{}}})", batch, PREFLIGHT));
    }

    std::vector<AuditKind> audited()
    {
        std::vector<AuditKind> kinds;
        for (const AuditEvent& event : audit::list(context, {}))
            kinds.push_back(event.kind);
        return kinds;
    }

    const std::shared_ptr<Scanner> scanner = std::make_shared<Scanner>(context);
    Deck deck;
};

}

TEST_F(ExportsTest, FilesAndManifestLieInOneFolder)
{
    store::save(context, SourceRecord{.id = "s2", .title = "Fuente"});
    const Json batch = begin();
    const std::filesystem::path folder(batch.at("dir").as_string().c_str());
    EXPECT_EQ(folder.parent_path().filename(),
              fmt::format("Tos- seca [{}]", deck.id.substr(deck.id.size() - 8)));
    EXPECT_TRUE(folder.filename().string().ends_with(" r2")) << folder;
    EXPECT_EQ(batch.at("draft"), false);
    EXPECT_EQ(store::history(context, "deck", deck.id).at(0).summary, "Exportación (revisión 2)");

    std::vector<std::string> names;
    // Slides are called what the user likes.
    for (const std::string name : {"01 v2.0 Antes/después", "portada.png", "Portada", "portada", ".PNG"})
        names.push_back(send(id_of(batch), name).file_name);
    EXPECT_EQ(names, (std::vector<std::string>{"01 v2.0 Antes-después.png", "portada.png", "Portada.png",
                                               "portada (2).png", "lamina.png"}));

    announced();
    const Json result = finish(id_of(batch));
    EXPECT_EQ(announced(), std::vector<std::string>{changed(EntityKind::DECK_EXPORT, deck.id)});
    const Json& manifest = result.at("manifest");
    EXPECT_EQ(manifest.at("files").as_array().size(), 5);
    EXPECT_EQ(manifest.at("slide_count"), 1);
    EXPECT_EQ(manifest.at("sources").at(0).at("title"), "Fuente");
    EXPECT_EQ(manifest.at("missing_source_ids"), Json(boost::json::array{"s1"}));
    EXPECT_EQ(manifest.at("review"), Json());
    // It goes to others with the files, and tells them nothing of this computer.
    Json written = manifest;
    for (Json& file : written.at("files").as_array())
        file.at("path") = file.at("file_name");
    EXPECT_EQ(parse_json(read_file(folder / "manifiesto.json")), written);
    EXPECT_EQ(audited().at(0), AuditKind::EXPORT_COMPLETED);
    EXPECT_EQ(failure_of([&] { finish(id_of(batch)); }).message, "No se ha encontrado: lote de exportación");
    EXPECT_EQ(call("slides.exports", fmt::format(R"({{"id":"{}"}})", deck.id)).as_array().size(), 6);
}

TEST_F(ExportsTest, AnEndThatFailedCanBeTriedAgain)
{
    const std::string batch = id_of(begin());
    EXPECT_EQ(failure_of([&] { finish(batch); }).message, "El lote no contiene ningún archivo exportado.");
    const DeckExportFile file = send(batch, "Portada");
    std::filesystem::remove(file.path);
    const AppError missing = failure_of([&] { finish(batch); });
    EXPECT_EQ(missing.code, ErrorCode::INTEGRITY);
    EXPECT_EQ(missing.detail, "Portada.png");
    EXPECT_EQ(send(batch, "Portada").path, file.path);
    EXPECT_EQ(finish(batch).at("manifest").at("files").as_array().size(), 1);
}

TEST_F(ExportsTest, TheNextStartSaysWhichFoldersHoldNoWholeExport)
{
    const auto marked_after_restart = [&](bool is_finished) {
        const std::string batch = id_of(begin());
        const std::filesystem::path file = send(batch, "Portada").path;
        if (is_finished)
            finish(batch);
        Router next;
        register_component(context, next);
        return std::filesystem::exists(file.parent_path() / "EXPORTACIÓN INCOMPLETA.txt");
    };
    EXPECT_FALSE(marked_after_restart(true));
    save();
    EXPECT_TRUE(marked_after_restart(false));
}

TEST_F(ExportsTest, WhatIsNoneOfTheAnnouncedFormatIsDiscarded)
{
    const Json batch = begin();
    const AppError refusal = failure_of([&] { send(id_of(batch), "x", "PDF"); });
    EXPECT_EQ(refusal.code, ErrorCode::INTEGRITY);
    EXPECT_EQ(refusal.detail, "formato declarado: PDF");
    EXPECT_TRUE(std::filesystem::is_empty(batch.at("dir").as_string().c_str()));
    EXPECT_EQ(failure_of([&] { send("unknown", "x", "MANIFEST"); }).message,
              "El manifiesto lo escribe Vellamor al cerrar el lote.");
}

TEST_F(ExportsTest, NothingLeavesThatNamesAPatientOrIsAnotherThanTheUserSees)
{
    scanner->finds = true;
    const AppError refusal = failure_of([&] { begin(); });
    EXPECT_EQ(refusal.code, ErrorCode::PRIVACY_BLOCKED);
    EXPECT_EQ(refusal.message,
              "Hay 2 posibles datos personales críticos sin revisar en las láminas. No se exporta.");
    EXPECT_EQ(audited(), std::vector{AuditKind::PRIVACY_BLOCKED});
    scanner->finds = false;
    --deck.revision;
    EXPECT_EQ(failure_of([&] { begin(); }).detail, "revisión guardada 2, renderizada 1");
    ++deck.revision;
    deck.slides[0].hidden = true;
    save();
    EXPECT_EQ(failure_of([&] { begin(); }).message, "El mazo no tiene láminas visibles que exportar.");
}

TEST_F(ExportsTest, ThePieceAnswersForItsDeck)
{
    link_to_piece();
    const std::string no_review =
        "El motor de revisión no está disponible en esta instalación: solo se puede exportar un borrador de "
        "trabajo.";
    EXPECT_EQ(failure_of([&] { begin(true); }).detail, no_review);

    const auto review = std::make_shared<Review>();
    context.services.provide<EvidenceExportHooks>(review);
    EXPECT_EQ(begin(true).at("draft"), false);

    review->clearance.human_approved = false;
    const AppError unsigned_piece = failure_of([&] { begin(true); });
    EXPECT_EQ(unsigned_piece.code, ErrorCode::REVIEW_REQUIRED);
    EXPECT_EQ(unsigned_piece.detail, "Falta la aprobación humana firmada del contenido actual.");
    EXPECT_EQ(audited().at(0), AuditKind::EXPORT_BLOCKED);
    const Json draft = begin();
    EXPECT_TRUE(std::string(draft.at("dir").as_string()).ends_with(" r2 BORRADOR"));
    // However long its name is, a draft never looks final.
    const std::string name = send(id_of(draft), std::string(200, 'x')).file_name;
    EXPECT_TRUE(name.ends_with("x-BORRADOR.png")) << name;
    EXPECT_EQ(send(id_of(draft), "Tos-BORRADOR").file_name, "Tos-BORRADOR.png");
    const Json manifest = finish(id_of(draft)).at("manifest");
    EXPECT_EQ(manifest.at("review").at("draft_reasons").as_array().size(), 1);
    EXPECT_EQ(manifest.at("review_note"), "BORRADOR DE TRABAJO — sin aprobación humana vigente de la pieza "
                                          "«Tos». No apto para publicar.");

    review->clearance.blocking = {"Una", "Otra"};
    EXPECT_EQ(failure_of([&] { begin(); }).detail, "Una · Otra");
}

TEST_F(ExportsTest, ADeckWhosePieceLiesInTheTrashStaysHere)
{
    context.services.provide<EvidenceExportHooks>(std::make_shared<Review>());
    link_to_piece();
    const Json begun = begin();
    const std::filesystem::path sent = send(id_of(begun), "Portada").path;
    context.database.execute("UPDATE content_pieces SET deleted_at = '2026-01-01T00:00:00Z' WHERE id = 'p'");
    EXPECT_EQ(failure_of([&] { begin(); }).code, ErrorCode::REVIEW_REQUIRED);
    EXPECT_EQ(failure_of([&] { finish(id_of(begun)); }).code, ErrorCode::REVIEW_REQUIRED);
    EXPECT_FALSE(std::filesystem::exists(sent));
}

TEST_F(ExportsTest, WhatMayNotLeaveAtTheEndStaysNowhere)
{
    link_to_piece();
    const auto review = std::make_shared<Review>();
    context.services.provide<EvidenceExportHooks>(review);
    const auto status = [&] { return store::get<ContentPiece>(context, "p").status; };
    store::update<ContentPiece>(context, "p", [](ContentPiece& piece) {
        piece.status = WorkflowStatus::APPROVED;
        piece.review_status = ReviewStatus::VERIFICADO;
    });
    // Its approval ends while the slides are drawn.
    const Json refused = begin(true);
    const std::filesystem::path sent = send(id_of(refused), "Portada").path;
    EXPECT_TRUE(std::filesystem::exists(sent));
    review->clearance.human_approved = false;
    EXPECT_EQ(failure_of([&] { finish(id_of(refused)); }).code, ErrorCode::REVIEW_REQUIRED);
    EXPECT_FALSE(std::filesystem::exists(sent.parent_path()));
    EXPECT_EQ(status(), WorkflowStatus::APPROVED);

    review->clearance.human_approved = true;
    const Json unlinked = begin(true);
    send(id_of(unlinked), "Portada");
    call("slides.deck_link_piece", fmt::format(R"({{"id":"{}"}})", deck.id));
    EXPECT_EQ(failure_of([&] { finish(id_of(unlinked)); }).code, ErrorCode::CONFLICT);
    call("slides.deck_link_piece", fmt::format(R"({{"id":"{}","piece_id":"p"}})", deck.id));

    const Json final_batch = begin(true);
    send(id_of(final_batch), "Portada");
    finish(id_of(final_batch));
    EXPECT_EQ(status(), WorkflowStatus::EXPORTED);
}

TEST_F(ExportsTest, ADeckThatNoSignatureCoversLeavesAsADraft)
{
    context.services.provide<EvidenceExportHooks>(std::make_shared<Review>());
    const auto reasons = [&] {
        return from_value<DeckClearance>(
                   call("slides.export_clearance", fmt::format(R"({{"id":"{}"}})", deck.id)))
            .draft_only_reasons;
    };
    link_to_piece();
    EXPECT_TRUE(reasons().empty());
    call("slides.deck_archive", fmt::format(R"({{"id":"{}","archived":true}})", deck.id));
    EXPECT_EQ(reasons().at(0), "El mazo está archivado: no forma parte de la revisión firmada de la pieza.");
    store::remove<ContentPiece>(context, "p");
    EXPECT_EQ(reasons().at(0),
              "La pieza a la que está vinculado el mazo ya no existe: vincúlalo a otra pieza "
              "o desvincúlalo.");
}

}
