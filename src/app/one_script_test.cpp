#include "app/backend.h"
#include "core/files.h"
#include "core/json.h"
#include "core/temporary_folder.h"
#include "core/text.h"
#include "domain/projects.h"
#include "domain/records/claims.h"
#include "domain/records/profiles.h"
#include "domain/records/scripts.h"
#include "domain/records/sessions.h"
#include "domain/spanish/spoken/transcript_fixture.h"
#include "domain/timeline/edits.h"
#include "domain/timeline/reading.h"
#include "media/edls/side_texts.h"

#include <gtest/gtest.h>

#include <set>

namespace vellamor::app
{

namespace
{

// A script whose sentences rest on a study each, and the texts that are made from it.
class TextsOfOneScript : public testing::Test
{
protected:
    TextsOfOneScript()
    {
        for (const auto& [id, family] : std::vector<std::pair<std::string, std::string>>{
                 {"a", "García"}, {"b", "Müller"}, {"c", "Soto"}})
            store::save(context, SourceRecord{.id = id,
                                              .provider = SourceProvider::PUBMED,
                                              .title = "Trial of " + family,
                                              .authors = {{.family = family}, {.family = "Otro"}},
                                              .year = 2020,
                                              .doi = "10.1/" + id,
                                              .abstract_text = "Fibre lowers cholesterol in adults by 10%.",
                                              .evidence_type = EvidenceType::RANDOMIZED_TRIAL,
                                              .text_availability = TextAvailability::ABSTRACT,
                                              .validation_status = SourceValidationStatus::VALIDATED});
        store::save(context, script);
    }

    Json call(std::string_view method, const Json& arguments)
    {
        return parse_json(backend.router.dispatch(context, method, arguments));
    }

    std::string make(std::string_view kind)
    {
        return std::string(
            call("editorial.publication_create",
                 {{"kind", kind}, {"origin_kind", "SCRIPT"}, {"origin_id", "g"}, {"brief", ""}})
                .at("piece")
                .at("id")
                .as_string());
    }

    Json review(const std::string& piece) { return call("evidence.review_piece", {{"piece_id", piece}}); }

