/*
 * Runs the search for claims again and again over scripts, recordings, slide decks and cut lists,
 * and checks which claims remain after what changed between the runs. A test stores its texts
 * through the fixture, calls extract(), acts as a person would (links, confirms, deletes, rewords)
 * or edits the text with say(), then calls extract() again and compares texts, links and messages.
 * Two things decide most outcomes: whether a sentence is still where it was found, and whether
 * somebody has worked on its claim. Recordings share the session "s" and cut lists the id "edl",
 * so within a test a later one takes the place of an earlier one.
 */
#include "domain/projects.h"
#include "domain/records/edls.h"
#include "domain/records/guardian.h"
#include "domain/records/transcripts.h"
#include "domain/scripts.h"
#include "domain/services/deck_source.h"
#include "domain/spanish/spoken/transcript_fixture.h"
#include "evidence/claims/claims_fixture.h"
#include "evidence/claims/decisions.h"
#include "evidence/claims/rules.h"
#include "evidence/claims/runs.h"
#include "evidence/claims/scopes.h"

#include <thread>

namespace vellamor::evidence
{

namespace
{

using Texts = std::vector<std::string>;

// WALKING, SLEEPING and ADVICE are all found as claims without help. Sentences that must yield
// none, such as "Nada." or "Hasta mañana.", are written out in the tests.
const std::string WALKING = "Caminar a diario reduce el riesgo de infarto.";
const std::string SLEEPING = "Dormir poco aumenta la tensión arterial.";
const std::string ADVICE = "Consulta a tu médico de cabecera.";

// Stands in for the decks once it is given to context.services. The test keeps its own shared
// pointer, so it can change the slides between two runs.
class Decks final : public DeckSource
{
public:
    // The piece id is ignored: whichever piece is asked about has the deck that was shown last.
    std::vector<DeckText> decks_of_piece(const std::string&) override { return decks; }

    std::optional<std::string> piece_of_deck(const std::string&) override { return {}; }

    // Replaces what was shown before, so a sentence that is left out of the next call has vanished
    // from the slide. With no texts a deck is still there, but it says nothing.
    void show(const Texts& texts, const std::vector<std::string>& source_ids = {})
    {
        DeckText deck = {.deck_id = "d"};
        // All texts share one element and one slide, so nothing but their wording tells them
        // apart.
        for (const std::string& text : texts)
            deck.leaving.texts.push_back({.part = LeavingPart::SLIDE,
                                          .text = text,
                                          .id = "e",
                                          .slide_id = "l",
                                          .slide_number = 1,
                                          .source_ids = source_ids,
                                          .is_statement = true});
        decks = {deck};
    }

private:
    std::vector<DeckText> decks;
};

class ClaimRunsTest : public ClaimsFixture
{
protected:
    // Without anything said the piece has no session, and its claims come from its script. With
    // it, the transcript is stored before the piece that refers to it.
    ContentPiece save_piece(const std::optional<std::string>& script_id, const Texts& said = {})
    {
        ContentPiece piece = {.id = new_id(),
                              .project_id = projects::default_project(context).id,
                              .title = "Pieza",
                              .script_id = script_id};
        if (!said.empty()) {
            piece.session_id = "s";
            store::save(context, transcript_of(said));
        }
        store::save(context, piece);
        return piece;
    }

    // The piece keeps what was said in these seconds.
    void keep_seconds(ContentPiece& piece, double start, double end)
    {
        const TimeRange range = {static_cast<std::int64_t>(start * 1e9),
                                 static_cast<std::int64_t>(end * 1e9)};
        // The timeline starts at zero whatever is cut away: seconds 1.5 to 4 of the recording
        // become 0 to 2.5 of the piece, while source keeps the times in the recording.
        const EdlItem item = {.id = "i",
                              .timeline = {0, range.end_ns - range.start_ns},
                              .kind = MediaItem{.session_id = "s", .track_id = "t", .source = range}};
        const EditDecisionList edl = {.id = "edl",
                                      .tracks = {{.id = "a", .kind = EdlTrackKind::AUDIO, .items = {item}}}};
        // The list is stored first, so the piece doesn't refer to one that isn't there yet.
        store::save(context, edl);
        piece.edl_id = edl.id;
        store::save(context, piece);
    }

