/*
 * Checks what a signature on a piece covers and what ends it. The fixture stores the script "s"
 * with one block and the piece "p" made of it; a typical test signs, changes a text, source,
 * interest, deck or recording, and reviews again. Reviews and signatures go through the named
 * calls, while changes are often saved straight into the store. A watch on another thread reviews
 * too and tells when an approval ends, so tests of its events first take away those of earlier
 * steps with announced() and then wait in next_end().
 */
#include "core/hash.h"
#include "core/settings.h"
#include "domain/pieces.h"
#include "domain/projects.h"
#include "domain/records/decks.h"
#include "domain/records/events.h"
#include "domain/records/guardian.h"
#include "domain/records/profiles.h"
#include "domain/services/export_hooks.h"
#include "domain/spanish/spoken/transcript_fixture.h"
#include "evidence/evidence_fixture.h"
#include "evidence/review/all_texts.h"
#include "evidence/review/content.h"
#include "evidence/review/finding_places.h"
#include "evidence/review/review.h"
#include "evidence/review/signing.h"
#include "evidence/sources/rules.h"

#include <thread>

namespace vellamor::evidence
{

namespace
{

// Times in recordings and edits are counted in nanoseconds, so 10 * SECOND is a clip of ten
// seconds.
constexpr std::int64_t SECOND = 1'000'000'000;

// Knows one patient.
class OneNumber final : public TextScanner
{
public:
    explicit OneNumber(AppContext& context) : context(context) {}

    TextScanReport scan(const ScanSubject&, std::string_view text) override
    {
        // Tells whether the number is there, not how often: a text that has it twice still counts
        // as 1.
        return {.critical_pending = text.find("12345678Z") != text.npos ? 1U : 0U};
    }

    // Keeps one finding for each subject, with an id made of both parts, such as "script:s" or
    // "piece:p", by which tests look it up. A finding that exists already is left alone, so a
    // severity, place or resolution set by a test outlives the next review. Once the number is
    // gone from the text, the finding goes with all that was decided about it.
    void keep_findings(const ScanSubject& subject, std::string_view text) override
    {
        const std::string id = subject.type + ":" + subject.id;
        const bool is_there = text.find("12345678Z") != text.npos;
        if (is_there && !store::find<PrivacyFinding>(context, id))
            store::save(context, PrivacyFinding{.id = id,
                                                .subject_type = subject.type,
                                                .subject_id = subject.id,
                                                .severity = PrivacySeverity::CRITICAL});
        if (!is_there)
            store::remove<PrivacyFinding>(context, id);
    }

private:
    AppContext& context;
};

class FewDecks final : public DeckSource
{
public:
    std::vector<DeckText> decks_of_piece(const std::string& piece_id) override
    {
        // Copied before the change below runs, so the caller gets the decks as they were and the
        // change comes too late for this reading.
        const auto read = piece_id == "p" ? decks : std::vector<DeckText>();
        // Not for the watch, which reviews too.
        if (std::this_thread::get_id() == tester)
            if (const auto change = std::exchange(after_reading, {}))
                change();
        return read;
    }

    std::optional<std::string> piece_of_deck(const std::string&) override { return "p"; }

    std::vector<DeckText> decks;
    // What somebody does meanwhile, once.
    std::function<void()> after_reading;
    // Taken when the fixture is built, which happens on the thread that runs the test. By it the
    // reading for a test is told from the reading for the watch.
    const std::thread::id tester = std::this_thread::get_id();
};

}

class Reviews : public EvidenceFixture
{
protected:
    Reviews()
    {
        // The members at the end of the class are set before this body runs, so the decks and the
        // project can be used here.
        context.services.provide<TextScanner>(std::make_shared<OneNumber>(context));
        context.services.provide<DeckSource>(decks);
        store::save(
            context,
            Script{.id = "s", .title = "Sal", .scenes = {{.blocks = {{.id = "b", .text = "Hola."}}}}});
        store::save(context, piece("p"));
    }

    // Has a script but no recording. Tests that set session_id have the transcript reviewed in
    // place of the script.
    ContentPiece piece(std::string id) const
    {
        return {.id = std::move(id),
                .project_id = project.id,
                .kind = PieceKind::LONG_VIDEO_HORIZONTAL,
                .title = "Sal",
                .status = WorkflowStatus::EDITING,
                .script_id = "s"};
    }

    // Leaves the references of the block as they are, so text and sources can be changed apart
    // from each other.
    void write(const std::string& text)
    {
        store::update<Script>(context, "s", [&](Script& script) { script.scenes[0].blocks[0].text = text; });
    }

    SourceRecord cite(SourceRecord source)
    {
        // Stored before the script names it, so the script never cites a source that isn't in the
        // library yet.
        store::save(context, source);
        // Replaces the whole list: after a second call only the newer source is cited, though the
        // older one stays in the library.
        store::update<Script>(context, "s",
                              [&](Script& script) { script.scenes[0].blocks[0].source_ids = {source.id}; });
        return source;
    }

    // Also stores the status it finds, so stored() has to be read after it to see what a change
    // has done to the piece.
    PieceReview review() { return call<PieceReview>("evidence.review_piece", R"({"piece_id":"p"})"); }

    ReviewEvent sign(ReviewDecision decision = ReviewDecision::APPROVED)
    {
        // The spaces around the name are there to be trimmed. The id of a seen review is left out,
        // so this signs whatever the piece is at that moment.
        return call<ReviewEvent>("evidence.sign",
                                 to_json(SignArgs{"p", decision, "Porque sí lo digo", " Ana "}));
    }

    ContentPiece stored() { return store::get<ContentPiece>(context, "p"); }

    ExportClearance clearance() { return review_clearance(context, stored()); }

    // What the watch tells next.
    std::string next_end()
    {
        // Passes over events of other kinds. The 20 seconds count anew for each event, and an
        // empty text means that a wait ended with nothing received.
        while (const auto received = subscription.next({}, std::chrono::seconds(20)))
            if (received->event->find("REVIEW_INVALIDATED") != std::string::npos)
                return *received->event;
        return "";
    }

