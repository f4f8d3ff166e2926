#include "library/derived/proposals.h"

#include "core/id.h"
#include "core/text.h"
#include "domain/pieces.h"
#include "domain/sessions/timeline.h"
#include "domain/sessions/transcripts.h"
#include "domain/spanish/figures/amounts.h"
#include "domain/spanish/prose.h"
#include "domain/spanish/spoken/phrases.h"
#include "domain/spanish/spoken/sentences.h"
#include "domain/spanish/spoken/spoken_text.h"
#include "domain/time_ranges.h"
#include "domain/titles.h"
#include "domain/wording.h"
#include "library/likeness.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <map>
#include <ranges>

namespace vellamor::library
{

namespace
{

constexpr float TOO_ALIKE = 0.6F;
// As much of a subject as mail programs show.
constexpr std::size_t LONGEST_TITLE = 60;

// What a quotation keeps, besides doubts.
constexpr std::string_view RESERVES[] = {
    "limitacion",      "con cautela", "siempre que",      "solo si",     "salvo",
    "excepto",         "a menos que", "en algunos casos", "no en todos", "observacional",
    "no demuestra",    "no implica",  "incertidumbre",    "hacen falta", "intervalo de confianza",
    "se necesitan mas"};

struct Passage {
    ProvenanceSpan span;
    std::string title;
    float score = 0;
    bool from_clip = false;
};

std::vector<std::string> sentences(std::string_view text)
{
    std::vector<std::string> found;
    for (prose::Sentence& sentence : prose::sentences(text))
        found.push_back(std::move(sentence.text));
    return found;
}

// A doubt or a condition, without which the sentence would promise more.
bool is_uncertain(std::string_view sentence)
{
    const std::string normal = fmt::format(" {} ", spoken::plain_sentence(sentence));
    return !reserves::find_doubts(spoken::plain_words(sentence), reserves::Doubt::UNKNOWN).empty() ||
           std::ranges::any_of(RESERVES, [&](std::string_view reserve) {
               return normal.find(fmt::format(" {}", reserve)) != normal.npos;
           });
}

// With what a sentence begins that corrects, denies or limits the one before, or can't be understood without
// it.
constexpr std::string_view FOLLOWERS[] = {
    "pero",         "perdon",       "perdonad",     "no",          "ni",          "o",
    "falso",        "ningun",       "ninguna",      "nadie",       "nunca",       "jamas",
    "tampoco",      "mentira",      "bulo",         "mito",        "error",       "eso",
    "esto",         "lo cual",      "lo habras",    "lo habreis",  "lo dicen",    "es falso",
    "es un",        "es una",       "es mentira",   "corrijo",     "me corrijo",  "me he",
    "mejor dicho",  "quiero",       "digo",         "sin",         "salvo",       "excepto",
    "aunque",       "a menos",      "solo",         "siempre que", "siempre y",   "en realidad",
    "al contrario", "eso si",       "ojo",          "cuidado",     "en ese caso", "en esos casos",
    "todo lo",      "lo contrario", "nada",         "ahora bien",  "al menos",    "bueno",
    "pues",         "la verdad es", "lo cierto es", "que"};
// Whoever says this tells what others say.
constexpr std::string_view HEARSAY[] = {"dicen",       "dice que", "se cree", "creen",    "hay quien",
                                        "mito",        "mitos",    "bulo",    "bulos",    "circula",
                                        "mentira",     "mentiras", "se oye",  "leido",    "he oido",
                                        "nos cuentan", "creencia", "imagina", "imaginad", "imaginaos"};

// Whether the first sentence would say something else without the second, or the second without the first.
bool belong_together(std::string_view first, std::string_view second)
{
    std::string next = spoken::plain_sentence(second) + " ";
    if (next.starts_with("y "))
        next.erase(0, 2);
    const MatchedText told(first);
    constexpr std::size_t SHORT_ANSWER = 3;
    return !spoken::ends_sentence(first) || first.ends_with('?') ||
           text::split_white_space(first).size() <= SHORT_ANSWER ||
           std::ranges::any_of(HEARSAY, [&](auto phrase) { return told.has_words(phrase); }) ||
           spoken::opening_phrase(next, FOLLOWERS);
}

std::vector<std::string> uncertain_sentences(std::string_view text)
{
    std::vector<std::string> found = sentences(text);
    std::erase_if(found, [](const std::string& sentence) { return !is_uncertain(sentence); });
    return found;
}

// What can be quoted by itself: a sentence, together with those that correct it. Halves are left out, as the
// recording has them where it begins and ends.
struct Statement {
    std::string text;
    prose::Place place;
};

std::vector<Statement> statements(std::string_view text)
{
    std::vector<Statement> found;
    std::string last;
    for (const prose::Sentence& sentence : prose::sentences(text)) {
        if (!found.empty() && belong_together(last, sentence.text)) {
            found.back().text += " " + sentence.text;
            found.back().place.end = sentence.place.end;
        } else {
            found.push_back({sentence.text, sentence.place});
        }
        last = sentence.text;
    }
    std::erase_if(found, [](const Statement& statement) {
        const std::u32string characters = text::to_characters(statement.text);
        const auto first = std::ranges::find_if(characters, text::is_word_character);
        const bool begins_inside = text::is_letter(*first) && !text::is_upper_case(*first);
        return begins_inside || !spoken::ends_sentence(statement.text);
    });
    return found;
}

// The first statements that fit together. What follows one that doesn't is left out too.
std::string fitting(std::string_view text, std::size_t limit)
{
    std::string taken;
    for (const Statement& statement : statements(text)) {
        const std::size_t length =
            text::length(taken) + (taken.empty() ? 0 : 1) + text::length(statement.text);
        if (length > limit)
            break;
        taken += (taken.empty() ? "" : " ") + statement.text;
    }
    return taken;
}

// The statements of a talk, whatever pause the speaker makes inside one.
std::vector<ProvenanceSpan> spoken_statements(const std::vector<TranscriptSegment>& segments)
{
    std::string all;
    // Where each segment ends in it.
    std::vector<std::pair<std::size_t, const TranscriptSegment*>> ends;
    for (const TranscriptSegment& segment : segments) {
        const std::string_view words = text::trim(segment.text);
        if (words.empty())
            continue;
        all += fmt::format("{}{}", all.empty() ? "" : " ", words);
        ends.emplace_back(text::length(all), &segment);
    }
    std::vector<ProvenanceSpan> found;
    auto segment = ends.begin();
    for (Statement& statement : statements(all)) {
        while (segment->first <= statement.place.start)
            ++segment;
        ProvenanceSpan span{.range = {segment->second->start_ns, segment->second->end_ns},
                            .text = std::move(statement.text),
                            .clip_candidate_id = {}};
        for (auto shown = segment;; ++shown) {
            span.range.end_ns = shown->second->end_ns;
            span.transcript_segment_ids.push_back(shown->second->id);
            if (shown->first >= statement.place.end)
                break;
        }
        found.push_back(std::move(span));
    }
    return found;
}

class Proposer
{
public:
    explicit Proposer(const KnownRecording& recording) : recording(recording)
    {
        if (recording.transcript)
            told = spoken_statements(spoken::told_sentences(recording.transcript->segments));
        subject = own_title(recording.session.title);
        if (subject.empty() && !told.empty())
            subject = opening_title(told.front().text, LONGEST_TITLE);
        plan.session_id = recording.session.id;
        plan.session_title = recording.session.title;
        plan.has_transcript = recording.transcript.has_value();
    }