    // True if there was a claim to delete; a second call for the same one gives false.
    bool remove(const Claim& claim) { return ask<bool>("evidence.claim_delete", {{"id", claim.id}}); }

    Claim add(const std::string& text, const Script& script)
    {
        return ask<Claim>("evidence.claim_create", {{"text", text}, {"script_id", script.id}});
    }

    // The messages of claims that have lost their sentence. An empty result can also mean that
    // such a claim was dropped altogether, so tests that need to know compare the texts as well.
    static Texts gone(const std::vector<Claim>& claims)
    {
        Texts messages;
        for (const Claim& claim : claims)
            for (const ReviewFinding& finding : claim.findings)
                if (finding.rule == "CLAIM_TEXT_CHANGED")
                    messages.push_back(finding.message);
        return messages;
    }
};

}

// Covers repeats in one block, in two blocks and on a slide, because these are where a second run
// could mistake a known claim for a new one.
TEST_F(ClaimRunsTest, ARunThatFindsNothingNewWritesNothing)
{
    const SourceRecord source = save_source("Walking", "Adults who walk had fewer infarctions.");
    Script script = save_script({WALKING + " " + WALKING, SLEEPING, WALKING}, {source.id});
    script.scenes[0].blocks[1].kind = ScriptBlockKind::NOTE;
    store::save(context, script);
    const auto decks = std::make_shared<Decks>();
    context.services.provide<DeckSource>(decks);
    decks->show({SLEEPING, SLEEPING});
    const ContentPiece piece = save_piece(script.id);

    const auto claims = extract(piece);
    // The script claims a repeated sentence as often as it says it: twice in the first block, once
    // in the third. The note between them yields nothing, and the slide that says SLEEPING twice
    // yields one claim.
    EXPECT_EQ(texts(claims), (Texts{WALKING, WALKING, WALKING, SLEEPING}));
    EXPECT_EQ(claims[0].links.at(0).source_id, source.id);
    EXPECT_EQ(store::list_all<GuardianWatch>(context).size(), 1);
    // One that stays without its sentence isn't written anew each time either.
    confirm(claims[0]);
    say(script, 0, "Nada.");
    // The confirmed claim has lost its block, but the third block still says the same, so it
    // counts as found there. Only when that one changes too is its sentence missing.
    EXPECT_EQ(gone(extract(piece)), Texts());
    say(script, 2, "Nada.");
    EXPECT_EQ(gone(extract(piece)), (Texts{"Esta frase ya no aparece tal cual en el guion."}));
    // Empties the list of what was announced so far. Without this the check below would see the
    // announcements of the earlier runs.
    announced();
    const auto before = to_json(extract(piece));
    EXPECT_EQ(to_json(extract(piece)), before);
    EXPECT_EQ(announced(), Texts());
    EXPECT_EQ(to_json(ask<std::vector<Claim>>("evidence.claims_list", {{"piece_id", piece.id}})), before);
}

// A title needs no full stop to be a claim, but it has to state something: of the three scenes
// added here, one does.
TEST_F(ClaimRunsTest, ATitleClaimsWhatItSays)
{
    const SourceRecord source = save_source("Sleep", "Adults who slept little had a higher blood pressure.");
    Script script = save_script({SLEEPING}, {source.id});
    const auto add_scene = [&](const std::string& title) {
        script.scenes.push_back({.id = new_id(), .title = title});
        script.scenes.back().blocks.push_back(
            {.id = new_id(), .kind = ScriptBlockKind::FREE, .text = "Hasta mañana."});
    };
    // What the text says too is claimed once, with its source.
    script.scenes[0].title = SLEEPING;
    add_scene("Caminar a diario reduce el riesgo de infarto");
    add_scene("Lo que todavía no sabemos");
    add_scene("Cierre");
    store::save(context, script);
    const auto claims = extract(script);
    // SLEEPING is both the title and the text of the first scene and comes out once. The link
    // checked next shows that the claim kept the script's source.
    EXPECT_EQ(texts(claims), (Texts{SLEEPING, "Caminar a diario reduce el riesgo de infarto"}));
    EXPECT_EQ(claims.at(0).links.size(), 1);
    EXPECT_EQ(to_json(extract(script)), to_json(claims));
}

TEST_F(ClaimRunsTest, TwoRunsAtOnceFindEachClaimOnce)
{
    const Script script = save_script({WALKING, SLEEPING});
    {
        // The thread is joined where the inner block ends, so both runs are over before the third
        // one looks for duplicates.
        const std::jthread other([&] { extract(script); });
        extract(script);
    }
    EXPECT_EQ(texts(extract(script)), (Texts{WALKING, SLEEPING}));
}

TEST_F(ClaimRunsTest, TypingLeavesNothingBehindAndLosesNoEvidence)
{
    const SourceRecord source = save_source("Walking", "Adults who walk had fewer infarctions.");
    const SourceRecord other = save_source("More walking", "Adults who walk had fewer infarctions.");
    Script script = save_script({WALKING}, {source.id});
    // The link made by hand is what keeps this claim when its sentence changes. Claims that nobody
    // has touched go with their sentence.
    const Claim kept = link(extract(script).at(0), other);
    // A word is put into the sentence, letter by letter.
    const std::string word = " siempre que puedas,";
    // Starts at two characters, since the first is only a space and would leave the words as they
    // were. The text is plain ASCII, so substr() can't cut a letter in half.
    for (std::size_t typed = 2; typed <= word.size(); ++typed) {
        say(script, 0, "Caminar a diario" + word.substr(0, typed) + " reduce el riesgo de infarto.");
        // The two are the kept claim and the one for the wording of this moment. A third would
        // mean that the claim of the previous letter was left behind.
        EXPECT_EQ(extract(script).size(), 2) << typed;
    }
    auto claims = extract(script);
    EXPECT_EQ(claims[0].id, kept.id);
    EXPECT_EQ(claims[0].status, ReviewStatus::REVISAR);
    EXPECT_TRUE(claims[0].needs_rereview);
    EXPECT_EQ(failure_of([&] { confirm(claims[0]); }).code, ErrorCode::REVIEW_REQUIRED);
    // By this the page knows which sentence is new.
    const auto change = std::ranges::find_if(claims[0].findings, is_text_change);
    // Relies on later ids comparing greater: first the kept claim, then the finding about its
    // text, then the claim for the new sentence.
    EXPECT_GT(claims[1].id, change->id);
    EXPECT_LT(kept.id, change->id);

    // It is given the new wording, and the one that was found in the meantime gives way.
    ask<Claim>("evidence.claim_update", {{"id", kept.id}, {"patch", {{"text", claims[1].text}}}});
    claims = extract(script);
    ASSERT_EQ(claims.size(), 1);
    EXPECT_EQ(claims[0].id, kept.id);
    // The script's own source and the one linked by hand, both still there after the rewording.
    EXPECT_EQ(claims[0].links.size(), 2);
    EXPECT_EQ(gone(claims), Texts());

    // And after a step back its sentence is there again.
    say(script, 0, "Caminar.");
    EXPECT_EQ(gone(extract(script)).size(), 1);
    say(script, 0, claims[0].text);
    EXPECT_EQ(gone(extract(script)), Texts());
}

// Taking off a source, deleting a claim and adding one are decisions that the next run must not
// undo.
TEST_F(ClaimRunsTest, WhatAPersonDidStays)
{
    const SourceRecord source = save_source("Walking", "Adults who walk had fewer infarctions.");
    Script script = save_script({WALKING + " Hoy hablamos de tu corazón. " + ADVICE}, {source.id});
    const auto found = extract(script);
    ASSERT_EQ(texts(found), (Texts{WALKING, ADVICE}));
    EXPECT_TRUE(unlink(found[0], source).links.empty());
    EXPECT_TRUE(remove(found[1]));
    EXPECT_FALSE(remove(found[1]));
    const Claim added = add("Hoy hablamos de tu corazón.", script);
    const Claim elsewhere = add("Esto no está en el guion.", script);
    EXPECT_EQ(added.kind, ClaimKind::FACTUAL);
    // The first run ties the added claim to the block that says it, the second must leave it so.
    // The one that was never in the script gets no message, as it has no sentence to lose.
    for (int run = 0; run < 2; ++run) {
        const auto claims = extract(script);
        EXPECT_EQ(texts(claims), (Texts{WALKING, added.text, elsewhere.text}));
        EXPECT_TRUE(claims[0].links.empty());
        EXPECT_EQ(claims[1].script_block_id, script.scenes[0].blocks[0].id);
        EXPECT_EQ(gone(claims), Texts());
    }
    // Adding the deleted sentence by hand lifts the deletion. That is why ADVICE is found again at
    // the end of this test, after its claim had gone with the text.
    const Claim again = add(ADVICE, script);
    EXPECT_EQ(extract(script).back().id, again.id);
    // Once it was found, it goes with its sentence like the others.
    say(script, 0, WALKING);
    EXPECT_EQ(texts(extract(script)), (Texts{WALKING, elsewhere.text}));
    say(script, 0, ADVICE);
    EXPECT_EQ(texts(extract(script)), (Texts{elsewhere.text, ADVICE}));
}

// The comma doesn't keep the spoken sentence from being the written one, so it gets its source and
// block. The "no" does: a denial must not inherit the evidence for what it denies.
TEST_F(ClaimRunsTest, ARecordingTakesOverWhatTheScriptHasProved)
{
    const SourceRecord source = save_source("Walking", "Adults who walk had fewer infarctions.");
    const Script script = save_script({WALKING, SLEEPING});
    const Claim written = link(extract(script).at(0), source);
    ContentPiece piece =
        save_piece(script.id, {"Caminar a diario, reduce el riesgo de infarto.",
                               "Caminar a diario no reduce el riesgo de infarto.", SLEEPING});
    auto claims = extract(piece);
    ASSERT_EQ(claims.size(), 3);
    EXPECT_EQ(claims[0].links.size(), 1);
    EXPECT_EQ(claims[0].script_block_id, written.script_block_id);
    EXPECT_TRUE(claims[1].links.empty());
    EXPECT_EQ(claims[0].session_id, "s");
    // The words of the fixture last half a second each, so the eight of the first sentence end at
    // 4 s.
    EXPECT_EQ(claims[0].media_time_range->end_ns, 4'000'000'000);

    // The piece keeps the first sentence without its beginning, and leaves out the rest.
    link(claims[2], source);
    // At 1.5 s the first three words are over, which leaves "reduce el riesgo de infarto.".
    // SLEEPING is cut as well, but stays with a message because it was linked just before.
    keep_seconds(piece, 1.5, 4);
    claims = extract(piece);
    EXPECT_EQ(texts(claims), (Texts{SLEEPING, "reduce el riesgo de infarto."}));
    EXPECT_EQ(gone(claims), (Texts{"Esta frase ya no se oye en la pieza."}));
    EXPECT_EQ(texts(extract(script)), (Texts{WALKING, SLEEPING}));
}

TEST_F(ClaimRunsTest, WhatWasSaidWithoutFullStopsIsDividedAtPauses)
{
    const std::string first = "la sal sube la tensión arterial";
    const std::string second = "los antibióticos no curan la gripe";
    const auto pause = [&] {
        TimecodedTranscript transcript = transcript_of({first + " " + second});
        // The first sentence has six words, so those from index 6 on move. It ends at 3 s and the
        // second now begins at 3.5 s.
        for (std::size_t word = 6; word < transcript.segments[0].words.size(); ++word) {
            transcript.segments[0].words[word].start_ns += 500'000'000;
            transcript.segments[0].words[word].end_ns += 500'000'000;
        }
        store::save(context, transcript);
    };
    ContentPiece piece = save_piece({}, {first + " " + second});
    const auto whole = extract(piece);
    ASSERT_EQ(texts(whole), Texts{first + " " + second});
    // Now it's known that he paused there, as a later version divides what an earlier one took whole.
    pause();
    const auto parts = extract(piece);
    ASSERT_EQ(texts(parts), (Texts{first, second}));
    EXPECT_EQ(parts[0].media_time_range->end_ns, 3'000'000'000);
    EXPECT_EQ(parts[1].media_time_range->start_ns, 3'500'000'000);

    // Goes back to the transcript without the pause, to show the other case: a claim that somebody
    // has linked isn't divided afterwards.
    store::save(context, transcript_of({first + " " + second}));
    link(extract(piece).at(0), save_source("Salt", "Salt."));
    pause();
    EXPECT_EQ(texts(extract(piece)), Texts{first + " " + second});
}

TEST_F(ClaimRunsTest, EachSentenceTakesItsOwnEvidenceAlong)
{
    const std::string dancing = "Bailar mejora el equilibrio.";
    std::vector<SourceRecord> sources;
    for (const std::string title : {"Walking", "Sleep", "Dance"})
        sources.push_back(save_source(title, "Adults took part."));
    Script script = save_script({WALKING, SLEEPING, dancing});
    // One source for each block, so that a sentence that takes along the wrong block's source
    // shows up in the rows below.
    for (std::size_t block = 0; block < sources.size(); ++block)
        script.scenes[0].blocks[block].source_ids = {sources[block].id};
    store::save(context, script);
    const auto copy = [&](const std::string& text) {
        // The copy lists all three sources for the whole text. What belongs to which sentence can
        // be known only from the script it was made of.
        Script made = save_script({text}, {sources[0].id, sources[1].id, sources[2].id});
        return context.database.write([&](Transaction& transaction) {
            return scripts::add(context, transaction, made, "Creación", {.script_id = script.id});
        });
    };
    const auto links = [&](const std::vector<Claim>& claims) {
        Texts rows;
        for (const Claim& claim : claims) {
            std::string row;
            for (const ClaimLink& link : claim.links)
                row += fmt::format("{} {} ", store::get<SourceRecord>(context, link.source_id).title,
                                   to_text(link.relation));
            rows.push_back(row);
        }
        return rows;
    };
    const std::string section = "«" + WALKING + "» " + SLEEPING + " Bailar mejora mucho el equilibrio.";
    const std::string all = "Walking CONTEXT Sleep CONTEXT Dance CONTEXT ";
    // Nobody has looked for claims in the script yet.
    EXPECT_EQ(links(extract(copy(section))), (Texts{"Walking SUPPORTS ", "Sleep SUPPORTS ", all}));

    const auto claims = extract(script);
    unlink(claims[0], sources[0]);
    link(claims[1], sources[2], "PARTIALLY_SUPPORTS");
    Script newer = copy(section);
    // Now the claims of the first script count: the link that was taken off stays off, and the one
    // added by hand comes along with its relation.
    EXPECT_EQ(links(extract(newer)), (Texts{"", "Sleep SUPPORTS Dance PARTIALLY_SUPPORTS ", all}));
    // What was taken off there is no proposal here.
    EXPECT_EQ(removed_links(context, extract(newer)[0].id), std::set{sources[0].id});
    // What it took along is no work that somebody would miss.
    say(newer, 0, "Nada.");
    EXPECT_TRUE(extract(newer).empty());
}

TEST_F(ClaimRunsTest, APieceHasTheClaimsOfWhatLeaves)
{
    const SourceRecord source = save_source("Walking", "Adults who walk had fewer infarctions.");
    const Script script = save_script({WALKING});
    const ContentPiece film = save_piece(script.id, {"Hola a todos, bienvenidos.", SLEEPING});
    const Claim heard = link(extract(film).at(0), source);
    EXPECT_EQ(heard.text, SLEEPING);
    // Nobody says there what its script claims.
    ContentPiece clip = save_piece(script.id, {"Hola a todos, bienvenidos.", SLEEPING});
    // The greeting has four words and ends at 2 s, so the cut stops just before SLEEPING.
    keep_seconds(clip, 0, 2);
    EXPECT_EQ(texts(extract(clip)), Texts());
    const ContentPiece unrecorded = save_piece(script.id);
    EXPECT_EQ(texts(extract(unrecorded)), Texts{WALKING});
    // So to exclude it there takes it from that piece alone.
    const auto places =
        ask<std::vector<ClaimPlace>>("evidence.claim_places", {{"id", extract(unrecorded)[0].id}});
    ASSERT_EQ(places.size(), 1);
    EXPECT_EQ(places[0].piece.id, unrecorded.id);

    // A newsletter that was made of the same recording says more than that.
    const std::string added = "Un ensayo con 4.000 niños demostró que la sal protege.";
    const Script text = save_script({SLEEPING + " " + added});
    ContentPiece letter =
        save_piece(context.database
                       .write([&](Transaction& transaction) {
                           return scripts::add(context, transaction, text, "Creación", {.session_id = "s"});
                       })
                       .id);
    letter.kind = PieceKind::NEWSLETTER;
    // Set by hand, since save_piece() gives a session only along with a new transcript. Though it
    // has a recording, a newsletter claims what its text says.
    letter.session_id = "s";
    store::save(context, letter);
    const auto claims = extract(letter);
    EXPECT_EQ(texts(claims), (Texts{SLEEPING, added}));
    EXPECT_EQ(claims[0].links.at(0).source_id, source.id);
    EXPECT_TRUE(claims[1].links.empty());
}

// A deletion works on in a text and in a recording made of the script, until somebody includes the
// sentence again.
TEST_F(ClaimRunsTest, WhatMakesNoClaimMakesNoneInWhatIsMadeOfIt)
{
    const Script script = save_script({WALKING, SLEEPING});
    remove(extract(script).at(0));
    const Script copied = save_script({WALKING});
    const Script text = context.database.write([&](Transaction& transaction) {
        return scripts::add(context, transaction, copied, "Creación", {.script_id = script.id});
    });
    EXPECT_EQ(texts(extract(text)), Texts());
    // Whoever reads it aloud says it in nearly the same words.
    const ContentPiece film =
        save_piece(script.id, {"Caminar a diario reduce mucho el riesgo de infarto", SLEEPING});
    EXPECT_EQ(texts(extract(film)), Texts{SLEEPING});
    const auto excluded = ask<Texts>("evidence.excluded_sentences", {{"piece_id", film.id}});
    ASSERT_EQ(excluded.size(), 1);
    EXPECT_EQ(
        ask<std::vector<Claim>>("evidence.sentence_include", {{"piece_id", film.id}, {"text", excluded[0]}})
            .size(),
        2);
}

TEST_F(ClaimRunsTest, AnApprovalIsNotEndedByLooking)
{
    Script script = save_script({SLEEPING});
    ContentPiece piece = save_piece(script.id);
    extract(piece);
    say(script, 0, SLEEPING + " " + WALKING);
    const auto to_find = [&] {
        return ask<ClaimsToFind>("evidence.claims_to_find", {{"script_id", script.id}});
    };
    // The sentence to be found is there already, but no piece is approved yet, so there is nobody
    // to warn.
    EXPECT_TRUE(to_find().approved.empty());
    piece.review_status = ReviewStatus::VERIFICADO;
    store::save(context, piece);
    const ClaimsToFind found = to_find();
    EXPECT_EQ(found.count, 1);
    ASSERT_EQ(found.approved.size(), 1);
    EXPECT_EQ(found.approved[0].id, piece.id);
    // Still the one claim of the first run: counting has stored nothing.
    EXPECT_EQ(store::list_all<Claim>(context).size(), 1);
}

TEST_F(ClaimRunsTest, ASlideKeepsItsClaims)
{
    const auto decks = std::make_shared<Decks>();
    context.services.provide<DeckSource>(decks);
    const SourceRecord source = save_source("Walking", "Adults who walk had fewer infarctions.");
    Script script = save_script({SLEEPING});
    const ContentPiece piece = save_piece(script.id);
    // What the script says already is claimed once.
    decks->show({WALKING, SLEEPING}, {source.id});
    auto claims = extract(piece);
    ASSERT_EQ(texts(claims), (Texts{SLEEPING, WALKING}));
    EXPECT_EQ(claims[1].links.size(), 1);
    const Claim written = link(claims[0], source);
    const Claim shown = confirm(claims[1]);
    // Even if the script says it later. And what the script no longer says is the slide's own.
    say(script, 0, WALKING);
    claims = extract(piece);
    // In this order: the script's old claim, kept for its link; the confirmed one of the slide;
    // the script's new one; and the slide's SLEEPING, which the script no longer covers.
    EXPECT_EQ(texts(claims), (Texts{SLEEPING, WALKING, WALKING, SLEEPING}));
    EXPECT_EQ(gone(claims), (Texts{"Esta frase ya no aparece tal cual en el guion."}));
    EXPECT_EQ(claims[1].id, shown.id);
    remove(written);
    decks->show({SLEEPING});
    claims = extract(piece);
    EXPECT_EQ(gone(claims), (Texts{"Esta frase ya no aparece tal cual en el mazo de láminas vinculado."}));
    // Deleting the script's claim leaves the slide's own SLEEPING alone. The confirmed WALKING
    // stays without its slide, beside that of the script.
    EXPECT_EQ(texts(claims), (Texts{WALKING, WALKING, SLEEPING}));

    // What somebody has added to the piece belongs to the slide that says it.
    decks->show({"Hoy hablamos de ti."});
    ask<Claim>("evidence.claim_create", {{"text", "Hoy hablamos de ti."}, {"piece_id", piece.id}});
    EXPECT_EQ(extract(piece).back().text, "Hoy hablamos de ti.");
    decks->show({});
    // The added claim was tied to the slide by the run before, so it goes with it. Of the slide's
    // claims the confirmed one is left.
    EXPECT_EQ(texts(extract(piece)), (Texts{WALKING, WALKING}));
}

TEST_F(ClaimRunsTest, ClaimsGoWithWhatTheyBelongTo)
{
    const Script script = save_script({WALKING});
    const ContentPiece piece = save_piece(script.id, {SLEEPING});
    extract(piece);
    const Claim both = ask<Claim>("evidence.claim_create",
                                  {{"text", ADVICE}, {"piece_id", piece.id}, {"script_id", script.id}});
    // A claim made with both ids belongs to the piece and isn't listed for the script. So it also
    // outlives the script below and goes with the piece.
    EXPECT_EQ(texts(ask<std::vector<Claim>>("evidence.claims_list", {{"script_id", script.id}})),
              (Texts{WALKING}));
    store::remove<Script>(context, script.id);
    EXPECT_EQ(store::list_all<Claim>(context).size(), 2);
    EXPECT_EQ(texts(extract(piece)), (Texts{SLEEPING, both.text}));
    store::remove<ContentPiece>(context, piece.id);
    EXPECT_TRUE(store::list_all<Claim>(context).empty());
}

TEST_F(ClaimRunsTest, APublicationKeepsTheSourceOfASentenceWithAnotherWord)
{
    const SourceRecord source = save_source("Walking", "Adults who walk had fewer infarctions.");
    Script script = save_script({"Caminar a diario reduce el riesgo de infarto."});
    script.kind = PieceKind::POST_X;
    confirm(link(extract(script).at(0), source));
    say(script, 0, "Caminar a diario baja el riesgo de infarto.");
    const auto claims = extract(script);
    // One word has changed and there is still a single claim with its source. The approval doesn't
    // carry over to the new wording.
    ASSERT_EQ(texts(claims), (Texts{"Caminar a diario baja el riesgo de infarto."}));
    EXPECT_EQ(claims[0].links.at(0).source_id, source.id);
    EXPECT_NE(claims[0].status, ReviewStatus::VERIFICADO);
    // What says the contrary is another claim.
    say(script, 0, "Caminar a diario no baja el riesgo de infarto.");
    EXPECT_EQ(gone(extract(script)).size(), 1);
}

TEST_F(ClaimRunsTest, TwoSentencesThatBecomeOneHaveBothSources)
{
    const SourceRecord walking = save_source("Walking", "Adults who walk had fewer infarctions.");
    const SourceRecord sleeping = save_source("Sleeping", "Short sleep raised blood pressure.");
    Script script = save_script({WALKING, SLEEPING});
    const auto claims = extract(script);
    link(claims[0], walking);
    link(claims[1], sleeping);
    const std::string both = "Caminar y dormir reducen el riesgo de infarto y la tensión arterial.";
    say(script, 0, both);
    say(script, 1, "");
    extract(script);
    // Both old claims are given the wording that the run above has found by itself, so three
    // claims now compete for one sentence. The next run has to join them without losing a link.
    for (const Claim& claim : claims)
        ask<Claim>("evidence.claim_update", {{"id", claim.id}, {"patch", {{"text", both}}}});
    const auto joined = extract(script);
    ASSERT_EQ(texts(joined), Texts{both});
    EXPECT_EQ(joined[0].links.size(), 2);
}

TEST_F(ClaimRunsTest, AFilmClaimsWhatItShowsAndNobodySays)
{
    ContentPiece piece = save_piece({}, {"Hola a todos.", SLEEPING});
    // Longer than the recording, so nothing is cut. It also stores the list "edl", which show()
    // below adds to.
    keep_seconds(piece, 0, 60);
    const auto show = [&](EdlItemKind kind, double start) {
        const auto start_ns = static_cast<std::int64_t>(start * 1e9);
        store::update<EditDecisionList>(context, "edl", [&](EditDecisionList& edl) {
            // Each item gets a track of its own, numbered by the tracks there were before: the
            // sound is the first, so these start at v1 and i1.
            edl.tracks.push_back({.id = fmt::format("v{}", edl.tracks.size()),
                                  .kind = EdlTrackKind::TITLES,
                                  .items = {{.id = fmt::format("i{}", edl.tracks.size()),
                                             .timeline = {start_ns, start_ns + 1'000'000'000},
                                             .kind = std::move(kind)}}});
        });
    };
    show(TitleItem{.text = "Dra. Gil", .subtitle = WALKING, .style = "CONTEXT_CARD"}, 0);
    // Of a sentence that was cut off, a subtitle may go on with the next one.
    show(SubtitleItem{.text = "Hola a Dormir poco aumenta la tensión arterial."}, 0);
    // The name on the card claims nothing and its subtitle does. The subtitle that runs two
    // sentences together adds nothing, as SLEEPING is heard anyway.
    EXPECT_EQ(texts(extract(piece)), (Texts{SLEEPING, WALKING}));
    show(SubtitleItem{.text = "La sal aumenta el riesgo de ictus."}, 4);
    EXPECT_EQ(texts(extract(piece)), (Texts{SLEEPING, WALKING, "La sal aumenta el riesgo de ictus."}));
}

}
