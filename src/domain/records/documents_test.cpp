#include "core/store/store.h"
#include "core/temporary_folder.h"
#include "domain/records/assets.h"
#include "domain/records/brand_kit.h"
#include "domain/records/claims.h"
#include "domain/records/clips.h"
#include "domain/records/comments.h"
#include "domain/records/decks.h"
#include "domain/records/edls.h"
#include "domain/records/exports.h"
#include "domain/records/focus_areas.h"
#include "domain/records/guardian.h"
#include "domain/records/ideas.h"
#include "domain/records/lines.h"
#include "domain/records/pieces.h"
#include "domain/records/privacy.h"
#include "domain/records/profiles.h"
#include "domain/records/projects.h"
#include "domain/records/reviews.h"
#include "domain/records/scripts.h"
#include "domain/records/sessions.h"
#include "domain/records/sources.h"
#include "domain/records/speech.h"
#include "domain/records/stored_fixture.h"
#include "domain/records/transcripts.h"

#include <gtest/gtest.h>

#include <set>

namespace vellamor
{

namespace
{

template <class T>
std::string read_and_write(const std::string& text)
{
    return to_json(from_json<T>(text));
}

std::string edl_with(const std::string& items)
{
    return R"({"schema_version":1,"id":"e","piece_id":"p","session_id":"s","title":"Estatinas","aspect":"VERTICAL9X16",)"
           R"("width":1080,"height":1920,"fps":29.97,"duration_ns":12000000000,"tracks":[{"id":"t","kind":"VIDEO",)"
           R"("name":"Cámara","items":[)" +
           items +
           R"(],"muted":false,"locked":true,"hidden":false}],"audio":{"normalize":true,"target_lufs":-16.0,)"
           R"("limiter":true,"limiter_ceiling_db":-1.5,"noise_reduction":0.05},"burn_subtitles":true,"revision":3,)"
           R"("clip_candidate_id":null,"created_at":"2024-03-01T10:00:00Z","updated_at":"2024-03-01T10:00:00Z"})";
}

std::string edl_item(const std::string& kind)
{
    return R"({"id":"i","timeline":{"start_ns":0,"end_ns":2500000000},"kind":)" + kind +
           R"(,"enabled":true})";
}

std::string session_with(const std::string& track_end, const std::string& session_end)
{
    return R"({"schema_version":1,"id":"s","project_id":null,"title":"Consulta","state":"RECOVERABLE","root_dir":"/d",)"
           R"("started_at":"2024-03-01T10:00:00Z","ended_at":null,"duration_ns":2000000000,"segment_ms":2000,)"
           R"("tracks":[{"id":"t","session_id":"s","kind":"MICROPHONE","backend":"LINUX_PULSE","device_id":"d",)"
           R"("device_label":"Micrófono","dir":"microfono","codec":"pcm_s24le","container":"matroska","width":null,)"
           R"("height":null,"fps":null,"sample_rate":48000,"channels":1,"offset_ns":-5000,"clock_source":"file",)"
           R"("health":"STOPPED","segments":[{"index":0,"file":"r01_000000.mka","start_ns":0,"end_ns":2000000000,)"
           R"("size_bytes":288000,"sha256":"00ff","recovered":true}],"frames_captured":0,"frames_dropped":0)" +
           track_end +
           R"(}],"markers":[{"id":"m","at_ns":5,"kind":"GOOD_TAKE","label":"Toma buena","script_id":"g",)"
           R"("scene_id":null}],"incidents":[{"at_ns":7,"wallclock":"2024-03-01T10:00:01Z","kind":"DISK_FULL",)"
           R"("track_id":null,"message":"a","outcome":"b"}],"pauses":[{"start_ns":1,"end_ns":2}])" +
           session_end + R"(,"app_version":"1.0.0","platform":"linux/x11"})";
}

const std::string SCRIPT =
    R"({"id":"g","project_id":"p","line_id":null,"series_id":null,"title":"Estatinas","kind":"SHORT_VIDEO_VERTICAL",)"
    R"("audience":"PATIENTS","status":"DRAFT","scenes":[{"id":"1","title":"Inicio","blocks":[{"id":"a","kind":"HOOK",)"
    R"("text":" ¿Y si no las tomo?\u000b ","claim_ids":["c"],"source_ids":[],"pause_ms":500,)"
    R"("pronunciation":[{"term":"LDL","say_as":"ele de ele"}]},{"id":"b","kind":"FREE","text":"  ","claim_ids":[],)"
    R"("source_ids":[],"pause_ms":null,"pronunciation":[]}],"estimated_seconds":12.3,"notes":""},{"id":"2",)"
    R"("title":"","blocks":[{"id":"c","kind":"NOTE","text":"Dos\nlíneas","claim_ids":[],"source_ids":["f"],)"
    R"("pause_ms":null,"pronunciation":[]}],"estimated_seconds":0.0,"notes":"x"}],"editor_state":"{\"root\":{}}",)"
    R"("variant_of":null,"version":2,"estimated_seconds":12.3,"word_count":7,"created_at":"a","updated_at":"b"})";

const std::string DECK =
    R"({"schema_version":1,"id":"d","project_id":"p","title":"Estatinas","kind":"CAROUSEL","format":{"id":"STORY_9X16",)"
    R"("label":"Vertical","kind":"CAROUSEL","width":1080,"height":1920,"safe":{"top":0.14,"right":0.06,"bottom":0.18,)"
    R"("left":0.06},"safe_note":""},"theme":{"id":"papel","name":"Papel","background":"#FFFFFF","surface":"#EEEEEE",)"
    R"("text":"#111111","muted":"#777777","accent":"#1F4E79","accent_text":"#FFFFFF","heading_font":"PLEX_SERIF",)"
    R"("body_font":"PLEX_SANS","logo_path":null,"show_logo":false,"show_page_number":true,"footer_text":""},)"
    R"("slides":[{"id":"1","name":"Datos","background":null,"elements":[{"id":"e","frame":{"x":0.1,"y":0.0,"w":0.8,)"
    R"("h":0.5},"content":{"type":"CHART","chart":"BAR","title":"Riesgo","categories":["a","b","c"],)"
    R"("series":[{"name":"s","values":[3.0,null,2.5]}],"unit":"%","data_source_note":"Ensayo","source_id":null,)"
    R"("style":{"size":28.0,"bold":false,"align":"LEFT","color":null,"shrink":false}},"locked":false},)"
    R"({"id":"f","frame":{"x":0.0,"y":0.5,"w":1.0,"h":0.5},"content":{"type":"SHAPE","shape":"LINE","fill":null,)"
    R"("stroke":"#1F4E79","stroke_width":2.0},"locked":true}],"notes":"","hidden":false}],"revision":4,)"
    R"("created_at":"a","updated_at":"b"})";

const std::string BRAND_KIT =
    R"({"schema_version":1,"public_name":"Dra. Ruiz","tagline":"","palette":{"primary":"#1F4E79","secondary":"#2F6E99",)"
    R"("accent":"#F4C542","text":"#111111","background":"#FFFFFF"},"typography":{"heading":{"source":"BUILTIN",)"
    R"("family":"PLEX_SERIF"},"body":{"source":"IMPORTED","font_id":"f"}},"logo":{"kind":"NONE"},)"
    R"("subtitles":{"look":"BRAND_BOX","font":"BODY","size_rel":0.05,"position":"BOTTOM","uppercase":false,)"
    R"("max_chars_per_line":32,"max_lines":2},"lower_third":{"bar":"PRIMARY","show_logo":true},"safe_margin_pct":8.0,)"
    R"("slide":{"show_logo":true,"show_page_number":false,"footer":"NAME_AND_TAGLINE"}})";

}

TEST(StoredDocuments, ComeBackAsTheyWereWritten)
{
    const std::string keys = R"([{"at_ns":1500000000,"value":1.6,"easing":"HOLD"}])";
    const std::string rectangle = R"("x":)" + keys + R"(,"y":[],"w":[],"h":[])";
    const std::string items[] = {
        R"({"type":"MEDIA","session_id":"s","track_id":"t","source":{"start_ns":0,"end_ns":2500000000},"crop":null,)"
        R"("placement":{"x":0.68,"y":0.62,"w":0.28,"h":0.3},"shape":"CIRCLE","gain_db":-3.5,"muted":true})",
        R"({"type":"SUBTITLE","text":"Hola"})",
        R"({"type":"TITLE","text":"Dra. Ruiz","subtitle":null,"style":"LOWER_THIRD"})",
        R"({"type":"CITATION","source_id":"f","claim_id":"c","label":"Ruiz 2023"})",
        R"({"type":"MASK","effect":"PIXELATE",)" + rectangle +
            R"(,"strength":0.8,"needs_manual_review":true,"privacy_finding_id":null})",
        R"({"type":"ZOOM","scale":)" + keys +
            R"(,"center_x":[],"center_y":[],"auto":true,"needs_manual_review":false})",
        R"({"type":"TRANSITION","style":"DIP_TO_BLACK","duration_ms":300})",
        R"({"type":"SUBTITLE_EMPHASIS","words":["30","%"]})",
        R"({"type":"REGION_HIGHLIGHT",)" + rectangle +
            R"(,"focus":true,"dim_opacity":0.55,"color":"#F4C542","needs_manual_review":false})",
        R"({"type":"CURSOR_HIGHLIGHT","radius_rel":0.035,"color":"#F4C542"})",
        R"({"type":"IMAGE","asset_id":"a","placement":{"x":0.0,"y":0.0,"w":1.0,"h":1.0},"opacity":0.5})",
        R"({"type":"MARKER","label":""})",
    };
    for (const std::string& item : items)
        EXPECT_EQ(read_and_write<EditDecisionList>(edl_with(edl_item(item))), edl_with(edl_item(item)));

    const std::string session = session_with(R"(,"synthetic":false)", R"(,"recovered":true)");
    EXPECT_EQ(read_and_write<RecordingSession>(session), session);
    EXPECT_EQ(read_and_write<Script>(SCRIPT), SCRIPT);
    EXPECT_EQ(read_and_write<Deck>(DECK), DECK);
    EXPECT_EQ(read_and_write<BrandKit>(BRAND_KIT), BRAND_KIT);
}

TEST(StoredDocuments, OlderOnesLackWhatWasAddedLater)
{
    EXPECT_EQ(read_and_write<RecordingSession>(session_with("", "")),
              session_with(R"(,"synthetic":false)", R"(,"recovered":false)"));
    EXPECT_EQ(
        read_and_write<EdlItemKind>(
            R"({"source":{"end_ns":2,"start_ns":1},"track_id":"t","session_id":"s","type":"MEDIA"})"),
        R"({"type":"MEDIA","session_id":"s","track_id":"t","source":{"start_ns":1,"end_ns":2},"crop":null,)"
        R"("placement":null,"shape":null,"gain_db":0.0,"muted":false})");
    EXPECT_THROW(from_json<EditDecisionList>(edl_with(edl_item(R"({"type":"SUBTITLE"})"))), JsonError);
}

namespace
{

// What was stored and isn't written any more: "scenes[0].notes".
std::vector<std::string> lost(const Json& before, const Json& now, const std::string& place = "")
{
    std::vector<std::string> places;
    const auto look_into = [&](const Json& old_part, const Json& new_part, const std::string& name) {
        std::ranges::move(lost(old_part, new_part, name), std::back_inserter(places));
    };
    if (before.is_object() && now.is_object()) {
        for (const auto& member : before.get_object()) {
            const std::string name =
                fmt::format("{}{}{}", place, place.empty() ? "" : ".", std::string_view(member.key()));
            const Json* const kept = now.get_object().if_contains(member.key());
            if (kept)
                look_into(member.value(), *kept, name);
            else if (!member.value().is_null())
                places.push_back(name);
        }
    } else if (before.is_array() && now.is_array() && before.get_array().size() == now.get_array().size()) {
        for (std::size_t index = 0; index < before.get_array().size(); ++index)
            look_into(before.get_array()[index], now.get_array()[index], fmt::format("{}[{}]", place, index));
    } else if (before != now) {
        places.push_back(place);
    }
    return places;
}

class EarlierRecords : public testing::Test
{
protected:
    EarlierRecords() { fill_as_before(database); }

