/*
 * Checks what may be proposed from a talk and how proposals become pieces. The DerivedPieces tests
 * call propose_pieces on recordings built in memory by said and talk. The Derived tests plan,
 * discard and accept through the database of a ContextFixture that holds one session and its
 * transcript. Many expectations are literal Spanish texts, so a change in how sentences are
 * joined, ended or shortened shows up here.
 */
#include "library/derived/derived.h"

#include "core/context_fixture.h"
#include "core/store/store.h"
#include "core/text.h"
#include "domain/publication_units.h"
#include "domain/records/scripts.h"
#include "library/derived/methods.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

namespace vellamor::library
{

namespace
{

constexpr std::int64_t SECOND = 1'000'000'000;

// Takes whole seconds. The id is made from the start, so segments of one talk need different
// starts to have different ids. No word times are set, which leaves the segment's own text and
// times to go by.
TranscriptSegment said(std::int64_t start, std::int64_t end, std::string text)
{
    return {.id = fmt::format("s{}", start),
            .start_ns = start * SECOND,
            .end_ns = end * SECOND,
            .text = std::move(text)};
}

// Gives the first proposal of the kind, or null. The pointer leads into the plan and must not
// outlive it: with a temporary plan, use it or copy from it within the same expression.
const DerivedProposal* find(const DerivedPlan& plan, PieceKind kind)
{
    const auto found = std::ranges::find(plan.proposals, kind, &DerivedProposal::kind);
    return found == plan.proposals.end() ? nullptr : &*found;
}

// Sets just the title and the transcript; clips, claims, conflicts and limits keep their defaults.
// The transcript is optional, so emplace has to create it before its segments can be set.
KnownRecording talk(std::vector<TranscriptSegment> segments)
{
    KnownRecording recording;
    recording.session.title = "Charla";
    recording.transcript.emplace().segments = std::move(segments);
    return recording;
}

}

// The first two segments are one sentence despite the four seconds between them. Quoted alone, the
// second would claim the opposite of what was said, as the "no" stands at the end of the first.
// The last segment has no full stop and is left out, which is why the provenance ends at second 14
// and not 16.
TEST(DerivedPieces, SayNothingThatTheSpeakerDidNot)
{
    // A look at the notes in the middle of a sentence, and one that is never ended.
    const DerivedPlan plan = propose_pieces(
        talk({said(0, 3, "La vacuna de la que hablamos no"),
              said(7, 10, "reduce el riesgo de ictus en mayores de 80."),
              said(11, 14, "En los demás puede que sí, aunque todavía faltan estudios largos."),
              said(15, 16, "Y la dosis de 500 mg")}));
    const DerivedProposal* post = find(plan, PieceKind::POST_LINKEDIN);
    ASSERT_TRUE(post);
    EXPECT_EQ(post->body[0],
              "La vacuna de la que hablamos no reduce el riesgo de ictus en mayores de 80. En los demás "
              "puede que sí, aunque todavía faltan estudios largos.");
    EXPECT_EQ(post->uncertainty_statements.size(), 1);
    EXPECT_EQ(provenance_label(post->provenance), "00:00–00:14");
    // The talk has no clips, and no video may be made up from the transcript alone.
    EXPECT_FALSE(find(plan, PieceKind::SHORT_VIDEO_VERTICAL));

    // Thirty seconds of speech without a full stop, in a segment without word times, give no
    // proposal at all.
    EXPECT_TRUE(
        propose_pieces(talk({said(0, 30,
                                  std::string("uno dos tres cuatro cinco seis siete ocho nueve diez once "
                                              "doce trece sin punto"))}))
            .proposals.empty());
}

// Whoever hardly takes breath, to a recogniser that writes no full stops and one question mark.
TEST(DerivedPieces, ComeFromATalkWithoutFullStops)
{
    // Three words to the second, rounded down to 333,333,333 ns each.
    constexpr std::int64_t WORD = SECOND / 3;
    constexpr std::size_t LONGEST_SEGMENT = 45;
    std::vector<TranscriptSegment> segments;
    std::int64_t now = 0;
    for (const std::string_view sentence :
         {"la gota es una inflamación muy dolorosa de las articulaciones",
          "suele empezar en el dedo gordo del pie", "el ácido úrico forma unos cristales que el cuerpo ataca",
          "los ataques duran unos diez días si no se tratan", "¿y qué podemos comer?",
          "casi de todo pero con menos alcohol y menos vísceras",
          "beber agua ayuda al riñón a eliminar el ácido que sobra",
          "perder peso poco a poco también reduce los ataques"}) {
        for (const std::string_view word : text::split_white_space(sentence)) {
            if (segments.empty() || segments.back().words.size() == LONGEST_SEGMENT)
                segments.push_back({.id = std::to_string(now), .start_ns = now});
            TranscriptSegment& segment = segments.back();
            segment.words.push_back({std::string(word), now, now + WORD, {}});
            segment.text += fmt::format("{}{}", segment.text.empty() ? "" : " ", word);
            // The next word starts where this one ends, so there is no pause inside a sentence,
            // not even where a new segment begins.
            segment.end_ns = now += WORD;
        }
        // This pause, half as long as a word, and the question marks are all that parts one
        // sentence from the next.
        now += SECOND / 6;
    }
    const DerivedPlan plan = propose_pieces(talk(std::move(segments)));
    const DerivedProposal* post = find(plan, PieceKind::POST_LINKEDIN);
    ASSERT_TRUE(post);
    // The capitals and full stops are expected although the words came without them.
    EXPECT_TRUE(post->body[0].starts_with("La gota es una inflamación muy dolorosa de las articulaciones. "
                                          "Suele empezar en el dedo gordo del pie. "))
        << post->body[0];
}

// Nobody may quote the speaker with what he has corrected, denied, or told of others.
TEST(DerivedPieces, NeverQuoteWhatTheSpeakerTakesBack)
{
    // A whole sentence that claims nothing, used to put more text before a claim.
    const std::string filler =
        "Os lo cuento despacio porque en la consulta me lo preguntan casi todos los días. ";

    // A unit passes if it leaves the claim out or tells the truth along with it. "(nunca)" occurs
    // in no talk, so where it stands as the truth the claim may not be quoted at all.
    struct Case {
        std::vector<TranscriptSegment> talk;
        std::string claim;
        // Stands beside the claim wherever that is told.
        std::string truth;
    };

    // Each talk takes its claim back in its own way, such as a correction, a denial in the next
    // sentence, an exception after five seconds of silence, or a source whose name follows "Dr.",
    // where the full stop ends no sentence. Claims that may not be quoted at all include one whose
    // beginning is missing, one that is never ended and one said again with another number.
    const Case cases[] = {
        {{said(0, 4, "La dosis para los adultos es de 500 mg al día, con el desayuno."),
          said(5, 8, "Perdón, son 50 mg, que me he liado.")},
         "500 mg",
         "50 mg,"},
        {{said(0, 4, filler + "La vacuna triple vírica causa autismo."),
          said(5, 8, "Eso es lo que circula por ahí."),
          said(9, 14,
               "Es falso, y se ha comprobado en millones de niños de muchos países durante veinte años.")},
         "causa autismo",
         "Es falso"},
        {{said(0, 3, "Hay un bulo que no se muere."),
          said(3, 8, "El limón cura el cáncer de colon en seis semanas de tratamiento."),
          said(8, 12, "Ningún estudio lo respalda.")},
         "cura el cáncer",
         "Ningún estudio"},
        {{said(0, 6,
               "El ayuno intermitente es seguro para todo el mundo, también para las personas mayores."),
          said(11, 14, "Salvo si tomas insulina, claro.")},
         "es seguro",
         "Salvo si"},
        {{said(0, 3, "Puedes dejar la medicación…"),
          said(6, 11, "Nunca por tu cuenta, porque el riesgo de un infarto se dobla en un mes.")},
         "dejar la medicación",
         "Nunca por"},
        {{said(0, 4, "Los antibióticos curan el catarro, decía el Dr."),
          said(8, 14, "López hace cien años, cuando todavía nadie sabía qué era un virus.")},
         "Los antibióticos",
         "López"},
        {{said(0, 5, "reduce el infarto a la mitad en todos los fumadores que lo prueban."),
          said(6, 12, "Hoy hablamos de los parches de nicotina y de lo que se sabe de ellos hasta ahora.")},
         "a la mitad",
         "(nunca)"},
        {{said(0, 6, "Beber agua antes de comer ayuda a algunas personas a comer algo menos cada día."),
          said(7, 10, "Y el vino tinto protege el corazón")},
         "vino tinto",
         "(nunca)"},
        {{said(0, 6, "Este jarabe se toma cada dos horas durante una semana entera, también por la noche."),
          said(12, 18,
               "Este jarabe se toma cada doce horas durante una semana entera, también por la noche.")},
         "cada dos horas",
         "(nunca)"},
        {{said(0, 4, "¿Se puede tomar ibuprofeno en el embarazo si duele mucho la espalda?"),
          said(4, 5, "Sí."), said(5, 9, "Hasta la semana veinte, y después está prohibido.")},
         "ibuprofeno",
         "prohibido"},
        {{said(0, 9, filler + filler + "El café provoca infartos en las personas sanas."),
          said(9, 12, "No lo digo yo, lo decía un titular, y el estudio encontró justo lo contrario.")},
         "provoca infartos",
         "un titular"}};
    std::size_t told = 0;
    for (const Case& misleading : cases) {
        for (const DerivedProposal& proposal : propose_pieces(talk(misleading.talk)).proposals) {
            // The messages of a thread stand below each other.
            std::vector<std::string> units = proposal.body;
            // For a thread it is enough that the truth stands in another message. In the other
            // kinds it must stand in the same unit as the claim.
            if (proposal.kind == PieceKind::THREAD)
                units = {fmt::format("{}", fmt::join(units, " "))};
            for (const std::string& unit : units)
                if (unit.find(misleading.claim) != unit.npos) {
                    ++told;
                    EXPECT_NE(unit.find(misleading.truth), unit.npos) << proposal.title << ": " << unit;
                }
        }
    }
    // If no unit told a claim, the loops above would check nothing and the test would pass on
    // empty proposals. At least eleven must do so.
    EXPECT_GT(told, 10);
}

// "En personas sanas baja apenas uno" would speak of whatever stands before it.
TEST(DerivedPieces, SlidesStandInTheOrderOfTheTalk)
{
    // The first slide is the title with nothing below it, so the sentence about healthy people is
    // expected at 2, right after the one it leans on. Using at() makes a missing slide fail by
    // exception rather than read past the end.
    const DerivedPlan plan = propose_pieces(
        talk({said(0, 5, "Reducir la sal baja la tensión cinco milímetros en personas con hipertensión."),
              said(6, 9, "En personas sanas baja apenas uno."),
              said(14, 20,
                   "Los sustitutos con potasio redujeron los ictus un 14 % en un ensayo hecho en China.")}));
    const DerivedProposal* carousel = find(plan, PieceKind::CAROUSEL);
    ASSERT_TRUE(carousel);
    EXPECT_EQ(carousel->body.at(0), "Charla\n");
    EXPECT_TRUE(carousel->body.at(2).starts_with("En personas sanas"));
}

// Uses clips and an empty transcript. The first clip is one very long sentence whose full stop
// comes at its end, so a cut made by length would fall in the middle of it.
TEST(DerivedPieces, NewsletterNeverEndsInsideASentence)
{
    std::string long_sentence = "Tomaban";
    // Each round adds 32 bytes, as the "í" takes two in UTF-8. From the 7 of "Tomaban" it takes 22
    // rounds to pass 700, which gives 711.
    while (long_sentence.size() < 700)
        long_sentence += " cada día 500 mg de paracetamol";
    KnownRecording recording = talk({});
    // The letter of the id serves as the time: "a" is 97, so its clip runs from second 97 to 98,
    // and that of "b" from 98 to 99. They touch without overlapping.
    for (const auto& [id, text] : {std::pair("a", long_sentence + "."),
                                   std::pair("b", std::string("Nada más que decir de otra cosa."))})
        recording.clips.push_back({.id = id,
                                   .range = {id[0] * SECOND, (id[0] + 1) * SECOND / 1},
                                   .source_text = text,
                                   .editorial_safety = {.passed = true}});
    const DerivedPlan plan = propose_pieces(recording);
    const DerivedProposal* newsletter = find(plan, PieceKind::NEWSLETTER);
    ASSERT_TRUE(newsletter);
    EXPECT_TRUE(newsletter->body[0].ends_with("paracetamol."));
    EXPECT_EQ(std::ranges::count(plan.proposals, PieceKind::SHORT_VIDEO_VERTICAL, &DerivedProposal::kind), 2);
    // It fits no message.
    EXPECT_FALSE(find(plan, PieceKind::THREAD));
}

// Stores a session "s" whose transcript has a claim, its withdrawal and an unrelated sentence. The
// withdrawal has a segment to itself, from second 5 to 6, so a test can cut out exactly that.
class Derived : public ContextFixture
{
protected:
    Derived()
    {
        register_derived(context, router);
        store::save(context, RecordingSession{.id = "s", .title = "Charla"});
        TimecodedTranscript transcript{.id = "t", .session_id = "s"};
        transcript.segments = {
            said(0, 5,
                 "Comer menos sal baja la tensión en casi todas las personas mayores que la "
                 "tienen alta."),
            said(5, 6, "Perdón, no es así."),
            said(6, 9, "Andar cada día media hora ayuda al corazón aunque se haga despacio.")};
        store::save(context, transcript);
    }