    DerivedPlan run()
    {
        find_passages();
        if (passages.empty())
            return std::move(plan);
        propose_videos();
        propose_posts();
        std::ranges::stable_sort(passages, {},
                                 [](const Passage& passage) { return passage.span.range.start_ns; });
        for (const Passage& passage : passages)
            all_spans.push_back(passage.span);
        propose_thread();
        propose_newsletter();
        propose_carousel();
        return std::move(plan);
    }

private:
    void note(std::string text) { plan.notes.push_back(std::move(text)); }

    bool has_good_take(const TimeRange& range) const
    {
        return std::ranges::any_of(recording.session.markers, [&](const SessionMarker& marker) {
            return marker.kind == MarkerKind::GOOD_TAKE && ranges::contains(range, marker.at_ns);
        });
    }

    void find_passages()
    {
        const auto unsafe = std::ranges::count_if(
            recording.clips, [](const ClipCandidate& clip) { return !clip.editorial_safety.passed; });
        if (unsafe > 0)
            note(wording::count(unsafe,
                                "propuesta de clip cambiaría lo que dijiste y no da piezas derivadas.",
                                "propuestas de clip cambiarían lo que dijiste y no dan piezas derivadas."));
        for (const ClipCandidate& clip : recording.clips)
            if (clip.editorial_safety.passed && clip.status != CandidateStatus::REJECTED &&
                clip.status != CandidateStatus::MERGED && !text::trim(clip.source_text).empty())
                passages.push_back(passage_of(clip));
        drop_repeated();
        plan.clip_candidates_used = static_cast<std::uint32_t>(passages.size());
        if (!passages.empty())
            return;
        if (!recording.transcript)
            return note("La sesión todavía no tiene transcripción: ejecuta el montaje para obtenerla.");
        find_blocks();
        drop_repeated();
        note(passages.empty()
                 ? "No hay pasajes con contenido suficiente para proponer piezas."
                 : "Aún no hay propuestas de clip: se usan bloques contiguos de la transcripción.");
    }

