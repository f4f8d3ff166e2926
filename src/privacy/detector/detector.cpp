#include "privacy/detector/detector.h"

#include "core/error.h"
#include "core/text.h"
#include "privacy/detector/passes.h"
#include "privacy/detector/read_text.h"
#include "privacy/detector/rules.h"
#include "privacy/detector/surroundings.h"
#include "privacy/detector/words.h"

#include <unicode/bytestream.h>
#include <unicode/edits.h>
#include <unicode/normalizer2.h>

#include <algorithm>
#include <map>

namespace vellamor::privacy
{

namespace
{

bool has_priority(const DetectorMatch& first, const DetectorMatch& second)
{
    if (first.severity() != second.severity())
        return first.severity() > second.severity();
    if (first.rule->confidence != second.rule->confidence)
        return first.rule->confidence > second.rule->confidence;
    if (first.span.size() != second.span.size())
        return first.span.size() > second.span.size();
    return first.span.start < second.span.start;
}

// Patterns of names, addresses and long numbers may take in what follows: "Ana López" above "Calle Mayor 5".
bool may_go_too_far(const DetectorMatch& match, std::string_view rest)
{
    switch (match.rule->category) {
    case PrivacyCategory::PERSON_NAME:
        return true;
    case PrivacyCategory::ADDRESS:
    case PrivacyCategory::HEALTH_CARD_NUMBER:
    case PrivacyCategory::OTHER:
        return std::ranges::any_of(rest, text::is_digit);
    default:
        return false;
    }
}

// Ends such a match where the next begins. Otherwise one of the two would be dropped for what both claim, and
// the rest of it would stay readable.
void separate(std::string_view text, Matches& matches)
{
    Matches in_order = matches;
    std::ranges::sort(in_order, {}, &DetectorMatch::span);
    const auto start_of = [](const DetectorMatch& match) { return match.span.start; };
    for (DetectorMatch& match : matches) {
        auto next = std::ranges::upper_bound(in_order, match.span.start, {}, start_of);
        for (; next != in_order.end() && next->span.start < match.span.end; ++next) {
            const std::string_view rest = text::trim(Span{match.span.start, next->span.start}.of(text));
            if ((next->span.end > match.span.end || has_priority(*next, match)) &&
                may_go_too_far(match, rest))
                match.span.end = match.span.start + rest.size();
        }
    }
}

// Of several finds in one place the first by priority stays, whole. The result is in the order of the text.
Matches without_overlaps(Matches matches)
{
    std::ranges::stable_sort(matches, has_priority);
    std::map<std::size_t, DetectorMatch*> kept;
    for (DetectorMatch& match : matches) {
        const auto next = kept.lower_bound(match.span.start);
        const bool is_free = (next == kept.end() || match.span.end <= next->first) &&
                             (next == kept.begin() || std::prev(next)->second->span.end <= match.span.start);
        if (is_free)
            kept.emplace(match.span.start, &match);
    }

    Matches result;
    for (const auto& [start, match] : kept)
        result.push_back(std::move(*match));
    return result;
}

// "Calle Ana López 5": whom a street is named after is nobody's name, and would end the address before its
// number. Nor is a village on the way to a home.
void drop_names_of_streets(std::string_view text, Matches& matches)
{
    std::vector<Span> addresses;
    for (const DetectorMatch& match : matches)
        if (match.rule->category == PrivacyCategory::ADDRESS)
            addresses.push_back(match.span);
    std::ranges::sort(addresses);
    std::erase_if(matches, [&](const DetectorMatch& match) {
        if (match.rule->category != PrivacyCategory::PERSON_NAME)
            return false;
        const auto next = std::ranges::upper_bound(addresses, match.span.start, {}, &Span::start);
        return next != addresses.begin() && std::prev(next)->contains(match.span) &&
               (std::ranges::any_of(Span{match.span.end, std::prev(next)->end}.of(text), text::is_digit) ||
                std::ranges::none_of(std::prev(next)->of(text), text::is_digit));
    });
}

// "serie PJN 604118 S. Pita mucho": the letters of a number are nobody's initials, nor is
// "S/N 0M8X4KP217" a house without a number.
void drop_names_in_numbers(Matches& matches)
{
    std::vector<Span> numbers;
    for (const DetectorMatch& match : matches)
        if (match.rule == &rules::NUMBER_JUDGED)
            numbers.push_back(match.span);
    constexpr std::size_t LONGEST_CODE = 4;
    std::erase_if(matches, [&](const DetectorMatch& match) {
        const bool is_name = match.rule->category == PrivacyCategory::PERSON_NAME;
        const bool is_address = match.rule->category == PrivacyCategory::ADDRESS;
        return (is_name || is_address) && std::ranges::any_of(numbers, [&](const Span& number) {
                   return number.overlaps(match.span) &&
                          (is_address ? match.span.end < number.end
                                      : match.span.start > number.start || match.span.size() <= LONGEST_CODE);
               });
    });
}

// "4578 61 0932 1F61OR", "expediente 2026-ZON-0093": what touches a number belongs to it.
void take_in_rest_of_number(std::string_view text, Matches& matches)
{
    static const Pattern parts(R"( ^ (?: [-/] (?: [A-Z]{1,4} | \d+ ) \b )+ )");
    for (DetectorMatch& match : matches) {
        if (match.rule->category == PrivacyCategory::HEALTH_CARD_NUMBER ||
            match.rule->category == PrivacyCategory::MEDICAL_RECORD_NUMBER)
            while (match.span.end < text.size() &&
                   std::isalnum(static_cast<unsigned char>(text[match.span.end])))
                ++match.span.end;
        if (match.rule == &rules::HOSPITAL_EPISODE_ID || match.rule == &rules::FILE_NUMBER ||
            match.rule == &rules::MRN)
            if (const auto rest = parts.find(after(text, match.span.end, 16)))
                match.span.end += rest->front().end;
    }
}

// "por ejemplo, 12345678Z", "el caso inventado: historia 123456"
bool is_said_to_be_example(std::string_view text, const Span& number)
{
    static const Pattern example(
        R"( (?i) \b (?: ejemplos? | inventad | fictici | imaginari | simulad | simulaci | de\ (?: prueba | mentira ) ) )");
    constexpr std::size_t NEAR = 80;
    return example.occurs_in(before(text, number.start, NEAR)) ||
           example.occurs_in(after(text, number.end, NEAR));
}

// "NHC: 0000000", "600 000 000", "11.111.111-1", "DNI 00000001", "cédula 1.234.567": what examples have, and
// nobody else.
bool is_nobodys_number(std::string_view text, const Span& number, bool is_foreign)
{
    constexpr std::size_t FEWEST = 6;
    std::string digits(number.of(text));
    std::erase_if(digits, [](char byte) { return !text::is_digit(byte); });
    if (digits.size() < FEWEST)
        return false;
    const std::size_t first_zero = digits.find_last_not_of('0') + 1;
    const std::string_view behind_zeros =
        std::string_view(digits).substr(std::min(digits.find_first_not_of('0'), digits.size()));
    if (std::string_view("1234567890").starts_with(behind_zeros))
        return is_foreign || behind_zeros.size() <= 1 || is_said_to_be_example(text, number);
    return digits.find_first_not_of(digits[0]) == std::string::npos ||
           digits.size() - first_zero >= FEWEST + 1;
}

void drop_nobodys_numbers(std::string_view text, Matches& matches)
{
    std::erase_if(matches, [&](const DetectorMatch& match) {
        const PrivacyCategory category = match.rule->category;
        return category != PrivacyCategory::PERSON_NAME && category != PrivacyCategory::ADDRESS &&
               category != PrivacyCategory::EMAIL && category != PrivacyCategory::AGE_OR_DATE &&
               is_nobodys_number(text, match.span, match.rule == &rules::NATIONAL_ID);
    });
}

// Paco "el Churrero", Amparo la del Estanco
void take_in_nicknames(std::string_view text, Matches& kept)
{
    static const Pattern nickname(
        R"( ^ (?: ,? \s [“”"«'] (?: (?: el | la ) \s )? \p{Lu}\p{L}+ [“”"»'] (?: \s \p{Lu}\p{L}+ ){0,2}
        | \s (?: el | la ) \s (?: (?: del | de (?: \s (?: la | los | las ) )? ) \s )? \p{Lu}\p{L}+
        | \s de \s Dios (?= \s \p{Lu} )
        # "manolito el de las bicicletas"
        | \s (?: el | la ) \s (?: del | de (?: \s (?: la | los | las ) )? ) \s \p{Ll}{3,} ) )");
    for (std::size_t match = 0; match < kept.size(); ++match) {
        Span& name = kept[match].span;
        if (kept[match].rule->category != PrivacyCategory::PERSON_NAME)
            continue;
        const auto found = nickname.find(after(text, name.end, 40));
        if (found &&
            (match + 1 == kept.size() || name.end + found->front().end <= kept[match + 1].span.start))
            name.end += found->front().end;
    }
}