    const Project project = projects::default_project(context);
    const std::shared_ptr<FewDecks> decks = std::make_shared<FewDecks>();
};

// An approval is compared with what the piece says now, not struck out for good. Another text ends
// it and sets the piece back to REVIEW.
TEST_F(Reviews, OfAnApprovedPieceChangeNothingUntilItsTextDoes)
{
    EXPECT_EQ(review().status, ReviewStatus::NO_EVALUADO);
    EXPECT_FALSE(clearance().human_approved);
    const ReviewEvent event = sign();
    EXPECT_EQ(event.reviewer_name, "Ana");
    EXPECT_EQ(stored().status, WorkflowStatus::APPROVED);
    EXPECT_EQ(stored().review_status, ReviewStatus::VERIFICADO);
    EXPECT_TRUE(clearance().draft_only_reasons.empty());
    // Takes away what the signing told, so that the empty list after the next review shows that
    // reviewing an unchanged piece tells nothing.
    announced();
    EXPECT_TRUE(review().human_approved);
    EXPECT_TRUE(announced().empty());

    write("Hola a todos.");
    const PieceReview changed = review();
    EXPECT_FALSE(changed.human_approved);
    // The event is still named though its approval has ended: it is the last decision, whether it
    // holds or not.
    EXPECT_EQ(changed.last_review_event_id, event.id);
    EXPECT_EQ(changed.limitations.at(0),
              "La aprobación anterior ya no es válida: el contenido o sus fuentes han "
              "cambiado desde entonces.");
    EXPECT_EQ(stored().status, WorkflowStatus::REVIEW);
    // With the very words that were signed the old signature fits again, and nobody has to sign a
    // second time.
    write("Hola.");
    EXPECT_TRUE(review().human_approved);
}

TEST_F(Reviews, CoverTheReferencesAndInterestsThatGoAlong)
{
    // Checks at the same time that the approval is over, so the calls further down that drop the
    // text still test something. The reason comes first among the limitations.
    const auto reason = [&] {
        const PieceReview now = review();
        EXPECT_FALSE(now.human_approved);
        return now.limitations.at(0);
    };
    sign();
    cite({.id = "f", .title = "Sal y presión"});
    EXPECT_EQ(reason(), "La aprobación anterior ya no es válida: la pieza cita ahora algo que la firma no "
                        "cubre: «Sal y presión».");
    sign();
    EXPECT_TRUE(review().human_approved);

    // Names the entity that is declared below. It is signed before the interest exists, so only
    // the new declaration can end this approval.
    write("Hola, Salinas.");
    sign();
    ConflictDisclosure interest = {
        .id = "i", .entity = "Salinas", .statement = "He recibido honorarios.", .updated_at = now_rfc3339()};
    store::save(context, interest);
    EXPECT_EQ(reason(), "La aprobación anterior ya no es válida: ha cambiado desde entonces lo que declaras "
                        "sobre tus intereses.");
    // The id of the finding ends with that of the interest, here "i", so a decision belongs to one
    // interest and not to all of them.
    const auto settle = [&] {
        call(
            "evidence.piece_finding_resolve",
            R"({"piece_id":"p","finding_id":"COI_DISCLOSURE_REQUIRED:i","resolved":true,"note":"Se muestra."})");
    };
    settle();
    sign();
    EXPECT_TRUE(review().human_approved);
    // Another wording under the same id is enough to end the approval, and so is taking the whole
    // interest away further down.
    interest.statement = "Sin conflictos de intereses.";
    store::save(context, interest);
    reason();
    sign();
    store::remove<ConflictDisclosure>(context, "i");
    reason();
}

// The text says "vacunas" and the topic is "vacunación", so they meet only as forms of one word. A
// signed text that was approved without this finding keeps its approval, unless the interest was
// declared after the signature.
TEST_F(Reviews, StandThoughAnInterestIsFoundInMoreFormsOfItsWordsNow)
{
    write("Hola, te vacunas hoy.");
    sign();
    // Declared before that, and not found by what looked for it then.
    ConflictDisclosure interest = {
        .id = "i", .entity = "Laboratorio", .topics = {"vacunación"}, .statement = "Cobro."};
    store::save(context, interest);
    // The interest has no moment of change here, so it doesn't count as newer than the signature:
    // no finding is shown and the approval stays.
    const PieceReview signed_then = review();
    EXPECT_TRUE(signed_then.human_approved) << signed_then.limitations.at(0);
    EXPECT_TRUE(signed_then.piece_findings.empty());

    // Any other text gets no such consideration, and the same interest is found in it at once.
    write("Hola, te vacunas mañana.");
    EXPECT_EQ(review().piece_findings.at(0).id, "COI_DISCLOSURE_REQUIRED:i");
    write("Hola, te vacunas hoy.");
    // The text is again the signed one, and only the moment has changed: now the interest is newer
    // than the signature, and the approval ends.
    interest.updated_at = now_rfc3339();
    store::save(context, interest);
    EXPECT_FALSE(review().human_approved);
}

// It was signed when its script's claims counted, though nobody says them in it.
TEST_F(Reviews, EndWhenThePostLeavesItsReferencesOut)
{
    store::update<ContentPiece>(context, "p", [](ContentPiece& piece) { piece.kind = PieceKind::POST_X; });
    cite({.id = "f", .title = "Sal"});
    context.database.execute("INSERT INTO publication_meta (piece_id, script_id, platform, created_at, "
                             "updated_at) VALUES ('p', 's', 'x', '2020', '2020')");
    // The row was dated 2020, before the signature, and each change is dated 2099, after it. The
    // date alone ends nothing: the second signature below holds although the row is still dated
    // 2099.
    const auto print_references = [&](bool included) {
        context.database.execute("UPDATE publication_meta SET include_references = ?, updated_at = '2099'",
                                 included);
    };
    sign();
    print_references(false);
    EXPECT_FALSE(review().human_approved);
    sign();
    EXPECT_TRUE(review().human_approved);
    // Putting the references back ends the approval just as leaving them out did, since the second
    // signature was given without them.
    print_references(true);
    EXPECT_FALSE(review().human_approved);
}

// Once the piece has a recording, the claim of its script is no longer listed. The approval stays
// nevertheless, and so does its tie to the source that was signed with it.
TEST_F(Reviews, HoldForAFilmThatWasSignedWithTheClaimsOfItsScript)
{
    SourceRecord source = new_source(SourceProvider::PUBMED);
    source.title = "Sal";
    source.evidence_type = EvidenceType::RANDOMIZED_TRIAL;
    source.abstract_text = "La sal aumenta la tensión arterial.";
    source.doi = "10.1000/sal";
    cite(source);
    // The same sentence as in the abstract, so there is a claim in the script that can be
    // confirmed before signing.
    write("La sal aumenta la tensión arterial.");
    const Claim claim = review().claims.at(0);
    call("evidence.claim_confirm",
         fmt::format(R"({{"claim_id":"{}","confirmed":true,"reviewer_name":"Ana"}})", claim.id));
    sign();
    store::save(context, transcript_of({"Hola a todos, bienvenidos."}));
    store::update<ContentPiece>(context, "p", [](ContentPiece& piece) { piece.session_id = "s"; });
    const PieceReview now = review();
    EXPECT_TRUE(now.claims.empty());
    EXPECT_TRUE(now.human_approved);
    // Only the version goes up. It ends the approval although no claim of the film cites the
    // source any more.
    store::update<SourceRecord>(context, source.id, [](SourceRecord& changed) { ++changed.version; });
    EXPECT_FALSE(review().human_approved);
}

// The number is spoken in the recording and stands in no script. What counts is whether the edit
// lets it be heard, so the same transcript gives one blocking finding or none.
TEST_F(Reviews, HearAPatientWhomNoSubtitleNames)
{
    store::save(context, transcript_of({"Hola a todos.", "Su número es 12345678Z."}));
    // Builds the edit anew on each call and saves it under the same id, so the changes of one call
    // don't reach the next.
    const auto edit = [&](const std::function<void(EdlTrack&, EdlItem&)>& change) {
        EdlItem sound = {.id = "i",
                         .timeline = {0, 10 * SECOND},
                         .kind = MediaItem{.session_id = "s", .track_id = "t", .source = {0, 10 * SECOND}}};
        EdlTrack track = {.id = "a", .kind = EdlTrackKind::AUDIO};
        change(track, sound);
        // Only now, after the change, since the track takes a copy of the item.
        track.items = {sound};
        store::save(context, EditDecisionList{.id = "e", .piece_id = "p", .tracks = {track}});
        return review().blocking_count;
    };
    store::update<ContentPiece>(context, "p", [](ContentPiece& piece) {
        piece.session_id = "s";
        piece.edl_id = "e";
    });
    EXPECT_EQ(edit([](EdlTrack&, EdlItem&) {}), 1);
    EXPECT_EQ(failure_of([&] { sign(); }).code, ErrorCode::REVIEW_REQUIRED);
    // It leads to where it is heard.
    store::update<PrivacyFinding>(context, "piece_speech:p", [](PrivacyFinding& finding) {
        // The first sentence has 13 characters, one stands between the two, and "Su número es "
        // has 13 more, so the number starts at 27. Its nine characters end at 36. The "ú" counts
        // as one.
        finding.location = TextLocation{.char_start = 27, .char_end = 36};
    });
    const auto places = call<std::vector<FindingPlace>>("evidence.finding_places", R"({"piece_id":"p"})");
    ASSERT_EQ(places.size(), 1);
    EXPECT_EQ(places[0].part, LeavingPart::SPEECH);
    // Clip and recording both start at zero here, so the moment in the film is that in the
    // recording: 3.5 seconds.
    EXPECT_EQ(places[0].at_ns, 7 * SECOND / 2);
    // Cut, silenced on its own or with its track.
    const auto cut = [](EdlTrack&, EdlItem& item) { std::get<MediaItem>(item.kind).source.end_ns = SECOND; };
    const auto mute = [](EdlTrack&, EdlItem& item) { std::get<MediaItem>(item.kind).muted = true; };
    const auto silence = [](EdlTrack& track, EdlItem&) { track.muted = true; };
    EXPECT_EQ(edit(cut), 0);
    EXPECT_EQ(edit(mute), 0);
    EXPECT_EQ(edit(silence), 0);
    // A word that was heard wrongly is corrected in the transcript.
    EXPECT_EQ(edit([](EdlTrack&, EdlItem&) {}), 1);
    store::save(context, transcript_of({"Hola a todos.", "Su número es par."}));
    EXPECT_EQ(review().blocking_count, 0);
}

// These limitations go along with a review whatever its status is: even a signed piece that is
// VERIFICADO still tells what was left out of its check.
TEST_F(Reviews, SayWhatNobodyHasChecked)
{
    const auto says = [&](std::string_view limitation) {
        // Reviews anew each time, so every question sees what the line before it has changed.
        const auto all = review().limitations;
        return std::ranges::any_of(all,
                                   [&](const std::string& one) { return one.find(limitation) != one.npos; });
    };
    constexpr std::string_view EXCLUDED = "1 frase excluida de la revisión";
    constexpr std::string_view ONLY_ABSTRACT = "1 fuente comprobada solo con título y resumen";

    cite({.id = "f",
          .title = "La píldora y el peso",
          .abstract_text = "La píldora no engorda a las mujeres.",
          .text_availability = TextAvailability::ABSTRACT,
          .validation_status = SourceValidationStatus::VALIDATED});
    write("La píldora engorda 2 kg a una de cada 40 mujeres.");
    EXPECT_TRUE(says(ONLY_ABSTRACT));
    const auto add_text = [&](std::string text) {
        // Padded with dots, so all texts given here are 220 bytes long and differ only in what
        // they say.
        text.resize(220, '.');
        call<Json>("evidence.source_fulltext_set",
                   to_json(Json{{"source_id", "f"}, {"text", text}, {"origin", "copia"}}));
    };
    // A paragraph of it, about something else.
    add_text("Agradecemos su ayuda a las participantes.");
    EXPECT_TRUE(says(ONLY_ABSTRACT));
    // Now the full text has the very sentence of the claim, and the source no longer counts as
    // checked by its abstract alone.
    add_text("La píldora engorda 2 kg a una de cada 40 mujeres.");
    EXPECT_FALSE(says(ONLY_ABSTRACT));

    EXPECT_FALSE(says(EXCLUDED));
    // Deleting a claim leaves its sentence in the text but outside the review, which is what the
    // limitation counts.
    call<Json>("evidence.claim_delete", to_json(Json{{"id", review().claims.at(0).id}}));
    sign();
    EXPECT_EQ(review().status, ReviewStatus::VERIFICADO);
    EXPECT_TRUE(says(EXCLUDED));
}

// A later version finds more claims in the same text, as if nobody had ever taken this one away.
TEST_F(Reviews, SearchNoMoreClaimsInWhatIsSigned)
{
    write("La píldora no engorda.");
    const auto claims = review().claims;
    ASSERT_EQ(claims.size(), 1);
    call<Json>("evidence.claim_delete", to_json(Json{{"id", claims[0].id}}));
    sign();
    // Forgets that the sentence was taken out. Only the signature can now keep the review from
    // finding the claim again.
    context.database.execute("DELETE FROM evidence_excluded_sentences");

    EXPECT_TRUE(review().human_approved);
    EXPECT_TRUE(review().claims.empty());
    EXPECT_TRUE(clearance().draft_only_reasons.empty());

    write("La píldora no engorda. Tampoco adelgaza a nadie.");
    EXPECT_FALSE(review().human_approved);
    // Both sentences count. The first one is back among the claims because its exclusion was
    // forgotten above and no signature covers the new text.
    EXPECT_EQ(review().claims.size(), 2);
}

// What the transcript says of itself may be newer than the signature, and earlier versions then looked for
// claims again.
TEST_F(Reviews, OfAFilmEndWithWhatACorrectionMakesItClaim)
{
    // Sets the moment by hand, so a transcript can be older or newer than the signature whatever
    // the clock says.
    const auto hear = [&](const std::vector<std::string>& sentences, const std::string& moment) {
        TimecodedTranscript transcript = transcript_of(sentences);
        transcript.updated_at = moment;
        store::save(context, transcript);
    };
    // Puts what changed into one text: the new sentences, trimmed, then each one that is gone with
    // a "-" before it. Empty means that nothing differs from what was signed.
    const auto marked = [&] {
        const auto text = call<WholeText>("evidence.whole_text", R"({"piece_id":"p"})");
        std::string marked;
        for (const LeavingLine& line : text.lines)
            for (const MarkedSentence& sentence : line.sentences)
                if (sentence.is_new)
                    marked += text::trim(sentence.text);
        for (const std::string& sentence : text.gone)
            marked += "-" + sentence;
        return marked;
    };
    hear({"Buenos dias a todos.", "La sal aumenta la tensión arterial."}, "2026-01-01T00:00:00Z");
    store::update<ContentPiece>(context, "p", [](ContentPiece& piece) { piece.session_id = "s"; });
    ASSERT_EQ(review().claims.size(), 1);
    call<Json>("evidence.claim_delete", to_json(Json{{"id", review().claims[0].id}}));
    sign();
    context.database.execute("DELETE FROM evidence_excluded_sentences");
    // The same words with a later moment. The moment alone must not start another search for
    // claims.
    hear({"Buenos dias a todos.", "La sal aumenta la tensión arterial."}, "2099-01-01T00:00:00Z");
    EXPECT_TRUE(review().human_approved);

    // A claim created after the signature ends the approval, although its sentence was already
    // there when it was signed.
    store::save(context, Claim{.id = "later",
                               .piece_id = "p",
                               .media_time_range = TimeRange{0, SECOND},
                               .session_id = "s",
                               .text = "La sal aumenta la tensión arterial.",
                               .created_at = "2099-01-01T00:00:00Z"});
    EXPECT_FALSE(review().human_approved);
    // An earlier version did it.
    settings::set(context, "evidence.needless_claims_until", std::string("2099-01-02"));
    EXPECT_TRUE(review().human_approved);
    EXPECT_FALSE(store::find<Claim>(context, "later"));

    // Corrects only an accent, "dias" to "días", in a sentence that claims nothing. The approval
    // holds and nothing is marked as new.
    hear({"Buenos días a todos.", "La sal aumenta la tensión arterial."}, "2099-01-02T00:00:00Z");
    EXPECT_TRUE(review().human_approved);
    EXPECT_EQ(marked(), "");
    // Here the correction turns the claim round, from "aumenta" to "reduce", so the old sentence
    // is gone, the new one is marked and the approval ends.
    hear({"Buenos días a todos.", "La sal reduce la tensión arterial."}, "2099-01-03T00:00:00Z");
    EXPECT_EQ(marked(), "La sal reduce la tensión arterial.-La sal aumenta la tensión arterial.");
    EXPECT_FALSE(review().human_approved);
}

TEST_F(Reviews, HandOnNoDossierThatNamesAPatient)
{
    // A refusal is thrown, so where this is called without a check around it, the dossier has to
    // succeed for the test to go on.
    const auto write_dossier = [&] {
        call("evidence.dossier_export", R"({"piece_id":"p","formats":["RIS"]})");
    };
    // What else is found is what a dossier tells.
    cite({.id = "f", .title = "Sal", .notices = {SourceNotice::RETRACTED}});
    write_dossier();
    write("Su número es 12345678Z.");
    EXPECT_EQ(failure_of(write_dossier).code, ErrorCode::PRIVACY_BLOCKED);
    // The number still stands in the script. The detector keeps a finding that exists, so the
    // dismissal survives and the dossier goes out again.
    store::update<PrivacyFinding>(context, "script:s", [](PrivacyFinding& finding) {
        finding.resolution = FindingResolution::DISMISSED_FALSE_POSITIVE;
    });
    write_dossier();

    store::save(context, ConflictDisclosure{.id = "i", .entity = "Sales S.A.", .topics = {"sal"}});
    const auto explain = [&](const std::string& note) {
        const auto findings = review().piece_findings;
        // Chosen by its severity, since the retracted source may give findings too and the order
        // of the list shouldn't matter.
        const auto interest = std::ranges::find(findings, ReviewSeverity::REVIEW, &ReviewFinding::severity);
        call("evidence.piece_finding_resolve",
             to_json(PieceFindingResolveArgs{"p", interest->id, true, note}));
    };
    // The reason goes into the dossier's check as well: a number written there blocks it until
    // another reason takes its place.
    explain("Lo sabe el paciente 12345678Z.");
    EXPECT_EQ(failure_of(write_dossier).code, ErrorCode::PRIVACY_BLOCKED);
    explain("Lo saben los pacientes.");
    write_dossier();
}

// Another kind than the video of the other tests: the signature sets the status here too, and a
// changed text takes it back.
TEST_F(Reviews, ApproveEveryKindOfPieceWithTheSignature)
{
    store::update<ContentPiece>(context, "p", [](ContentPiece& piece) { piece.kind = PieceKind::THREAD; });
    sign();
    EXPECT_EQ(stored().status, WorkflowStatus::APPROVED);
    write("Otra cosa.");
    review();
    EXPECT_EQ(stored().status, WorkflowStatus::REVIEW);
}

TEST_F(Reviews, EndAnApprovalInTheArchiveToo)
{
    sign();
    store::update<ContentPiece>(context, "p", pieces::archive);
    EXPECT_TRUE(review().human_approved);
    // The archive keeps the former status as a tag, from which the piece can be given it back.
    EXPECT_EQ(stored().tags, std::vector<std::string>{"estado-previo:APPROVED"});
    write("Otra cosa.");
    EXPECT_FALSE(review().human_approved);
    // Comes back to REVIEW and not to APPROVED, because the approval ended while the piece was
    // archived.
    EXPECT_EQ(store::update<ContentPiece>(context, "p", pieces::restore).status, WorkflowStatus::REVIEW);
}

TEST_F(Reviews, KnowANoteThatHasBecomePartOfAPost)
{
    store::update<ContentPiece>(context, "p",
                                [](ContentPiece& piece) { piece.kind = PieceKind::POST_LINKEDIN; });
    const auto add = [&](ScriptBlockKind kind) {
        store::update<Script>(context, "s", [&](Script& script) {
            // Drops the block that an earlier call added, so there are two each time and only the
            // kind of the second differs.
            script.scenes[0].blocks.resize(1);
            script.scenes[0].blocks.push_back({.id = "n", .kind = kind, .text = "Llamar a Pepa."});
        });
    };
    add(ScriptBlockKind::NOTE);
    sign();
    EXPECT_TRUE(review().human_approved);
    add(ScriptBlockKind::FREE);
    EXPECT_FALSE(review().human_approved);
}

// All slides together say the same.
TEST_F(Reviews, KnowATextThatHasMovedToAnotherSlide)
{
    const auto part = [&](const std::string& first, const std::string& second) {
        store::update<Script>(context, "s", [&](Script& script) {
            script.scenes = {{.id = "1", .blocks = {{.id = "b", .text = first}}},
                             {.id = "2", .blocks = {{.id = "c", .text = second}}}};
        });
    };
    store::update<ContentPiece>(context, "p", [](ContentPiece& piece) { piece.kind = PieceKind::CAROUSEL; });
    part("Uno.\n\nDos.", "Tres.");
    sign();
    EXPECT_TRUE(review().human_approved);
    // Read one after the other, both versions say "Uno. Dos. Tres."; only the slide on which
    // "Dos." stands is another. That is enough to end the approval.
    part("Uno.", "Dos.\n\nTres.");
    EXPECT_FALSE(review().human_approved);
}

TEST_F(Reviews, SignTheDeckThatIsThereThen)
{
    // Changes the stored deck and what the source hands out together, with a content hash that
    // follows the revision: "1", then "2".
    const auto draw = [&](std::uint32_t revision) {
        store::save(
            context,
            Deck{.id = "a", .project_id = project.id, .title = "Uno", .revision = revision, .piece_id = "p"});
        decks->decks = {{.deck_id = "a", .revision = revision, .content_hash = std::to_string(revision)}};
    };
    draw(1);
    // Runs once, during the first reading that the signing makes. That reading still gets revision
    // 1, so the approval can hold afterwards only if the signature covers revision 2.
    decks->after_reading = [&] { draw(2); };
    sign();
    EXPECT_TRUE(review().human_approved);
}

TEST_F(Reviews, AreSignedAsTheyWereSeen)
{
    // Gives the message of the refusal, or an empty text if the signature was accepted.
    const auto sign_seen = [&](const PieceReview& seen) {
        return failure_of([&] {
                   call("evidence.sign",
                        to_json(SignArgs{"p", ReviewDecision::APPROVED, "", "Ana", seen.id}));
               })
            .message;
    };
    const PieceReview seen = review();
    write("Otra cosa.");
    // The id of a review stays the same only as long as the piece does, so the one seen before the
    // change no longer fits.
    EXPECT_EQ(sign_seen(seen), "La pieza ha cambiado desde que la revisaste.");
    EXPECT_EQ(sign_seen(review()), "");
}

// Puts the number in turn into the script, the title, a source entered by hand and the statement
// of an interest. Each of them blocks the piece on its own, and cleaning up one place must leave
// nothing behind.
TEST_F(Reviews, FindPatientsInWhateverLeaves)
{
    write("DNI 12345678Z");
    EXPECT_EQ(review().piece_findings.at(0).id, "PERSONAL_DATA");
    const AppError refusal = failure_of([&] { sign(); });
    EXPECT_EQ(refusal.message, "No se puede aprobar todavía: 1 hallazgo bloqueante.");
    EXPECT_EQ(clearance().blocking.size(), 1);
    // The refused signature has left no event.
    EXPECT_TRUE(store::list_all<ReviewEvent>(context).empty());
    write("Nadie");
    store::update<ContentPiece>(context, "p", [](ContentPiece& piece) { piece.title = "El 12345678Z"; });
    EXPECT_EQ(review().blocking_count, 1);
    store::update<ContentPiece>(context, "p", [](ContentPiece& piece) { piece.title = "Sal"; });
    cite({.id = "propia", .provider = SourceProvider::MANUAL, .title = "Informe de alta, DNI 12345678Z"});
    EXPECT_EQ(review().blocking_count, 1);
    // Saved under the same id, so the script still cites it and only the number in its title is
    // gone.
    store::save(context,
                SourceRecord{.id = "propia", .provider = SourceProvider::MANUAL, .title = "Informe"});
    EXPECT_EQ(review().blocking_count, 0);
    store::save(
        context,
        ConflictDisclosure{.id = "i", .entity = "Sales S.A.", .topics = {"sal"}, .statement = "12345678Z."});
    EXPECT_EQ(review().blocking_count, 1);
    // The interest itself has to be declared.
    store::remove<ConflictDisclosure>(context, "i");
    store::update<ContentPiece>(context, "p", [](ContentPiece& piece) { piece.title = "El 12345678Z"; });
    EXPECT_EQ(review().blocking_count, 1);
    // A title may name a colleague.
    store::update<PrivacyFinding>(
        context, "piece:p", [](PrivacyFinding& finding) { finding.severity = PrivacySeverity::MEDIUM; });
    // Neither blocking nor to be reviewed: below the critical severity, what is found in the title
    // doesn't count at all.
    EXPECT_EQ(review().blocking_count + review().review_count, 0);
    // A text may name a scientist, too.
    PrivacyFinding named = {.id = "n",
                            .subject_type = "script",
                            .subject_id = "s",
                            .severity = PrivacySeverity::LOW,
                            .rule = "NAME_PUBLIC"};
    // Both findings have the same low severity and the same place, so only the rule decides: a
    // public name is let through, an age is asked about.
    for (const auto& [rule, count] : {std::pair("NAME_PUBLIC", 0U), std::pair("AGE", 1U)}) {
        named.rule = rule;
        store::save(context, named);
        EXPECT_EQ(review().review_count, count) << rule;
    }
    // No reason settles this finding, however it is worded.
    EXPECT_EQ(
        failure_of([&] {
            call("evidence.piece_finding_resolve",
                 R"({"piece_id":"p","finding_id":"PERSONAL_DATA","resolved":true,"note":"No es nadie"})");
        }).code,
        ErrorCode::REVIEW_REQUIRED);
}

// In another piece of the same recording it may be masked, or not be seen at all.
TEST_F(Reviews, CountWhatThisPieceShowsUnmasked)
{
    // Marked as redacted, and covering the whole frame during the first second. The resolution
    // alone doesn't count for the piece: its own edit has to hide the place.
    store::save(context, PrivacyFinding{.id = "f",
                                        .subject_type = "session_frames",
                                        .subject_id = "r",
                                        .severity = PrivacySeverity::CRITICAL,
                                        .location = FrameLocation{{0, SECOND}, {0, 0, 1, 1}, "t"},
                                        .resolution = FindingResolution::REDACTED});
    store::update<ContentPiece>(context, "p", [](ContentPiece& piece) {
        piece.session_id = "r";
        piece.edl_id = "e";
    });
    store::save(context, RecordingSession{.id = "r", .tracks = {{.id = "t", .width = 1920, .height = 1080}}});
    EditDecisionList edl = {.id = "e", .piece_id = "p", .session_id = "r", .width = 1920, .height = 1080};
    const auto blocking_with = [&](EdlTrackKind kind, const EdlItemKind& item) {
        // Tracks add up over the calls, so the mask at the end lies over the clip that showed the
        // finding just before.
        edl.tracks.push_back({.kind = kind, .items = {{.timeline = {0, 2 * SECOND}, .kind = item}}});
        store::save(context, edl);
        return review().blocking_count;
    };
    // Shows the recording from second 1 to 3. The finding ends where the clip begins, and touching
    // ends don't count as being seen.
    EXPECT_EQ(blocking_with(EdlTrackKind::SCREEN, MediaItem{.track_id = "t", .source = {SECOND, 3 * SECOND}}),
              0);
    EXPECT_EQ(blocking_with(EdlTrackKind::SCREEN, MediaItem{.track_id = "t", .source = {0, 2 * SECOND}}), 1);
    const std::vector<Keyframe> start = {{0, 0}};
    const std::vector<Keyframe> length = {{0, 1}};
    // Starts at the corner 0, 0 with width and height 1, the same box as that of the finding, and
    // lasts as long as the clip.
    EXPECT_EQ(blocking_with(EdlTrackKind::MASKS, MaskItem{.x = start, .y = start, .w = length, .h = length}),
              0);
}

// A reason settles the data that were there when it was given. Whether a finding that comes later
// is asked about depends on its own moment and on whether the text has changed since the reason.
TEST_F(Reviews, AskAgainForAPatientWhoCameAfterTheReason)
{
    const auto find = [&](const std::string& id, const std::string& fingerprint, const std::string& at) {
        store::save(context, PrivacyFinding{.id = id,
                                            .subject_type = "script",
                                            .subject_id = "s",
                                            .severity = PrivacySeverity::MEDIUM,
                                            .rule = "AGE",
                                            .created_at = at});
        context.database.execute(
            "INSERT INTO privacy_finding_meta (finding_id, fingerprint, subject_type, subject_id) VALUES (?, "
            "?, 'script', 's')",
            id, fingerprint);
    };
    // Dates the script first, then looks for the notice. One that isn't listed and one that is
    // resolved both mean that nobody is asked.
    const auto is_asked = [&](const std::string& changed_at) {
        store::update<Script>(context, "s", [&](Script& script) { script.updated_at = changed_at; });
        const auto findings = review().piece_findings;
        const auto found = std::ranges::find(findings, "PERSONAL_DATA_REVIEW", &ReviewFinding::id);
        return found != findings.end() && !found->resolved;
    };
    // One lies before and the other after the moment at which the test gives its reason, whatever
    // the clock says.
    const std::string before = "2020-01-01T00:00:00Z";
    const std::string after = "2100-01-01T00:00:00Z";
    find("a", "uno", before);
    EXPECT_TRUE(is_asked(after));
    call("evidence.piece_finding_resolve",
         R"({"piece_id":"p","finding_id":"PERSONAL_DATA_REVIEW","resolved":true,"note":"Lo ha firmado"})");
    EXPECT_FALSE(is_asked(after));
    find("b", "otro", after);
    EXPECT_TRUE(is_asked(after));
    // It was there to be read when somebody gave the reason.
    EXPECT_FALSE(is_asked(before));
    // Earlier versions kept no more than the reason.
    context.database.execute("UPDATE evidence_piece_findings SET settled = NULL");
    // Without a record of what the reason covered, only the moments are left to go by: "b" is
    // newer than the reason, so it is asked about.
    EXPECT_TRUE(is_asked(after));
    store::remove<PrivacyFinding>(context, "b");
    // Only "a" is left, and it is older than the reason.
    EXPECT_FALSE(is_asked(after));
}

TEST_F(Reviews, KeepAPieceExcludedUntilAnotherDecision)
{
    sign(ReviewDecision::EXCLUDED);
    EXPECT_EQ(review().status, ReviewStatus::BLOQUEADO);
    EXPECT_EQ(clearance().blocking,
              std::vector<std::string>{"La pieza está en estado BLOQUEADO en Revisión."});
    // The only way back for an excluded piece: it lifts the block but approves nothing, so the
    // status is REVISAR until somebody signs.
    sign(ReviewDecision::CHANGES_REQUESTED);
    EXPECT_EQ(review().status, ReviewStatus::REVISAR);
    EXPECT_TRUE(clearance().blocking.empty());
    sign();
    EXPECT_EQ(review().status, ReviewStatus::VERIFICADO);
}

TEST_F(Reviews, FollowTheLastDecisionWhateverTheClockSaid)
{
    // Dated far ahead of the clock, as if it had been signed on a machine whose clock was wrong.
    store::save(context, ReviewEvent{.id = "e",
                                     .piece_id = "p",
                                     .decision = ReviewDecision::EXCLUDED,
                                     .signed_at = "2100-01-01T00:00:00.5Z"});
    // Whoever approves it has to say first that it may come back.
    EXPECT_EQ(failure_of([&] { sign(); }).code, ErrorCode::REVIEW_REQUIRED);
    // Each new decision is dated one second after the last one if the clock is behind it: 00.5
    // becomes 01.5, then 02.5. So the order of the moments stays that of the decisions.
    EXPECT_EQ(sign(ReviewDecision::CHANGES_REQUESTED).signed_at, "2100-01-01T00:00:01.5Z");
    EXPECT_EQ(sign().signed_at, "2100-01-01T00:00:02.5Z");
    EXPECT_TRUE(review().human_approved);
}

TEST_F(Reviews, HoldWhateverTheDetectorFindsButForACriticalDatum)
{
    // As it was signed when somebody had decided about a notice that nobody gives any more.
    ReviewEvent event = {
        .id = "e",
        .piece_id = "p",
        .reviewer_name = "Ana",
        .content_hash =
            sha256(R"(["p","LONG_VIDEO_HORIZONTAL","Sal","Hola.",null,[],[["PERSONAL_DATA_REVIEW",true]]])"),
        .signed_at = "2026-01-01T00:00:00Z"};
    // Made over the event as it stands, so the content hash and all other signed fields have to be
    // set before this line.
    event.signature = review_signature(SigningKeys(context).get(), event);
    store::save(context, event);
    // Set by hand, since the event was saved straight into the store and no signing has changed
    // the piece.
    store::update<ContentPiece>(context, "p",
                                [](ContentPiece& piece) { piece.status = WorkflowStatus::APPROVED; });
    EXPECT_TRUE(review().human_approved);
    PrivacyFinding found = {
        .id = "h", .subject_type = "script", .subject_id = "s", .severity = PrivacySeverity::MEDIUM};
    store::save(context, found);
    EXPECT_TRUE(review().human_approved);
    found.severity = PrivacySeverity::CRITICAL;
    store::save(context, found);
    EXPECT_FALSE(review().human_approved);
    // Once the critical finding is dismissed the same signature holds again, and the piece is left
    // as APPROVED.
    found.resolution = FindingResolution::DISMISSED_FALSE_POSITIVE;
    store::save(context, found);
    EXPECT_TRUE(review().human_approved);
    EXPECT_EQ(stored().status, WorkflowStatus::APPROVED);
}

TEST_F(Reviews, MarkWhatIsNewSinceTheLastSignature)
{
    store::update<ContentPiece>(context, "p", [](ContentPiece& piece) { piece.kind = PieceKind::POST_X; });
    write("Hola. Bebe agua.");
    // Lists the new sentences first and then those that are gone, untrimmed, so a sentence keeps
    // the space before it.
    const auto marked = [&] {
        std::vector<std::string> sentences;
        const auto text = call<WholeText>("evidence.whole_text", R"({"piece_id":"p"})");
        for (const LeavingLine& line : text.lines)
            for (const MarkedSentence& sentence : line.sentences)
                if (sentence.is_new)
                    sentences.push_back(sentence.text);
        sentences.insert(sentences.end(), text.gone.begin(), text.gone.end());
        return sentences;
    };
    // Nothing is marked before the first signature, as there is nothing to compare with.
    EXPECT_TRUE(marked().empty());
    sign();
    EXPECT_TRUE(marked().empty());
    write("Hola. Bebe más agua.");
    EXPECT_EQ(marked(), (std::vector<std::string>{" Bebe más agua.", "Bebe agua."}));
}

TEST_F(Reviews, EndWithAnotherVersionOfASource)
{
    SourceRecord source = cite(
        {.id = "q", .title = "Sal", .doi = "10.1000/sal", .last_checked_at = "2026-01-01", .version = 1});
    EXPECT_EQ(sign().source_versions.size(), 1);
    // No claim cites it, and yet the guardian has to know it.
    EXPECT_EQ(store::list_all<GuardianWatch>(context).at(0).target, "10.1000/sal");
    // Checking a source again without finding anything new leaves its version alone, and the
    // approval with it.
    source.last_checked_at = "2026-02-01";
    store::save(context, source);
    EXPECT_TRUE(review().human_approved);
    // Takes away the events so far, so that what next_end() gets must come from the new version.
    announced();
    source.version = 2;
    source.notices = {SourceNotice::EXPRESSION_OF_CONCERN};
    store::save(context, source);
    EXPECT_NE(next_end(), "");
    EXPECT_FALSE(review().human_approved);
}

// Its claims are confirmed before any piece is made of it.
TEST_F(Reviews, FollowTheSourcesOfAScriptWithoutPieces)
{
    SourceRecord source{
        .id = "q", .title = "Sal", .validation_status = SourceValidationStatus::VALIDATED, .version = 1};
    store::save(context, source);
    const std::string sentence = "La sal aumenta la tensión.";
    store::save(context, Claim{.id = "c", .script_id = "t", .text = sentence, .links = {{.source_id = "q"}}});
    store::save(context, Script{.id = "t", .scenes = {{.blocks = {{.id = "u", .text = sentence}}}}});
    // Looks at the stored claim again after each event and gives up when 20 seconds pass without
    // one. Nothing here asks for a review, so the watch has to do the work.
    const auto becomes = [&](ReviewStatus status) {
        while (store::get<Claim>(context, "c").status != status)
            if (!subscription.next({}, std::chrono::seconds(20)))
                return false;
        return true;
    };
    // Waited for first, so that the later change to BLOQUEADO can only come from the retraction.
    ASSERT_TRUE(becomes(ReviewStatus::REVISAR));
    source.version = 2;
    source.notices = {SourceNotice::RETRACTED};
    store::save(context, source);
    EXPECT_TRUE(becomes(ReviewStatus::BLOQUEADO));
}

TEST_F(Reviews, NameTheDecksThatASignatureDoesNotCover)
{
    // The first deck doesn't say how many critical data are pending, which means that nobody has
    // looked; the 0 of the second means that none were found.
    decks->decks = {
        {.deck_id = "a", .title = "Uno", .revision = 1, .content_hash = "1"},
        {.deck_id = "b", .title = "Dos", .revision = 1, .content_hash = "1", .critical_pending = 0}};
    sign();
    const auto covered = [&] {
        std::vector<bool> rows;
        for (const auto& row : call<std::vector<PieceDeckRow>>("evidence.piece_decks", R"({"piece_id":"p"})"))
            rows.push_back(row.covered_by_signature);
        return rows;
    };
    EXPECT_EQ(covered(), (std::vector<bool>{true, true}));
    // One case of each kind: "Uno" has another revision, "Tres" is new and has two critical data
    // pending, and "Dos" is no longer there.
    decks->decks = {
        {.deck_id = "a", .title = "Uno", .revision = 2, .content_hash = "2"},
        {.deck_id = "c", .title = "Tres", .revision = 1, .content_hash = "1", .critical_pending = 2}};
    // There are rows only for the decks of now, so the one that is gone shows up just in the
    // reason below.
    EXPECT_EQ(covered(), (std::vector<bool>{false, false}));
    const PieceReview changed = review();
    EXPECT_EQ(
        changed.limitations.at(0),
        "La aprobación anterior ya no es válida: El mazo de láminas «Uno» ha cambiado desde la firma "
        "(revisión "
        "firmada 1, actual 2). La firma no cubre el mazo de láminas «Tres», vinculado a la pieza. El mazo de "
        "láminas «Dos», que la firma cubría, ya no forma parte de la pieza (desvinculado, archivado o "
        "eliminado). Revisa las láminas y vuelve a firmar.");
    EXPECT_EQ(changed.limitations.at(1),
              "El texto del mazo de láminas «Uno» no se ha analizado en busca de datos "
              "personales: el detector de privacidad no está disponible.");
    EXPECT_EQ(changed.piece_findings.at(0).id, "PERSONAL_DATA:DECK:c");
}

TEST_F(Reviews, TellOnceThatAnApprovalHasEnded)
{
    sign();
    // Of the pieces with this script, one can't be read.
    store::save(context, piece("a"));
    // Written by SQL, past the store, to get a row that can't be read. It must not keep the others
    // from being told.
    context.database.execute("UPDATE content_pieces SET tags = 'rubbish' WHERE id = 'a'");
    announced();
    write("Otra cosa.");
    // Whoever looks first.
    EXPECT_FALSE(review().human_approved);
    EXPECT_EQ(next_end(),
              R"({"type":"REVIEW_INVALIDATED","payload":{"piece_ids":["p"],"reason":"Ha cambiado el )"
              R"(guion del que depende la pieza."}})");
    // The approval has ended already, so this change has nothing more to tell.
    write("Y otra más.");
    EXPECT_FALSE(review().human_approved);
    sign();
    write("Fin.");
    EXPECT_NE(next_end(), "");
    // Had the second change told anything, next_end() would have taken that event and the one for
    // "Fin." would be left to be found here.
    EXPECT_FALSE(std::ranges::any_of(announced(), [](const std::string& event) {
        return event.find("REVIEW_INVALIDATED") != event.npos;
    }));
}

