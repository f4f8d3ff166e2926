#pragma once

#include "domain/services/deck_source.h"
#include "evidence/claims/decisions.h"
#include "evidence/claims/scopes.h"
#include "evidence/claims/statements.h"

// Sentences that make no claim, since somebody has said so.
namespace vellamor::evidence
{

// Whoever reads a script aloud changes a word here and there: what was excluded in the script is excluded in
// the recording too.
void exclude_as_written(ExcludedSentences& excluded, const std::vector<Statement>& written,
                        const std::vector<Statement>& spoken);

// As they stand in what the piece says now: only their hashes are stored.
std::vector<std::string> excluded_sentences(Queries& database, const ContentPiece& piece,
                                            const std::vector<DeckText>& decks);

std::vector<std::string> list_excluded(AppContext& context, const ClaimScopeArgs& args);

struct SentenceArgs {
    std::optional<std::string> script_id;
    std::optional<std::string> piece_id;
    std::string text;
};
RECORD(SentenceArgs, script_id, piece_id, text)

// It makes a claim again, where somebody finds one in it. Gives all claims as they are then.
std::vector<Claim> include_again(AppContext& context, const SentenceArgs& args);

}