// "@lorien_sin_plaquetas", "hilde_carnes61": a name that is part of an account tells all of it.
void take_in_accounts(std::string_view text, Matches& kept)
{
    static const Pattern mark("[@_]");
    static const Pattern account(
        R"( (?<! [\pL\d_.@/-] ) (?: @ | (?= [\pL\d.]+ _ ) ) [\pL\d_.]* [\pL\d_] (?! [@/] ) )");
    constexpr std::size_t LONGEST = 40;
    std::size_t match = 0;
    for (const Match& found : find_around(text, account, mark.find_all(text), LONGEST, LONGEST)) {
        const Span& whole = found[0];
        while (match < kept.size() && kept[match].span.start < whole.start)
            ++match;
        const std::size_t first = match;
        while (match < kept.size() && kept[match].span.end <= whole.end)
            ++match;
        if (match == first || kept[first].rule->category != PrivacyCategory::PERSON_NAME)
            continue;
        kept[first].span = whole;
        kept.erase(kept.begin() + first + 1, kept.begin() + match);
        match = first + 1;
    }
}

// "Julia Enero Pascual", "Remo Paniagua": what stands between two names, or before a surname within a
// sentence, belongs to the name, whatever word it is.
void take_in_odd_parts(const NameReader& reader, Matches& kept)
{
    using Shape = NameWord::Shape;
    const auto& words = reader.words;
    const auto follows = [&](std::size_t word) {
        return word < words.size() && word > 0 && words[word].link == NameWord::Link::BLANK &&
               words[word].shape == Shape::CAPITALISED && words[word - 1].shape == Shape::CAPITALISED;
    };
    const auto begins_sentence = [&](std::size_t word) {
        const std::string_view rest = text::trim(before(reader.text, words[word].span.start, 4));
        return rest.empty() ||
               !(rest.back() == ',' || std::isalpha(static_cast<unsigned char>(rest.back())) ||
                 (rest.back() & 0x80) != 0);
    };
    std::size_t first = 0;
    for (std::size_t match = 0; match < kept.size(); ++match) {
        Span& name = kept[match].span;
        while (first < words.size() && words[first].span.start < name.start)
            ++first;
        if (kept[match].rule->category != PrivacyCategory::PERSON_NAME || first == words.size() ||
            words[first].span.start != name.start)
            continue;
        const std::size_t free_from = match > 0 ? kept[match - 1].span.end : 0;
        const std::size_t free_to = match + 1 < kept.size() ? kept[match + 1].span.start : reader.text.size();
        std::size_t end = first;
        while (end < words.size() && words[end].span.end <= name.end)
            ++end;
        const auto goes_on = [&] {
            return follows(end) && words[end].span.end <= free_to &&
                   (words[end].known.is_surname || (words[end - 1].known.is_given_name && follows(end + 1) &&
                                                    words[end + 1].known.is_surname));
        };
        for (; end > first && goes_on(); ++end)
            name.end = words[end].span.end;
        // "Eusebio Arellano Les, de 86 años": what a whole name ends with before a mark
        if (end > first + 1 && follows(end) && words[end].span.end <= free_to &&
            std::string_view(",.;)\n").find(byte_at(reader.text, words[end].span.end)) !=
                std::string_view::npos)
            name.end = words[end].span.end;
        // "Merlin Yadira Funes"
        const auto begins_before = [&] {
            const KnownWord& known = words[first - 1].known;
            return !known.is_no_name && words[first - 1].span.start >= free_from &&
                   (begins_sentence(first - 1)
                        ? known.is_given_name ||
                              (!known.is_ordinary &&
                               !is_inflected(plain_latin(words[first - 1].span.of(reader.text))))
                        : words[first].known.is_surname);
        };
        if (follows(first) && begins_before())
            name.start = words[first - 1].span.start;
    }
}

