#pragma once

#include "core/context.h"
#include "evidence/claims/rules.h"

namespace vellamor::evidence
{

// Judges one claim after the other by what is stored. Each source is read once for all of them.
class Judge
{
public:
    Judge(AppContext& context, Transaction& transaction);

    // Nothing when it isn't stored.
    const KnownSource* source(const std::string& id);

    void judge(Claim& claim);
    // Judges it too, and saves what differs from the text of the stored claim; everything when there is none.
    void settle(Claim& claim, const std::string& stored = "");

    // How far it was checked before somebody confirmed it.
    ValidationLevel level_without_confirmation(Claim claim);

    // As the last judgement found its evidence.
    std::string fingerprint(const Claim& claim) const;

private:
    void read_evidence(const Claim& claim);

    AppContext& context;
    Transaction& transaction;
    Evidence evidence;
};

}
