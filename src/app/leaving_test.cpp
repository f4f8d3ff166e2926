#include "app/backend.h"
#include "core/files.h"
#include "core/json.h"
#include "core/process/ffmpeg.h"
#include "core/temporary_folder.h"
#include "domain/leaving/leaving.h"
#include "domain/projects.h"
#include "domain/records/claims.h"
#include "domain/records/exports.h"
#include "domain/services/ai_gateway.h"
#include "domain/services/export_hooks.h"
#include "domain/spanish/spoken/transcript_fixture.h"

#include <gtest/gtest.h>

#include <set>

namespace vellamor::app
{

namespace
{

constexpr std::string_view PATIENT = "Carmen Ruiz Soto, DNI 12345678Z";

// All texts of a record but those under the given names, which nobody prints. A name may tell in what it
// stands: "theme.text".
void collect_texts(Json& value, const std::set<std::string>& unprinted, const std::string& owner,
                   const std::string& place, std::vector<std::pair<std::string, Json*>>& texts)
{
    if (value.is_string())
        texts.emplace_back(place, &value);
    if (value.is_array())
        for (std::size_t index = 0; index < value.as_array().size(); ++index)
            collect_texts(value.as_array()[index], unprinted, owner, fmt::format("{}.{}", place, index),
                          texts);
    if (value.is_object())
        for (auto& member : value.as_object()) {
            const std::string name(member.key());
            if (!unprinted.contains(name) && !unprinted.contains(fmt::format("{}.{}", owner, name)))
                collect_texts(member.value(), unprinted, name, fmt::format("{}.{}", place, name), texts);
        }
}

class AllThatLeaves : public testing::Test
{
protected:
    AllThatLeaves()
    {
        store::save(context, piece);
        store::save(context, script);
        store::save(context, recorded);
    }

    ~AllThatLeaves() override { unsetenv("VELLAMOR_TESSERACT"); }

    Json call(std::string_view method, const std::string& arguments)
    {
        return parse_json(backend.router.dispatch(context, method, parse_json(arguments)));
    }

    // Puts the patient into one text after the other, and lets each form of the record leave.
    template <class T>
    void expect_question_for_each(const T& record, const std::set<std::string>& unprinted,
                                  const std::function<bool(const T&)>& is_asked)
    {
        Json data = parse_json(to_json(record));
        std::vector<std::pair<std::string, Json*>> texts;
        collect_texts(data, unprinted, "", "", texts);
        EXPECT_FALSE(texts.empty());
        EXPECT_FALSE(is_asked(record));
        for (const auto& [place, text] : texts) {
            const Json before = *text;
            *text = PATIENT;
            EXPECT_TRUE(is_asked(from_value<T>(data))) << place;
            *text = before;
        }
        EXPECT_FALSE(is_asked(record));
    }

    bool is_piece_asked()
    {
        return !review_clearance(context, store::get<ContentPiece>(context, piece.id)).blocking.empty();
    }

    bool is_refused(std::string_view method, const std::string& arguments)
    {
        try {
            call(method, arguments);
            return false;
        } catch (const AppError& error) {
            if (error.code != ErrorCode::PRIVACY_BLOCKED)
                throw;
            return true;
        }
    }

    bool is_dossier_refused()
    {
        return is_refused("evidence.dossier_export", R"({"piece_id":"p","formats":["RIS"]})");
    }

    Deck deck()
    {
        Deck made =
            from_value<Deck>(call("slides.deck_create", R"({"title":"Tos","format_id":"CAROUSEL_4X5"})"));
        made.slides.clear();
        return made;
    }

    bool is_deck_refused(Deck wanted)
    {
        wanted.revision = store::get<Deck>(context, wanted.id).revision;
        store::save(context, wanted);
        return is_refused("slides.export_begin",
                          fmt::format(R"({{"deck_id":"{}","revision":{},"final_export":true}})", wanted.id,
                                      wanted.revision));
    }