Matches detect_composed(std::string_view text, const std::vector<std::string>& own_names)
{
    const NameReader reader(text);
    Matches found = find_by_rules(reader);
    weigh(reader, found);
    drop_nobodys_numbers(text, found);
    drop_own_names(text, own_names, found);
    drop_names_of_streets(text, found);
    drop_names_in_numbers(found);
    separate(text, found);

    Matches kept = without_overlaps(std::move(found));
    take_in_odd_parts(reader, kept);
    take_in_nicknames(text, kept);
    take_in_accounts(text, kept);
    Matches again = find_names_again(reader, kept);
    std::ranges::move(again, std::back_inserter(kept));
    std::ranges::stable_sort(kept, {}, &DetectorMatch::span);
    for (DetectorMatch& combination : find_combinations(text, kept))
        kept.push_back(std::move(combination));
    std::ranges::stable_sort(kept, {}, &DetectorMatch::span);
    return kept;
}

void require(UErrorCode status)
{
    if (U_FAILURE(status))
        throw AppError::internal(u_errorName(status));
}

template <class Moved>
void move_spans(Matches& matches, const Moved& moved)
{
    for (DetectorMatch& match : matches) {
        match.span = moved(match.span);
        std::ranges::transform(match.parts, match.parts.begin(), moved);
    }
}

