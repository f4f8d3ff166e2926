#include "evidence/claims/exclusions.h"

#include "core/store/store.h"
#include "evidence/claims/decisions.h"
#include "evidence/claims/editing.h"
#include "evidence/claims/runs.h"
#include "evidence/claims/sentences.h"
#include "evidence/claims/statements.h"

#include <algorithm>

namespace vellamor::evidence
{

namespace
{

std::vector<std::string> excluded_among(const ExcludedSentences& excluded,
                                        const std::vector<Statement>& statements)
{
    std::vector<std::string> sentences;
    std::set<std::string_view> seen;
    for (const Statement& statement : statements)
        if (excluded.contains(statement.key) && seen.insert(statement.key).second)
            sentences.push_back(statement.text);
    return sentences;
}

std::vector<Statement> written_in(Queries& database, const std::optional<std::string>& script_id)
{
    const auto script = script_id ? store::find<Script>(database, *script_id) : std::nullopt;
    return script ? written_statements(*script) : std::vector<Statement>();
}

}

void exclude_as_written(ExcludedSentences& excluded, const std::vector<Statement>& written,
                        const std::vector<Statement>& spoken)
{
    std::vector<ComparedSentence> sentences;
    for (const Statement& statement : written)
        if (excluded.contains(statement.key))
            sentences.emplace_back(statement.text);
    if (sentences.empty())
        return;
    for (const Statement& statement : spoken) {
        const ComparedSentence said(statement.text);
        if (std::ranges::any_of(
                sentences, [&](const ComparedSentence& sentence) { return said.likeness(sentence) > 0; }))
            excluded.add(statement.key);
    }
}

std::vector<std::string> excluded_sentences(Queries& database, const ContentPiece& piece,
                                            const std::vector<DeckText>& decks)
{
    ExcludedSentences excluded(database, {piece.id, piece.script_id.value_or("")});
    if (excluded.is_empty())
        return {};
    const auto spoken = spoken_statements(database, piece);
    const auto written = written_in(database, piece.script_id);
    if (spoken)
        exclude_as_written(excluded, written, *spoken);
    auto statements = spoken.value_or(written);
    std::ranges::move(shown_statements(piece.id, decks), std::back_inserter(statements));
    return excluded_among(excluded, statements);
}

std::vector<std::string> list_excluded(AppContext& context, const ClaimScopeArgs& args)
{
    if (args.piece_id)
        return excluded_sentences(context, find_piece(context, *args.piece_id),
                                  decks_of_piece(context, *args.piece_id).value_or(std::vector<DeckText>()));
    return excluded_among({context, {args.script_id.value_or("")}}, written_in(context, args.script_id));
}

std::vector<Claim> include_again(AppContext& context, const SentenceArgs& args)
{
    // By the words of their sentence.
    std::map<std::string, std::vector<ClaimLink>> links;
    context.database.write([&](Transaction& transaction) {
        const auto include = [&](const std::string& owner, const std::string& key) {
            for (ClaimLink& link : include_sentence(transaction, owner, key))
                links[key].push_back(std::move(link));
        };
        const auto script =
            args.piece_id ? find_piece(transaction, *args.piece_id).script_id : args.script_id;
        for (const auto& owner : {args.piece_id, script})
            if (owner)
                include(*owner, sentence_key(args.text));
        const ComparedSentence included(args.text);
        for (const Statement& statement : written_in(transaction, script))
            if (included.likeness(ComparedSentence(statement.text)) > 0)
                include(*script, statement.key);
    });
    auto claims = extract_claims(context, {.script_id = args.script_id, .piece_id = args.piece_id});
    for (Claim& claim : claims)
        for (const ClaimLink& link : links[sentence_key(claim.text)])
            // Its passage went with the claim that it belonged to.
            if (std::ranges::find(claim.links, link.source_id, &ClaimLink::source_id) == claim.links.end() &&
                store::find<SourceRecord>(context, link.source_id))
                claim = link_claim(
                    context, {.claim_id = claim.id, .source_id = link.source_id, .relation = link.relation});
    return claims;
}

}