    Passage passage_of(const ClipCandidate& clip) const
    {
        const ClipScores& scores = clip.scores;
        const bool is_chosen =
            clip.status == CandidateStatus::ACCEPTED || clip.status == CandidateStatus::EDITED;
        const double score =
            (scores.hook + scores.educational_value + scores.rigor + scores.narrative_autonomy) / 4 +
            (is_chosen ? 15 : 0) + (has_good_take(clip.range) ? 10 : 0);
        return {.span = {clip.range, std::string(text::trim(clip.source_text)), clip.id,
                         clip.transcript_segment_ids},
                .title = clip.title,
                .score = static_cast<float>(score),
                .from_clip = true};
    }

    void find_blocks()
    {
        constexpr std::int64_t LONGEST_PAUSE = 2'500'000'000;
        constexpr std::int64_t LONGEST_BLOCK = 75'000'000'000;
        std::vector<ProvenanceSpan> blocks;
        for (ProvenanceSpan next : told) {
            const bool goes_on = !blocks.empty() &&
                                 next.range.start_ns <= blocks.back().range.end_ns + LONGEST_PAUSE &&
                                 next.range.end_ns - blocks.back().range.start_ns <= LONGEST_BLOCK;
            if (!goes_on) {
                blocks.push_back(std::move(next));
                continue;
            }
            ProvenanceSpan& block = blocks.back();
            block.range.end_ns = next.range.end_ns;
            block.text += " " + next.text;
            for (std::string& id : next.transcript_segment_ids)
                if (id != block.transcript_segment_ids.back())
                    block.transcript_segment_ids.push_back(std::move(id));
        }
        constexpr std::size_t FEWEST_WORDS = 12;
        for (ProvenanceSpan& block : blocks) {
            if (text::split_white_space(block.text).size() < FEWEST_WORDS)
                continue;
            const std::string title = opening_title(statements(block.text).front().text, LONGEST_TITLE);
            const float score = has_good_take(block.range) ? 50 : 40;
            passages.push_back({.span = std::move(block), .title = title, .score = score});
        }
    }

    // The best first, and of two that tell the same only the better one.
    void drop_repeated()
    {
        std::ranges::stable_sort(passages, [](const Passage& a, const Passage& b) {
            return a.score != b.score ? a.score > b.score : a.span.range.start_ns < b.span.range.start_ns;
        });
        std::vector<Passage> kept;
        for (Passage& passage : passages) {
            const auto same = std::ranges::find_if(kept, [&](const Passage& other) {
                const TimeRange& range = passage.span.range;
                const std::int64_t common = ranges::length(ranges::shared(other.span.range, range));
                return (common > 0 &&
                        common * 2 >= std::min(ranges::length(other.span.range), ranges::length(range))) ||
                       similarity(other.span.text, passage.span.text) >= TOO_ALIKE;
            });
            if (same == kept.end())
                kept.push_back(std::move(passage));
            // Who says it all again has corrected himself.
            else if (!passage.from_clip && passage.score == same->score)
                *same = std::move(passage);
        }
        passages = std::move(kept);
    }

