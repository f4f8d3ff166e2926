/*
 * Plain data records that describe a publication being edited, together with the limits that apply
 * to it. Publication is the root: it holds its origin, its units and a PublicationRules by value,
 * so text and limits travel as one object. The structs have no methods, so nothing here enforces a
 * limit or keeps fields in step.
 */
#pragma once

#include "domain/publication_units.h"
#include "domain/records/variant_check.h"

namespace vellamor::editorial
{

// An aim of the author, not a limit of the network.
CHOICE(LengthGoal, SHORT, LONG)
CHOICE(PublicationOriginKind, BLANK, SOURCE, IDEA, SCRIPT, TRANSCRIPT, VARIANT)
// Whether a variant is for other readers or for another network.
CHOICE(VariantAxis, AUDIENCE, PLATFORM)

CHOICE(PublicationLimitOrigin, PLATFORM_SPEC, EDITORIAL_GUIDE, NONE)

// What holds for a kind of publication on a platform. A limit of 0 is none.
struct PublicationRules {
    PieceKind kind{};
    std::string kind_label;
    std::string platform;
    std::string platform_label;
    bool multi_unit = false;
    bool supports_headings = false;
    // Test for 0 before comparing, or every non-empty text would count as too long. The type is
    // unsigned, so 280 minus 300 gives 4294967276, not -20.
    std::uint32_t max_chars = 0;
    std::uint32_t unit_max_chars = 0;
    std::uint32_t heading_max_chars = 0;
    std::uint32_t subject_max_chars = 0;
    std::uint32_t preheader_max_chars = 0;
    std::uint32_t max_units = 0;
    std::uint32_t max_hashtags = 0;
    std::uint32_t short_goal_chars = 0;
    bool references_inline = true;
    PublicationLimitOrigin limit_origin = PublicationLimitOrigin::NONE;
    std::string limit_note;
    std::string reviewed_on;
};
RECORD(PublicationRules, kind, kind_label, platform, platform_label, multi_unit, supports_headings, max_chars,
       unit_max_chars, heading_max_chars, subject_max_chars, preheader_max_chars, max_units, max_hashtags,
       short_goal_chars, references_inline, limit_origin, limit_note, reviewed_on)

struct PublicationOrigin {
    PublicationOriginKind kind{};
    std::optional<std::string> id;
    std::string label;
};
// LEFT_OUT wraps the std::optional fields in these lists; the other fields stand bare.
RECORD(PublicationOrigin, kind, LEFT_OUT(id), label)

// A publication as the page edits it.
struct Publication {
    ContentPiece piece;
    std::string script_id;
    std::optional<std::string> line_id;
    Audience audience{};
    LengthGoal length_goal = LengthGoal::LONG;
    PublicationOrigin origin;
    std::string brief;
    std::optional<VariantAxis> variant_axis;
    bool include_references = true;
    bool include_coi = true;
    bool number_units = true;
    std::optional<std::string> deck_id;
    Units units;
    PublicationRules rules;
    // Plain stored number: code that changes the units has to set it again.
    std::uint32_t word_count = 0;
    std::uint32_t version = 1;
};
RECORD(Publication, piece, script_id, LEFT_OUT(line_id), audience, length_goal, origin, brief,
       LEFT_OUT(variant_axis), include_references, include_coi, number_units, LEFT_OUT(deck_id), units, rules,
       word_count, version)

struct PublicationIdArg {
    std::string piece_id;
};
RECORD(PublicationIdArg, piece_id)

}