    // Says what to do, since whoever breaks this has mostly added a member and thought of nothing else.
    template <Record T>
    void read()
    {
        const store::DocumentKind& kind = store::kind_of<T>();
        const std::string_view name = kind.record.name();
        known.insert(kind.entity);
        std::vector<std::string> rows;
        try {
            rows = database.query<std::string>(fmt::format("SELECT {} FROM {}", kind.body, kind.table));
        } catch (const std::exception& fault) {
            ADD_FAILURE() << fmt::format("{} can't be read: {}. Its table has a column for each member: add "
                                         "the new one's in a migration, with a "
                                         "DEFAULT if the member is no std::optional.",
                                         name, to_app_error(fault).detail.value_or(""));
            return;
        }
        EXPECT_FALSE(rows.empty()) << fmt::format(
            "No {} stands in src/domain/records/stored.sql: add one there, as its first lines tell.", name);
        for (const std::string& row : rows)
            try {
                T record;
                store::decode(kind, kind.record, row, &record);
                const auto missing = lost(parse_json(row), parse_json(to_json(record)));
                EXPECT_TRUE(missing.empty()) << fmt::format(
                    "{}: users have stored «{}», which would be lost with the next change. Keep the member, "
                    "or let a migration bring what it says to its new place.",
                    name, fmt::join(missing, "», «"));
            } catch (const AppError& fault) {
                ADD_FAILURE() << fmt::format(
                    "{}: what users have stored can't be read any more ({}). A member that is new is a "
                    "std::optional, or has an initialiser and stands as DEFAULTED(member) in RECORD; a "
                    "choice keeps its old values.",
                    name, fault.detail.value_or(fault.message));
                return;
            }
    }

