#include "core/store/store.h"
#include "domain/records/assets.h"
#include "domain/records/export_scans.h"
#include "domain/timeline/edits.h"
#include "media/edls/creation.h"
#include "media/edls/storage.h"
#include "media/exports/batches.h"
#include "media/exports/export_run.h"
#include "media/exports/output_check.h"
#include "media/exports/requests.h"
#include "media/sessions/recorded_session_fixture.h"

#include <future>

namespace vellamor::media
{

namespace
{

constexpr std::int64_t SECOND = 1'000'000'000;

struct Reviewer : EvidenceExportHooks {
    ExportClearance export_clearance(const std::string& piece_id, const LookBeside&) override
    {
        std::exchange(meanwhile, [] {})();
        return {.piece_id = piece_id,
                .review_status = ReviewStatus::VERIFICADO,
                .human_approved = approves,
                .blocking = blocking};
    }

    ReviewedReferences companion_references(const std::string&) override
    {
        std::exchange(while_reading, [] {})();
        return {{.references = {"Pérez A. Gripe. 2020."}, .coi_statements = {"Ninguno."}}, approves};
    }

    std::function<void()> meanwhile = [] {};
    std::function<void()> while_reading = [] {};
    bool approves = true;
    std::vector<std::string> blocking;
};

std::set<std::string> names_in(const std::filesystem::path& folder)
{
    std::set<std::string> names;
    for (const auto& entry : std::filesystem::directory_iterator(folder))
        names.insert(entry.path().filename());
    return names;
}

class Exports : public RecordedSession
{
protected:
    EdlCreated create(const std::string& title)
    {
        EdlCreated created =
            create_list(context, {.session_id = session.id, .range = {SECOND, 3 * SECOND}, .title = title});
        // As the review would say of one that is signed.
        created.piece = store::update<ContentPiece>(context, created.piece.id, [](ContentPiece& piece) {
            piece.review_status = ReviewStatus::VERIFICADO;
        });
        return created;
    }

    static ExportRequest request(const EdlCreated& created, bool final_export = true)
    {
        return {.edl_id = created.edl.id,
                .settings = {.aspect = AspectPreset::SQUARE1X1,
                             .width = 90,
                             .height = 90,
                             .fps = 30,
                             .crf = 30,
                             .audio_kbps = 96,
                             .audio_sample_rate = 48'000,
                             .write_srt = true,
                             .write_vtt = true,
                             .write_cover = true,
                             .write_companion_text = true},
                .final_export = final_export};
    }

    Job ended(const ExportRequest& wanted)
    {
        return wait_for_job(call<Job>("media.export", to_json(wanted)).id,
                            [](const Job& job) { return job.finished_at.has_value(); });
    }

    ExportJob record_of(const EdlCreated& created)
    {
        return store::list_by<ExportJob>(context, "piece_id", created.piece.id).at(0);
    }

    std::shared_ptr<Reviewer> provide_reviewer()
    {
        auto reviewer = std::make_shared<Reviewer>();
        context.services.provide<EvidenceExportHooks>(reviewer);
        return reviewer;
    }