    struct Wanted {
        PieceKind kind{};
        std::string title;
        std::vector<std::string> body;
        std::vector<ProvenanceSpan> provenance;
        std::string rationale;
        std::optional<std::uint32_t> char_limit;
    };

    void propose(Wanted wanted, std::size_t uncertain_left_out = 0)
    {
        DerivedProposal proposal{.id = new_id(),
                                 .session_id = recording.session.id,
                                 .kind = wanted.kind,
                                 .title = std::move(wanted.title),
                                 .body = std::move(wanted.body),
                                 .provenance = std::move(wanted.provenance),
                                 .rationale = std::move(wanted.rationale),
                                 .status = "PROPOSED",
                                 .piece_id = {},
                                 .char_limit = wanted.char_limit};
        std::string said;
        for (const ProvenanceSpan& span : proposal.provenance)
            said += (said.empty() ? "" : " ") + span.text;
        add_claims(proposal);
        add_conflicts(proposal, said);
        proposal.uncertainty_statements = uncertain_sentences(said);
        if (uncertain_left_out > 0)
            proposal.warnings.push_back(
                fmt::format("El recorte deja fuera {} del pasaje original: "
                            "revísalo para no cambiar la certeza del mensaje.",
                            wording::count(uncertain_left_out, "frase de incertidumbre o condición",
                                           "frases de incertidumbre o condición")));
        if (!pieces::is_video(proposal.kind))
            tell_missing_warnings(proposal);
        if (proposal.claim_ids.empty())
            proposal.warnings.emplace_back(
                "El pasaje todavía no tiene afirmaciones revisadas: pásalo por Revisión antes "
                "de aprobarlo.");
        plan.proposals.push_back(std::move(proposal));
    }

    // What the speaker warns of may not have a place in every text, but the author has to know.
    void tell_missing_warnings(DerivedProposal& proposal) const
    {
        constexpr std::size_t MOST_QUOTES = 3;
        const std::string text =
            spoken::plain_sentence(text::join({proposal.body.begin(), proposal.body.end()}, " "));
        std::vector<std::string> missing;
        for (const ProvenanceSpan& statement : told)
            for (const std::string& sentence : sentences(statement.text))
                if (spoken::warns(spoken::plain_sentence(sentence)) &&
                    text.find(spoken::plain_sentence(sentence)) == text.npos)
                    missing.push_back(fmt::format("«{}»", sentence));
        if (missing.empty())
            return;
        const std::size_t count = missing.size();
        missing.resize(std::min(count, MOST_QUOTES));
        proposal.warnings.push_back(fmt::format(
            "En la grabación avisas también de esto, que aquí no está: {}{} Añádelo si hace falta.",
            fmt::join(missing, " "),
            count > MOST_QUOTES ? fmt::format(" y {} más.", count - MOST_QUOTES) : ""));
    }

    void add_claims(DerivedProposal& proposal) const
    {
        for (const Claim& claim : recording.claims) {
            const bool is_told = claim.media_time_range &&
                                 std::ranges::any_of(proposal.provenance, [&](const ProvenanceSpan& span) {
                                     return ranges::overlap(span.range, *claim.media_time_range);
                                 });
            if (!is_told)
                continue;
            proposal.claim_ids.push_back(claim.id);
            for (const ClaimLink& link : claim.links)
                if (std::ranges::find(proposal.source_ids, link.source_id) == proposal.source_ids.end())
                    proposal.source_ids.push_back(link.source_id);
        }
    }

    void add_conflicts(DerivedProposal& proposal, std::string_view said) const
    {
        const MatchedText text(said);
        const auto has_any = [&](const std::vector<std::string>& phrases) {
            return std::ranges::any_of(phrases, [&](const std::string& phrase) { return text.has(phrase); });
        };
        auto& statements = proposal.coi_statements;
        for (const ConflictDisclosure& conflict : recording.conflicts)
            if ((conflict.sponsored_content || has_any(conflict.products) || has_any(conflict.topics) ||
                 text.has(conflict.entity)) &&
                !text::trim(conflict.statement).empty() &&
                std::ranges::find(statements, conflict.statement) == statements.end())
                statements.push_back(conflict.statement);
    }