TEST_F(Reviews, EndWithAnotherClaimWhereverNobodyLooks)
{
    sign();
    announced();
    // No review is asked for here. The new claim alone has to reach the watch, which ends the
    // approval and tells it.
    call("evidence.claim_create", R"({"text":"Caminar reduce la tensión arterial.","piece_id":"p"})");
    EXPECT_NE(next_end(), "");
}

TEST_F(Reviews, EndWithWhatIsDeclaredEvenWhileThePieceLiesInTheTrash)
{
    ConflictDisclosure interest = {
        .id = "i", .entity = "Sales S.A.", .topics = {"sal"}, .statement = "Cobro."};
    // Without a moment it writes NULL, which takes the piece out of the trash again.
    const auto throw_away = [&](const std::optional<std::string>& moment) {
        context.database.execute("UPDATE content_pieces SET deleted_at = ? WHERE id = 'p'", moment);
    };
    sign();
    store::save(context, interest);
    EXPECT_NE(next_end(), "");

    store::remove<ConflictDisclosure>(context, interest.id);
    sign();
    throw_away("2027-01-01T00:00:00Z");
    // Declared while the piece lies in the trash, where its approval has to end as well, at the
    // latest once it is back.
    store::save(context, interest);
    throw_away({});
    everything_changed(context.events);
    EXPECT_NE(next_end(), "");
    EXPECT_EQ(stored().status, WorkflowStatus::REVIEW);
}

