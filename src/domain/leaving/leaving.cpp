/*
 * Gathers the texts and pictures that leave with a film, its speech, a script or a deck, has them
 * searched for patients' data, and leads each finding back to its place. The of_ functions each
 * fill a Leaving, with a subject under which findings are kept. search joins its texts into one
 * and hands that and the pictures to the scanner. place_of later walks the same texts and counts
 * characters to see in which one a finding begins. It therefore needs a Leaving built in the same
 * order, with the same separator and the same public texts left out, as the one that was searched.
 */
#include "domain/leaving/leaving.h"

#include "core/store/store.h"
#include "core/text.h"
#include "domain/sessions/transcripts.h"
#include "domain/spanish/spoken/sentences.h"
#include "domain/spoken_words.h"
#include "domain/timeline/reading.h"

#include <algorithm>
#include <set>

namespace vellamor::leaving
{

namespace
{

// As long as any recording.
constexpr std::int64_t LAST = std::numeric_limits<std::int64_t>::max() / 4;

// The number of the role picks the part, so the table has to follow the order of TextRole and grow
// with it.
LeavingPart part_of(TextRole role)
{
    constexpr LeavingPart PARTS[] = {LeavingPart::SLIDE, LeavingPart::LABEL, LeavingPart::DESCRIPTION};
    return PARTS[static_cast<std::size_t>(role)];
}

// Reads one deck, once: read gives its result away. It holds the database and the deck by
// reference, so both have to outlive it.
class DeckReader
{
public:
    DeckReader(Queries& database, const Deck& deck) : database(database), deck(deck)
    {
        leaving.subject = {"deck", deck.id};
    }

    Leaving read()
    {
        // The title and the footer belong to no slide of their own, so they are placed on the
        // first visible one. If all slides are hidden, they get no slide and the number 0.
        const auto first = std::ranges::find(deck.slides, false, &Slide::hidden);
        const std::string first_id = first == deck.slides.end() ? "" : first->id;
        const std::uint32_t first_number = first == deck.slides.end() ? 0 : 1;
        add({.part = LeavingPart::TITLE,
             .text = deck.title,
             .id = "titulo",
             .slide_id = first_id,
             .slide_number = first_number,
             .is_statement = true});
        add({.part = LeavingPart::LABEL,
             .text = deck.theme.footer_text,
             .id = "pie",
             .slide_id = first_id,
             .slide_number = first_number,
             .is_statement = true});
        // A logo that is set but not shown doesn't leave.
        if (deck.theme.show_logo && deck.theme.logo_path)
            leaving.pictures.push_back({.path = *deck.theme.logo_path});
        // Hidden slides get 0 and don't count: visible, hidden, visible gives 1, 0, 2.
        std::uint32_t number = 0;
        for (const Slide& slide : deck.slides)
            read(slide, slide.hidden ? 0 : ++number);
        // They become names of files.
        for (const Slide& slide : deck.slides)
            add({.part = LeavingPart::NAME, .text = slide.name, .slide_id = slide.id});
        // Has to come after the slides, as reading them collects which sources and interests are
        // shown.
        add_from_elsewhere();
        // A member isn't moved on return by itself, and without the move all texts would be
        // copied.
        return std::move(leaving);
    }

private:
    // The texts of a hidden slide are taken too, but its pictures, sources and interests are not.
    void read(const Slide& slide, std::uint32_t number)
    {
        add({.part = LeavingPart::NOTES,
             .text = slide.notes,
             .id = "notas",
             .slide_id = slide.id,
             .slide_number = number,
             .is_statement = true});
        for (const SlideElement& element : slide.elements) {
            // Every text of an element carries all the sources that the element cites.
            const auto cited = cited_by(element.content);
            for (const ElementText& text : texts_of(element.content))
                add({.part = part_of(text.role),
                     .text = std::string(text.text),
                     .id = element.id,
                     .slide_id = slide.id,
                     .slide_number = number,
                     .source_ids = cited,
                     .is_statement = text.role != TextRole::DESCRIPTION});
            if (slide.hidden)
                continue;
            // Being a set, it gives one reference for a source that several slides cite.
            sources.insert(cited.begin(), cited.end());
            if (const auto* figure = std::get_if<FigureElement>(&element.content);
                figure && figure->image_path)
                leaving.pictures.push_back(
                    {.path = *figure->image_path, .id = element.id, .slide_id = slide.id});
            // One element that includes all is enough for the whole deck. Otherwise the chosen
            // ones of all visible slides add up.
            if (const auto* interests = std::get_if<ConflictsElement>(&element.content)) {
                has_all_interests |= interests->include_all;
                interest_ids.insert(interests->conflict_ids.begin(), interests->conflict_ids.end());
            }
        }
    }

    // Cleans the text before it is kept, so that places of findings are counted in the cleaned
    // text. What is empty after that is dropped.
    void add(LeavingText text)
    {
        // On a slide, a number reads the same with and without what has no width.
        text.text = text::visible(text::trim(text.text));
        if (!text.text.empty())
            leaving.texts.push_back(std::move(text));
    }

