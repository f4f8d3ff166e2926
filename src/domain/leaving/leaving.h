#pragma once

#include "domain/records/decks.h"
#include "domain/records/edls.h"
#include "domain/records/pieces.h"
#include "domain/records/profiles.h"
#include "domain/records/scripts.h"
#include "domain/records/sources.h"
#include "domain/services/text_scanner.h"

// All that leaves the studio. Each thing that does names its texts and pictures here, once: in them patients'
// data is looked for, in them something is claimed, whoever signs sees them, and his signature covers them.
//
//     const Leaving leaving = leaving::of_deck(database, deck);
//     leaving::search(scanner, leaving);
//
// What else a film, a deck or a text lets out, however small, is added to its function, and all of them know.
namespace vellamor
{

// CARD is a title, a card or a chapter of a film, LABEL what stands beside the text of a slide, DESCRIPTION
// what is read aloud in place of a picture, NAME what a file is called, and REASON why somebody has settled a
// finding.
CHOICE(LeavingPart, TITLE, REFERENCE, INTEREST, SPEECH, SUBTITLE, CARD, CITATION, PASSAGE, SLIDE, LABEL,
       DESCRIPTION, NOTES, NAME, QUOTE, REASON)

struct LeavingText {
    LeavingPart part{};
    std::string text;
    // Of what one changes to change it: a passage of a script, an element of a slide, a source, a declared
    // interest.
    std::string id = {};
    std::string slide_id = {};
    // Counts visible slides from 1. Hidden ones have none: they stay, but a click lets them leave.
    std::uint32_t slide_number = 0;
    // Cited right there.
    std::vector<std::string> source_ids = {};
    // When it is heard or seen in the film, and each of its words, if it is heard.
    std::int64_t at_ns = 0;
    std::vector<std::int64_t> words_at_ns = {};
    // Where the recording has what is heard.
    std::optional<TimeRange> recorded = {};
    // Somebody may claim something with it.
    bool is_statement = false;
    // A literature service tells it to everybody, so that it names no patient.
    bool is_public = false;
};

struct LeavingPicture {
    std::string path;
    std::string id = {};
    std::string slide_id = {};
};

// What leaves with one thing, under whose name its findings are kept.
struct Leaving {
    ScanSubject subject;
    std::vector<LeavingText> texts = {};
    std::vector<LeavingPicture> pictures = {};
    // Stands between the texts when they are searched.
    std::string_view between = "\n";
};

// Where a patient's datum stands in what leaves.
struct FindingPlace {
    std::string finding_id;
    LeavingPart part{};
    // What the source or the declared interest is called.
    std::string name;
    std::string id;
    std::optional<std::string> slide_id;
    std::int64_t at_ns = 0;
    bool is_picture = false;
};
RECORD(FindingPlace, finding_id, part, name, id, slide_id, at_ns, is_picture)

namespace leaving
{

// Titles, cards, subtitles and labels, in the order of time: in the picture, in the files of subtitles and in
// the text that goes along.
Leaving of_film(const EditDecisionList& edl);
// By the words of the transcript, which may be heard though no subtitle shows them. A film without an edit is
// its whole recording.
Leaving of_speech(Queries& database, const ContentPiece& piece, const std::optional<EditDecisionList>& edl);
// Every passage but the notes.
Leaving of_script(const Script& script);
// With the references and interests that its slides print.
Leaving of_deck(Queries& database, const Deck& deck);

// Whatever any list of references prints of a source.
LeavingText reference(const SourceRecord& source);
LeavingText interest(const ConflictDisclosure& interest);

// One below the other, without what is public.
std::string text_to_search(const Leaving& leaving);

// Keeps what is found. Gives the pictures that nobody could read.
std::vector<std::string> search(TextScanner& scanner, const Leaving& leaving);

// Nothing for a finding that was made elsewhere.
std::optional<FindingPlace> place_of(Queries& database, const Leaving& leaving,
                                     const PrivacyFinding& finding);

}

}