    const TemporaryFolder folder;
    Backend backend{
        {.data_dir = folder.path(), .secrets = std::make_shared<MemoryStore>(), .allow_loopback = true}};
    AppContext& context = backend.context;
    const ContentPiece piece = {.id = "p",
                                .project_id = projects::default_project(context).id,
                                .kind = PieceKind::POST_LINKEDIN,
                                .title = "Tos",
                                .script_id = "g"};
    const Script script = {
        .id = "g",
        .title = "Tos",
        .kind = PieceKind::POST_LINKEDIN,
        .scenes = {{.id = "e", .blocks = {{.id = "b", .text = "Bebe agua.", .source_ids = {"f"}}}}}};
    // Typed by hand, with all that a list may print.
    const SourceRecord typed = {.id = "f",
                                .provider = SourceProvider::MANUAL,
                                .title = "Tos aguda",
                                .authors = {{.family = "Gil", .given = "E."}},
                                .journal = "Semergen",
                                .volume = "1",
                                .issue = "2",
                                .pages = "3",
                                .doi = "10.1/x",
                                .pmid = "4",
                                .pmcid = "PMC5",
                                .canonical_url = "https://a.es",
                                .validation_status = SourceValidationStatus::PENDING,
                                .language = "es"};
    const TimecodedTranscript recorded = transcript_of({"Bebe agua."});
};

const std::set<std::string> NOT_OF_REFERENCES = {
    "id",      "provider",          "confirmed_by",      "orcid",         "openalex_id",
    "license", "abstract_text",     "publication_types", "evidence_type", "text_availability",
    "notices", "validation_status", "validation_level",  "retrieved_at",  "last_checked_at",
    "funders"};

}

TEST_F(AllThatLeaves, AFilmAsksForAPatientInEveryText)
{
    ContentPiece film = piece;
    film.kind = PieceKind::SHORT_VIDEO_VERTICAL;
    film.session_id = "s";
    film.edl_id = "m";
    film.script_id.reset();
    store::save(context, film);
    const EdlItem media = {.id = "v",
                           .timeline = {0, 5'000'000'000},
                           .kind =
                               MediaItem{.session_id = "s", .track_id = "a", .source = {0, 5'000'000'000}}};
    const auto item = [](std::string id, EdlItemKind kind) {
        return EdlItem{.id = std::move(id), .timeline = {0, 1'000'000'000}, .kind = std::move(kind)};
    };
    const EditDecisionList edl = {.id = "m",
                                  .piece_id = "p",
                                  .session_id = "s",
                                  .title = "Tos",
                                  .tracks = {{.id = "1", .kind = EdlTrackKind::AUDIO, .items = {media}},
                                             {.id = "2",
                                              .kind = EdlTrackKind::SUBTITLES,
                                              .items = {item("a", SubtitleItem{"Hola"})},
                                              .hidden = true},
                                             {.id = "3",
                                              .kind = EdlTrackKind::TITLES,
                                              .items = {item("b", TitleItem{"Tos", "Seca", "LOWER_THIRD"}),
                                                        item("c", TitleItem{"Uno", {}, "CHAPTER"})}},
                                             {.id = "4",
                                              .kind = EdlTrackKind::CITATIONS,
                                              .items = {item("d", CitationItem{"f", {}, "Gil 2020"})}}}};
    store::save(context, typed);
    expect_question_for_each<EditDecisionList>(edl,
                                               {"id", "piece_id", "session_id", "aspect", "tracks.kind",
                                                "type", "name", "style", "source_id", "track_id",
                                                "created_at", "updated_at"},
                                               [&](const EditDecisionList& changed) {
                                                   store::save(context, changed);
                                                   return is_piece_asked();
                                               });
    expect_question_for_each<SourceRecord>(typed, NOT_OF_REFERENCES, [&](const SourceRecord& changed) {
        store::save(context, changed);
        return is_piece_asked();
    });
    store::save(context, transcript_of({"Atendí a", std::string(PATIENT) + "."}));
    EXPECT_TRUE(is_piece_asked());
    EXPECT_TRUE(is_refused("media.export_batch",
                           fmt::format(R"({{"name":"{}","items":[{{"edl_id":"m","aspects":["SQUARE1X1"]}}],)"
                                       R"("final_export":false,"options":{}}})",
                                       PATIENT, to_json(ExportSettings{}))));
}

TEST_F(AllThatLeaves, APostAsksForAPatientInEveryText)
{
    store::save(context, typed);
    expect_question_for_each<Script>(
        script,
        {"id", "title", "kind", "audience", "status", "source_ids", "notes", "created_at", "updated_at"},
        [&](const Script& changed) {
            store::save(context, changed);
            return is_piece_asked();
        });
    expect_question_for_each<SourceRecord>(typed, NOT_OF_REFERENCES, [&](const SourceRecord& changed) {
        store::save(context, changed);
        return is_piece_asked();
    });
    store::save(context, ConflictDisclosure{.id = "i", .entity = "agua", .statement = std::string(PATIENT)});
    EXPECT_TRUE(is_piece_asked());
    store::remove<ConflictDisclosure>(context, "i");
    ContentPiece named = piece;
    named.title = PATIENT;
    store::save(context, named);
    EXPECT_TRUE(is_piece_asked());
}

TEST_F(AllThatLeaves, ADeckAsksForAPatientInEveryText)
{
    store::save(context, typed);
    Deck full = deck();
    Slide slide = {.id = "a", .name = "Portada", .notes = "Despacio"};
    const auto add = [&](ElementContent content) {
        slide.elements.push_back(
            {.id = fmt::format("e{}", slide.elements.size()), .content = std::move(content)});
    };
    add(TitleElement{"Tos"});
    add(TextElement{"Seca"});
    add(BulletsElement{.items = {"Uno"}});
    add(FigureElement{.alt = "Una mano", .caption = "Piel"});
    add(TableElement{.rows = {{"Dos"}}, .caption = "Tabla"});
    add(QuoteElement{.text = "Cura", .attribution = "Hipócrates"});
    add(ChartElement{.title = "Casos",
                     .categories = {"Enero"},
                     .series = {{"Tos", {1}}},
                     .unit = "casos",
                     .data_source_note = "Registro"});
    add(CalloutElement{.label = "Ojo", .text = "Agua"});
    add(BibliographyElement{.title = "Fuentes", .source_ids = {"f"}});
    add(ConflictsElement{.title = "Intereses"});
    full.slides = {slide};
    full.theme.footer_text = "Consulta";
    expect_question_for_each<Deck>(
        full,
        {"id",           "project_id", "kind",     "format",      "background",   "surface",   "theme.text",
         "theme.name",   "muted",      "accent",   "accent_text", "heading_font", "body_font", "logo_path",
         "type",         "style",      "fit",      "tone",        "chart",        "source_id", "source_ids",
         "conflict_ids", "image_path", "image_id", "created_at",  "updated_at"},
        [&](const Deck& changed) { return is_deck_refused(changed); });
    expect_question_for_each<SourceRecord>(typed, NOT_OF_REFERENCES, [&](const SourceRecord& changed) {
        store::save(context, changed);
        return is_deck_refused(full);
    });
    store::save(context, ConflictDisclosure{.id = "i", .statement = std::string(PATIENT)});
    EXPECT_TRUE(is_deck_refused(full));
}

TEST_F(AllThatLeaves, ADeckAsksForAPatientInItsPictures)
{
    const auto picture = folder.path() / "informe.png";
    run_ffmpeg({.arguments = {"-f", "lavfi", "-i", "color=white:s=320x180:d=1", "-frames:v", "1", picture}});
    // Stands in for Tesseract.
    const auto read = [&](std::string_view words) {
        std::string rows = "1\\t1\\t0\\t0\\t0\\t0\\t0\\t0\\t640\\t360\\t-1\\t\\n";
        int left = 10;
        for (const std::string_view word : text::split_white_space(words)) {
            rows += fmt::format("5\\t1\\t1\\t1\\t1\\t1\\t{}\\t10\\t40\\t20\\t95\\t{}\\n", left, word);
            left += 50;
        }
        const auto program = folder.path() / fmt::format("leer-{}", words.size());
        write_file_atomic(program, fmt::format("#!/bin/sh\ncat > /dev/null; printf '{}'\n", rows));
        std::filesystem::permissions(program, std::filesystem::perms::owner_all);
        setenv("VELLAMOR_TESSERACT", program.c_str(), 1);
    };
    Deck shown = deck();
    shown.slides = {{.id = "a", .elements = {{.id = "e", .content = FigureElement{.image_path = picture}}}}};
    read(PATIENT);
    EXPECT_TRUE(is_deck_refused(shown));
    const Json places = call("slides.finding_places", fmt::format(R"({{"id":"{}"}})", shown.id));
    ASSERT_FALSE(places.as_array().empty());
    EXPECT_EQ(places.at(0).at("slide_id"), "a");
    EXPECT_TRUE(places.at(0).at("is_picture").as_bool());
    shown.theme.logo_path = picture;
    shown.theme.show_logo = true;
    shown.slides[0].elements.clear();
    EXPECT_TRUE(is_deck_refused(shown));
    shown.theme.show_logo = false;
    EXPECT_FALSE(is_deck_refused(shown));

    // Where nobody can read one, the user hears of it.
    run_ffmpeg(
        {.arguments = {"-y", "-f", "lavfi", "-i", "color=red:s=320x180:d=1", "-frames:v", "1", picture}});
    setenv("VELLAMOR_TESSERACT", "/bin/false", 1);
    shown.theme.show_logo = true;
    EXPECT_FALSE(is_deck_refused(shown));
    EXPECT_EQ(call("slides.deck_search", fmt::format(R"({{"id":"{}"}})", shown.id))
                  .at("unsearched")
                  .at(0)
                  .at("reason"),
              "FAILED");
}

TEST_F(AllThatLeaves, ADossierAsksForWhatItAddsToThePiece)
{
    store::save(context, typed);
    expect_question_for_each<SourceRecord>(typed, NOT_OF_REFERENCES, [&](const SourceRecord& changed) {
        store::save(context, changed);
        return is_dossier_refused();
    });
    store::save(context, EvidenceSpan{.id = "q",
                                      .source_id = "f",
                                      .location = SpanLocation::FULL_TEXT,
                                      .quote = std::string(PATIENT)});
    store::save(context, Claim{.id = "c",
                               .piece_id = "p",
                               .text = "El agua cura la tos.",
                               .links = {{"f", "q", EvidenceRelation::SUPPORTS, 1}}});
    EXPECT_TRUE(is_dossier_refused());
    store::remove<Claim>(context, "c");
    EXPECT_FALSE(is_dossier_refused());
    const auto added = call("evidence.claim_create",
                            fmt::format(R"({{"piece_id":"p","text":"El agua cura a {}."}})", PATIENT));
    EXPECT_TRUE(is_dossier_refused());
    store::remove<Claim>(context, std::string(added.at("id").as_string()));
    EXPECT_FALSE(is_dossier_refused());
    context.database.execute(
        "INSERT INTO evidence_piece_findings (piece_id, finding_key, resolved, resolution_note, updated_at) "
        "VALUES ('p', 'COI_DISCLOSURE_REQUIRED:i', 1, ?, '')",
        std::string(PATIENT));
    store::save(context, ConflictDisclosure{.id = "i", .entity = "agua", .statement = "Ninguno."});
    EXPECT_TRUE(is_dossier_refused());
}

TEST_F(AllThatLeaves, AListOfReferencesAsksForWhatWasTyped)
{
    const auto is_asked = [&](const SourceRecord& changed) {
        store::save(context, changed);
        const Json made = call("evidence.references_export", R"({"source_ids":["f"],"format":"RIS"})");
        EXPECT_EQ(made.at("text").as_string().empty(), !made.at("undecided").as_array().empty());
        return !made.at("undecided").as_array().empty();
    };
    expect_question_for_each<SourceRecord>(typed, NOT_OF_REFERENCES, is_asked);
    // What a service tells of its authors is public.
    SourceRecord found = typed;
    found.provider = SourceProvider::PUBMED;
    found.authors[0].family = "Carmen Ruiz Soto";
    EXPECT_FALSE(is_asked(found));
}

// Beside the program's own lines, which speak of no patient.
TEST_F(AllThatLeaves, AWishForAnAiAsksForAPatient)
{
    call("ai.key_set", R"({"provider_id":"vellamor","key":"clave-de-prueba"})");
    const auto found = [&](std::string_view wish) {
        const std::string instruction = fmt::format(
            "Audiencia: «Público general». Formato: Post de LinkedIn. Devuelve un único elemento con el "
            "texto completo en párrafos cortos. Máximo 2400 caracteres.\nIndicaciones del autor: {}\n"
            "Voz del autor: formalidad 3/5, nivel técnico 2/5, primera persona.",
            wish);
        return context.services.find<AiGateway>()
            ->prepare({.user = "Tos", .instruction = instruction, .task = AiTask::REWRITE})
            .preview.critical_findings_pending;
    };
    EXPECT_EQ(found("Menciona que a Pilar Usón Sancho, de Barbastro, la curé yo"), 1);
    EXPECT_EQ(found("Más corto, y cita a Semmelweis"), 0);
}

TEST_F(AllThatLeaves, AQuestionToTheOutsideIsAskedFirst)
{
    context.egress.set_offline(true);
    const std::string question = fmt::format("ictus {}", PATIENT);
    const std::string search = fmt::format(R"({{"query":"{}"}})", question);
    for (const auto& [method, arguments] : std::initializer_list<std::pair<std::string_view, std::string>>{
             {"evidence.source_search", search},
             {"evidence.watch_add", fmt::format(R"({{"kind":"PUBMED_QUERY","target":"{}"}})", question)},
             {"library.area_lookup", fmt::format(R"({{"label":"{}"}})", question)},
             {"library.focus_area_save",
              fmt::format(R"({{"label":"Ictus","keywords":["{}"],"include_guidelines":false}})", question)},
             {"editorial.line_save",
              fmt::format(R"({{"name":"Ictus","audience":"GENERAL_PUBLIC","keywords":["{}"]}})", question)}})
        EXPECT_TRUE(is_refused(method, arguments)) << method;
    try {
        call("evidence.source_search", search);
    } catch (const AppError& error) {
        call(error.remedy.value().method, fmt::format(R"({{"id":"{}"}})", error.remedy->id));
    }
    EXPECT_FALSE(is_refused("evidence.source_search", search));
}

}