    // What slides show of the library and the profile.
    void add_from_elsewhere()
    {
        // A source that is no longer in the library is passed over.
        for (const std::string& id : sources)
            if (const auto source = store::find<SourceRecord>(database, id))
                leaving.texts.push_back(reference(*source));
        if (!has_all_interests && interest_ids.empty())
            return;
        // Goes through what is declared now, so a chosen id without a record adds nothing.
        for (const ConflictDisclosure& declared : store::list_all<ConflictDisclosure>(database))
            if (has_all_interests || interest_ids.contains(declared.id))
                leaving.texts.push_back(interest(declared));
    }

    Queries& database;
    const Deck& deck;
    Leaving leaving;
    std::set<std::string> sources;
    std::set<std::string> interest_ids;
    bool has_all_interests = false;
};

// Joins words with one blank each and notes a time for every part, so that there is one time more
// than there are blanks. heard_at relies on this.
LeavingText said(const std::vector<SpokenWord>& words)
{
    LeavingText sentence = {.part = LeavingPart::SPEECH};
    for (const SpokenWord& word : words) {
        // One that has a blank would make all others later.
        for (const std::string_view part : text::split_white_space(word.text)) {
            sentence.text.append(sentence.text.empty() ? "" : " ").append(part);
            // Both parts of a word with a blank inside get the start of that word.
            sentence.words_at_ns.push_back(word.piece.start_ns);
        }
    }
    // Times to show are those of the piece, while the stretch of the recording runs from the first
    // word to the last, with whatever was cut between them.
    if (!words.empty()) {
        sentence.at_ns = words.front().piece.start_ns;
        sentence.recorded = {words.front().session.start_ns, words.back().session.end_ns};
    }
    return sentence;
}

// The blanks before a character tell its word. In "la dosis diaria", character 9 has two blanks
// before it, so the third time is taken. Texts without times of words give their own start.
std::int64_t heard_at(const LeavingText& text, std::size_t character)
{
    const std::string_view before = text::first_characters(text.text, character);
    const auto word = static_cast<std::size_t>(std::ranges::count(before, ' '));
    return word < text.words_at_ns.size() ? text.words_at_ns[word] : text.at_ns;
}

// A source or interest that is gone gives an empty name, as do all other parts.
std::string name_of(Queries& database, const LeavingText& text)
{
    if (text.part == LeavingPart::REFERENCE)
        return store::find<SourceRecord>(database, text.id).value_or(SourceRecord()).title;
    if (text.part == LeavingPart::INTEREST)
        return store::find<ConflictDisclosure>(database, text.id).value_or(ConflictDisclosure()).entity;
    return {};
}

std::optional<std::string> slide_of(const std::string& id)
{
    return id.empty() ? std::nullopt : std::optional(id);
}

}

// Hidden items are taken too. Each text has the start of its item on the timeline, and citations
// are the one kind that isn't a statement.
Leaving of_film(const EditDecisionList& edl)
{
    Leaving leaving = {.subject = {"edl", edl.id}};
    const auto add = [&](LeavingPart part, const EdlItem& item, std::string text) {
        leaving.texts.push_back({.part = part,
                                 .text = std::move(text),
                                 .id = item.id,
                                 .at_ns = item.timeline.start_ns,
                                 .is_statement = part != LeavingPart::CITATION});
    };
    for (const auto& subtitle : timeline::items<SubtitleItem>(edl, timeline::Hidden::INCLUDED))
        add(LeavingPart::SUBTITLE, subtitle.item, subtitle.content.text);
    for (const auto& citation : timeline::items<CitationItem>(edl, timeline::Hidden::INCLUDED))
        add(LeavingPart::CITATION, citation.item, citation.content.label);
    // Title and subtitle make one text on two lines, and so share one id.
    for (const auto& title : timeline::items<TitleItem>(edl, timeline::Hidden::INCLUDED))
        add(LeavingPart::CARD, title.item,
            title.content.text + (title.content.subtitle ? "\n" + *title.content.subtitle : ""));
    // Text decides between items that start together, so that their order doesn't hang on how they
    // were collected. Offsets of findings are counted in this order.
    std::ranges::sort(leaving.texts, {},
                      [](const LeavingText& text) { return std::tie(text.at_ns, text.text); });
    return leaving;
}

// Without a session or a transcript, there is nothing to hear and the result has no texts.
Leaving of_speech(Queries& database, const ContentPiece& piece, const std::optional<EditDecisionList>& edl)
{
    Leaving leaving = {.subject = {"piece_speech", piece.id}, .between = " "};
    const auto transcript =
        piece.session_id ? sessions::latest_transcript(database, *piece.session_id) : std::nullopt;
    if (!transcript)
        return leaving;
    // Without an edit, one stretch puts the recording onto itself from 0, so times in the piece
    // equal those in the recording.
    const auto stretches =
        edl ? timeline::audible_stretches(*edl) : std::vector<timeline::Stretch>{{{0, LAST}, {0, LAST}}};
    // A sentence of which no word is left in the piece gives an empty text and is skipped.
    for (const TranscriptSegment& sentence : spoken::heard_sentences(transcript->segments))
        if (LeavingText text = said(words_in_piece(stretches, sentence)); !text.text.empty())
            leaving.texts.push_back(std::move(text));
    return leaving;
}

// Passages stand in the order of the scenes. Blank blocks are left out like notes, so they add no
// separators to the searched text.
Leaving of_script(const Script& script)
{
    Leaving leaving = {.subject = {"script", script.id}, .between = "\n\n"};
    for (const Scene& scene : script.scenes)
        for (const ScriptBlock& block : scene.blocks)
            if (const auto text = text::trim(block.text);
                !text.empty() && block.kind != ScriptBlockKind::NOTE)
                leaving.texts.push_back({.part = LeavingPart::PASSAGE,
                                         .text = std::string(text),
                                         .id = block.id,
                                         .source_ids = block.source_ids,
                                         .is_statement = true});
    return leaving;
}

Leaving of_deck(Queries& database, const Deck& deck)
{
    return DeckReader(database, deck).read();
}

// One line each for the title, the authors and every known detail. Sources entered by hand aren't
// public, so their references are searched as well.
LeavingText reference(const SourceRecord& source)
{
    std::vector<std::string> authors;
    for (const auto& [family, given, orcid] : source.authors)
        authors.push_back(given ? fmt::format("{} {}", *given, family) : family);
    std::vector<std::string> lines = {source.title};
    // Nobody is a patient for having written something.
    if (!authors.empty())
        lines.push_back(fmt::format("Autores: {}", fmt::join(authors, ", ")));
    // Missing details become empty lines here and are taken out below, together with blank ones.
    for (const auto& detail :
         {source.journal, source.volume, source.issue, source.pages, source.doi, source.pmid, source.pmcid,
          source.language, std::optional(source.canonical_url)})
        lines.push_back(detail.value_or(""));
    std::erase_if(lines, [](const std::string& line) { return text::trim(line).empty(); });
    return {.part = LeavingPart::REFERENCE,
            .text = fmt::format("{}", fmt::join(lines, "\n")),
            .id = source.id,
            .is_public = source.provider != SourceProvider::MANUAL};
}

LeavingText interest(const ConflictDisclosure& interest)
{
    return {.part = LeavingPart::INTEREST,
            .text = (interest.sponsored_content ? "Contenido patrocinado. " : "") + interest.statement,
            .id = interest.id};
}

// Leaves out the same texts as place_of. If one of them skipped others, places of findings would
// shift.
std::string text_to_search(const Leaving& leaving)
{
    std::vector<std::string_view> texts;
    for (const LeavingText& text : leaving.texts)
        if (!text.is_public)
            texts.emplace_back(text.text);
    return text::join(texts, leaving.between);
}

std::vector<std::string> search(TextScanner& scanner, const Leaving& leaving)
{
    scanner.keep_findings(leaving.subject, text_to_search(leaving));
    std::vector<std::string> pictures;
    for (const LeavingPicture& picture : leaving.pictures)
        pictures.push_back(picture.path);
    return scanner.keep_picture_findings(leaving.subject, pictures);
}

// Compares type and id of the subject first, since an offset means something only in the text it
// was counted in.
std::optional<FindingPlace> place_of(Queries& database, const Leaving& leaving, const PrivacyFinding& finding)
{
    if (finding.subject_type != leaving.subject.type || finding.subject_id != leaving.subject.id)
        return std::nullopt;
    if (const auto* const seen = std::get_if<PictureLocation>(&finding.location)) {
        // A picture used more than once is placed where it first stands.
        const auto picture = std::ranges::find(leaving.pictures, seen->path, &LeavingPicture::path);
        if (picture == leaving.pictures.end())
            return std::nullopt;
        // A logo has neither element nor slide, so its id is empty and its slide is missing.
        return FindingPlace{.finding_id = finding.id,
                            .part = LeavingPart::SLIDE,
                            .id = picture->id,
                            .slide_id = slide_of(picture->slide_id),
                            .is_picture = true};
    }
    const auto* const found = std::get_if<TextLocation>(&finding.location);
    if (!found)
        return std::nullopt;
    // Texts "abc" and "de" with a line break between: the first reaches up to 4, so a finding at 5
    // falls into the second, at its character 1. A finding that begins on the separator goes to
    // the text before it.
    std::size_t start = 0;
    for (const LeavingText& text : leaving.texts) {
        if (text.is_public)
            continue;
        // The size of the separator is in bytes, the length in characters. They add up because the
        // separators are plain blanks and line breaks.
        const std::size_t end = start + text::length(text.text) + leaving.between.size();
        if (found->char_start < end)
            return FindingPlace{.finding_id = finding.id,
                                .part = text.part,
                                .name = name_of(database, text),
                                .id = text.id,
                                .slide_id = slide_of(text.slide_id),
                                .at_ns = heard_at(text, found->char_start - start)};
        start = end;
    }
    // The finding begins behind the last text, so nothing here holds it.
    return std::nullopt;
}

}