    const TemporaryFolder folder;
    Backend backend{
        {.data_dir = folder.path(), .secrets = std::make_shared<MemoryStore>(), .allow_loopback = true}};
    AppContext& context = backend.context;
    const Script script = {
        .id = "g",
        .title = "Cuánta fibra basta",
        .kind = PieceKind::LONG_VIDEO_HORIZONTAL,
        .scenes = {
            {.id = "1",
             .title = "Qué hace la fibra",
             .blocks =
                 {{.id = "p", .text = "La fibra baja el colesterol un 10 %.", .source_ids = {"a"}},
                  {.id = "q", .text = "Comer fibra reduce el riesgo de infarto.", .source_ids = {"b"}}}},
            {.id = "2",
             .title = "Cuidado si:",
             .blocks = {{.id = "r",
                         .text = "La fibra aumenta los gases en 3 de cada 10 personas.",
                         .source_ids = {"c"}}}}}};
};

}

TEST_F(TextsOfOneScript, WhatIsShownBeforeTheSignatureIsWhatLeaves)
{
    for (const std::string_view kind : {"POST_LINKEDIN", "POST_X", "THREAD", "NEWSLETTER", "CAROUSEL"}) {
        const std::string piece = make(kind);
        const Json text = call("editorial.publication_export", {{"piece_id", piece}, {"format", "TEXT"}});
        std::string left(text.at("content").as_string());
        const std::string name(text.at("file_name").as_string());
        std::size_t references = 0;
        const Json whole = call("evidence.whole_text", {{"piece_id", piece}});
        for (const Json& line : whole.at("lines").as_array()) {
            std::string shown;
            for (const Json& sentence : line.at("sentences").as_array())
                shown += sentence.at("text").as_string();
            references += line.at("part") == "REFERENCE" ? 1 : 0;
            const std::size_t place = left.find(shown);
            if (line.at("part") == "TITLE") {
                EXPECT_NE(name.find(shown), name.npos) << kind << ": " << name;
                continue;
            }
            ASSERT_NE(place, left.npos) << kind << ": " << shown << "\n---\n" << left;
            left.erase(place, shown.size());
        }
        EXPECT_EQ(references, 3) << kind;
        // What is left are the program's own lines.
        for (const std::string_view line : text::split(left, '\n'))
            EXPECT_TRUE(line.find_first_not_of("0123456789/. ") == line.npos || line == "Referencias:")
                << kind << ": " << line;
    }
}

TEST_F(TextsOfOneScript, WhatIsShownOfAFilmIsWhatLeavesWithIt)
{
    constexpr std::int64_t SECOND = 1'000'000'000;
    const std::vector<std::string> said = {"La fibra baja el colesterol un 10 %.",
                                           "Comer fibra reduce el riesgo de infarto."};
    const TimecodedTranscript transcript = transcript_of(said);
    store::save(context, RecordingSession{.id = "s", .title = "Toma"});
    store::save(context, transcript);
    EditDecisionList edl = {.id = "e",
                            .piece_id = "v",
                            .session_id = "s",
                            .title = "Fibra, sí o no",
                            .width = 1920,
                            .height = 1080,
                            .duration_ns = 20 * SECOND};
    const auto add = [&](EdlTrackKind track, TimeRange time, auto item) {
        timeline::add_item(timeline::track_of(edl, track), timeline::new_item(time, std::move(item)));
    };
    add(EdlTrackKind::AUDIO, {0, 20 * SECOND},
        MediaItem{.session_id = "s", .track_id = "m", .source = {0, 20 * SECOND}});
    for (const TranscriptSegment& segment : transcript.segments) {
        // In two lines, as most are.
        std::string lines = segment.text;
        lines[lines.find(' ', lines.size() / 2)] = '\n';
        add(EdlTrackKind::SUBTITLES, {segment.start_ns, segment.end_ns},
            SubtitleItem{.text = lines, .heard = segment.words});
    }
    add(EdlTrackKind::TITLES, {0, SECOND},
        TitleItem{.text = "¿Cuánta fibra?", .subtitle = "Dra. Gil", .style = "TITLE"});
    add(EdlTrackKind::TITLES, {SECOND, 2 * SECOND}, TitleItem{.text = "El colesterol", .style = "CHAPTER"});
    add(EdlTrackKind::TITLES, {SECOND, 2 * SECOND}, CitationItem{.source_id = "a", .label = "García, 2020"});
    store::save(context, edl);
    store::save(context, ContentPiece{.id = "v",
                                      .project_id = projects::default_project(context).id,
                                      .kind = PieceKind::LONG_VIDEO_HORIZONTAL,
                                      .title = edl.title,
                                      .script_id = "g",
                                      .session_id = "s",
                                      .edl_id = "e"});
    store::save(context, ConflictDisclosure{.id = "i",
                                            .identity_id = projects::current_identity(context).id,
                                            .entity = "Fibrasol",
                                            .topics = {"fibra"},
                                            .statement = "He cobrado de Fibrasol."});
    const Json reviewed = review("v");

    std::string left(call("media.companion_text", {{"piece_id", "v"}}).as_string());
    std::string pictured;
    for (const BurnedText& text : media::burned_texts(edl, true))
        pictured += text.text + "\n";
    const auto take = [](std::string& from, const std::string& text) {
        const std::size_t place = from.find(text);
        if (place == from.npos)
            return false;
        from.erase(place, text.size());
        return true;
    };
    const Json whole = call("evidence.whole_text", {{"piece_id", "v"}});
    for (const Json& line : whole.at("lines").as_array()) {
        std::string shown;
        for (const Json& sentence : line.at("sentences").as_array())
            shown += sentence.at("text").as_string();
        const bool is_in_text = take(left, shown);
        const bool is_in_picture = take(pictured, shown);
        EXPECT_TRUE(is_in_text || is_in_picture) << line;
    }
    EXPECT_EQ(pictured.find_first_not_of('\n'), pictured.npos) << pictured;
    // What is left are the program's own lines.
    const std::set<std::string_view> own = {
        "Texto de la pieza (para adaptar como descripción)",
        "Capítulos",
        "Referencias",
        "Rótulos bibliográficos en pantalla",
        "Conflictos de intereses",
        "Limitaciones de la comprobación",
        "Formato: 1920×1080 (9:16), 20 s.",
        "Estado de revisión al exportar: REVISAR · aprobación humana: no.",
        "Generado por Vellamor. Este texto no se publica automáticamente."};
    for (const Json& limitation : reviewed.at("limitations").as_array())
        EXPECT_TRUE(take(left, std::string(limitation.as_string()))) << limitation;
    for (const std::string_view line : text::split(left, '\n'))
        EXPECT_TRUE(line.find_first_not_of("0123456789-=:. ") == line.npos || own.contains(line)) << line;
}

TEST_F(TextsOfOneScript, WhatWasConfirmedInOneIsOfferedInTheNext)
{
    const std::string post = make("POST_LINKEDIN");
    const Json found = review(post);
    ASSERT_EQ(found.at("claims").as_array().size(), 3);
    EXPECT_TRUE(call("evidence.claims_known", {{"piece_id", post}}).as_array().empty());
    for (const Json& claim : found.at("claims").as_array()) {
        for (const Json& finding : claim.at("findings").as_array())
            if (finding.at("severity") == "REVIEW")
                call("evidence.claim_finding_resolve", {{"claim_id", claim.at("id")},
                                                        {"finding_id", finding.at("id")},
                                                        {"resolved", true},
                                                        {"note", "Lo dice el estudio."}});
        call("evidence.claim_confirm",
             {{"claim_id", claim.at("id")}, {"confirmed", true}, {"reviewer_name", "Ana"}});
    }
    ASSERT_EQ(review(post).at("status"), "REVISAR");

    const std::string thread = make("THREAD");
    ASSERT_EQ(review(thread).at("claims").as_array().size(), 3);
    const Json known = call("evidence.claims_known", {{"piece_id", thread}});
    ASSERT_EQ(known.as_array().size(), 3);
    EXPECT_EQ(known.at(0).at("place"), "Cuánta fibra basta");
    // Nothing is confirmed by being offered.
    EXPECT_NE(review(thread).at("claims").at(0).at("status"), "VERIFICADO");
    call("evidence.claims_known_confirm", {{"reviewer_name", "Ana"}, {"claims", known}});
    const Json signable = review(thread);
    for (const Json& claim : signable.at("claims").as_array())
        EXPECT_EQ(claim.at("status"), "VERIFICADO");

    // Another passage is other evidence.
    const std::string letter = make("NEWSLETTER");
    const Json claim = review(letter).at("claims").at(0);
    call("evidence.claim_link",
         {{"claim_id", claim.at("id")}, {"source_id", "a"}, {"relation", "PARTIALLY_SUPPORTS"}});
    EXPECT_EQ(call("evidence.claims_known", {{"piece_id", letter}}).as_array().size(), 2);
}

TEST_F(TextsOfOneScript, AVariantThatSaysSomethingElseIsBlockedWhereverOneLooks)
{
    const std::string post = make("POST_LINKEDIN");
    const std::string variant(
        call("editorial.publication_variant_create", {{"piece_id", post}, {"kind", "POST_FACEBOOK"}})
            .at("piece")
            .at("id")
            .as_string());
    const auto blocked = [&] {
        const auto reasons = call("editorial.publication_gate", {{"piece_id", variant}}).at("blocking");
        EXPECT_EQ(reasons, call("evidence.export_clearance", {{"piece_id", variant}}).at("blocking"));
        const Json now = review(variant);
        EXPECT_EQ(now.at("blocking_count"), reasons.as_array().size());
        EXPECT_EQ(now.at("status") == "BLOQUEADO", !reasons.as_array().empty());
        EXPECT_EQ(store::get<ContentPiece>(context, variant).review_status == ReviewStatus::BLOQUEADO,
                  !reasons.as_array().empty());
        return !reasons.as_array().empty();
    };
    EXPECT_FALSE(blocked());
    Json original = call("editorial.publication_get", {{"piece_id", post}});
    store::update<Script>(context, std::string(original.at("script_id").as_string()), [](Script& text) {
        for (Scene& scene : text.scenes)
            for (ScriptBlock& block : scene.blocks)
                if (const std::size_t place = block.text.find("10 %"); place != block.text.npos)
                    block.text.replace(place, 4, "5 %");
    });
    EXPECT_TRUE(blocked());
    call("editorial.publication_variant_explain",
         {{"piece_id", variant}, {"reason", "Son dos estudios distintos."}});
    EXPECT_FALSE(blocked());
}

TEST_F(TextsOfOneScript, ACorrectedSentenceIsToldWhereItStillStands)
{
    const std::string post = make("POST_LINKEDIN");
    const auto changes = [&] {
        return call("editorial.publication_script_changes", {{"piece_id", post}}).at("sentences").as_array();
    };
    EXPECT_TRUE(changes().empty());
    store::update<Script>(context, "g", [](Script& changed) {
        changed.scenes[0].blocks[0].text = "La fibra baja el colesterol un 7 %.";
        changed.scenes[0].blocks[1].text += " Es poca cosa.";
    });
    ASSERT_EQ(changes().size(), 1);
    EXPECT_EQ(changes()[0].at("here"), "La fibra baja el colesterol un 10 %.");
    EXPECT_EQ(changes()[0].at("there"), "La fibra baja el colesterol un 7 %.");
    EXPECT_EQ(call("editorial.publications_behind", Json(boost::json::object())).as_array().size(), 1);
    call("editorial.publication_script_accept", {{"piece_id", post}});
    EXPECT_TRUE(changes().empty());
}

}
