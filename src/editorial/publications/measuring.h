#pragma once

#include "editorial/language/openings.h"
#include "editorial/publications/records.h"

namespace vellamor::editorial
{

CHOICE(MeasuredBlockKind, CONTENT, CLOSING)

// A part of the text as it leaves the studio. What is closing was added to what the author wrote.
struct MeasuredBlock {
    std::string label;
    MeasuredBlockKind kind{};
    std::optional<std::string> unit_id;
    std::optional<std::string> heading;
    std::string text;
    std::uint32_t chars = 0;
    std::uint32_t limit = 0;
    bool over = false;
};
RECORD(MeasuredBlock, label, kind, LEFT_OUT(unit_id), LEFT_OUT(heading), text, chars, limit, over)

// What goes out with a text, and whether the author wants it to.
struct Companions {
    std::vector<std::string> references;
    std::vector<std::string> coi_statements;
    bool include_references = true;
    bool include_coi = true;
    bool number_units = true;
};
RECORD(Companions, references, coi_statements, include_references, include_coi, number_units)

// Carriage returns don't count.
std::uint32_t count_characters(std::string_view text);
// Of the text of one unit; 0 is none.
std::uint32_t unit_limit(const PublicationRules& rules, UnitRole role);
// Without the "#", in small letters, each once.
std::vector<std::string> extract_hashtags(std::string_view text);

// The text as it would go out. The page measures in the same way while somebody types
// (ui/src/views/publicaciones/text/measure.ts; measuring_cases.json holds both to it).
std::vector<MeasuredBlock> measure_publication(const PublicationRules& rules, const Units& units,
                                               const Companions& companions);
std::string measured_text(const std::vector<MeasuredBlock>& blocks);

struct PublicationCheckItem {
    std::string code;
    std::string message;
    std::optional<std::string> unit_id;
    bool blocking = false;
};
RECORD(PublicationCheckItem, code, message, LEFT_OUT(unit_id), blocking)

struct PublicationCheck {
    PublicationRules rules;
    std::vector<MeasuredBlock> items;
    std::uint32_t body_chars = 0;
    std::uint32_t total_chars = 0;
    std::uint32_t words = 0;
    bool over_limit = false;
    std::vector<std::string> hashtags;
    std::vector<PublicationCheckItem> warnings;
    std::vector<std::string> references;
    // Of which sources they are.
    std::vector<std::string> reference_ids;
    // Cited by the text, but for a paragraph that was deleted.
    std::vector<std::string> resting_sources;
    std::uint32_t unresolved_sources = 0;
    std::vector<std::string> coi_statements;
    bool sponsored = false;
    std::optional<std::string> sponsorship_notice;
    std::optional<HookScore> opening;
};
RECORD(PublicationCheck, rules, items, body_chars, total_chars, words, over_limit, hashtags, warnings,
       references, reference_ids, resting_sources, unresolved_sources, coi_statements, sponsored,
       sponsorship_notice, opening)

// All that is to be known for judging a text.
struct JudgedText {
    PublicationRules rules;
    Units units;
    Companions companions;
    LengthGoal length_goal = LengthGoal::LONG;
    std::uint32_t unresolved_sources = 0;
    std::optional<std::string> sponsorship_notice;
    // What it claims has sources of its own.
    bool has_backed_claims = false;
};
RECORD(JudgedText, rules, units, companions, DEFAULTED(length_goal), DEFAULTED(unresolved_sources),
       sponsorship_notice, DEFAULTED(has_backed_claims))

PublicationCheck check_publication(const JudgedText& judged);

}
