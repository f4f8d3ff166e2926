#include "evidence/claims/decisions.h"

#include "core/hash.h"
#include "core/store/store.h"
#include "domain/records/sources.h"

#include <algorithm>

namespace vellamor::evidence
{

void settle_link(Transaction& transaction, const std::string& claim_id, const std::string& source_id)
{
    transaction.execute("INSERT OR IGNORE INTO evidence_settled_links (claim_id, source_id) VALUES (?, ?)",
                        claim_id, source_id);
}

void own_link(Transaction& transaction, const std::string& claim_id, const std::string& source_id)
{
    transaction.execute("DELETE FROM evidence_settled_links WHERE claim_id = ? AND source_id = ?", claim_id,
                        source_id);
}

void remove_link(Transaction& transaction, const std::string& claim_id, const std::string& source_id)
{
    const auto source = store::find<SourceRecord>(transaction, source_id);
    transaction.execute(
        "INSERT INTO evidence_settled_links (claim_id, source_id, removal) VALUES (?, ?, ?) "
        "ON CONFLICT (claim_id, source_id) DO UPDATE SET removal = max(removal, excluded.removal)",
        claim_id, source_id, source && is_withdrawn(*source) ? 2 : 1);
}

std::set<std::string> removed_links(Queries& database, const std::string& claim_id)
{
    const auto ids = database.query<std::string>(
        "SELECT source_id FROM evidence_settled_links WHERE claim_id = ? AND removal > 0", claim_id);
    return {ids.begin(), ids.end()};
}

bool has_lost_its_source(Queries& database, const std::string& claim_id)
{
    return database
        .query_first<int>("SELECT 1 FROM evidence_settled_links WHERE claim_id = ? AND removal = 2", claim_id)
        .has_value();
}

void forget_lost_source(Transaction& transaction, const std::string& claim_id)
{
    transaction.execute("UPDATE evidence_settled_links SET removal = 1 WHERE claim_id = ? AND removal = 2",
                        claim_id);
}

std::set<std::string> settled_links(Queries& database, const std::string& claim_id)
{
    const auto ids = database.query<std::string>(
        "SELECT source_id FROM evidence_settled_links WHERE claim_id = ?", claim_id);
    return {ids.begin(), ids.end()};
}

bool has_work(Queries& database, const Claim& claim)
{
    if (claim.reviewed_fingerprint || std::ranges::any_of(claim.findings, &ReviewFinding::resolved))
        return true;
    const auto settled = claim.links.empty() ? std::set<std::string>() : settled_links(database, claim.id);
    return std::ranges::any_of(claim.links,
                               [&](const ClaimLink& link) { return !settled.contains(link.source_id); });
}

void set_unfound(Transaction& transaction, const std::string& claim_id)
{
    transaction.execute("INSERT OR IGNORE INTO evidence_unfound_claims (claim_id) VALUES (?)", claim_id);
}

void set_found(Transaction& transaction, const std::string& claim_id)
{
    transaction.execute("DELETE FROM evidence_unfound_claims WHERE claim_id = ?", claim_id);
}

std::set<std::string> unfound_claims(Queries& database)
{
    const auto ids = database.query<std::string>("SELECT claim_id FROM evidence_unfound_claims");
    return {ids.begin(), ids.end()};
}

ExcludedSentences::ExcludedSentences(Queries& database, const std::vector<std::string>& owner_ids)
{
    for (const std::string& owner : owner_ids)
        for (std::string& sentence : database.query<std::string>(
                 "SELECT sentence FROM evidence_excluded_sentences WHERE owner_id = ?", owner))
            sentences.insert(std::move(sentence));
}

bool ExcludedSentences::contains(const std::string& sentence_key) const
{
    return !sentences.empty() && sentences.contains(sha256(sentence_key));
}

void ExcludedSentences::add(const std::string& sentence_key)
{
    sentences.insert(sha256(sentence_key));
}

void exclude_sentence(Transaction& transaction, const std::string& owner_id, const std::string& sentence_key,
                      const std::vector<ClaimLink>& links)
{
    transaction.execute(
        "INSERT INTO evidence_excluded_sentences (owner_id, sentence, links) VALUES (?, ?, ?) "
        "ON CONFLICT (owner_id, sentence) DO UPDATE SET links = excluded.links "
        "WHERE excluded.links <> '[]'",
        owner_id, sha256(sentence_key), to_json(links));
}

void take_over_exclusions(Transaction& transaction, const std::string& from, const std::string& to)
{
    transaction.execute("INSERT OR IGNORE INTO evidence_excluded_sentences (owner_id, sentence, links) "
                        "SELECT ?, sentence, links FROM evidence_excluded_sentences WHERE owner_id = ?",
                        to, from);
}

std::vector<ClaimLink> include_sentence(Transaction& transaction, const std::string& owner_id,
                                        const std::string& sentence_key)
{
    const auto links = transaction.query_first<std::string>(
        "DELETE FROM evidence_excluded_sentences WHERE owner_id = ? AND sentence = ? RETURNING links",
        owner_id, sha256(sentence_key));
    return from_json<std::vector<ClaimLink>>(links.value_or("[]"));
}

}
