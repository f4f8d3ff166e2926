/*
 * Works out which claims count for a piece or a script, and in which pieces a claim counts. A
 * video whose session has a transcript answers for itself, with the claims stored under it; other
 * pieces made from a script also take over that script's claims, less the sentences excluded for
 * them. places_of_claim follows the same rule backwards, from claim to pieces, so whoever changes
 * claims_of_piece has to change it as well.
 */
#include "evidence/claims/scopes.h"

#include "core/store/store.h"
#include "domain/pieces.h"
#include "domain/sessions/transcripts.h"
#include "evidence/claims/decisions.h"
#include "evidence/claims/sentences.h"

#include <algorithm>

namespace vellamor::evidence
{

// The id settles the order of claims with the same created_at, so that a list comes out alike at
// each call.
static void sort_by_making(std::vector<Claim>& claims)
{
    std::ranges::sort(claims, {}, [](const Claim& claim) { return std::tie(claim.created_at, claim.id); });
}

ContentPiece find_piece(Queries& database, const std::string& id)
{
    return store::get<ContentPiece>(database, id);
}

bool is_known_what_is_heard(Queries& database, const ContentPiece& piece)
{
    return pieces::is_video(piece.kind) && piece.session_id &&
           sessions::latest_transcript_id(database, *piece.session_id);
}

// Not the plain opposite of is_known_what_is_heard: for a text, or a video without a session, both
// are false.
bool is_unheard(Queries& database, const ContentPiece& piece)
{
    return pieces::is_video(piece.kind) && piece.session_id && !is_known_what_is_heard(database, piece);
}

std::vector<Claim> list_claims(Queries& database, const ClaimScopeArgs& args)
{
    if (args.piece_id)
        return claims_of_piece(database, find_piece(database, *args.piece_id));
    if (args.script_id)
        return claims_of_script(database, *args.script_id);
    throw AppError::invalid_input("Indica el guion o la pieza.");
}

static bool is_heard(const Claim& claim)
{
    return claim.media_time_range.has_value();
}

// Reads script_id unchecked, so the caller has to make sure that the piece has one. Exclusions go
// by sentence_key and hold whatever the accents or capitals of the claim.
static std::vector<Claim> with_claims_of_script(Queries& database, const ContentPiece& piece,
                                                std::vector<Claim> claims)
{
    const ExcludedSentences excluded(database, {piece.id});
    for (Claim& claim : claims_of_script(database, *piece.script_id))
        if (!excluded.contains(sentence_key(claim.text)))
            claims.push_back(std::move(claim));
    sort_by_making(claims);
    return claims;
}

std::vector<Claim> claims_of_piece(Queries& database, const ContentPiece& piece)
{
    auto claims = store::list_by<Claim>(database, "piece_id", piece.id);
    // Those of a recording from which a text was made stay for whatever else is made of it.
    if (!pieces::is_video(piece.kind))
        std::erase_if(claims, is_heard);
    if (piece.script_id && !is_known_what_is_heard(database, piece))
        return with_claims_of_script(database, piece, std::move(claims));
    sort_by_making(claims);
    return claims;
}

std::optional<std::vector<Claim>> first_claims_of_piece(Queries& database, const ContentPiece& piece)
{
    if (!piece.script_id || !is_known_what_is_heard(database, piece))
        return std::nullopt;
    auto claims = store::list_by<Claim>(database, "piece_id", piece.id);
    // One claim with a time range is enough: the recording then claims something itself, and the
    // script's claims aren't added.
    if (std::ranges::any_of(claims, is_heard))
        return std::nullopt;
    return with_claims_of_script(database, piece, std::move(claims));
}

std::vector<Claim> claims_of_script(Queries& database, const std::string& script_id)
{
    auto claims = store::list_by<Claim>(database, "script_id", script_id);
    // A claim may carry both ids. It then belongs to its piece, and other pieces made from the
    // script must not inherit it.
    std::erase_if(claims, [](const Claim& claim) { return claim.piece_id.has_value(); });
    sort_by_making(claims);
    return claims;
}

std::vector<ClaimPlace> places_of_claim(Queries& database, const Claim& claim)
{
    const auto pieces = claim.piece_id ? std::vector{find_piece(database, *claim.piece_id)}
                        : claim.script_id
                            ? store::list_by<ContentPiece>(database, "script_id", *claim.script_id)
                            : std::vector<ContentPiece>();
    const std::string key = sentence_key(claim.text);
    std::vector<ClaimPlace> places;
    // A claim with a piece_id counts in that piece, whatever is excluded there. If a script became
    // a transcribed video and two articles, and one article excludes the sentence, its claim is
    // left with one place.
    for (const ContentPiece& piece : pieces)
        if (claim.piece_id || (!is_known_what_is_heard(database, piece) &&
                               !ExcludedSentences(database, {piece.id}).contains(key)))
            places.push_back({.piece = {piece.id, piece.title, piece.kind, piece.audience, piece.created_at},
                              // Without a signature it is never more than to be reviewed.
                              .is_approved = piece.review_status == ReviewStatus::VERIFICADO});
    return places;
}

}