TEST_F(Reviews, SignAllOrNothing)
{
    // Makes the signing fail at its entry in the audit log. FAIL doesn't undo what was written
    // before it, so the signing has to take that back itself.
    context.database.execute(
        "CREATE TRIGGER full BEFORE INSERT ON audit_events WHEN NEW.subject = 'piece:p' BEGIN "
        "SELECT RAISE(FAIL, 'disk full'); END");
    // With a deck there would be a row in evidence_review_decks too, which has to be gone like the
    // event.
    decks->decks = {{.deck_id = "a"}};
    EXPECT_THROW(sign(), AppError);
    EXPECT_TRUE(store::list_all<ReviewEvent>(context).empty());
    EXPECT_EQ(context.database.query_first<int>("SELECT count(*) FROM evidence_review_decks"), 0);
    EXPECT_EQ(stored().review_status, ReviewStatus::NO_EVALUADO);
}

TEST_F(Reviews, AskWhetherAnInterestIsDeclared)
{
    store::save(context, ConflictDisclosure{
                             .id = "i", .entity = "Sales S.A.", .topics = {"sal"}, .statement = "Cobro."});
    const PieceReview found = review();
    EXPECT_EQ(
        found.piece_findings.at(0).message,
        "Esta pieza trata un tema sobre el que tienes un conflicto de intereses declarado con Sales S.A.");
    // Sends the id from the first review each time, as it stays the same whatever has been
    // decided.
    const auto decide = [&](bool resolved, std::string_view note) {
        return call<PieceReview>("evidence.piece_finding_resolve",
                                 to_json(PieceFindingResolveArgs{"p", found.piece_findings[0].id, resolved,
                                                                 std::string(note)}))
            .review_count;
    };
    EXPECT_EQ(found.review_count, 1);
    // Only 7 characters are left of this note without its spaces, which is too little to explain
    // anything; the next one has 13 and is accepted.
    EXPECT_THROW(decide(true, " Sale ya "), AppError);
    EXPECT_EQ(decide(true, "Sale al final"), 0);
    // Taking a decision back needs no reason, and the finding counts again.
    EXPECT_EQ(decide(false, ""), 1);
    // The statement is handed out although the finding is open again: it depends on the interest,
    // not on the decision.
    EXPECT_EQ(
        call<CompanionReferences>("evidence.companion_references", R"({"piece_id":"p"})").coi_statements,
        std::vector<std::string>{"Cobro."});
}

}