    void propose_videos()
    {
        constexpr std::size_t MOST = 5;
        std::size_t count = 0;
        for (const Passage& passage : passages)
            if (passage.from_clip && count++ < MOST)
                propose({.kind = PieceKind::SHORT_VIDEO_VERTICAL,
                         .title = passage.title,
                         .body = {passage.span.text},
                         .provenance = {passage.span},
                         .rationale = fmt::format("Clip {} de la sesión con seguridad editorial superada.",
                                                  provenance_label({passage.span})),
                         .char_limit = {}});
        if (count == 0)
            note("Los vídeos cortos se proponen a partir de las propuestas de clip del montaje; todavía no "
                 "hay ninguna.");
    }

    void propose_posts()
    {
        struct Network {
            std::string_view label;
            std::uint32_t limit;
            PieceKind kind;
        };

        const Network networks[] = {{"LinkedIn", recording.limits.linkedin, PieceKind::POST_LINKEDIN},
                                    {"Instagram", recording.limits.instagram, PieceKind::POST_INSTAGRAM},
                                    {"X", recording.limits.x, PieceKind::POST_X}};
        for (std::size_t index = 0; index < std::size(networks); ++index) {
            const auto& [label, limit, kind] = networks[index];
            const Passage& passage = passages[index < passages.size() ? index : 0];
            const std::string place = provenance_label({passage.span});
            const std::string extract = fitting(passage.span.text, limit);
            if (extract.empty()) {
                note(fmt::format("El pasaje {} no cabe en {} sin partir una frase: no se propone.", place,
                                 label));
                continue;
            }
            propose({.kind = kind,
                     .title = fmt::format("{}: {}", label, passage.title),
                     .body = {extract},
                     .provenance = {passage.span},
                     .rationale = fmt::format(
                         "Extracto literal del pasaje {} adaptado al límite de {} ({} caracteres).", place,
                         label, limit),
                     .char_limit = limit},
                    uncertain_sentences(passage.span.text).size() - uncertain_sentences(extract).size());
        }
    }

    // Whole statements where they have room, so that no question is parted from its answer.
    std::vector<std::string> pieces_for(std::size_t room) const
    {
        std::vector<std::string> pieces;
        for (const ProvenanceSpan& span : all_spans)
            for (Statement& statement : statements(span.text))
                if (text::length(statement.text) <= room)
                    pieces.push_back(std::move(statement.text));
                else
                    std::ranges::move(sentences(statement.text), std::back_inserter(pieces));
        return pieces;
    }

    void propose_thread()
    {
        // The publication will number them.
        constexpr std::uint32_t NUMBER = 8;
        constexpr std::uint32_t LOWEST = 40;
        const std::uint32_t limit = recording.limits.x;
        const std::size_t room = std::max(limit - std::min(limit, NUMBER), LOWEST);
        std::vector<std::string> messages;
        for (const std::string& sentence : pieces_for(room))
            if (!messages.empty() && text::length(messages.back()) + 1 + text::length(sentence) <= room)
                messages.back() += " " + sentence;
            else
                messages.push_back(sentence);
        if (std::ranges::any_of(messages, [&](const auto& message) { return text::length(message) > room; }))
            return note("No se propone hilo: alguna frase supera el límite de un mensaje y no se parte "
                        "automáticamente.");
        if (messages.size() < 3)
            return note("No se propone hilo: no hay contenido para tres mensajes.");
        propose({.kind = PieceKind::THREAD,
                 .title = "Hilo: " + subject,
                 .body = std::move(messages),
                 .provenance = all_spans,
                 .rationale = "Las oraciones de los pasajes, en orden y sin partir frases.",
                 .char_limit = limit});
    }

    // A title that is the first sentence needn't be said twice.
    static std::string section(std::string_view title, std::string_view text)
    {
        const std::string_view words = title.substr(0, title.find_last_not_of('.') + 1);
        if (text.starts_with(words) && text.size() > title.size() + 1)
            text = text::trim(text.substr(text.find_first_not_of('.', words.size())));
        return fmt::format("{}\n{}", words, text);
    }