    // Each call replaces the open rows in the table, so ids to be accepted should come from the
    // latest plan.
    DerivedPlan plan() { return plan_pieces(context, {"s"}); }

    // Counts the rows of the table, the master piece among them.
    std::int64_t pieces()
    {
        return *context.database.query_first<std::int64_t>("SELECT count(*) FROM content_pieces");
    }
};

TEST_F(Derived, WhatWasCutOutStaysOut)
{
    // The cut is stored as accepted and covers the segment of the withdrawal exactly.
    context.database.execute(
        "INSERT INTO analysis_cuts (id, session_id, reason, detector, start_ns, end_ns, accepted, "
        "data, created_at, updated_at) VALUES ('c', 's', 'BAD_TAKE', 'manual', ?, ?, 1, '{}', '', '')",
        5 * SECOND, 6 * SECOND);
    EXPECT_EQ(find(plan(), PieceKind::POST_LINKEDIN)->body[0].find("Perdón"), std::string::npos);
    // Nor does it come back with a clip that was proposed before.
    store::save(context, ClipCandidate{.id = "k",
                                       .session_id = "s",
                                       .range = {0, 9 * SECOND},
                                       .source_text = "Comer menos sal baja la tensión. Perdón, no es así.",
                                       .editorial_safety = {.passed = true}});
    // The clip spans the cut and its stored text still has the withdrawal, so this holds only if
    // known_recording rebuilds that text from the transcript.
    EXPECT_EQ(find(plan(), PieceKind::SHORT_VIDEO_VERTICAL)->body[0].find("Perdón"), std::string::npos);
}

TEST_F(Derived, BecomesPiecesOnceAllTogetherOrNotAtAll)
{
    const DerivedPlan first = plan();
    const std::string post = find(first, PieceKind::POST_LINKEDIN)->id;
    const std::string gone = find(first, PieceKind::POST_X)->id;
    EXPECT_TRUE(discard_proposal(context, {gone}));
    EXPECT_FALSE(discard_proposal(context, {gone}));
    // The post could be accepted by itself, but the other proposal has been set aside. The count
    // of zero below shows that neither the post nor the master was kept.
    EXPECT_EQ(failure_of([&] { accept_proposals(context, {"s", {post, gone}}); }).code, ErrorCode::CONFLICT);
    EXPECT_EQ(pieces(), 0);

    // The same id given twice makes one piece, which together with the new master gives two rows.
    const OneTakeAcceptance made = accept_proposals(context, {"s", {post, post}});
    ASSERT_EQ(made.pieces.size(), 1);
    EXPECT_EQ(pieces(), 2);
    EXPECT_EQ(made.pieces[0].derived_from_piece_id, made.master_piece_id);
    EXPECT_EQ(store::get<Script>(context, *made.pieces[0].script_id).scenes[0].title, "Texto");
    // The accepted post must not be proposed a second time, and it heads the list because
    // plan_pieces puts accepted proposals first.
    const DerivedPlan second = plan();
    EXPECT_EQ(std::ranges::count(second.proposals, PieceKind::POST_LINKEDIN, &DerivedProposal::kind), 1);
    EXPECT_EQ(second.proposals[0].status, "ACCEPTED");

    // With its piece removed, the post is open again in the next plan.
    store::remove<ContentPiece>(context, made.pieces[0].id);
    EXPECT_EQ(find(plan(), PieceKind::POST_LINKEDIN)->status, "PROPOSED");
}

TEST_F(Derived, ANewsletterHasASubjectWhateverTheRecordingIsCalled)
{
    // Saved under the fixture's id, so it takes the place of the session called "Charla". A date
    // makes no subject, which must then come from what was said.
    store::save(context, RecordingSession{.id = "s", .title = "Sesión del 2 de enero, 10:15"});
    // Gives clips from second 0 to 3 and from 6 to 9. A start of 0 counts as false below, so the
    // first clip gets the sentence about salt.
    for (const std::int64_t start : {0, 6})
        store::save(context, ClipCandidate{.id = fmt::format("c{}", start),
                                           .session_id = "s",
                                           .range = {start * SECOND, (start + 3) * SECOND},
                                           .source_text = start ? "Andar ayuda al corazón."
                                                                : "Comer menos sal baja la tensión.",
                                           .editorial_safety = {.passed = true}});
    const OneTakeAcceptance made =
        accept_proposals(context, {"s", {find(plan(), PieceKind::NEWSLETTER)->id}});
    const Units units =
        read_units(PieceKind::NEWSLETTER, store::get<Script>(context, *made.pieces[0].script_id));
    EXPECT_EQ(units[0].role, UnitRole::SUBJECT);
    // The wording follows the longer sentence of the transcript, shortened with an ellipsis, and
    // not the text of the clip, which ends at "tensión".
    EXPECT_EQ(units[0].text, "Comer menos sal baja la tensión en casi todas las personas…");
    EXPECT_EQ(units[1].role, UnitRole::SECTION);
}

}