Matches detect_in_any_form(std::string_view text, const std::vector<std::string>& own_names)
{
    UErrorCode status = U_ZERO_ERROR;
    const icu::Normalizer2* composition = icu::Normalizer2::getNFCInstance(status);
    require(status);
    const icu::StringPiece source(text.data(), static_cast<std::int32_t>(text.size()));
    if (composition->isNormalizedUTF8(source, status) && U_SUCCESS(status))
        return detect_composed(text, own_names);

    // Text out of PDF files often has its accents as characters of their own, which the patterns don't know.
    std::string composed;
    icu::StringByteSink<std::string> sink(&composed);
    icu::Edits edits;
    composition->normalizeUTF8(0, source, sink, &edits, status);
    require(status);

    auto position = edits.getFineIterator();
    Matches matches = detect_composed(composed, own_names);
    const auto origin = [&](std::size_t offset) -> std::size_t {
        return position.sourceIndexFromDestinationIndex(static_cast<std::int32_t>(offset), status);
    };
    move_spans(matches, [&](const Span& span) { return Span{origin(span.start), origin(span.end)}; });
    require(status);
    return matches;
}

}

Matches find_by_rules(const NameReader& reader)
{
    Matches found;
    for (const auto pass : {find_identifiers, find_phones, find_dictated, find_addresses, find_dates,
                            find_ages, find_in_tables})
        pass(reader.text, found);
    find_names(reader, found);
    take_in_rest_of_number(reader.text, found);
    return found;
}

std::vector<DetectorMatch> detect(std::string_view text, const std::vector<std::string>& own_names)
{
    const ReadText read(text);
    Matches matches = detect_in_any_form(read.text, own_names);
    move_spans(matches, [&](const Span& span) { return read.origin_of(span); });
    return matches;
}

}