    const TemporaryFolder folder;
    Database database{folder.path() / "a.sqlite"};
    std::set<EntityKind> known;
};

}

TEST_F(EarlierRecords, CanBeReadAndKeepWhatTheyHold)
{
    const auto read_all = [&]<class... Records>(std::tuple<Records...>*) { (read<Records>(), ...); };
    using Kinds =
        std::tuple<Asset, BrandProfile, Claim, ClipCandidate, ConflictDisclosure, ContentPiece, Deck,
                   DeckTemplate, EditDecisionList, EditorialLine, EvidenceSpan, ExportJob, GuardianWatch,
                   Idea, Identity, PrivacyFinding, Project, RecordingSession, ReviewEvent, Script,
                   ScriptComment, SearchStrategy, SourceRecord, TimecodedTranscript>;
    read_all(static_cast<Kinds*>(nullptr));
    for (const store::DocumentKind* kind : store::document_kinds())
        EXPECT_TRUE(known.contains(kind->entity))
            << fmt::format("{} is stored: add it to the kinds that this test reads.", kind->record.name());
}

TEST(Word, ConfidenceIsStoredAsTheSpeechProgramToldIt)
{
    const auto heard = from_json<AsrWord>(R"({"text":"sí","t0_ms":0,"t1_ms":1,"p":0.93})");
    EXPECT_EQ(to_json(Word{.text = heard.text, .end_ns = 1000000, .confidence = heard.p}),
              R"({"text":"sí","start_ns":0,"end_ns":1000000,"confidence":0.93})");
}

TEST(Script, PlainTextJoinsTheBlocksThatSaySomething)
{
    EXPECT_EQ(plain_text(from_json<Script>(SCRIPT)), "¿Y si no las tomo?\n\nDos\nlíneas");
}

}
