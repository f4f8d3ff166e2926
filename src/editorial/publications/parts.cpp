#include "editorial/publications/parts.h"

#include "core/id.h"
#include "core/store/store.h"
#include "core/text.h"
#include "domain/records/claims.h"
#include "domain/spanish/prose.h"
#include "domain/spanish/spoken/phrases.h"
#include "domain/spanish/spoken/spoken_text.h"
#include "domain/titles.h"
#include "editorial/publications/units.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::editorial
{

namespace
{

PublicationUnit new_unit(UnitRole role, std::string text = "")
{
    PublicationUnit unit = empty_unit(new_id(), role);
    unit.text = std::move(text);
    return unit;
}

std::string in_one_line(std::string_view text)
{
    return text::join(text::split_white_space(text), " ");
}

// Which of the sources of a passage go with one of its sentences.
class Sources
{
public:
    explicit Sources(const std::vector<BackedSentence>& backed) : backed(backed) {}

    void cite(PublicationUnit& unit, std::string_view sentence,
              const std::vector<std::string>& source_ids) const
    {
        const std::string line = in_one_line(sentence);
        for (const std::string& id : source_ids) {
            const auto is_of_source = [&](const BackedSentence& known) { return known.source_id == id; };
            const auto is_here = [&](const BackedSentence& known) {
                return known.source_id == id && line.find(known.sentence) != line.npos;
            };
            if (std::ranges::none_of(backed, is_of_source) || std::ranges::any_of(backed, is_here))
                editorial::cite(unit, id);
        }
    }

private:
    const std::vector<BackedSentence>& backed;
};

std::vector<std::string_view> paragraphs_of(std::string_view text)
{
    std::vector<std::string_view> paragraphs;
    while (!text.empty()) {
        const std::size_t end = std::min(text.find("\n\n"), text.size());
        if (const std::string_view words = text::trim(text.substr(0, end)); !words.empty())
            paragraphs.push_back(words);
        text.remove_prefix(std::min(end + 2, text.size()));
    }
    return paragraphs;
}

// Items of a thread, or slides. Titles go with what follows them.
class Packer
{
public:
    Packer(UnitRole role, std::size_t limit, const Sources& sources, bool keeps_paragraphs)
        : role(role), limit(limit), sources(sources), keeps_paragraphs(keeps_paragraphs)
    {
    }

    Units pack(const std::vector<Passage>& passages)
    {
        for (const Passage& passage : passages) {
            if (!passage.heading.empty())
                titles.push_back(passage.heading);
            for (const std::string_view paragraph : paragraphs_of(passage.text))
                add(paragraph, passage.source_ids);
        }
        // Below the last one stands nothing.
        for (const std::string& title : std::exchange(titles, {}))
            if (units.empty() || !has_room(1 + text::length(title)))
                units.push_back(new_unit(role, title));
            else
                append("\n", title);
        return std::move(units);
    }

private:
    void add(std::string_view paragraph, const std::vector<std::string>& source_ids)
    {
        const bool is_titled = !titles.empty();
        if (is_titled || units.empty() || (keeps_paragraphs && !has_room(2 + text::length(paragraph))))
            begin();
        std::string_view between = units.back().text.empty() ? "" : is_titled ? "\n" : "\n\n";
        for (const SentencePiece& piece : sentence_pieces(paragraph)) {
            between = piece.begins_line ? "\n" : between;
            if (!units.back().text.empty() && !has_room(between.size() + text::length(piece.text))) {
                begin();
                between = "";
            }
            append(between, piece.text);
            sources.cite(units.back(), piece.text, source_ids);
            between = " ";
        }
    }

    // With the titles that wait for it.
    void begin()
    {
        units.push_back(new_unit(role));
        auto waiting = std::exchange(titles, {});
        if (has_heading(role) && !waiting.empty()) {
            units.back().heading = waiting.front();
            waiting.erase(waiting.begin());
        }
        units.back().text = text::join({waiting.begin(), waiting.end()}, "\n");
    }

    bool has_room(std::size_t more) const
    {
        return limit == 0 || text::length(units.back().text) + more <= limit;
    }

    void append(std::string_view between, std::string_view text)
    {
        units.back().text.append(between).append(text);
    }

    const UnitRole role;
    const std::size_t limit;
    const Sources& sources;
    const bool keeps_paragraphs;
    Units units;
    std::vector<std::string> titles;
};

// A paragraph is parted only where too many parts would come of it otherwise.
Units packed(UnitRole role, const std::vector<Passage>& passages, const Sources& sources, std::size_t limit,
             std::size_t most)
{
    Units units = Packer(role, limit, sources, true).pack(passages);
    return most > 0 && units.size() > most ? Packer(role, limit, sources, false).pack(passages) : units;
}

Units sections_of(const std::vector<Passage>& passages, const Sources& sources)
{
    constexpr std::size_t MOST_WORDS = 120;
    Units sections;
    std::size_t words = 0;
    for (const Passage& passage : passages) {
        const std::string text(text::trim(passage.text));
        const std::size_t more = prose::words(text).size();
        if (sections.empty() || words + more > MOST_WORDS || !passage.heading.empty()) {
            sections.push_back(new_unit(UnitRole::SECTION, text));
            sections.back().heading = passage.heading;
            words = 0;
        } else {
            sections.back().text += (sections.back().text.empty() ? "" : "\n\n") + text;
        }
        sources.cite(sections.back(), text, passage.source_ids);
        words += more;
    }
    if (sections.empty())
        sections.push_back(new_unit(UnitRole::SECTION));
    return sections;
}

// A post that fills with whole sentences as long as it keeps to its limit, with all that is printed along.
class Post
{
public:
    Post(const PublicationRules& rules, const Sources& sources, const PrintedAlong& along)
        : rules(rules), sources(sources), along(along)
    {
    }

    PartedText make(const std::vector<Passage>& passages)
    {
        PublicationUnit whole = new_unit(UnitRole::BODY);
        for (const Passage& passage : passages) {
            std::vector<std::string_view> texts = paragraphs_of(passage.text);
            if (!passage.heading.empty())
                texts.insert(texts.begin(), passage.heading);
            for (const std::string_view text : texts)
                whole.text.append(whole.text.empty() ? "" : "\n\n").append(text);
            sources.cite(whole, passage.text, passage.source_ids);
        }
        if (fits(whole))
            return {{std::move(whole)}, ""};
        for (const Passage& passage : passages)
            add(passage);
        return {{std::move(kept)},
                fmt::format("No ha cabido en el texto{}:\n\n{}", warns ? ", y avisa de algo importante" : "",
                            rest)};
    }

private:
    // Where a sentence stood. Others may have stood between two that follow each other now.
    struct Place {
        std::size_t paragraph = 0;
        std::size_t line = 0;

        std::string_view after(const Place& last) const
        {
            return paragraph != last.paragraph ? "\n\n" : line != last.line ? "\n" : " ";
        }
    };

    void add(const Passage& passage)
    {
        // It says nothing without what stands below it.
        std::string title = passage.heading;
        const auto paragraphs = paragraphs_of(passage.text);
        if (paragraphs.empty()) {
            ++place.paragraph;
            add(title, passage.source_ids);
        }
        for (const std::string_view paragraph : paragraphs) {
            ++place.paragraph;
            for (const SentencePiece& piece : sentence_pieces(paragraph)) {
                place.line += piece.begins_line ? 1 : 0;
                const std::string above = std::exchange(title, "");
                add(above + (above.empty() ? "" : "\n\n") + piece.text, passage.source_ids);
            }
        }
    }

    void add(const std::string& sentence, const std::vector<std::string>& source_ids)
    {
        if (sentence.empty())
            return;
        PublicationUnit longer = kept;
        longer.text.append(longer.text.empty() ? "" : place.after(last_kept)).append(sentence);
        sources.cite(longer, sentence, source_ids);
        const bool speaks_of_film = speaks_of_video(sentence);
        is_full = is_full || (!speaks_of_film && !kept.text.empty() && !fits(longer));
        if (!is_full && !speaks_of_film) {
            kept = std::move(longer);
            last_kept = place;
            return;
        }
        warns = warns || spoken::warns(spoken::plain_sentence(sentence));
        rest.append(rest.empty() ? "" : place.after(last_left)).append(sentence);
        last_left = place;
    }

    bool fits(const PublicationUnit& unit) const
    {
        return rules.max_chars == 0 || !measure_publication(rules, {unit}, along({unit})).front().over;
    }

    const PublicationRules& rules;
    const Sources& sources;
    const PrintedAlong& along;
    PublicationUnit kept = new_unit(UnitRole::BODY);
    std::string rest;
    Place place;
    Place last_kept;
    Place last_left;
    bool is_full = false;
    bool warns = false;
};

}

std::vector<BackedSentence> backed_sentences(Queries& database, const std::string& script_id)
{
    std::vector<BackedSentence> backed;
    for (const Claim& claim : store::list_by<Claim>(database, "script_id", script_id))
        for (const ClaimLink& link : claim.links)
            if (link.relation != EvidenceRelation::CONTEXT)
                backed.push_back({in_one_line(claim.text), link.source_id});
    return backed;
}

PartedText part_text(const PublicationRules& rules, std::string_view title,
                     const std::vector<Passage>& passages, const std::vector<BackedSentence>& backed,
                     const PrintedAlong& along)
{
    const Sources sources(backed);
    // What the number of an item needs.
    constexpr std::size_t NUMBER = 7;
    const std::size_t limit = rules.unit_max_chars;
    switch (rules.kind) {
    case PieceKind::THREAD: {
        Units units =
            packed(UnitRole::ITEM, passages, sources, limit > NUMBER ? limit - NUMBER : 0, rules.max_units);
        return {units.empty() ? default_units(rules.kind) : std::move(units), ""};
    }
    case PieceKind::CAROUSEL: {
        Units units = packed(UnitRole::SLIDE, passages, sources, limit, rules.max_units);
        units.insert(units.begin(), new_unit(UnitRole::SLIDE));
        units.front().heading = own_title(title);
        return {std::move(units), ""};
    }
    case PieceKind::NEWSLETTER: {
        // Nobody opens a letter that doesn't say what it is about.
        std::string subject = own_title(title);
        if (subject.empty() && !passages.empty())
            subject = opening_title(passages.front().text, rules.subject_max_chars);
        Units units = sections_of(passages, sources);
        units.insert(units.begin(), {new_unit(UnitRole::SUBJECT, subject), new_unit(UnitRole::PREHEADER)});
        return {std::move(units), ""};
    }
    case PieceKind::RESEARCH_SUMMARY:
        return {default_units(rules.kind), ""};
    default:
        return Post(rules, sources, along).make(passages);
    }
}

}