    const std::filesystem::path exports = std::filesystem::path(project.root_dir) / "exportaciones";
};

}

TEST_F(Exports, LeaveACheckedVideoWithAllThatBelongsBesideIt)
{
    provide_reviewer();
    std::promise<ScanExportArgs> scanned;
    context.jobs.add(SCAN_EXPORT, [&](AppContext&, const JobHandle&, const ScanExportArgs& scan) {
        scanned.set_value(scan);
        return ExportScanSummary();
    });
    const EdlCreated created = create("El 25%de los casos");
    const Job job = ended(request(created));
    ASSERT_EQ(job.state, JobState::SUCCEEDED) << to_json(job);

    const std::string name = "El 25%de los casos [1x1]";
    const auto folder = exports / "El 25%de los casos";
    EXPECT_EQ(names_in(folder),
              (std::set<std::string>{name + ".mp4", name + ".srt", name + ".vtt", name + ".jpg",
                                     name + ".txt", name + ".manifiesto.json"}));
    const ExportJob record = record_of(created);
    EXPECT_TRUE(record.completed);
    EXPECT_EQ(record.output_file, folder / (name + ".mp4"));
    const Json manifest = parse_json(read_file(folder / (name + ".manifiesto.json")));
    EXPECT_EQ(manifest.at("archivo").at("sha256").as_string(), record.validation.value().sha256);
    EXPECT_EQ(manifest.at("acompanantes").as_array().size(), 4);
    EXPECT_EQ(manifest.at("reescaneo_privacidad").at("estado"), "enviado");
    EXPECT_EQ(scanned.get_future().get().file, *record.output_file);

    const ContentPiece piece = store::get<ContentPiece>(context, created.piece.id);
    EXPECT_EQ(piece.status, WorkflowStatus::EXPORTED);
    EXPECT_EQ(store::list_by<Asset>(context, "class", "EXPORT").at(0).path, *record.output_file);
}

// The last format of a batch may wait for an hour.
TEST_F(Exports, ShowThePieceAsItWasWhenTheyWereAskedFor)
{
    provide_reviewer();
    const EdlCreated created = create("Lote");
    const auto say = [&](const std::string& text) {
        change_list(context, created.edl.id, text, [&](Transaction&, EditDecisionList& edl) {
            timeline::track_of(edl, EdlTrackKind::SUBTITLES).items = {
                timeline::new_item({0, SECOND}, SubtitleItem{text})};
        });
    };
    say("Un tercio");
    ExportRequest wanted = request(created);
    wanted.piece = piece_as_asked(context, created.edl.id);
    say("La cuarta parte");
    const ExportResult result = run_export(context, {}, wanted);
    auto subtitles = std::filesystem::path(result.file);
    EXPECT_NE(read_file(subtitles.replace_extension(".srt")).find("Un tercio"), std::string::npos);
    // Nobody has signed what it has become.
    EXPECT_TRUE(result.draft);
}

TEST_F(Exports, WantAPictureBeforeTheyBegin)
{
    const EdlCreated created = create("Solo voz");
    change_list(context, created.edl.id, "", [](Transaction&, EditDecisionList& edl) {
        std::erase_if(edl.tracks, [](const EdlTrack& track) { return track.kind == EdlTrackKind::WEBCAM; });
    });
    const AppError refusal = failure_of([&] { request_export(context, request(created, false)); });
    ASSERT_TRUE(refusal.remedy) << refusal.text();
    call(refusal.remedy->method, fmt::format(R"({{"id": "{}"}})", refusal.remedy->id));
    const Job job = ended(request(created, false));
    EXPECT_EQ(job.state, JobState::SUCCEEDED) << to_json(job);
}

TEST_F(Exports, ShowTheListThatWasReviewed)
{
    const EdlCreated created = create("Sin firmar");
    provide_reviewer()->meanwhile = [&] {
        change_list(context, created.edl.id, "",
                    [](Transaction&, EditDecisionList& edl) { edl.burn_subtitles = !edl.burn_subtitles; });
    };
    EXPECT_NE(open_exportable(context, request(created)).edl.burn_subtitles, created.edl.burn_subtitles);
}

TEST_F(Exports, AskAgainWhetherTheyMayLeaveOnceTheVideoIsWhole)
{
    const auto reviewer = provide_reviewer();
    const auto export_while = [&](const EdlCreated& created, std::function<void()> change) {
        // Asked when it is wanted and when it begins, and then at the end.
        reviewer->meanwhile = [=] { reviewer->meanwhile = [=] { reviewer->meanwhile = change; }; };
        return ended(request(created));
    };
    const EdlCreated created = create("Tos");
    const Job approval_ended = export_while(created, [=] { reviewer->approves = false; });
    EXPECT_EQ(approval_ended.result.value().at("draft"), true);
    EXPECT_TRUE(std::filesystem::exists(exports / "Tos" / "Tos [1x1]-BORRADOR.mp4"));
    EXPECT_EQ(record_of(created).validation.value().warnings.at(0),
              "Se ha guardado como borrador de trabajo: Falta la aprobación humana firmada del contenido "
              "actual.");
    EXPECT_NE(store::get<ContentPiece>(context, created.piece.id).status, WorkflowStatus::EXPORTED);

    reviewer->approves = true;
    const EdlCreated renamed = create("Gripe");
    export_while(renamed, [&] {
        store::update<ContentPiece>(context, renamed.piece.id,
                                    [](ContentPiece& piece) { piece.title = "Otro"; });
    });
    EXPECT_TRUE(std::filesystem::exists(exports / "Gripe" / "Gripe [1x1]-BORRADOR.mp4"));

    const EdlCreated excluded = create("Sal");
    const Job blocked = export_while(excluded, [=] { reviewer->blocking = {"Fuente retractada."}; });
    EXPECT_EQ(blocked.error.value().detail, "Fuente retractada.");
    EXPECT_TRUE(names_in(exports / "Sal").empty());
}

TEST_F(Exports, KeepAGoodVideoWhoseSideFilesFail)
{
    // Another program takes the name of one of them.
    provide_reviewer()->while_reading = [&] {
        write_file_atomic(exports / "Tos" / "Tos [1x1].srt", "a mano");
    };
    const EdlCreated created = create("Tos");
    EXPECT_EQ(ended(request(created)).error.value().code, ErrorCode::CONFLICT);
    const ExportJob record = record_of(created);
    EXPECT_FALSE(record.completed);
    EXPECT_TRUE(record.finished_at);
    EXPECT_TRUE(std::filesystem::exists(record.output_file.value()));
    EXPECT_NE(store::get<ContentPiece>(context, created.piece.id).status, WorkflowStatus::EXPORTED);
}

TEST_F(Exports, AreDraftsWithAllTheirFilesWhenNobodyHasSignedTheReferences)
{
    const auto reviewer = provide_reviewer();
    reviewer->while_reading = [=] {
        reviewer->approves = false;
        // Signed again a moment later, but not with what was read.
        reviewer->meanwhile = [=] { reviewer->approves = true; };
    };
    const Job job = ended(request(create("Tos")));
    ASSERT_EQ(job.state, JobState::SUCCEEDED) << to_json(job);
    EXPECT_EQ(job.result.value().at("draft"), true);
    EXPECT_TRUE(std::filesystem::exists(exports / "Tos" / "Tos [1x1]-BORRADOR.txt"));
    EXPECT_FALSE(std::filesystem::exists(exports / "Tos" / "Tos [1x1].mp4"));
}

TEST_F(Exports, ReplaceNothing)
{
    const EdlCreated created = create("Tos");
    // The user has corrected it, and thrown the video away.
    write_file_atomic(exports / "Tos" / "Tos [1x1]-BORRADOR.srt", "a mano");
    ASSERT_EQ(ended(request(created, false)).state, JobState::SUCCEEDED);
    EXPECT_EQ(read_file(exports / "Tos" / "Tos [1x1]-BORRADOR.srt"), "a mano");
    EXPECT_TRUE(std::filesystem::exists(exports / "Tos" / "Tos [1x1]-BORRADOR (2).srt"));
    EXPECT_NE(store::get<ContentPiece>(context, created.piece.id).status, WorkflowStatus::EXPORTED);
}

TEST_F(Exports, LeaveNothingWhenTheyAreCancelled)
{
    const EdlCreated created = create("Tos");
    const Job job = call<Job>("media.export", to_json(request(created, false)));
    wait_for_job(job.id, [](const Job& job) { return job.progress.value_or(0) > 0; });
    context.jobs.cancel(job.id);
    wait_for_job(job.id, JobState::CANCELLED);
    EXPECT_TRUE(names_in(exports / "Tos").empty());
    EXPECT_TRUE(record_of(created).finished_at);
}

TEST_F(Exports, AreClosedAfterAKill)
{
    const auto folder = exports / "Tos";
    const auto cut_off = [&](const std::string& id, const std::optional<std::string>& file) {
        store::save(context, ExportJob{.id = id, .piece_id = "p", .output_dir = folder, .output_file = file});
    };
    cut_off("rendering", std::nullopt);
    cut_off("named", folder / "Tos [1x1].mp4");
    cut_off("unnamed", folder / "Tos [9x16].mp4");
    for (const auto* name :
         {".Tos [9x16].parcial.mp4", ".lote.parcial.json", ".trabajo-x/grafo.txt", "Tos [1x1].mp4"})
        write_file_atomic(folder / name, "x");
    context.database.execute("INSERT INTO export_jobs (id, data, created_at, updated_at) VALUES ('damaged', "
                             "'{}', '', ''), ('torn', '{', '', '')");
    close_interrupted_exports(context);
    EXPECT_EQ(names_in(folder), std::set<std::string>{"Tos [1x1].mp4"});
    for (const ExportJob& record : store::list_by<ExportJob>(context, "piece_id", "p")) {
        EXPECT_TRUE(record.finished_at);
        EXPECT_EQ(record.output_file.has_value(), record.id == "named");
    }
}

TEST_F(Exports, GoOutAsFinalVersionsOnlyWhenSomebodyHasApproved)
{
    const EdlCreated created = create("Tos");
    const auto refusal = [&](bool final_export) {
        return failure_of([&] { open_exportable(context, request(created, final_export)); });
    };
    EXPECT_EQ(refusal(false).message, "");
    EXPECT_EQ(
        refusal(true).detail,
        "El motor de revisión no está disponible en esta instalación: solo se puede exportar un borrador "
        "de trabajo.");
    const auto reviewer = provide_reviewer();
    EXPECT_EQ(refusal(true).message, "");
    change_list(context, created.edl.id, "", [](Transaction&, EditDecisionList& edl) {
        EdlTrack& masks = timeline::track_of(edl, EdlTrackKind::MASKS);
        const std::vector<Keyframe> half = {{0, 0.5}};
        masks.items = {timeline::new_item({0, SECOND}, MaskItem{.x = half, .y = half, .w = half, .h = half})};
    });
    EXPECT_EQ(refusal(true).detail, "1 máscara de privacidad sin revisar a mano en todo su intervalo.");
    ContentPiece blocked = created.piece;
    blocked.review_status = ReviewStatus::BLOQUEADO;
    store::save(context, blocked);
    reviewer->approves = false;
    EXPECT_EQ(refusal(false).message, "");
}

TEST_F(Exports, OfABatchLieTogetherAndAreListed)
{
    const EdlCreated one = create("Uno");
    const EdlCreated two = create("Dos");
    ExportSettings options = request(one).settings;
    options.write_cover = options.write_vtt = false;
    const BatchRequest wanted = {.name = " Campaña ",
                                 .items = {{one.edl.id, {}},
                                           {"none", {AspectPreset::SQUARE1X1}},
                                           {two.edl.id, {AspectPreset::SQUARE1X1}}},
                                 .options = options};
    const auto batch = request_batch(context, wanted);
    // As after pressing twice.
    EXPECT_EQ(request_batch(context, wanted).output_dir, batch.output_dir);
    EXPECT_EQ(batch.rejected.at(0).reason, "No se ha encontrado: edición de la pieza");
    const std::filesystem::path folder = batch.output_dir;
    EXPECT_TRUE(folder.filename().string().find(" Campaña [") != std::string::npos);
    EXPECT_EQ(std::ranges::distance(std::filesystem::directory_iterator(folder.parent_path())), 1);
    const auto listed = [&] { return parse_json(read_file(folder / "lote.json")); };
    const Job job =
        wait_for_job(batch.jobs.at(0).id, [](const Job& job) { return job.finished_at.has_value(); });
    ASSERT_EQ(job.state, JobState::SUCCEEDED) << to_json(job);
    EXPECT_EQ(listed().at("completadas"), 1);
    EXPECT_EQ(listed().at("piezas").at(0).at("archivo"), "03 - Dos [1x1]-BORRADOR.mp4");
    EXPECT_THROW(request_batch(context, {.items = {{one.edl.id, {}}}}), AppError);
}

TEST(OutputCheck, ReadsWhatTheDecoderTells)
{
    DecodeLog log;
    for (const auto* line : {"[blackdetect @ 0x5] black_start:1.5 black_end:2.25 black_duration:0.75",
                             "black_start:1.5", "    Peak:       -3.0 dBFS",
                             "  True peak:", "    Peak:       -1.5 dBFS", "    Peak:       -9.0 dBFS"})
        log.read(line);
    ASSERT_EQ(log.black.size(), 1);
    EXPECT_EQ(log.black[0].end_ns, 2'250'000'000);
    EXPECT_EQ(log.true_peak, -1.5);
}

TEST(OutputCheck, AllowsDarkContextCards)
{
    const EditDecisionList edl = {
        .tracks = {{.items = {timeline::new_item({SECOND / 10, 19 * SECOND / 10},
                                                 TitleItem{.text = "x", .style = "CONTEXT_CARD"})}}}};
    EXPECT_TRUE(without_context_cards({{0, 2 * SECOND}}, edl).empty());
    const auto left = without_context_cards({{0, 3 * SECOND}, {5 * SECOND, 6 * SECOND}}, edl);
    ASSERT_EQ(left.size(), 2);
    EXPECT_EQ(left[0].start_ns, 2'020'000'000);
}

}
