#pragma once

#include "core/store/store.h"
#include "domain/records/scripts.h"
#include "editorial/publications/records.h"

namespace vellamor::editorial
{

// What only publications have, beside the piece and the script.
struct PublicationMeta {
    std::string piece_id;
    std::string script_id;
    std::string platform;
    LengthGoal length_goal = LengthGoal::LONG;
    PublicationOriginKind origin_kind{};
    std::optional<std::string> origin_id;
    std::string origin_label;
    std::string brief;
    std::optional<VariantAxis> variant_axis;
    bool include_references = true;
    bool include_coi = true;
    bool number_units = true;
    std::optional<std::string> deck_id;
    std::string created_at;
    std::string updated_at;
};
RECORD(PublicationMeta, piece_id, script_id, platform, length_goal, origin_kind, origin_id, origin_label,
       brief, variant_axis, include_references, include_coi, number_units, deck_id, created_at, updated_at)

// The records of which a publication consists. Title, kind, project, audience and status stand in the piece
// and in the script, and those of the piece hold: other parts of the program change it alone.
struct StoredPublication {
    ContentPiece piece;
    Script script;
    PublicationMeta meta;
};

// A piece that came from elsewhere gets what it lacks.
StoredPublication open_publication(AppContext& context, Transaction& transaction,
                                   const std::string& piece_id);
// As it is stored, whatever it lacks. Nothing for a piece without a text.
std::optional<StoredPublication> find_publication(Queries& database, const std::string& piece_id);
std::optional<PublicationMeta> find_meta(Queries& database, const std::string& piece_id);

// Once the text is written: it has changed, and whoever approved it hasn't seen that.
void reopen_review(ContentPiece& piece);
void require_editable(const ContentPiece& piece);

// Brings the script into line with the piece.
void align_script(StoredPublication& publication);
// The same for one whose text stays as it is.
void store_alignment(AppContext& context, Transaction& transaction, StoredPublication& publication);

// The piece, which gets its new time, with a version under these words when they aren't empty.
void store_piece(AppContext& context, Transaction& transaction, ContentPiece& piece,
                 std::string_view summary = "");
void store_meta(Transaction& transaction, PublicationMeta& meta);

Units units_of(const StoredPublication& publication);
PublicationRules rules_of(Queries& database, const StoredPublication& publication);
Publication view(Queries& database, const StoredPublication& publication);
Publication get_publication(AppContext& context, const std::string& piece_id);

// Runs of white space become one blank; what is too long ends in "…".
std::string clipped(std::string_view text, std::size_t most_characters);

}