    void propose_newsletter()
    {
        constexpr std::size_t LONGEST_SECTION = 600;
        std::vector<std::string> sections;
        for (const Passage& passage : passages) {
            std::string extract = fitting(passage.span.text, LONGEST_SECTION);
            if (extract.empty())
                extract = fitting(passage.span.text, std::string::npos);
            if (!extract.empty())
                sections.push_back(section(passage.title, extract));
        }
        if (sections.size() < 2)
            return note("No se propone newsletter: hace falta más de un pasaje distinto.");
        propose({.kind = PieceKind::NEWSLETTER,
                 .title = "Newsletter: " + subject,
                 .body = std::move(sections),
                 .provenance = all_spans,
                 .rationale =
                     "Un apartado por pasaje con su extracto literal; añade tú la entradilla y el cierre.",
                 .char_limit = {}});
    }

    static int weight(const std::string& statement)
    {
        const auto amounts = read_amounts(statement);
        const std::string said = spoken::plain_sentence(statement);
        return (spoken::warns(said) || said.starts_with("si ") ? 2 : 0) +
               (std::ranges::any_of(amounts, [](const Amount& amount) { return !amount.is_loose; }) ? 1 : 0);
    }

    void propose_carousel()
    {
        constexpr std::size_t SHORTEST = 25;
        constexpr std::uint32_t LONGEST = 160;
        constexpr std::size_t FEWEST = 3;
        constexpr std::size_t MOST = 8;
        auto statements = told;
        if (statements.empty())
            for (const ProvenanceSpan& span : all_spans)
                for (Statement& statement : library::statements(span.text)) {
                    statements.push_back(span);
                    statements.back().text = std::move(statement.text);
                }
        // Warnings and figures first; then whatever is left of the subject.
        std::vector<std::pair<int, std::size_t>> order;
        for (std::size_t index = 0; index < statements.size(); ++index)
            order.emplace_back(weight(statements[index].text), index);
        std::ranges::stable_sort(order, std::greater(), &std::pair<int, std::size_t>::first);
        // In the order in which they were said: beside another one, a sentence could speak of something else.
        std::map<std::size_t, std::string> chosen;
        for (const std::size_t index : order | std::views::values) {
            const std::string& text = statements[index].text;
            const std::size_t length = text::length(text);
            if (chosen.size() < MOST && length >= SHORTEST && length <= LONGEST &&
                std::ranges::none_of(chosen | std::views::values, [&](const std::string& other) {
                    return similarity(other, text) >= TOO_ALIKE;
                }))
                chosen.emplace(index, text);
        }
        if (chosen.size() < FEWEST)
            return note("No se propone carrusel: no hay tres frases breves y distintas.");
        std::vector<std::string> slides;
        std::vector<ProvenanceSpan> spans;
        if (const std::string title = own_title(recording.session.title); !title.empty())
            slides.push_back(title + "\n");
        for (const auto& [index, text] : chosen) {
            slides.push_back(text);
            spans.push_back(statements[index]);
        }
        propose(
            {.kind = PieceKind::CAROUSEL,
             .title = "Carrusel: " + subject,
             .body = std::move(slides),
             .provenance = std::move(spans),
             .rationale =
                 "Una frase literal por lámina; la última lámina debe llevar bibliografía y conflictos de "
                 "intereses.",
             .char_limit = LONGEST});
    }

    const KnownRecording& recording;
    // All that is said of the subject.
    std::vector<ProvenanceSpan> told;
    std::string subject;
    DerivedPlan plan;
    std::vector<Passage> passages;
    std::vector<ProvenanceSpan> all_spans;
};

}

DerivedPlan propose_pieces(const KnownRecording& recording)
{
    return Proposer(recording).run();
}

std::string provenance_label(const std::vector<ProvenanceSpan>& spans)
{
    std::string label;
    for (const ProvenanceSpan& span : spans)
        label += fmt::format("{}{}–{}", label.empty() ? "" : ", ", sessions::clock_text(span.range.start_ns),
                             sessions::clock_text(span.range.end_ns));
    return label;
}

}
