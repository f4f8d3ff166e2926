#pragma once

#include "core/store/database.h"
#include "domain/records/claims.h"

#include <set>

// What people have decided about the claims that runs find. No run undoes it.
namespace vellamor::evidence
{

// Runs leave this source alone from now on, whether it is linked or not.
void settle_link(Transaction& transaction, const std::string& claim_id, const std::string& source_id);
// The link is somebody's own.
void own_link(Transaction& transaction, const std::string& claim_id, const std::string& source_id);
// Somebody has taken it off.
void remove_link(Transaction& transaction, const std::string& claim_id, const std::string& source_id);
std::set<std::string> removed_links(Queries& database, const std::string& claim_id);
// What was taken off was retracted: another source or other words are needed, and nothing else will do.
bool has_lost_its_source(Queries& database, const std::string& claim_id);
void forget_lost_source(Transaction& transaction, const std::string& claim_id);
std::set<std::string> settled_links(Queries& database, const std::string& claim_id);

// Whether somebody gave the claim something that would be lost with it: evidence, a confirmation, or a
// decision about a finding.
bool has_work(Queries& database, const Claim& claim);

// A claim that somebody has added or worded anew: until a run finds its sentence, none can miss it.
void set_unfound(Transaction& transaction, const std::string& claim_id);
void set_found(Transaction& transaction, const std::string& claim_id);
std::set<std::string> unfound_claims(Queries& database);

// Sentences that make no claim any more in a script or a piece.
class ExcludedSentences
{
public:
    ExcludedSentences(Queries& database, const std::vector<std::string>& owner_ids);

    bool is_empty() const { return sentences.empty(); }

    bool contains(const std::string& sentence_key) const;
    void add(const std::string& sentence_key);

private:
    std::set<std::string> sentences;
};

// Keeps what it was linked with, for when it is included again.
void exclude_sentence(Transaction& transaction, const std::string& owner_id, const std::string& sentence_key,
                      const std::vector<ClaimLink>& links);
// What makes no claim in a text makes none in another that is made from it.
void take_over_exclusions(Transaction& transaction, const std::string& from, const std::string& to);
std::vector<ClaimLink> include_sentence(Transaction& transaction, const std::string& owner_id,
                                        const std::string& sentence_key);

}
